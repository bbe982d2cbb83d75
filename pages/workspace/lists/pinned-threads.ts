/** The threads and channels that the user keeps at the top of the sidebar, for each account and workspace. */
import { useEffect, useLayoutEffect, useMemo } from 'react'
import { useProjects, useTopics } from '@/core/data/shared-lists'
import { isRecord } from '@/core/json-record'
import { onStoredElsewhere, readStoredList, writeStoredValue } from '@/core/page-storage'
import type { AgentThread, Topic } from '@/core/records'
import { createAtomStore } from '@/core/stores/atom-store'
import { PINNED_THREADS_KEY } from '../layout-constants'
import { activeThreads, useProjectAgents } from './project-threads'
import { useWorkspaceKey } from '../workspace-key'

export interface PinnedThreadEntry {
  threadId: string
  threadType: 'topic' | 'agent'
  /** Only agent threads have one. */
  projectId?: string | undefined
  /** The agent thread as it was last listed, for as long as its list can't be read. */
  lastSeen?: Pick<AgentThread, 'title' | 'agent_type' | 'session_id'> | undefined
  /** Milliseconds since the epoch. */
  pinnedAt: number
}

/** A pin with the channel or thread that it names. */
type ResolvedPinnedThread =
  | { entry: PinnedThreadEntry; topic: Topic }
  | { entry: PinnedThreadEntry; thread: AgentThread; projectName: string }

const isEntry = (stored: unknown): stored is PinnedThreadEntry => {
  if (!isRecord(stored)) return false
  const { threadId, threadType, pinnedAt } = stored as Partial<PinnedThreadEntry>
  return (
    typeof threadId === 'string' &&
    (threadType === 'topic' || threadType === 'agent') &&
    typeof pinnedAt === 'number'
  )
}

export const readPinnedThreads = (storageKey: string): PinnedThreadEntry[] =>
  readStoredList('localStorage', storageKey).filter(isEntry)

const pins = createAtomStore<{ storageKey: string; entries: readonly PinnedThreadEntry[] }>(() => ({
  storageKey: PINNED_THREADS_KEY,
  entries: [],
}))

type Entries = readonly PinnedThreadEntry[]

/** Changes what is stored, where another window may have pinned something meanwhile. */
function changePins(change: (entries: Entries) => Entries): void {
  const { storageKey } = pins.getState()
  const entries = change(readPinnedThreads(storageKey))
  pins.setState({ entries })
  writeStoredValue('localStorage', storageKey, entries)
}

const keepPins = (isKept: (entry: PinnedThreadEntry) => boolean): void => {
  if (!pins.getState().entries.every(isKept)) changePins((entries) => entries.filter(isKept))
}

export const unpinThread = (threadId: string): void => keepPins((entry) => entry.threadId !== threadId)

export const usePinnedThreadIds = (): ReadonlySet<string> => {
  const { entries } = pins()
  return useMemo(() => new Set(entries.map(({ threadId }) => threadId)), [entries])
}

function threadLastSeen({ threadId, projectId = '', lastSeen, pinnedAt }: PinnedThreadEntry) {
  if (!isRecord(lastSeen) || typeof lastSeen.title !== 'string') return undefined
  const time = new Date(pinnedAt).toISOString()
  const thread = { id: threadId, project_id: projectId, thread_type: 'agent', created_by: '', ...lastSeen }
  return { ...thread, created_at: time, updated_at: time, last_message_at: time } as AgentThread
}

/** The entries with their threads as they are listed now; the same ones when nothing has changed. */
const withLastSeen = (entries: Entries): Entries => {
  const seen = entries.map((entry) => {
    const thread = activeThreads.of(entry.projectId ?? '').find(({ id }) => id === entry.threadId)
    if (!thread || thread.title === entry.lastSeen?.title) return entry
    const { title, agent_type, session_id } = thread
    return { ...entry, lastSeen: { title, agent_type, session_id } }
  })
  return seen.some((entry, index) => entry !== entries[index]) ? seen : entries
}

export function togglePin(thread: Omit<PinnedThreadEntry, 'pinnedAt'>): void {
  const isPinned = pins.getState().entries.some(({ threadId }) => threadId === thread.threadId)
  if (isPinned) unpinThread(thread.threadId)
  else changePins((entries) => withLastSeen([...entries, { ...thread, pinnedAt: Date.now() }]))
}

/** What was pinned first comes first. A pin whose thread isn't listed is left out. */
export function useResolvedPinnedThreads(): readonly ResolvedPinnedThread[] {
  const { entries } = pins()
  const { topics } = useTopics()
  const { projects } = useProjects()
  const threadsByProject = useProjectAgents()
  return useMemo(
    () =>
      entries
        .toSorted((a, b) => a.pinnedAt - b.pinnedAt)
        .flatMap((entry): ResolvedPinnedThread[] => {
          const { threadId, threadType, projectId = '' } = entry
          if (threadType === 'topic') {
            const topic = topics.find(({ id }) => id === threadId)
            return topic ? [{ entry, topic }] : []
          }
          const listed = threadsByProject[projectId]
          const thread = listed ? listed.find(({ id }) => id === threadId) : threadLastSeen(entry)
          const projectName = projects.find(({ id }) => id === projectId)?.name ?? ''
          return thread ? [{ entry, thread, projectName }] : []
        }),
    [entries, topics, projects, threadsByProject],
  )
}

/**
 * Reads the pins of the present workspace, which other windows change too, and forgets those whose thread or channel
 * is gone. That is known only once the threads of every project and the channels have been read: a read that failed
 * says nothing.
 */
export function usePinnedThreadsUpkeep(areThreadsLoaded: boolean): void {
  const storageKey = useWorkspaceKey(PINNED_THREADS_KEY)
  useLayoutEffect(() => {
    const read = () => pins.setState({ storageKey, entries: readPinnedThreads(storageKey) })
    read()
    return onStoredElsewhere(storageKey, read)
  }, [storageKey])

  const { topics, isSuccess } = useTopics()
  const isLoaded = areThreadsLoaded && isSuccess
  useEffect(() => {
    if (!isLoaded) return
    keepPins(({ threadId, threadType }) =>
      threadType === 'topic'
        ? topics.some(({ id }) => id === threadId)
        : activeThreads.projectOf(threadId) !== undefined,
    )
    if (withLastSeen(pins.getState().entries) !== pins.getState().entries) changePins(withLastSeen)
  }, [isLoaded, topics])
}
