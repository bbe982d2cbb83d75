/*
 * Gathers threads under the git session in which they work. A group is made for each session
 * first, then the threads are pushed in by order of activity, so that the first agent of a group
 * is its newest. The sorting of the groups relies on that. Threads that match no session go into a
 * group of their own.
 */
import { threadGitSessionId } from '@/core/git-sessions'
import type { AgentThread, GitSession, GitSessionState } from '@/core/records'
import { sortThreadsByActivity, threadActivityTime } from '@/core/threads'
import { isPrEligibleStatus } from '@/projects/pull-requests/pull-requests'

/** The threads that work in one worktree, the newest activity first. */
export interface WorktreeGroup {
  key: string
  label: string
  /** None for threads whose worktree is gone. */
  canonicalSessionId: string | null
  status: GitSessionState | null
  agents: AgentThread[]
  mergeApplicable: boolean
  createAgentApplicable: boolean
  defaultExpanded: boolean
}

/**
 * A blank branch name or title counts as none. With neither, the session 'aaaaaaaa-1' is labelled
 * 'Worktree aaaaaaaa'.
 */
const groupOfSession = (session: GitSession): WorktreeGroup => ({
  key: session.session_id,
  label:
    session.branch_name?.trim() || session.pr_title?.trim() || `Worktree ${session.session_id.slice(0, 8)}`,
  canonicalSessionId: session.session_id,
  status: session.status,
  agents: [],
  mergeApplicable: isPrEligibleStatus(session.status),
  createAgentApplicable: true,
  defaultExpanded: true,
})

/**
 * An empty group gives 0, which puts it behind those that have threads.
 */
const lastActivity = ({ agents: [newest] }: WorktreeGroup): number =>
  newest ? threadActivityTime(newest) : 0

/** The worktree with the newest activity first; threads without one come last, under "Unavailable". */
export function groupThreadsByWorktree({
  threads,
  gitSessions,
}: {
  threads: readonly AgentThread[]
  gitSessions: readonly GitSession[]
}): WorktreeGroup[] {
  // Sessions with an empty id are left out, so the '' that stands in for a thread without a
  // session can't match one.
  const groups = new Map(
    gitSessions.filter(({ session_id }) => session_id).map((one) => [one.session_id, groupOfSession(one)]),
  )
  const unavailable: WorktreeGroup = {
    key: 'unavailable',
    label: 'Unavailable',
    canonicalSessionId: null,
    status: null,
    agents: [],
    mergeApplicable: false,
    createAgentApplicable: false,
    defaultExpanded: true,
  }
  for (const thread of sortThreadsByActivity(threads))
    (groups.get(threadGitSessionId(thread) ?? '') ?? unavailable).agents.push(thread)

  // A discarded worktree stays listed for as long as it has threads.
  const available = [...groups.values()]
    .filter(({ agents, status }) => agents.length > 0 || status !== 'discarded')
    .sort((a, b) => lastActivity(b) - lastActivity(a))
  return unavailable.agents.length > 0 ? [...available, unavailable] : available
}
