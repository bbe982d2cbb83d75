/** Work with a remote whose address never carries a token. */
import { git, gitOk } from './git'
import { type InstallationAuth, parseInstallationAuthUrl } from './installation-auth'

/** A push address of the user's own, with keys of theirs, no longer applies afterwards. */
export async function setScrubbedRemoteUrls(
  worktree: string,
  remote: string,
  scrubbedUrl: string,
): Promise<void> {
  await git(worktree, ['remote', 'set-url', remote, scrubbedUrl]).catch(async (error) => {
    // An agent may have removed or renamed it, and a power cut may have emptied the repository's settings.
    if (!(await gitOk(worktree, ['remote', 'add', remote, scrubbedUrl]))) throw error
  })
  await git(worktree, ['remote', 'set-url', '--push', remote, scrubbedUrl]).catch(() => {}) // Pushes name the address.
}

export async function withInstallationRemote<Result>(
  worktree: string,
  remote: string,
  authenticatedCloneUrl: string,
  fn: (auth: InstallationAuth) => Promise<Result>,
): Promise<Result> {
  const auth = parseInstallationAuthUrl(authenticatedCloneUrl)
  if (!auth) throw new Error('Invalid GitHub App installation clone URL. Reconnect the Git integration.')
  await setScrubbedRemoteUrls(worktree, remote, auth.scrubbedUrl)
  try {
    return await fn(auth)
  } finally {
    await setScrubbedRemoteUrls(worktree, remote, auth.scrubbedUrl).catch(() => {}) // The work's outcome counts.
  }
}
