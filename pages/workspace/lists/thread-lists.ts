import type { AgentThread } from '@/core/records'
import { KeyedStore } from '@/core/stores/keyed-store'

export type Threads = readonly AgentThread[]
type Change = (threads: Threads) => Threads

export const NO_THREADS: Threads = []

/** Lists of threads by project, which the backend's answers replace and events change. */
export class ThreadLists {
  readonly store = new KeyedStore<Threads>()
  readonly #projectOfThread = new Map<string, string>()
  /** For each read that is under way, what has been done to the lists since it began. */
  readonly #changesSince = new Set<[projectId: string | null, change: Change][]>()

  of(projectId: string): Threads {
    return this.store.get(projectId) ?? NO_THREADS
  }

  projectOf(threadId: string): string | undefined {
    return this.#projectOfThread.get(threadId)
  }

  change(projectId: string, change: Change): void {
    for (const changes of this.#changesSince) changes.push([projectId, change])
    this.#show(projectId, change(this.of(projectId)))
  }

  /** Changes a thread wherever it is: it may be in a list that is only being read. */
  changeThread(threadId: string, change: Change): void {
    const projectId = this.projectOf(threadId)
    if (projectId) this.change(projectId, change)
    else for (const changes of this.#changesSince) changes.push([null, change])
  }

  /**
   * Shows the lists that a read answers. What happened to them while the answer was on its way isn't in it, and
   * is done to it again.
   */
  async read(request: () => Promise<ReadonlyMap<string, Threads> | null>): Promise<void> {
    const changes: [string | null, Change][] = []
    this.#changesSince.add(changes)
    try {
      const lists = new Map(await request())
      for (const [changedId, change] of changes)
        for (const [projectId, threads] of lists)
          if (changedId === null || changedId === projectId) lists.set(projectId, change(threads))
      for (const [projectId, threads] of lists) this.#show(projectId, threads)
    } finally {
      this.#changesSince.delete(changes)
    }
  }

  /** Forgets the lists of all other projects. */
  keepOnly(projectIds: readonly string[]): void {
    for (const projectId of Object.keys(this.store.all()))
      if (!projectIds.includes(projectId)) this.#show(projectId, undefined)
  }

  #show(projectId: string, threads: Threads | undefined): void {
    for (const { id } of this.of(projectId))
      if (this.projectOf(id) === projectId) this.#projectOfThread.delete(id)
    for (const { id } of threads ?? NO_THREADS) this.#projectOfThread.set(id, projectId)
    this.store.set(projectId, threads)
  }
}
