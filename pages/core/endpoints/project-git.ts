/** The git side of a project: the part of `projectsApi` that deals with repositories and their sessions. */
import { errorStatus } from '../api/errors'
import type { GitActionAnswer, GitSession, GitSessionStatus } from '../records'
import { at, get, listBelow, patch, post } from './operation'

/**
 * These names travel in the body to one shared address. Four of them have a method of their own
 * below, which unwraps the answer; the others go through projectGitAction.
 */
export type GitActionName =
  | 'draft_pull_request'
  | 'create_pull_request'
  | 'merge_local'
  | 'discard_session'
  | 'list_directory'
  | 'read_file'
  | 'write_file'
  | 'create_folder'
  | 'delete_path'
  | 'move_path'
  | 'restore_path'
  | 'file_statuses'
  | 'dirty_diff'
  | 'detect_changes'
  | 'commit'
  | 'push'

/**
 * Sent as it stands as the JSON body, so a session or payload that is undefined disappears from
 * the request.
 */
export interface GitAction {
  action: GitActionName
  /** Absent for an action on the project's main branch. */
  session_id?: string
  payload?: Record<string, unknown>
}

export interface PullRequest {
  number: number
  title: string
  body: string
  state: string
  merged_at?: string | null
  url: string
  head: { ref: string }
  base: { ref: string }
}

export interface PullRequestFile {
  filename: string
  status: string
  additions?: number | null
  deletions?: number | null
  /** None for binary and very large files. */
  patch?: string | null
}

/**
 * Any field may be missing or null, the sha included, so a list of commits needs another key to
 * fall back on.
 */
export interface PullRequestCommit {
  sha?: string | null
  message?: string | null
  author_login?: string | null
  author_name?: string | null
  authored_at?: string | null
  url?: string | null
}

/**
 * Without null and undefined, because resultOf puts an empty record in their place.
 */
type Result = NonNullable<GitActionAnswer['result']>

/**
 * The one way to the action address for the methods of this table. The timeout is passed on only
 * by the merge; the other actions keep the default of post.
 */
const sendAction = (projectId: string, action: GitAction, options?: { timeoutMs: number }) =>
  post<GitActionAnswer>(at`/projects/${projectId}/git/action`, action, options)

/**
 * An action can fail within a request that succeeded, so "ok" has to be looked at apart from the
 * HTTP status. An empty error text falls back to the given sentence as well, which is why this is
 * || and not ??. Success without a result gives an empty record.
 */
const resultOf = (answer: GitActionAnswer, failure: string): Result => {
  if (!answer.ok) throw new Error(answer.error || failure)
  return answer.result ?? {}
}

/**
 * Five minutes, for local merges alone.
 */
const MERGE_TIMEOUT_MS = 300_000

export const projectGitTable = {
  getLocalCloneCredentials: (projectId: string) =>
    post<Record<string, unknown>>(at`/projects/${projectId}/git/local-clone-credentials`),
  reprovisionGit: (projectId: string) => post(at`/projects/${projectId}/git/reprovision`),
  // Hands back the whole answer without looking at "ok". A caller has to check that itself, unlike
  // with the session methods below, which throw.
  projectGitAction: (projectId: string, action: GitAction) => sendAction(projectId, action),

  // Takes a bare list or null and gives it back under "sessions"; null becomes an empty list.
  listGitSessions: async (projectId: string) =>
    listBelow('sessions')(await get<GitSession[] | null>(at`/projects/${projectId}/git/sessions`)),
  getGitSession: (projectId: string, sessionId: string) =>
    get<GitSession>(at`/projects/${projectId}/git/sessions/${sessionId}`),
  getGitSessionStatus: (projectId: string, sessionId: string) =>
    get<GitSessionStatus>(at`/projects/${projectId}/git/sessions/${sessionId}/status`),
  renameGitSessionBranch: (
    projectId: string,
    sessionId: string,
    branch: { branch_name: string; branch_renamed_locally: boolean },
  ) => patch<GitSession>(at`/projects/${projectId}/git/sessions/${sessionId}`, branch),
  // Without a diff an empty record is still sent as the body.
  draftSessionCommitMessage: (projectId: string, sessionId: string, diff: Record<string, unknown> = {}) =>
    post<{ message: string; used_llm?: boolean }>(
      at`/projects/${projectId}/git/sessions/${sessionId}/commit-message/draft`,
      diff,
    ),
  commitAndPushSession: (projectId: string, sessionId: string, commit: Record<string, unknown> = {}) =>
    post(at`/projects/${projectId}/git/sessions/${sessionId}/commit-push`, commit),

  getSessionPR: (projectId: string, sessionId: string) =>
    get<{ pull_request: PullRequest }>(at`/projects/${projectId}/git/sessions/${sessionId}/pull-request`),
  getSessionPRFiles: (projectId: string, sessionId: string) =>
    get<{ files: PullRequestFile[] }>(
      at`/projects/${projectId}/git/sessions/${sessionId}/pull-request/files`,
    ),
  getSessionPRCommits: (projectId: string, sessionId: string) =>
    get<{ commits: PullRequestCommit[] }>(
      at`/projects/${projectId}/git/sessions/${sessionId}/pull-request/commits`,
    ),
  // Rejects both when the request fails and when the answer says that the action did. Without a
  // payload an empty record is sent.
  draftSessionPR: async (projectId: string, sessionId: string, payload: Record<string, unknown> = {}) =>
    resultOf(
      await sendAction(projectId, { action: 'draft_pull_request', session_id: sessionId, payload }),
      'Failed to draft pull request',
    ),
  createSessionPR: async (projectId: string, sessionId: string, payload: Record<string, unknown> = {}) =>
    resultOf(
      await sendAction(projectId, { action: 'create_pull_request', session_id: sessionId, payload }),
      'Failed to create pull request',
    ),
  // Sends no payload at all, where the draft and create actions send an empty one.
  discardSession: async (projectId: string, sessionId: string) =>
    resultOf(
      await sendAction(projectId, { action: 'discard_session', session_id: sessionId }),
      'Failed to discard session',
    ),

  /** Merge conflicts are an answer, not a failure: status "conflict" with the paths in question. */
  mergeSessionLocal: async (projectId: string, sessionId: string, payload: Record<string, unknown> = {}) => {
    // Built outside the try, which guards the sending and the unwrapping alone.
    const merge: GitAction = { action: 'merge_local', session_id: sessionId, payload }
    try {
      // The error that resultOf throws for an answer with "ok" false lands in the catch below too.
      // It carries no status of 409, so it is thrown on unchanged.
      return resultOf(await sendAction(projectId, merge, { timeoutMs: MERGE_TIMEOUT_MS }), 'Merge failed')
    } catch (failure) {
      // Only a conflict is turned into a result; timeouts, refusals and other failures still reach
      // the caller as errors.
      if (errorStatus(failure) !== 409) throw failure
      // The body of a 409 may be missing, hence the empty record to take apart. A 409 with no body
      // gives status "conflict", no paths and an undefined error.
      const { result, error } = ((failure as { body?: unknown }).body ?? {}) as Partial<GitActionAnswer>
      // A status that the service names wins over "conflict", unless it is empty. The list of
      // paths is present in either case, so callers can loop over it without a check.
      return { status: result?.status || 'conflict', conflicts: result?.conflicts ?? [], error }
    }
  },
}
