/** Commits the work of an agent session in the name of the user who asks for it. */
import type { GitSessionRef, RequestArgs } from '../bridge'
import { commitIdentityArgs, resolveCommitAuthorIdentity } from './commit-identity'
import { cutText } from '../cut-text'
import { git, gitOk } from './git'
import { gitName } from './git-names'
import { oneAtATime } from './one-at-a-time'
import { inWorktree, lockOfHalfMade, sessionWorktreePath } from './session-worktree'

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
  const status = (await git(worktree, ['status', '--porcelain'])).trim()
  if (!status) return 0
  // What is missing there would be committed as deleted.
  if (await lockOfHalfMade(worktree))
    throw new Error("This session's files were never written completely, so nothing was committed.")
  const undecided = ['diff', '--name-only', '-z', '--diff-filter=U', '-G^<<<<<<< ']
  const [file] = (await git(worktree, undecided)).split('\0')
  if (file)
    throw new Error(`A merge has left two versions in "${file}". Decide between them there, then commit.`)
  await git(worktree, ['add', '-A'])
  const { name, email } = resolveCommitAuthorIdentity(authorName, authorEmail)
  const message = commitMessage?.trim() || `orvel: update session ${sessionId.trim()}`
  await git(
    worktree,
    [...commitIdentityArgs(name, email), 'commit', '-m', cutText(message, LONGEST_MESSAGE)],
    {
      withHooks: true,
      env: {
        GIT_AUTHOR_NAME: name,
        GIT_AUTHOR_EMAIL: email,
        GIT_COMMITTER_NAME: name,
        GIT_COMMITTER_EMAIL: email,
      },
    },
  )
  return status.split('\n').filter((line) => line.trim()).length
}

/** Renames the branch here alone. */
export const renameLocalGitSessionBranch = (options: RequestArgs<'gitSessionRenameBranch'>[0]) =>
  inWorktree(sessionWorktreePath(options), async (worktree) => {
    const before = gitName('branch', options.oldBranchName)
    const after = gitName('branch', options.newBranchName)
    if (!after) throw new Error('New branch name is required')
    // The agent may have renamed it, or the answer to an earlier rename got lost: then it is the one that is checked out.
    const isThere = await gitOk(worktree, ['show-ref', '--verify', '--quiet', `refs/heads/${before}`])
    await git(worktree, ['branch', '-m', ...(isThere && before !== after ? [before] : []), after])
  })
