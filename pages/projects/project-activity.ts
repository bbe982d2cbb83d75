/**
 * What goes on in projects, and their order by it. Lists of threads come as the shell keeps them, the newest
 * activity first.
 */
import type { AgentThread, Project } from '@/core/records'
import { formatDayLabel } from '@/core/time-text'
import {
  dropStaleEmptyThreads,
  isStaleEmptyThread,
  threadActivityTime,
  threadDisplayTitle,
} from '@/core/threads'

type Threads = readonly AgentThread[]
type ThreadIds = ReadonlySet<string>
type ThreadsByProject = Readonly<Record<string, Threads>>

export interface ProjectStatusLine {
  kind: 'review' | 'running' | 'idle'
  text: string
  /** None without a thread. */
  lastActivityAt: string | null
}

/** Threads that were opened and never used don't count. */
const newestThread = (threads: Threads | undefined): AgentThread | undefined =>
  threads?.find((thread) => !isStaleEmptyThread(thread))

const lastActivityAt = (thread: AgentThread): string => thread.last_message_at ?? thread.updated_at

/** Ends the line of a project in which something waits for people. */
export const NEEDS_REVIEW = ' needs review'

export function projectStatusLine(
  threads: Threads,
  runningIds: ThreadIds,
  pendingApprovalIds: ThreadIds,
): ProjectStatusLine {
  const newest = newestThread(threads)
  const line = { lastActivityAt: newest ? lastActivityAt(newest) : null }
  const waiting = threads.find(({ id }) => pendingApprovalIds.has(id))
  if (waiting) return { ...line, kind: 'review', text: threadDisplayTitle(waiting.title) + NEEDS_REVIEW }
  const running = threads.find(({ id }) => runningIds.has(id))
  if (running) return { ...line, kind: 'running', text: threadDisplayTitle(running.title) }
  return { ...line, kind: 'idle', text: newest ? threadDisplayTitle(newest.title) : '' }
}

/** Personal projects first, then the newest activity; archived projects are left out. */
export function sortProjectsByActivity(
  projects: readonly Project[],
  threadsByProject: ThreadsByProject,
): Project[] {
  const timed = projects.flatMap((project) => {
    if (project.status === 'archived') return []
    const newest = newestThread(threadsByProject[project.id])
    return [{ project, time: Date.parse((newest ? lastActivityAt(newest) : project.updated_at) ?? '') || 0 }]
  })
  return timed
    .sort((a, b) => Number(b.project.is_personal) - Number(a.project.is_personal) || b.time - a.time)
    .map(({ project }) => project)
}

/** Each with its heading; the order of the threads stays. */
export const groupThreads = (threads: Threads, activeIds: ThreadIds) => {
  const headingOf = (thread: AgentThread) => {
    if (activeIds.has(thread.id)) return 'Active'
    return formatDayLabel(threadActivityTime(thread)) === 'Today' ? 'Today' : 'Earlier'
  }
  const headings = threads.map(headingOf)
  return ['Active', 'Today', 'Earlier'].map((heading) => ({
    heading,
    threads: threads.filter((_, place) => headings[place] === heading),
  }))
}

/** The threads of these ids, wherever they are, each with its project. */
export function activeProjectThreads(
  projects: readonly Project[],
  threadsByProject: ThreadsByProject,
  threadIds: ThreadIds,
  limit = 5,
): { thread: AgentThread; project: Project }[] {
  const found = projects.flatMap((project) => {
    const threads = (threadsByProject[project.id] ?? []).filter(({ id }) => threadIds.has(id))
    return dropStaleEmptyThreads(threads).map((thread) => ({ thread, project }))
  })
  return found.sort((a, b) => threadActivityTime(b.thread) - threadActivityTime(a.thread)).slice(0, limit)
}
