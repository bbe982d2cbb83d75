/** The git session that a thread works in: whose it is, where its agent runs, and what its state allows. */
import type { AgentThread, GitSessionStatus } from './records'

/** The git session in whose worktree the thread works. */
export const threadGitSessionId = (
  thread: Partial<Record<'reuse_git_session_id' | 'session_id', string | null>>,
): string | null => thread.reuse_git_session_id?.trim() || thread.session_id?.trim() || null

/** What the state of a session's worktree lets the user do. */
export const gitSessionActions = ({
  dirty_count = 0,
  ahead_count = 0,
}: Pick<GitSessionStatus, 'dirty_count' | 'ahead_count'>) => {
  const isDirty = dirty_count > 0
  return {
    showCommit: isDirty,
    showCommitAndPush: isDirty,
    showPush: !isDirty && ahead_count > 0,
    upstreamUnknown: false,
    statusError: false,
  }
}

export const displayBranchName = (branch: string): string => branch.trim().replace(/^orvel\//i, '')

export const asAgentType = (type: unknown) => (type === 'local' || type === 'cloud' ? type : undefined)

/** Where the agent of a git session runs: as the thread tells that began it, else one that continues it. */
export function sessionAgentType(
  threads: readonly AgentThread[],
  sessionId: string | null | undefined,
  fallback: AgentThread['agent_type'] = 'cloud',
): AgentThread['agent_type'] {
  const id = sessionId?.trim()
  if (!id) return fallback
  const onSession = threads.filter((thread) => threadGitSessionId(thread) === id)
  const owner = threads.find((thread) => thread.session_id?.trim() === id && asAgentType(thread.agent_type))
  const thread = owner ?? onSession.find((one) => !one.reuse_git_session_id) ?? onSession[0]
  return asAgentType(thread?.agent_type) ?? fallback
}
