/**
 * Publishes the branch of an agent session with the token of the project's integration. What others have pushed
 * meanwhile is taken in first.
 */
import { existsSync } from 'node:fs'
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import type { RequestArgs } from '../bridge'
import type { BackendAccess } from './backend'
import { resolveIntegrationCloneUrl } from './clone-credentials'
import { commitIdentityArgs } from './commit-identity'
import { commitOf, git, GitFailure, gitOk, NETWORK_TIMEOUT_MS } from './git'
import { isGitAuthError, isMissingRemoteRefError, isPushRejectedError } from './git-errors'
import { gitName, noRoomFor } from './git-names'
import { keepOverwritten } from './git-pull'
import type { InstallationAuth } from './installation-auth'
import { withInstallationRemote } from './installation-remote'
import { fetchLargeFiles, pushLargeFiles } from './large-files'
import { changeFiles } from './one-at-a-time'
import { commitIfDirty } from './session-commit'
import { inWorktree, isMerging, placeInGit, sessionWorktreePath } from './session-worktree'

const NOT_AUTHENTICATED =
  "Couldn't authenticate with the project's GitHub App installation. Reconnect the Git integration."
const CONFLICT =
  'Could not sync with the remote branch (rebase conflict). Pull or reset the worktree, then try again.'
const IN_THE_WAY =
  'Could not sync with the remote branch: uncommitted changes are in the way. Commit them, then try again.'
const REBASING =
  'The agent is in the middle of a rebase. Have it continue or abort the rebase, then try again.'

type PushOptions = RequestArgs<'gitSessionPushBranch'>[0] & BackendAccess
type CommitAndPushOptions = RequestArgs<'gitSessionCommitAndPush'>[0] & BackendAccess

/** Uncommitted files are neither committed nor pushed. */
export const pushLocalGitSessionBranch = (options: PushOptions) =>
  inWorktree(sessionWorktreePath(options), (worktree) => publish(worktree, options))

/** The commit stays when the push fails. */
export const commitAndPushLocalGitSession = (options: CommitAndPushOptions) =>
  inWorktree(sessionWorktreePath(options), async (worktree) => {
    const dirty_committed = await commitIfDirty(worktree, options)
    await publish(worktree, options)
    return { dirty_committed }
  })

async function publish(worktree: string, options: PushOptions): Promise<void> {
  const remote = gitName('remote', options.remoteName, 'origin')
  const branch = gitName('branch', options.branchName)
  await pushBranchToRemote(worktree, remote, branch, await resolveIntegrationCloneUrl(options))
}

async function pushBranchToRemote(
  worktree: string,
  remote: string,
  branch: string,
  authenticatedCloneUrl: string,
): Promise<void> {
  if (!branch) throw new Error('Branch name is required')
  const published = `refs/remotes/${remote}/${branch}`
  await withInstallationRemote(worktree, remote, authenticatedCloneUrl, async (installation) => {
    /** The address by itself: a push address of the user's own can't take part, and nothing is stored. */
    const push = async () => {
      await syncRemoteBranchBeforePush(worktree, remote, branch, installation)
      const commit = await commitOf(worktree)
      await pushLargeFiles(worktree, remote, commit, installation)
      const command = ['push', installation.scrubbedUrl, `${commit}:refs/heads/${branch}`]
      await askRemote(worktree, branch, installation, command)
      // A push to a bare address leaves git believing that the remote is where it was.
      await gitOk(worktree, ['update-ref', published, commit])
    }
    await push().catch((error) => {
      // Others have pushed a moment ago.
      if (!isPushRejectedError(gitsWords(error, branch, installation))) throw error
      return push()
    })
    await gitOk(worktree, ['branch', `--set-upstream-to=${remote}/${branch}`, branch])
  })
}

/** Takes in what only the remote branch has. */
async function syncRemoteBranchBeforePush(
  worktree: string,
  remote: string,
  branch: string,
  installation: InstallationAuth,
): Promise<void> {
  // The worktree stands on a part of its commits.
  for (const rebase of ['rebase-merge', 'rebase-apply'])
    if (existsSync(await placeInGit(worktree, rebase))) throw new Error(REBASING)
  const published = `refs/remotes/${remote}/${branch}`
  try {
    const command = ['fetch', remote, `+refs/heads/${branch}:${published}`]
    await askRemote(worktree, branch, installation, command)
  } catch (error) {
    if (isMissingRemoteRefError(gitsWords(error, branch, installation))) return
    const isKnown = await gitOk(worktree, ['rev-parse', '--verify', published])
    if (isKnown || !(error instanceof GitFailure)) throw error
    return
  }
  if (await git(worktree, ['rev-list', '-1', `HEAD..${published}`, '--']))
    await takeIn(worktree, published, installation)
}

async function askRemote(
  worktree: string,
  branch: string,
  installation: InstallationAuth,
  command: string[],
): Promise<void> {
  try {
    await git(worktree, command, { installation, timeoutMs: NETWORK_TIMEOUT_MS })
  } catch (error) {
    if (isGitAuthError(gitsWords(error, branch, installation)))
      throw new Error(NOT_AUTHENTICATED, { cause: error })
    const words = error instanceof GitFailure ? error.stderr : ''
    const [isTaken, other] = /'refs\/heads\/([^']+)' exists|directory file conflict/.exec(words) ?? []
    throw isTaken ? noRoomFor(branch, other) : error
  }
}

/**
 * The commits meet in a worktree of their own, and the session takes them over at once when all have arrived. Whatever
 * ends the application meanwhile, the session has what it had.
 */
async function takeIn(worktree: string, published: string, installation: InstallationAuth): Promise<void> {
  const place = await mkdtemp(join(tmpdir(), 'orvel-rebase-'))
  try {
    await fetchLargeFiles(worktree, published, installation)
    await git(worktree, ['worktree', 'add', '--no-checkout', '--detach', place])
    // No file is needed but those that tell how to merge. Others could count as edited as soon as they are written.
    const needed = await placeInGit(place, 'info/sparse-checkout')
    await mkdir(dirname(needed), { recursive: true })
    await writeFile(needed, '.gitattributes')
    const run = (...command: string[]) =>
      git(place, ['-c', 'core.sparseCheckout=true', ...commitIdentityArgs('', ''), ...command])
    let isTakenOver = false
    while (!isTakenOver) {
      const before = await commitOf(worktree)
      await run('reset', '--hard', before)
      // A rebase leaves out merges, with all that was decided or written in them.
      const merges = await git(place, ['rev-list', '--merges', '-1', `${published}..${before}`])
      await run(...(merges ? ['merge', '--no-edit'] : ['rebase']), published).catch(refusedFor(CONFLICT))
      const after = await commitOf(place)
      isTakenOver = await changeFiles(worktree, () => takeOver(worktree, before, after))
    }
  } finally {
    await gitOk(worktree, ['worktree', 'remove', '--force', place])
    await rm(place, { recursive: true, force: true }).catch(() => {})
  }
}

/**
 * Git refuses to overwrite new work that nobody has committed, but not the files that it was told to ignore. Answers
 * whether the session still stood where it had: what the agent has committed since would be lost.
 */
async function takeOver(worktree: string, before: string, commit: string): Promise<boolean> {
  if ((await commitOf(worktree)) !== before) return false
  if (await isMerging(worktree)) throw new Error(IN_THE_WAY)
  // Otherwise files count as edited whose dates alone have changed.
  await gitOk(worktree, ['update-index', '-q', '--refresh'])
  await git(worktree, ['read-tree', '--dry-run', '-m', '-u', 'HEAD', commit]).catch(refusedFor(IN_THE_WAY))
  await keepOverwritten(worktree, commit, 'HEAD')
  await git(worktree, ['reset', '--keep', commit]).catch(refusedFor(IN_THE_WAY))
  const replaced = await commitOf(worktree, 'ORIG_HEAD')
  if (replaced === before) return true
  await git(worktree, ['reset', '--keep', replaced])
  return false
}

const refusedFor = (reason: string) => (error: unknown) => {
  throw error instanceof GitFailure && error.isRefusal ? new Error(reason, { cause: error }) : error
}

/** What git itself says about a failure. The names and ids in it may hold anything, "403" too. */
function gitsWords(error: unknown, branch: string, { scrubbedUrl }: InstallationAuth): string {
  const words = error instanceof GitFailure ? error.stderr : ''
  return words
    .replaceAll(scrubbedUrl, '')
    .replaceAll(`/${branch}`, '')
    .replaceAll(`-> ${branch}`, '')
    .replace(/\b[\da-f-]{7,}\b/g, '')
}
