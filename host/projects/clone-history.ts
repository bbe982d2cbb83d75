import { existsSync } from 'node:fs'
import { join } from 'node:path'

import { git, gitOk, NETWORK_TIMEOUT_MS } from './git'
import { parseInstallationAuthUrl } from './installation-auth'

/**
 * A clone that took the place of another begins at the remote's tip, its sessions where the old one stood. This
 * fetches what lies between: without it they have nothing in common, and a session seems to have changed nothing.
 */
export async function joinHistory(root: string, branch: string, cloneUrl: string): Promise<void> {
  if (!existsSync(join(root, '.git', 'shallow'))) return
  try {
    const times = await git(root, ['log', '--max-parents=0', '--format=%ct', '--branches'])
    const beginnings = times.trim().split('\n').map(Number)
    if (beginnings.length < 2 || !(await hasLonelyBranch(root))) return
    const first = Math.min(...beginnings)
    await git(root, ['fetch', `--shallow-since=${first}`, 'origin', branch], {
      installation: parseInstallationAuthUrl(cloneUrl) ?? undefined,
      timeoutMs: NETWORK_TIMEOUT_MS,
    })
  } catch (error) {
    console.warn(`[project-files-sync] sessions keep a history of their own: ${(error as Error).message}`)
  }
}

async function hasLonelyBranch(root: string): Promise<boolean> {
  const branches = await git(root, ['for-each-ref', '--format=%(objectname)', 'refs/heads'])
  for (const commit of new Set(branches.trim().split('\n')))
    if (!(await gitOk(root, ['merge-base', 'HEAD', commit]))) return true
  return false
}
