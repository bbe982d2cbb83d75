/**
 * The local clone of a git project: its main checkout follows the remote's default branch, and the worktrees of
 * agent sessions stand on it. Whatever ends a run midway, no commit and no worktree is lost.
 */
import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'

import type { ProjectFilesSyncResult } from '../bridge'
import { projectWorktreesStashPath, workspaceProjectRoot } from '../workspace-paths'
import type { BackendAccess } from './backend'
import { fetchLocalCloneCredentials, type LocalCloneCredentials } from './clone-credentials'
import { joinHistory } from './clone-history'
import { askGit, gitOk, LOCAL_TIMEOUT_MS, NETWORK_TIMEOUT_MS, runGit } from './git'
import { gitName } from './git-names'
import { gitPullLatest } from './git-pull'
import { parseInstallationAuthUrl, sanitizeGitRemoteError } from './installation-auth'
import { setScrubbedRemoteUrls } from './installation-remote'
import { fetchLargeFiles } from './large-files'
import { restoreLostBranches } from './lost-branches'
import { oneAtATime } from './one-at-a-time'
import { refuseClaimOnSessions } from './sessions-folder'
import {
  restoreProjectWorktrees,
  stashProjectWorktrees,
  wipeProjectRootPreservingWorktrees,
} from './worktree-stash'

/** They hold for whatever git works in the clone, also for that of agents, which knows the user's own settings. */
const SETTINGS = [
  // Git on Windows writes no path of 260 letters otherwise, and the folders around a session take up most of them.
  'core.longPaths=true',
  // With other line ends than this host's git expects, whole files would be committed as changed.
  'core.autocrlf=false',
].flatMap((setting) => ['-c', setting])

const NOTHING = { downloaded: 0, skipped: 0, deleted: 0 }

const failure = (error: string): ProjectFilesSyncResult => ({ success: false, ...NOTHING, error })

const success = (isNew: boolean): ProjectFilesSyncResult => ({
  success: true,
  ...NOTHING,
  ...(isNew ? { downloaded: 1 } : { skipped: 1 }),
})

export async function ensureLocalGitClone(options: BackendAccess): Promise<ProjectFilesSyncResult> {
  const { workspaceId, projectId } = options
  const root = workspaceProjectRoot(workspaceId, projectId)
  /** Tells the log; answers the sentence for the user. */
  const report = (what: string, error: unknown): ProjectFilesSyncResult => {
    const message = sanitizeGitRemoteError((error as Error).message)
    console.error(`[project-files-sync] ${what}: ${message}`)
    return failure(message)
  }

  let isCloned: boolean
  try {
    // An earlier run may have been ended before it had put back what it had moved away.
    await restoreProjectWorktrees(root, projectWorktreesStashPath(root))
    await restoreLostBranches(root)
    isCloned = await isUsableGitCheckout(root)
  } catch (error) {
    return report(`can't tell the state of the clone project=${projectId}; leaving it alone`, error)
  }
  if (!isCloned && existsSync(join(root, '.git')))
    console.warn(`[project-files-sync] unusable local clone project=${projectId}; will re-clone`)

  let credentials: LocalCloneCredentials
  try {
    credentials = await fetchLocalCloneCredentials(options)
  } catch (error) {
    return report(`clone credentials failed project=${projectId}`, error)
  }
  const url = credentials.authenticated_clone_url ?? credentials.clone_url
  if (!url) return failure('clone credentials missing clone URL')
  const branch = credentials.default_branch ?? 'main'

  if (isCloned)
    try {
      const { updated } = await gitPullLatest(root, url, branch)
      if (!(await isUsableGitCheckout(root))) throw new Error('pull completed but local checkout has no HEAD')
      // The run that replaced the clone may have been ended before it came to this.
      await joinHistory(root, branch, url)
      await ensureOrvelGitExclude(root)
      console.log(`[project-files-sync] git pull ok project=${projectId} branch=${branch} updated=${updated}`)
      return success(updated)
    } catch (error) {
      return report(`git pull failed project=${projectId}; keeping existing clone`, error)
    }

  let clone: string
  try {
    clone = await cloneBeside(root, url, branch)
  } catch (error) {
    const answer = report(`git clone failed project=${projectId}`, error)
    await oneAtATime(root, () => tidyUp(root)).catch((reason) =>
      report(`can't tidy up after the failed clone project=${projectId}`, reason),
    )
    return answer
  }
  try {
    await oneAtATime(root, () => replaceClone(root, clone))
    await joinHistory(root, branch, url)
    await fetchLargeFiles(root, 'HEAD', parseInstallationAuthUrl(url)!)
  } catch (error) {
    return report(`can't put the new clone in its place project=${projectId}`, error)
  }
  console.log(`[project-files-sync] git clone ok project=${projectId} branch=${branch}`)
  return success(true)
}

async function replaceClone(root: string, clone: string): Promise<void> {
  if (await isUsableGitCheckout(root)) {
    // The agent was quicker, and may be at work there already.
    await rm(clone, { recursive: true, force: true })
    return
  }
  const stash = await stashProjectWorktrees(root)
  await rm(root, { recursive: true, force: true })
  await rename(clone, root)
  if (stash) await restoreProjectWorktrees(root, stash)
  await gitOk(root, ['worktree', 'repair'], { timeoutMs: LOCAL_TIMEOUT_MS })
}

/** The agent may have made a clone meanwhile, and be at work there. */
async function tidyUp(root: string): Promise<void> {
  if (!(await isUsableGitCheckout(root))) await wipeProjectRootPreservingWorktrees(root)
}

/** Fails when git can't tell: a clone that looks unusable is replaced. */
async function isUsableGitCheckout(root: string): Promise<boolean> {
  if (!existsSync(join(root, '.git'))) return false
  const head = await askGit(root, ['rev-parse', 'HEAD'], { timeoutMs: LOCAL_TIMEOUT_MS })
  return Boolean(head?.trim())
}

/** A complete clone in a folder of its own: the project's folder never holds half of one. */
async function cloneBeside(root: string, url: string, branchName: string): Promise<string> {
  const branch = gitName('branch', branchName)
  const auth = parseInstallationAuthUrl(url)
  if (!auth)
    throw new Error('Missing GitHub App installation credentials for clone. Reconnect the Git integration.')
  const prefix = `.orvel-clone-${basename(root)}.`
  const workspace = dirname(root)
  await mkdir(workspace, { recursive: true })
  for (const name of await readdir(workspace))
    if (name.startsWith(prefix)) await rm(join(workspace, name), { recursive: true, force: true })

  const clone = join(workspace, prefix + randomUUID())
  try {
    const options = ['--depth', '1', '--branch', branch, ...SETTINGS]
    await runGit(['-c', 'credential.helper=', 'clone', ...options, auth.scrubbedUrl, clone], {
      timeoutMs: NETWORK_TIMEOUT_MS,
      installation: auth,
    })
    if (!existsSync(join(clone, '.git'))) throw new Error('clone completed but .git is missing')
    if (!(await isUsableGitCheckout(clone))) throw new Error('clone completed but checkout has no HEAD')
    await refuseClaimOnSessions(clone, 'HEAD')
    await setScrubbedRemoteUrls(clone, 'origin', auth.scrubbedUrl)
    await ensureOrvelGitExclude(clone)
    return clone
  } catch (error) {
    await rm(clone, { recursive: true, force: true }).catch(() => {}) // The next clone tries again.
    throw error
  }
}

/** Keeps the session worktrees from showing as new files of the main checkout. */
export async function ensureOrvelGitExclude(root: string): Promise<void> {
  const repository = await stat(join(root, '.git')).catch(() => null)
  if (!repository?.isDirectory()) return
  const file = join(root, '.git', 'info', 'exclude')
  await mkdir(dirname(file), { recursive: true })
  const text = await readFile(file, 'utf8').catch(() => '')
  if (text.split(/\r?\n/).some((line) => /^\/?\.orvel\/?$/.test(line.trim()))) return
  const gap = text && !text.endsWith('\n') ? '\n' : ''
  await writeFile(file, `${text}${gap}# orvel session worktrees\n.orvel/\n`)
}
