/** How many files of an agent session are uncommitted, and how many commits wait to be pushed. */
import type { GitSessionStatus, RequestArgs } from '../bridge'
import { git, GitFailure, gitOk } from './git'
import { gitName } from './git-names'
import { withInstallationRemote } from './installation-remote'
import { branchOf, inWorktree, isMerging, sessionWorktreePath } from './session-worktree'

type GitSessionStatusOptions = RequestArgs<'gitSessionStatus'>[0] & { remoteName?: string }

export const statusLocalGitSession = (options: GitSessionStatusOptions): Promise<GitSessionStatus> =>
  inWorktree(sessionWorktreePath(options), async (worktree) => {
    const [changes, commits] = await Promise.all([
      // Looking at the files must not stand in the way of the agent's own git.
      git(worktree, ['status', '--porcelain', '-uall'], { env: { GIT_OPTIONAL_LOCKS: '0' } }),
      unpushedCommits(worktree, options),
    ])
    return { dirty_count: changes.split('\n').filter((line) => line.trim()).length, ...commits }
  })

/**
 * The same, whoever has answered, as the page needs it: a push goes to the session's own branch, whatever is checked
 * out, and an open merge is still to be committed where it has changed nothing.
 */
export async function asOffered(
  status: GitSessionStatus,
  { branchName, ...session }: RequestArgs<'gitSessionStatus'>[0],
): Promise<GitSessionStatus> {
  if (!status.success) return status
  const worktree = sessionWorktreePath(session)
  const published = `refs/remotes/origin/${branchName?.trim()}`
  const [ahead_count, isOpen] = await Promise.all([
    commitsSince(worktree, published),
    !status.dirty_count && isMerging(worktree),
  ])
  const ahead = ahead_count !== null && ({ ahead_count, ahead_state: 'known' } as const)
  return { ...status, ...ahead, ...(isOpen && { dirty_count: 1 }) }
}

async function unpushedCommits(worktree: string, options: GitSessionStatusOptions) {
  const remote = gitName('remote', options.remoteName, 'origin')
  const base = gitName('branch', options.defaultBranch, 'main')
  const { head_commit_sha, head_branch, hasUpstream } = await headOf(worktree)
  const isOnBranch = head_branch !== 'HEAD'
  const published = `refs/remotes/${remote}/${head_branch}`
  const url = options.authenticatedCloneUrl?.trim()
  if (url && isOnBranch)
    await withInstallationRemote(worktree, remote, url, async (installation) => {
      const refspec = `+refs/heads/${head_branch}:${published}`
      // When it fails, what was fetched before counts.
      await gitOk(worktree, ['fetch', remote, refspec], { installation })
    })
  const [sincePush, sinceBase] = await Promise.all([
    isOnBranch ? commitsSince(worktree, published) : null,
    options.allowBaseAheadFallback === false ? null : commitsSince(worktree, base),
  ])
  const ahead = sincePush ?? (hasUpstream ? await commitsSince(worktree, '@{u}') : null) ?? sinceBase
  const ahead_state: GitSessionStatus['ahead_state'] = ahead === null ? 'unknown' : 'known'
  return { ahead_count: ahead ?? 0, ahead_state, head_branch, head_commit_sha }
}

/** In one run: to start git takes longer than most of its answers. */
async function headOf(worktree: string) {
  const answer = (output: string) => {
    const [head_commit_sha = '', head, upstream] = output.trim().split('\n')
    return head ? { head_commit_sha, head_branch: branchOf(head), hasUpstream: Boolean(upstream) } : null
  }
  try {
    return answer(await git(worktree, ['rev-parse', 'HEAD', '--symbolic-full-name', 'HEAD', '@{u}']))!
  } catch (error) {
    // A branch without an upstream: git has answered the rest before it fails.
    const head = error instanceof GitFailure && answer(error.stdout)
    if (!head) throw error
    return head
  }
}

/** None when the reference is not there. */
async function commitsSince(worktree: string, reference: string): Promise<number | null> {
  const count = await git(worktree, ['rev-list', '--count', `${reference}..HEAD`, '--']).catch(() => '')
  return count.trim() ? Number.parseInt(count, 10) || 0 : null
}
