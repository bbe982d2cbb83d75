/** The pull request of an agent's git session, with what the screen says of it. */
import type { PullRequest, PullRequestCommit, PullRequestFile } from '@/core/endpoints/project-git'
import { projectsApi } from '@/core/endpoints/projects'
import { messageOf } from '@/core/message-of'
import type { GitSession } from '@/core/records'
import { formatDateTime } from '@/core/time-text'

export interface SessionPullRequest {
  session: GitSession
  /**
   * Missing both when the session has none and when the request for it failed.
   */
  pullRequest?: PullRequest | undefined
  files: readonly PullRequestFile[]
  commits: readonly PullRequestCommit[]
  /**
   * Set only when the request for the commits failed; `commits` is empty then.
   */
  commitsError?: string | undefined
}

/** Fails only for the session itself: each other part may be missing. */
export async function loadSessionPullRequest(
  projectId: string,
  sessionId: string,
): Promise<SessionPullRequest> {
  // Not caught, so a failure here rejects the whole load, while the requests below each turn
  // theirs into a value.
  const session = await projectsApi.getGitSession(projectId, sessionId)
  // Either sign is enough to go on: a number without the status, or the status before a number is
  // known.
  if (!session.pr_number && session.status !== 'pr_open') return { session, files: [], commits: [] }
  const pullRequest = await projectsApi
    .getSessionPR(projectId, sessionId)
    .then((answer) => answer.pull_request)
    .catch(() => undefined)
  const files = await projectsApi
    .getSessionPRFiles(projectId, sessionId)
    .then((answer) => answer.files ?? [])
    .catch(() => [])
  // Unlike the files, commits that fail to load leave a message, so that an empty list can be told
  // from a failed request.
  const commits = await projectsApi
    .getSessionPRCommits(projectId, sessionId)
    .then((answer) => ({ commits: Array.isArray(answer.commits) ? answer.commits : [] }))
    .catch((failure: unknown) => ({
      commits: [],
      commitsError: messageOf(failure, 'Failed to fetch pull request commits'),
    }))
  return { session, pullRequest, files, ...commits }
}

/** What there is of it, of the record that GitHub gave and of the session's own. */
export function describePullRequest({ session, pullRequest }: Partial<SessionPullRequest>) {
  // With `||` an empty string falls through to the next source too, which `??` would let stand.
  const state = pullRequest?.state || session?.pr_state || 'open'
  // Being merged wins over being closed: a record with the state 'closed' and a `merged_at` date
  // comes out as 'merged', and so does a closed one whose session says 'merged'.
  const isMerged =
    [state, session?.pr_state].some((word) => word?.toLowerCase() === 'merged') ||
    Boolean(pullRequest?.merged_at)
  return {
    head: pullRequest?.head?.ref || session?.branch_name || 'session branch',
    base: pullRequest?.base?.ref || 'main',
    url: pullRequest?.url || session?.pr_url || undefined,
    state: isMerged ? 'merged' : state.toLowerCase(),
    isMerged,
    title: pullRequest?.title || session?.pr_title || 'Pull request',
    description: pullRequest?.body?.trim() ?? '',
  }
}

/**
 * Expects the lower-case state that `describePullRequest` gives. Each word other than 'merged' and
 * 'closed' reads as 'Open'.
 */
export const prStateLabel = (state: string): string => {
  if (state === 'merged') return 'Merged'
  return state === 'closed' ? 'Closed' : 'Open'
}

export function describeCommit({ author_login, author_name, authored_at, message, sha }: PullRequestCommit) {
  const author = author_login || author_name
  // Takes the first letters of at most two words: 'ana maria lópez' gives 'AM'. Doubled spaces
  // leave empty words, which have to go before `codePointAt(0)` can count on a character. Reading
  // code points keeps a character that takes two UTF-16 units whole.
  const initials = (author ?? '')
    .split(' ')
    .filter((word) => word !== '')
    .slice(0, 2)
    .map((word) => String.fromCodePoint(word.codePointAt(0)!).toUpperCase())
  return {
    author: author || 'Unknown',
    initials: initials.join('') || '?',
    time: formatDateTime(authored_at),
    subject: message?.split('\n', 1)[0]?.trim() || 'Empty commit message',
    shortSha: sha?.slice(0, 7),
  }
}
