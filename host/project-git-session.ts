/** How many files of an agent session are uncommitted, and how many commits wait to be pushed. */
import type { GitSessionRef, GitSessionStatus } from './bridge'
import { git } from './projects/git'
import { gitName } from './projects/git-names'
import { withInstallationRemote } from './projects/installation-remote'
import { inWorktree, sessionWorktreePath } from './projects/session-worktree'

export interface GitSessionStatusOptions extends GitSessionRef {
  remoteName?: string
  /** A branch or a commit. */
  defaultBranch?: string
  /** Whether a branch that was never published is counted against its base. */
  allowBaseAheadFallback?: boolean
  /** Brings the remote's state up to date first. */
  authenticatedCloneUrl?: string
}

export const statusLocalGitSession = (options: GitSessionStatusOptions): Promise<GitSessionStatus> =>
  inWorktree(sessionWorktreePath(options), async (worktree) => {
    const remote = gitName('remote', options.remoteName, 'origin')
    const base = gitName('branch', options.defaultBranch, 'main')
    // Looking must not stand in the way of the agent's own git.
    const changes = git(worktree, ['status', '--porcelain', '-uall'], { env: { GIT_OPTIONAL_LOCKS: '0' } })
    const [status, branch, commit] = await Promise.all([
      changes,
      git(worktree, ['rev-parse', '--abbrev-ref', 'HEAD']),
      git(worktree, ['rev-parse', 'HEAD']),
    ])
    const head_branch = branch.trim()
    const isOnBranch = Boolean(head_branch) && head_branch !== 'HEAD'
    const published = `refs/remotes/${remote}/${head_branch}`
    const url = options.authenticatedCloneUrl?.trim()
    if (url && isOnBranch)
      await withInstallationRemote(
        worktree,
        remote,
        url,
        ({ token }) =>
          git(worktree, ['fetch', remote, `+refs/heads/${head_branch}:${published}`], {
            installationToken: token,
          }).catch(() => {}), // What was fetched before counts.
      )
    const ahead =
      (isOnBranch ? await commitsSince(worktree, published) : null) ??
      (await commitsSince(worktree, '@{u}')) ??
      (options.allowBaseAheadFallback === false ? null : await commitsSince(worktree, base))
    return {
      dirty_count: status.split('\n').filter((line) => line.trim()).length,
      ahead_count: ahead ?? 0,
      ahead_state: ahead === null ? 'unknown' : 'known',
      head_branch,
      head_commit_sha: commit.trim(),
    }
  })

/** None when the reference is not there. */
async function commitsSince(worktree: string, reference: string): Promise<number | null> {
  const count = await git(worktree, ['rev-list', '--count', `${reference}..HEAD`, '--']).catch(() => '')
  return count.trim() ? Number.parseInt(count, 10) || 0 : null
}
