/** Commits the work of an agent session in the name of the user who asks for it. */
import type { GitSessionRef, RequestArgs } from '../bridge'
import { commitIdentityArgs, resolveCommitAuthorIdentity } from './commit-identity'
import { cutText } from '../cut-text'
import { git, gitOk } from './git'
import { gitName, noRoomFor } from './git-names'
import { refuseIncomplete } from './incomplete-worktree'
import { oneAtATime } from './one-at-a-time'
import { inWorktree, isMerging, sessionWorktreePath } from './session-worktree'

const LONGEST_MESSAGE = 200

export interface CommitOptions extends GitSessionRef {
  commitMessage?: string
  authorName?: string
  authorEmail?: string
}

export const commitLocalGitSession = (options: CommitOptions) =>
  inWorktree(sessionWorktreePath(options), async (worktree) => ({
    dirty_committed: await commitIfDirty(worktree, options),
  }))

/**
 * Answers how many entries the commit took in; 0 when there was nothing to commit. Two at once would stand in each
 * other's way, and one fail though all is committed.
 */
export const commitIfDirty = (worktree: string, options: CommitOptions): Promise<number> =>
  oneAtATime(worktree, () => commitAll(worktree, options))

async function commitAll(
  worktree: string,
  { sessionId, commitMessage, authorName, authorEmail }: CommitOptions,
): Promise<number> {
  const count = await countUncommitted(worktree)
  if (count === 0) return 0
  await refuseIncomplete(worktree)
  await git(worktree, ['add', '-A'])
  const { name, email } = resolveCommitAuthorIdentity(authorName, authorEmail)
  const message = commitMessage?.trim() || `orvel: update session ${sessionId.trim()}`
  const author = { GIT_AUTHOR_NAME: name, GIT_AUTHOR_EMAIL: email }
  const committer = { GIT_COMMITTER_NAME: name, GIT_COMMITTER_EMAIL: email }
  const command = [...commitIdentityArgs(name, email), 'commit', '-m', cutText(message, LONGEST_MESSAGE)]
  await git(worktree, command, { withHooks: true, env: { ...author, ...committer } }).catch(async (error) => {
    // The agent may have committed it a moment ago.
    if ((await countUncommitted(worktree)) > 0) throw error
  })
  return count
}

async function countUncommitted(worktree: string): Promise<number> {
  const status = (await git(worktree, ['status', '--porcelain'])).trim()
  return status ? status.split('\n').length : Number(await isMerging(worktree))
}

/** Renames the branch here alone. */
export const renameLocalGitSessionBranch = (options: RequestArgs<'gitSessionRenameBranch'>[0]) =>
  inWorktree(sessionWorktreePath(options), async (worktree) => {
    const before = gitName('branch', options.oldBranchName)
    const after = gitName('branch', options.newBranchName)
    if (!after) throw new Error('New branch name is required')
    const published = await git(worktree, ['for-each-ref', '--format=%(refname:lstrip=3)', 'refs/remotes'])
    const other = published
      .split('\n')
      .find((name) => after.startsWith(`${name}/`) || name.startsWith(`${after}/`))
    if (other) throw noRoomFor(after, other)
    // The agent may have renamed it, or the answer to an earlier rename got lost: then it is the one that is checked out.
    const isThere = await gitOk(worktree, ['show-ref', '--verify', '--quiet', `refs/heads/${before}`])
    await git(worktree, ['branch', '-m', ...(isThere && before !== after ? [before] : []), after])
  })
