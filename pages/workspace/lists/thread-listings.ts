/** What the backend's listings of threads become before they are shown. */
import { isAbortError } from '@/core/api/errors'
import { threadsApi } from '@/core/endpoints/threads'
import { lookUp } from '@/core/look-up'
import type { AgentThread } from '@/core/records'
import { soundThread } from '@/core/sound-records'
import { isStaleEmptyThread, sortThreadsByActivity } from '@/core/threads'
import { loadAgainSoon } from './load-target'
import { activeThreads, archivedProjectThreads, listThread } from './project-threads'
import type { Threads } from './thread-lists'

/** Ids of forks that no listing has held yet: the backend may list them a moment later. */
const pendingForks = new Set<string>()

export function listFork(projectId: string, fork: AgentThread): void {
  pendingForks.add(fork.id)
  listThread(projectId, fork)
}

type Lists = Readonly<Record<string, AgentThread[]>>

/** Shows the answer for these projects, unless nobody wants it any more. */
const readThreads = (
  projectIds: readonly string[],
  request: () => Promise<Lists>,
  isWanted: () => boolean,
): Promise<void> =>
  activeThreads.read(async () => {
    const lists = await request()
    return isWanted()
      ? new Map(projectIds.map((id) => [id, settle(id, soundThread.list(lookUp(lists, id) ?? []))]))
      : null
  })

export const readAllThreads = (projectIds: string[], isWanted: () => boolean): Promise<void> =>
  readThreads(projectIds, () => threadsApi.listByProjects(projectIds), isWanted)

export const readProjectThreads = (projectId: string, isWanted: () => boolean): Promise<void> =>
  readThreads([projectId], async () => ({ [projectId]: await threadsApi.listByProject(projectId) }), isWanted)

export async function readArchivedThreads(projectId: string, isWanted: () => boolean): Promise<void> {
  try {
    await archivedProjectThreads.read(async () => {
      const threads = await threadsApi.listByProject(projectId, 'archived')
      return isWanted() ? new Map([[projectId, threads]]) : null
    })
  } catch (error) {
    if (!isAbortError(error)) console.error('[Dashboard] Failed to load archived threads:', error)
    loadAgainSoon(error)
  }
}

function settle(projectId: string, listed: Threads): Threads {
  const threads = deleteStaleDrafts(listed)
  for (const { id } of threads) pendingForks.delete(id)
  const forks = activeThreads.of(projectId).filter(({ id }) => pendingForks.has(id))
  return sortThreadsByActivity([...forks, ...threads])
}

/**
 * Threads that were opened and never used go, here and on the server. One that doesn't tell its age goes from here alone:
 * whoever tells so little of it may have kept back its messages, too.
 */
function deleteStaleDrafts(threads: Threads): Threads {
  const now = Date.now()
  const isStale = (thread: AgentThread) => !pendingForks.has(thread.id) && isStaleEmptyThread(thread, now)
  for (const { id, created_at } of threads.filter(isStale))
    if (Date.parse(created_at) > 0) void deleteDraft(id)
  return threads.filter((thread) => !isStale(thread))
}

const beingDeleted = new Set<string>()

/** Two listings may name the same draft. */
async function deleteDraft(threadId: string): Promise<void> {
  if (beingDeleted.has(threadId)) return
  beingDeleted.add(threadId)
  try {
    await threadsApi.delete(threadId)
  } catch (error) {
    console.error(`[Dashboard] Failed to delete unsaved agent ${threadId}:`, error)
  } finally {
    beingDeleted.delete(threadId)
  }
}
