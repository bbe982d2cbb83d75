/** The agent threads of the workspace by project: the active ones, newest activity first, and the archived. */
import { useCallback, useSyncExternalStore } from 'react'
import type { AgentThread } from '@/core/records'
import {
  dropStaleEmptyThreads,
  renameThreadInList,
  sortThreadsByActivity,
  touchThread,
  upsertThread,
} from '@/core/threads'
import { useAllKeys, useKey } from '@/core/stores/keyed-store'
import { NO_THREADS, ThreadLists, type Threads } from './thread-lists'

export const activeThreads = new ThreadLists()
export const archivedProjectThreads = new ThreadLists()

type ProjectId = string | null | undefined

/** For a screen that shows one project's threads; those of others don't redraw it. None until they have been read. */
export const useProjectThreads = (projectId: ProjectId): Threads | undefined =>
  useKey(activeThreads.store, projectId)

/** For a thread's own page: redraws with that thread alone. */
export function useListedThread(projectId: string, threadId: string): AgentThread | undefined {
  const subscribe = useCallback(
    (listener: () => void) => activeThreads.store.subscribe(projectId, listener),
    [projectId],
  )
  return useSyncExternalStore(subscribe, () => activeThreads.of(projectId).find(({ id }) => id === threadId))
}

export const useArchivedThreads = (projectId: ProjectId): Threads =>
  useKey(archivedProjectThreads.store, projectId) ?? NO_THREADS

/** For a screen that shows threads of all projects at once, by project id. */
export const useProjectAgents = () => useAllKeys(activeThreads.store)

const without = (threads: Threads, threadId: string): Threads => threads.filter(({ id }) => id !== threadId)

const putFirst = (threads: Threads, thread: AgentThread): Threads => [thread, ...without(threads, thread.id)]

/** A thread that is listed already keeps its entry. */
export const listThread = (projectId: string, thread: AgentThread): void =>
  activeThreads.change(projectId, (threads) => upsertThread(dropStaleEmptyThreads(threads), thread))

/** Lists a thread in place of what was known of it, and lets the drafts go that it leaves behind. */
export const listCommittedThread = (projectId: string, thread: AgentThread): void =>
  activeThreads.change(projectId, (threads) =>
    sortThreadsByActivity(putFirst(dropStaleEmptyThreads(threads), thread)),
  )

export function listArchivedThread(thread: AgentThread): void {
  activeThreads.change(thread.project_id, (threads) => without(threads, thread.id))
  archivedProjectThreads.change(thread.project_id, (threads) =>
    threads.some(({ id }) => id === thread.id) ? threads : [thread, ...threads],
  )
}

export function listRestoredThread(thread: AgentThread): void {
  archivedProjectThreads.change(thread.project_id, (threads) => without(threads, thread.id))
  activeThreads.change(thread.project_id, (threads) => sortThreadsByActivity(putFirst(threads, thread)))
}

export function forgetArchivedThread(threadId: string): void {
  const projectId = archivedProjectThreads.projectOf(threadId)
  if (projectId) archivedProjectThreads.change(projectId, (threads) => without(threads, threadId))
}

/** Lists the thread by what has just happened there. The answer tells whether any project lists it. */
export function touchThreadActivity(threadId: string, time = new Date().toISOString()): boolean {
  const projectId = activeThreads.projectOf(threadId)
  if (!projectId) return false
  activeThreads.change(projectId, (threads) => touchThread(threads, threadId, time))
  return true
}

export const updateThreadTitle = (threadId: string, title: string): void =>
  activeThreads.changeThread(threadId, (threads) => renameThreadInList(threads, threadId, title))
