/** Commits the work of an agent session in the name of the user who asks for it. */
import { lstatSync } from 'node:fs'
import { join } from 'node:path'

import type { GitSessionRef, RequestArgs } from '../bridge'
import { commitIdentityArgs, resolveCommitAuthorIdentity } from './commit-identity'
import { cutText } from '../cut-text'
import { askGit, git, gitOk } from './git'
import { gitName } from './git-names'
import { oneAtATime } from './one-at-a-time'
import { inWorktree, isMerging, lockOfHalfMade, sessionWorktreePath } from './session-worktree'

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
  if (!status && !(await isMerging(worktree))) return 0
  // What is missing there would be committed as deleted.
  if (await lockOfHalfMade(worktree))
    throw new Error("This session's files were never written completely, so nothing was committed.")
  await refuseUndecided(worktree)
  await refuseRepositories(worktree)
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
  return status.split('\n').length
}

/** A merge has left two versions there, and nobody has chosen or written another since. */
async function refuseUndecided(worktree: string): Promise<void> {
  const list = (await git(worktree, ['ls-files', '--unmerged', '-z'])).split('\0').filter(Boolean)
  const files = new Set(list.map((line) => line.slice(line.indexOf('\t') + 1)))
  const paths = [...files].filter((path) => lstatSync(join(worktree, path), { throwIfNoEntry: false }))
  if (paths.length === 0) return
  const env = { GIT_LITERAL_PATHSPECS: '1' }
  const [both] =
    (await askGit(worktree, ['grep', '-l', '-a', '-z', '^<<<<<<< ', '--', ...paths], { env }))?.split('\0') ??
    []
  if (both)
    throw new Error(`A merge has left two versions in "${both}". Decide between them there, then commit.`)
  // Of pictures and the like git leaves one version in the place of both, and notes the outcome of the merge.
  const written = await askGit(worktree, ['diff', '--name-only', '-z', 'AUTO_MERGE', '--', ...paths], { env })
  const untouched = written !== null && paths.find((path) => !written.split('\0').includes(path))
  if (untouched)
    throw new Error(
      `A merge has found two versions of "${untouched}". Have the agent choose one with "git add", then commit.`,
    )
}

/** Git would commit a name in their place, and nobody else could ever get their files. */
async function refuseRepositories(worktree: string): Promise<void> {
  const added = (await git(worktree, ['ls-files', '--others', '--exclude-standard', '-z'])).split('\0')
  const folder = added.find((path) => path.endsWith('/'))
  if (folder)
    throw new Error(
      `"${folder}" is a repository of its own, so its files can't be committed here. ` +
        `Remove "${folder}.git", or add "${folder}" to .gitignore, then commit.`,
    )
}

/** Renames the branch here alone. */
export const renameLocalGitSessionBranch = (options: RequestArgs<'gitSessionRenameBranch'>[0]) =>
  inWorktree(sessionWorktreePath(options), async (worktree) => {
    const before = gitName('branch', options.oldBranchName)
    const after = gitName('branch', options.newBranchName)
    if (!after) throw new Error('New branch name is required')
    // The agent may have renamed it, or the answer to an earlier rename got lost: then it is the one that is checked out.
    const known = await git(worktree, ['for-each-ref', '--format=%(refname:lstrip=3)', 'refs/remotes'])
    const taken = known
      .split('\n')
      .find((name) => after.startsWith(`${name}/`) || name.startsWith(`${after}/`))
    if (taken)
      throw new Error(`"${after}" could never be pushed beside the branch "${taken}". Choose another name.`)
    const isThere = await gitOk(worktree, ['show-ref', '--verify', '--quiet', `refs/heads/${before}`])
    await git(worktree, ['branch', '-m', ...(isThere && before !== after ? [before] : []), after])
  })
