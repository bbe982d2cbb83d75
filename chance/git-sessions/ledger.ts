/** What always holds, whatever people, agents and the application do with the session of a git project. */
import assert from 'node:assert/strict'

import type { Offers } from './host'
import type { Repositories } from './repositories'
import { MARKS, union, without, type Words, wordsBelow } from './texts'

export class Ledger {
  /** What somebody has taken out on purpose. */
  readonly #dropped = new Set<string>()
  readonly #committed = new Set<string>()
  /** The remote's branches, as they last were. */
  #published: Map<string, string>

  constructor(readonly repositories: Repositories) {
    this.#published = repositories.branches(repositories.remote)
    this.#noteCommits()
  }

  drop(words: Iterable<string>): void {
    for (const word of words) this.#dropped.add(word)
  }

  commit(words: Iterable<string>): void {
    for (const word of words) if (word !== MARKS) this.#committed.add(word)
  }

  /** Whoever writes files takes out what is no longer there, also where the last commit still has it. */
  writing(folder: string, work: () => void): void {
    const before = wordsBelow(folder)
    work()
    this.drop(without(before, wordsBelow(folder)))
  }

  /** With git, people and agents take out what is nowhere any more, and whatever they commit may be published. */
  usingGit<Result>(work: () => Result): Result {
    const before = this.held()
    const result = work()
    this.drop(without(before, this.held()))
    this.#noteCommits()
    return result
  }

  /** The application takes out nothing, and publishes nothing that nobody has committed. */
  async offered<Name extends keyof Offers>(
    name: Name,
    options: Parameters<Offers[Name]>[0],
  ): Promise<Awaited<ReturnType<Offers[Name]>> | null> {
    const { remote, wordsOf } = this.repositories
    const before = this.held()
    const answer = await this.repositories.host.ask(name, options)
    this.repositories.endInterruption()
    this.checkRemote()
    const published = [...this.#published.values()].map((commit) => wordsOf(remote, commit))
    expectNone(without(before, this.held(), this.#dropped, ...published), 'lost')
    return answer
  }

  /** What should be there, as nobody has taken it out. */
  missing = (place: Words, words: Words): string[] => without(words, place, this.#dropped)

  /** All that this computer has: the files of the project and its session, branches, and what was stashed. */
  held(): Words {
    const { root, branches, wordsOf } = this.repositories
    return union(wordsBelow(root), ...[...branches(root).values()].map((commit) => wordsOf(root, commit)))
  }

  checkRemote(): void {
    const { remote, branches, wordsOf, tryGit } = this.repositories
    const now = branches(remote)
    for (const [branch, before] of this.#published) {
      const commit = now.get(branch)
      if (commit === before) continue
      assert(commit && tryGit(remote, 'merge-base', '--is-ancestor', before, commit), `${branch} moved back`)
      const lost = without(wordsOf(remote, before), wordsOf(remote, commit), this.#dropped)
      expectNone(lost, `lost in ${branch} of the remote`)
    }
    for (const [branch, commit] of now)
      if (commit !== this.#published.get(branch))
        expectNone(
          without(wordsOf(remote, commit), this.#committed),
          `published in ${branch} without a commit`,
        )
    this.#published = now
  }

  #noteCommits(): void {
    const { root, remote, branches, wordsOf } = this.repositories
    for (const repository of [root, remote])
      for (const commit of branches(repository).values()) this.commit(wordsOf(repository, commit))
  }
}

const expectNone = (words: string[], what: string) =>
  assert.equal(words.length, 0, `${what}: ${words.join(' ')}`)
