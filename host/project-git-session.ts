/** Git work in the local worktree of an agent session. This version keeps no worktrees, and says so. */
import type { GitSessionRef, GitSessionStatus, RequestArgs } from './bridge'
import { assertSafeId } from './workspace-paths'

type Refused = { success: false; error: string }
type Backend = { apiBaseUrl: string }

async function refuse({ workspaceId, projectId, sessionId }: GitSessionRef): Promise<Refused> {
  assertSafeId('workspaceId', workspaceId)
  assertSafeId('projectId', projectId)
  assertSafeId('sessionId', sessionId)
  return { success: false, error: 'Local git sessions are not available in this version.' }
}

export const draftLocalGitSessionPR = (options: RequestArgs<'gitSessionDraftPR'>[0]) => refuse(options)

export const pushLocalGitSessionBranch = (options: RequestArgs<'gitSessionPushBranch'>[0] & Backend) =>
  refuse(options)

export const statusLocalGitSession = (
  options: GitSessionRef & {
    authenticatedCloneUrl?: string
    defaultBranch?: string
    allowBaseAheadFallback?: boolean
  },
): Promise<GitSessionStatus> => refuse(options)

export const dirtyDiffLocalGitSession = (options: GitSessionRef) => refuse(options)

export const readLocalGitSessionFileAtHead = (options: RequestArgs<'gitSessionReadFileAtHead'>[0]) =>
  refuse(options)

export const restoreLocalGitSessionPath = (options: RequestArgs<'gitSessionRestorePath'>[0]) =>
  refuse(options)

export const commitLocalGitSession = (options: RequestArgs<'gitSessionCommit'>[0]) => refuse(options)

export const commitAndPushLocalGitSession = (options: RequestArgs<'gitSessionCommitAndPush'>[0] & Backend) =>
  refuse(options)

export const renameLocalGitSessionBranch = (options: RequestArgs<'gitSessionRenameBranch'>[0]) =>
  refuse(options)

export const checkoutLocalGitRef = (options: RequestArgs<'gitSessionCheckoutRef'>[0] & Backend) =>
  refuse(options)

/** Short-lived credentials of the backend for the repository behind a project. */
export async function fetchLocalCloneCredentials(
  apiBaseUrl: string,
  projectId: string,
  authToken: string,
  workspaceId: string,
): Promise<{ authenticated_clone_url?: string }> {
  const project = `${apiBaseUrl}/api/projects/${encodeURIComponent(projectId)}`
  const response = await fetch(`${project}/git/local-clone-credentials`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${authToken}`, 'X-Orvel-Company-Id': workspaceId },
  })
  if (!response.ok) throw new Error(`local-clone-credentials failed: ${response.status}`)
  return response.json()
}
