/** How a session's branch becomes a pull request: drafted from its history, pushed, then made by the backend. */
import { projectsApi } from '@/core/endpoints/projects'
import type { GitSession } from '@/core/records'
import { recordHasOpenPr } from '@/projects/pull-requests/pull-requests'
import { type GitSessionTarget, pushToken, succeeded, worktreeHost, worktreeRef } from './git-session-target'
import { forgetPush, notePush, tellPush } from './pushed-branches'

/**
 * A `PullRequestDraft` extends this, so a draft can be handed to `createPullRequest` as it is, or
 * with its title and body edited.
 */
interface PullRequestOrder {
  title: string
  body: string
  headBranch: string
  headCommitSha: string
  changedFilesCount: number
}

interface PullRequestDraft extends PullRequestOrder {
  commitsAhead: number
  isByAI: boolean
  /** Something the user should know before the request is made. */
  warning: string | null
}

/**
 * The order of the tests decides: a message with both "push" and "403" gets the permission text,
 * not "Push failed". Case is ignored for matching, but the message is passed on as it came.
 */
export function describePrError(message: string): string {
  const text = message.toLowerCase()
  if (text.includes('403') || text.includes('forbidden'))
    return 'Push denied (403). Check GitHub App permissions for this repository.'
  if (text.includes('push')) return `Push failed: ${message}`
  return text.includes('pr') || text.includes('pull request')
    ? `Could not create pull request: ${message}`
    : message
}

const NO_COMMITS =
  'No commits ahead of the base branch yet. Commit your changes first, then create a pull request.'

type Fields = Record<string, unknown>

/**
 * The first string that isn't blank, untrimmed, or '' if there is none: `textOf(null, ' ', 'fix')`
 * gives 'fix'.
 */
const textOf = (...values: unknown[]): string =>
  values.find((value): value is string => typeof value === 'string' && value.trim() !== '') ?? ''
/**
 * Zero counts as known, so `countOf(undefined, 0, 3)` gives 0 and not 3.
 */
const countOf = (...values: unknown[]): number =>
  values.find((value): value is number => typeof value === 'number') ?? 0

/** Each field from the first record that knows it. */
function draftOf(target: GitSessionTarget, known: Fields[], session: GitSession): PullRequestDraft {
  // Title, body, warning and `isByAI` come from the first record alone. Counts and head fields may
  // come from a later one, so the order of `known` says whose word goes first.
  const [answer = {}] = known
  const all = (field: string) => known.map((record) => record[field])
  return {
    title: textOf(answer.title).trim() || `Agent session: ${target.sessionId}`,
    body: textOf(answer.body),
    commitsAhead: countOf(...all('commits_ahead')),
    changedFilesCount: countOf(...all('changed_files_count')),
    // So git names a worktree that stands on no branch. Pushed, it would be a branch of that name.
    headBranch: textOf(...all('head_branch').filter((name) => name !== 'HEAD'), session.branch_name),
    headCommitSha: textOf(...all('head_commit_sha'), session.head_commit_sha),
    isByAI: answer.used_llm === true,
    warning: textOf(answer.warning) || null,
  }
}

/**
 * With a desktop host, the branch is first read on this computer and the findings go to the
 * backend as context. Without one, the backend gets an empty object and drafts from what it has
 * itself.
 */
export async function draftPullRequest(
  target: GitSessionTarget,
  session: GitSession,
): Promise<PullRequestDraft> {
  const { projectId, sessionId, defaultBranch } = target
  const draftLocally = worktreeHost(target)?.gitSessionDraftPR
  const local = draftLocally
    ? succeeded(
        await draftLocally({ ...worktreeRef(target), baseBranch: defaultBranch }),
        'Local draft failed',
      )
    : null
  // A count of 0 and a missing count both end here, before the backend is asked. The caller still
  // gets a full draft, with the reason in `warning` instead of an error.
  if (local && !local.changed_files_count)
    return { ...draftOf(target, [{ ...local }], session), isByAI: false, warning: NO_COMMITS }
  const context = local && {
    base_branch: local.base_branch || defaultBranch,
    head_branch: local.head_branch,
    commits_log: local.commits_log,
    name_status: local.name_status,
    diff_stat: local.diff_stat,
    changed_files_count: local.changed_files_count,
    commits_ahead: local.commits_ahead,
    head_commit_sha: local.head_commit_sha,
  }
  const answer = await projectsApi.draftSessionPR(projectId, sessionId, context ?? {})
  // The backend's answer goes before the local findings, and `draftOf` turns to the session's own
  // fields last. If the answer lacks `commits_ahead` and the local draft says 3, the result is 3.
  return draftOf(target, [answer, context ?? {}], session)
}

/**
 * Resolves once an open pull request exists, even if this call's own request failed. A failed
 * local push throws before the backend is asked.
 */
export async function createPullRequest(
  target: GitSessionTarget,
  { title, body, headBranch, changedFilesCount, headCommitSha }: PullRequestOrder,
): Promise<void> {
  const pushLocally = worktreeHost(target)?.gitSessionPushBranch
  if (pushLocally) {
    const authToken = await pushToken()
    // Checked before the note and the push, so that a nameless branch leaves no trace of either.
    if (!headBranch) throw new Error('Missing session branch name')
    const push = { ...worktreeRef(target), branchName: headBranch, authToken }
    // Noted before the push, because the page may close while it runs. If the push fails the note
    // stays, and `useGitSession` passes it on only when no commits are ahead.
    notePush(target, headBranch)
    succeeded(await pushLocally(push), 'Failed to push session branch')
  }
  const { projectId, sessionId } = target
  try {
    await projectsApi.createSessionPR(projectId, sessionId, {
      title: title.trim(),
      body: body.trim(),
      branch_pushed: pushLocally !== undefined,
      changed_files_count: changedFilesCount,
      head_commit_sha: headCommitSha,
      head_branch: headBranch,
    })
  } catch (error) {
    // An answer that got lost, now or at an earlier try, leaves a request that the next one is refused for.
    const session = await projectsApi.getGitSession(projectId, sessionId).catch(() => null)
    // A session with an open pull request makes the failure count as success. If the session can't
    // be read either, `session` is null and the first error is thrown on.
    if (!session || !recordHasOpenPr(session)) {
      await tellPush(target).catch(() => {}) // The next look at the session tries again.
      throw error
    }
  }
  // The request has already told the backend of the branch, so the note has done its work. On the
  // throwing path `tellPush` drops the note itself, and only after the backend has accepted it.
  forgetPush(target)
}
