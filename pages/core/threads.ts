/** How agent threads are titled, ordered and cleared away in every list, and which one a project opens with. */
import { ownKey } from './accounts/user-key'
import { markupToPlainText } from './markup/plain-text'
import { readStored, writeStored } from './page-storage'
import type { AgentThread } from './records'
import { remember } from './remember'

type Listed = Pick<AgentThread, 'id' | 'title'> & Partial<AgentThread>

export const DEFAULT_THREAD_TITLE = 'New agent'

/** The id in the route of a thread that doesn't exist yet. */
export const NEW_THREAD_ID = 'new'
export const isNewThreadId = (id: string | undefined): boolean => id === NEW_THREAD_ID

const PLACEHOLDER_TITLES: ReadonlySet<string> = new Set(['', 'new agent', 'untitled', 'untitled agent'])

export const isPlaceholderThreadTitle = (title: string | null | undefined): boolean =>
  PLACEHOLDER_TITLES.has((title ?? '').trim().toLowerCase())

export const threadDisplayTitle = (title: string | null | undefined): string =>
  isPlaceholderThreadTitle(title)
    ? DEFAULT_THREAD_TITLE
    : markupToPlainText(title!.trim()) || DEFAULT_THREAD_TITLE

export type ThreadActivityBadge = 'running' | 'pending' | 'offline'

export const threadActivityBadge = (thread: {
  isRunning: boolean
  isPendingApproval: boolean
  agentType: string
  localAgentHostOnline: boolean
}): ThreadActivityBadge | null => {
  // The run of an agent that waits for somebody goes on, but nothing happens in it.
  if (thread.isPendingApproval) return 'pending'
  if (thread.isRunning) return 'running'
  return thread.agentType === 'local' && !thread.localAgentHostOnline ? 'offline' : null
}

const timeOf = (text: string | null | undefined): number => Date.parse(text ?? '') || 0

/** Channels have them too. */
type ActivityTimes = Partial<
  Record<'last_message_at' | 'updated_at' | 'created_at', string | null | undefined>
>

export const threadActivityTime = (thread: ActivityTimes): number =>
  timeOf(thread.last_message_at ?? thread.updated_at ?? thread.created_at)

/** Reading times is most of the work of sorting. Records are replaced, never changed, so once is enough. */
const knownActivityTime = remember(threadActivityTime)

export const sortThreadsByActivity = <Thread extends ActivityTimes>(threads: readonly Thread[]): Thread[] =>
  threads.toSorted((a, b) => knownActivityTime(b) - knownActivityTime(a))

const STALE_AGE_MS = 300_000

/** A thread that was opened and never used. */
export const isStaleEmptyThread = (thread: Partial<AgentThread>, now = Date.now()): boolean =>
  isPlaceholderThreadTitle(thread.title) &&
  !thread.last_message_at &&
  !thread.session_id?.trim() &&
  now - timeOf(thread.created_at) >= STALE_AGE_MS

export const dropStaleEmptyThreads = <Thread extends Partial<AgentThread>>(
  threads: readonly Thread[],
  now = Date.now(),
): Thread[] => threads.filter((thread) => !isStaleEmptyThread(thread, now))

/** A thread that is listed already keeps its entry. */
export const upsertThread = <Thread extends Listed>(threads: readonly Thread[], thread: Thread): Thread[] =>
  sortThreadsByActivity(threads.some(({ id }) => id === thread.id) ? threads : [thread, ...threads])

const change = <Thread extends Listed>(
  threads: readonly Thread[],
  id: string,
  changes: Partial<AgentThread>,
): Thread[] => threads.map((thread) => (thread.id === id ? { ...thread, ...changes } : thread))

/** Something has happened there. What is told late takes nothing back. */
export const touchThread = <Thread extends ActivityTimes & { id: string }>(
  threads: readonly Thread[],
  id: string,
  time = new Date().toISOString(),
): Thread[] =>
  sortThreadsByActivity(
    threads.map((thread) =>
      thread.id === id && timeOf(time) >= timeOf(thread.last_message_at)
        ? { ...thread, last_message_at: time, updated_at: time }
        : thread,
    ),
  )

export const renameThreadInList = <Thread extends Listed>(
  threads: readonly Thread[],
  id: string,
  title: string,
): Thread[] => change(threads, id, { title })

/** The thread itself when it can be opened, else the first of the list, else a new one. */
export const resolveThreadId = (
  id: string | null | undefined,
  threads?: readonly Pick<AgentThread, 'id'>[],
): string => {
  const isReal = id && !isNewThreadId(id) && id !== 'main'
  if (isReal && (!threads || threads.some((thread) => thread.id === id))) return id
  return threads?.[0]?.id ?? NEW_THREAD_ID
}

/** Where this window alone remembers which thread the user had open last in the project. */
const lastThreadKey = (projectId: string): string => ownKey(`orvel:last-thread:${projectId}`)

export const saveLastThreadId = (projectId: string, threadId: string): void =>
  writeStored('sessionStorage', lastThreadKey(projectId), threadId)

export const readLastThreadId = (projectId: string): string | null =>
  readStored('sessionStorage', lastThreadKey(projectId))
