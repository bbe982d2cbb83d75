/** Brings the main checkout of a clone to where its remote is. */
import { existsSync } from 'node:fs'
import { join } from 'node:path'

import { git, LOCAL_TIMEOUT_MS, NETWORK_TIMEOUT_MS } from './git'
import { gitName } from './git-names'
import { parseInstallationAuthUrl } from './installation-auth'
import { withInstallationRemote } from './installation-remote'
import { putAside } from './put-aside'

/** Moves the main checkout to the remote's tip. What was changed in tracked files there is given up. */
export async function gitPullLatest(
  root: string,
  cloneUrl: string,
  branchName: string,
): Promise<{ updated: boolean }> {
  const branch = gitName('branch', branchName)
  if (!parseInstallationAuthUrl(cloneUrl))
    throw new Error('Missing GitHub App installation credentials for pull. Reconnect the Git integration.')
  const head = async () => (await git(root, ['rev-parse', 'HEAD'], { timeoutMs: LOCAL_TIMEOUT_MS })).trim()
  const before = await head()
  await withInstallationRemote(root, 'origin', cloneUrl, async ({ token }) => {
    const options = { installationToken: token, timeoutMs: LOCAL_TIMEOUT_MS }
    // Without a depth: cut off at the new tip, the history would lose what session branches have in common with it.
    // By name: a fetch for a session may run beside this one, and both would write FETCH_HEAD.
    const tip = `refs/remotes/origin/${branch}`
    await git(root, ['fetch', 'origin', `+refs/heads/${branch}:${tip}`], {
      ...options,
      timeoutMs: NETWORK_TIMEOUT_MS,
    })
    await keepOverwritten(root, tip)
    try {
      await git(root, ['checkout', branch, '--'], options)
      await git(root, ['reset', '--hard', tip], options)
    } catch {
      await git(root, ['checkout', '-B', branch, tip, '--'], options)
    }
  })
  return { updated: (await head()) !== before }
}

/** Files that git doesn't know stay, also where the remote now has others of the same name. */
async function keepOverwritten(root: string, tip: string): Promise<void> {
  const list = ['diff', '--name-only', '--no-renames', '--diff-filter=A', '-z', 'HEAD', tip, '--']
  for (const path of (await git(root, list)).split('\0').filter(Boolean)) {
    if (!existsSync(join(root, path))) continue
    const theirs = await git(root, ['rev-parse', `${tip}:${path}`])
    const isSame = (await git(root, ['hash-object', '--', path]).catch(() => '')) === theirs
    if (!isSame) await putAside(join(root, path))
  }
}
