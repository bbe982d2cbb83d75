/** The git session of an agent thread: where it lives, and what is known of it. */
import { getPageAccessToken } from '@/core/accounts/auth-state'
import { desktopBridge, type PageBridge } from '@/core/desktop/bridge'
import { projectsApi } from '@/core/endpoints/projects'
import type { GitSession, GitSessionStatus, Project } from '@/core/records'
import {
  hasOpenPr,
  isPrClosedOrMerged,
  isPrEligibleStatus,
  recordHasOpenPr,
} from '@/projects/pull-requests/pull-requests'

export interface GitSessionTarget {
  workspaceId: string
  projectId: string
  sessionId: string
  /** The agent runs on its user's computer: there is the worktree. */
  isLocal: boolean
  defaultBranch: string
}

export const defaultBranchOf = (project: Project | null): string =>
  project?.git_binding?.default_branch?.trim() || 'main'

/** The host that has the worktree on this computer; none for a session that the backend keeps. */
export const worktreeHost = ({ isLocal }: Pick<GitSessionTarget, 'isLocal'>): PageBridge | undefined =>
  isLocal ? desktopBridge() : undefined

export const worktreeRef = ({ workspaceId, projectId, sessionId }: GitSessionTarget) => ({
  workspaceId,
  projectId,
  sessionId,
})

/** The answer of the desktop's host, unless it tells of a failure. */
export function succeeded<Answer extends { success: true }>(
  answer: Answer | { success: false; error: string },
  failure: string,
): Answer {
  if (!answer.success) throw new Error(answer.error || failure)
  return answer
}

export async function pushToken(): Promise<string> {
  const token = await getPageAccessToken().catch(() => '')
  if (!token) throw new Error('Missing auth token for git push')
  return token
}

/** Whether the session may hold changes that somebody wants to commit, push or review. */
export const isWorkedIn = ({ status, pr_number }: Pick<GitSession, 'status' | 'pr_number'>): boolean =>
  isPrEligibleStatus(status) || Boolean(pr_number)

/** After a pull request has ended, only what came since then counts as new. */
export function aheadBase(session: GitSession, defaultBranch: string): string {
  const base = session.base_commit_sha?.trim()
  const hasEnded = !recordHasOpenPr(session) && isPrClosedOrMerged(session.pr_state)
  return (hasEnded && base) || defaultBranch
}

export async function readGitStatus(
  target: GitSessionTarget,
  session: GitSession,
): Promise<GitSessionStatus> {
  const readLocally = worktreeHost(target)?.gitSessionStatus
  if (!readLocally) return projectsApi.getGitSessionStatus(target.projectId, target.sessionId)
  const authToken = await getPageAccessToken().catch(() => '')
  const { status, pr_number: prNumber, pr_state: prState, branch_name: branchName } = session
  return readLocally({
    ...worktreeRef(target),
    ...(branchName && { branchName }),
    ...(authToken && { authToken }),
    defaultBranch: aheadBase(session, target.defaultBranch),
    allowBaseAheadFallback: !hasOpenPr({ status, prNumber, prState }),
  })
}
