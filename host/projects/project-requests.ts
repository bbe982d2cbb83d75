/** The bridge's project files and git sessions: what the host adds to the page's request before it runs. */
import type { Host } from '../host'
import { getApiBaseUrl } from '../settings'
import { fetchLocalCloneCredentials } from './clone-credentials'
import { listProjectFilesLocal, readProjectFile, writeProjectFile } from './local-files'
import { syncProjectFiles } from './project-files-sync'
import { asOffered, statusLocalGitSession } from './project-git-session'
import { draftLocalGitSessionPR } from './pull-request-draft'
import { dirtyDiffLocalGitSession } from './session-changes'
import { checkoutLocalGitRef } from './session-checkout'
import { commitLocalGitSession, renameLocalGitSessionBranch } from './session-commit'
import { readLocalGitSessionFileAtHead, restoreLocalGitSessionPath } from './session-files'
import { commitAndPushLocalGitSession, pushLocalGitSessionBranch } from './session-push'
import { sessionWorktreePath } from './session-worktree'

/**
 * `as const` keeps `success` the literal `false`, which the answer types need to tell a failure
 * from a success.
 */
const unconfigured = { success: false, error: 'API base URL not configured' } as const

/**
 * Call it once the host has its bridge. The handlers keep the host itself and read the base URL
 * and `localAgents` from it at each request, so what is set on it after registration still counts.
 */
export function registerProjectRequests(host: Host): void {
  const { bridge } = host

  bridge.trustedHandle('projectFilesSync', (_, options) => {
    const apiBaseUrl = getApiBaseUrl(host)
    // The answer of a sync also carries counts, so the failure states them as zero.
    if (!apiBaseUrl) return { ...unconfigured, downloaded: 0, skipped: 0, deleted: 0 }
    const { workspaceId, projectId, fileSystemType } = options
    console.log(
      `[project-files] sync workspace=${workspaceId} project=${projectId} type=${fileSystemType ?? 'regular'}`,
    )
    return syncProjectFiles({ ...options, apiBaseUrl })
  })
  // From here to the branch renaming, the options go on as the page sent them and no base URL is
  // looked up, so these requests are not refused when no backend is configured.
  bridge.trustedHandle('projectFilesRead', (_, options) => readProjectFile(options))
  bridge.trustedHandle('projectFilesWrite', (_, options) => writeProjectFile(options))
  bridge.trustedHandle('projectFilesList', (_, options) => listProjectFilesLocal(options))

  bridge.trustedHandle('gitSessionDraftPR', (_, options) => draftLocalGitSessionPR(options))
  bridge.trustedHandle('gitSessionDirtyDiff', (_, options) => dirtyDiffLocalGitSession(options))
  bridge.trustedHandle('gitSessionReadFileAtHead', (_, options) => readLocalGitSessionFileAtHead(options))
  bridge.trustedHandle('gitSessionRestorePath', (_, options) => restoreLocalGitSessionPath(options))
  bridge.trustedHandle('gitSessionCommit', (_, options) => commitLocalGitSession(options))
  bridge.trustedHandle('gitSessionRenameBranch', (_, options) => renameLocalGitSessionBranch(options))
  // Wraps work that needs the backend into a handler. The page's type leaves `apiBaseUrl` out, and
  // the host's value is spread last, so it wins even if the request carries one. The cast is there
  // because TypeScript can't see that a generic type without a key, plus that key, is the whole
  // type again.
  const withBackend =
    <Options, Answer>(work: (options: Options) => Answer) =>
    (_: unknown, options: Omit<Options, 'apiBaseUrl'>) => {
      const apiBaseUrl = getApiBaseUrl(host)
      return apiBaseUrl ? work({ ...options, apiBaseUrl } as Options) : unconfigured
    }
  bridge.trustedHandle('gitSessionPushBranch', withBackend(pushLocalGitSessionBranch))
  bridge.trustedHandle('gitSessionCommitAndPush', withBackend(commitAndPushLocalGitSession))
  bridge.trustedHandle('gitSessionCheckoutRef', withBackend(checkoutLocalGitRef))

  // `authToken` is split off here so that neither the agents nor the local count receive it.
  // Credentials come first, then one of the two answers, and last the adjustment for the page.
  bridge.trustedHandle('gitSessionStatus', async (_, { authToken, ...options }) => {
    sessionWorktreePath(options) // Fails for a bad id, whoever answers.
    const apiBaseUrl = getApiBaseUrl(host)
    // A URL that the page sent itself is kept. Without a token or a base URL there is nothing to
    // ask with, and the status goes on without credentials.
    if (!options.authenticatedCloneUrl && authToken && apiBaseUrl)
      try {
        const credentials = await fetchLocalCloneCredentials({ ...options, authToken, apiBaseUrl })
        // `options` is the rest of the destructuring and so an object of its own: setting the URL
        // leaves the page's request as it was.
        options.authenticatedCloneUrl = credentials.authenticated_clone_url
      } catch {
        // The status is then counted without a fetch.
      }
    // `??` looks at whether a promise came back, not at what it holds. The local count runs when
    // there is no `localAgents` or it returns nothing, but not when its promise later fails or
    // answers `success: false`.
    const status = host.localAgents?.requestGitSessionStatus(options) ?? statusLocalGitSession(options)
    // The options still hold `branchName`, against whose published state the commits are counted
    // again.
    return asOffered(await status, options)
  })
}
