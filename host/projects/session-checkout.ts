/** Gives an agent session a worktree on an existing branch, as the remote has it. */
import { existsSync } from 'node:fs'
import { readdir, rm, stat } from 'node:fs/promises'

import type { RequestAnswer, RequestArgs } from '../bridge'
import { workspaceProjectRoot } from '../workspace-paths'
import type { BackendAccess } from './backend'
import { resolveIntegrationCloneUrl } from './clone-credentials'
import { askGit, commitOf, git, GitFailure, type GitOptions, gitOk, NETWORK_TIMEOUT_MS } from './git'
import { gitName } from './git-names'
import { parseInstallationAuthUrl } from './installation-auth'
import { fetchLargeFiles } from './large-files'
import { oneAtATime } from './one-at-a-time'
import { putAside } from './put-aside'
import {
  checkedOutBranch,
  failure,
  inWorktree,
  lockOfHalfMade,
  sessionWorktreePath,
} from './session-worktree'

const FETCH_TIMEOUT_MS = 180_000

type Options = RequestArgs<'gitSessionCheckoutRef'>[0] & BackendAccess

export async function checkoutLocalGitRef(options: Options): Promise<RequestAnswer<'gitSessionCheckoutRef'>> {
  const worktree = sessionWorktreePath(options)
  const root = workspaceProjectRoot(options.workspaceId, options.projectId)
  if (!options.branchName?.trim()) return failure('branch name is required')
  if (!existsSync(root)) return failure(`project clone missing at ${root} — open the project to clone first`)
  // A second request for the session would take a worktree that is only being made for a broken one.
  return oneAtATime(root, () => inWorktree(root, () => checkout(root, worktree, options)))
}

async function checkout(root: string, worktree: string, options: Options) {
  const branch = gitName('branch', options.branchName)
  const base = gitName('branch', options.baseBranch, 'main')
  const installation = parseInstallationAuthUrl(await resolveIntegrationCloneUrl(options)) ?? undefined
  const access: GitOptions = { installation }
  if (installation) await git(root, ['remote', 'set-url', 'origin', installation.scrubbedUrl], access)

  const isPresent = existsSync(worktree) && (await isComplete(worktree)) && (await hasHead(root, worktree))
  if (!isPresent) {
    if (existsSync(worktree)) {
      await gitOk(root, ['worktree', 'unlock', worktree])
      await clearAway(worktree)
    }
    await gitOk(root, ['worktree', 'prune'])
    await prepareBranch(root, branch, access)
    try {
      await git(root, ['worktree', 'add', worktree, branch], { timeoutMs: NETWORK_TIMEOUT_MS })
    } catch (error) {
      throw inUse(error, branch)
    }
    if (installation) await fetchLargeFiles(worktree, 'HEAD', installation)
  }
  return {
    worktree_path: worktree,
    branch_name: (await checkedOutBranch(worktree)) || branch,
    base_commit_sha: await commitOf(root, `origin/${base}`)
      .catch(() => commitOf(root, isPresent ? 'HEAD' : base))
      .catch(() => commitOf(root)),
    head_commit_sha: await commitOf(worktree),
  }
}

/** A worktree that was only half made is made anew, unless somebody is still at it. */
async function isComplete(worktree: string): Promise<boolean> {
  const lock = await lockOfHalfMade(worktree)
  if (!lock) return true
  const { mtimeMs } = await stat(lock)
  if (mtimeMs > Math.max(performance.timeOrigin, Date.now() - NETWORK_TIMEOUT_MS))
    throw new Error('The worktree is only being made. Try again in a moment.')
  return false
}

/** A folder that has none is no worktree, also after git has tried to repair it. */
async function hasHead(root: string, worktree: string): Promise<boolean> {
  const head = () => askGit(worktree, ['rev-parse', 'HEAD'])
  return Boolean((await head()) ?? ((await gitOk(root, ['worktree', 'repair', worktree])) && (await head())))
}

/** Files that somebody may have worked on are kept, though git knows nothing of them any more. */
async function clearAway(worktree: string): Promise<void> {
  const names = await readdir(worktree)
  if (names.some((name) => name !== '.git')) await putAside(worktree)
  else await rm(worktree, { recursive: true })
}

/** Has the local branch stand where the remote's does, if the remote has it. */
async function prepareBranch(root: string, branch: string, access: GitOptions): Promise<void> {
  const [local, published] = [`refs/heads/${branch}`, `refs/remotes/origin/${branch}`]
  // It may be here already.
  await gitOk(root, ['fetch', 'origin', `+${local}:${published}`], { ...access, timeoutMs: FETCH_TIMEOUT_MS })
  const has = (reference: string) => gitOk(root, ['show-ref', '--verify', '--quiet', reference])
  const isLocal = await has(local)
  if (!(await has(published))) {
    if (!isLocal) throw new Error(`branch '${branch}' not found on origin or locally`)
    return
  }
  const kept = isLocal && (await keepUnpublished(root, local, published))
  await git(root, ['branch', '-f', branch, `origin/${branch}`], access).catch(async (error) => {
    if (kept) await gitOk(root, ['branch', '-D', kept])
    throw inUse(error, branch)
  })
}

/** Commits that the remote never had stay, on a branch of their own. Answers its name; none when there are none. */
async function keepUnpublished(root: string, local: string, published: string): Promise<string | null> {
  if (await gitOk(root, ['merge-base', '--is-ancestor', local, published])) return null
  // A remote that was written anew had them before.
  const lastPublished = await askGit(root, ['merge-base', '--fork-point', published, local])
  if (lastPublished === (await git(root, ['rev-parse', local]))) return null
  const kept = `${local.replace('refs/heads/', '')}.kept-${Date.now()}`
  await git(root, ['branch', '--no-track', kept, local])
  console.warn(`[project-git] kept commits that were never published: ${kept}`)
  return kept
}

/** Versions of git say it in different words. */
const inUse = (error: unknown, branch: string): unknown =>
  error instanceof GitFailure && /checked out at|already checked out|used by worktree/i.test(error.stderr)
    ? new Error(`branch '${branch}' is already checked out in another worktree`)
    : error
