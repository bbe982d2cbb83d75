/*
 * Checks out branches into session worktrees, with a project clone and a remote that the helpers
 * set up. The tests first go through the plain case and its refusals, then through states in which
 * work could be lost: unpublished commits, a worktree that git has forgotten and one that was only
 * half made. What they look for is both a usable worktree on the wanted branch and the old work
 * under a `.kept-` name.
 */
import { readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

import { expect, test } from 'vitest'

import { checkoutLocalGitRef } from './session-checkout'
import { access, commit, gitAs, session, startGitProject, startSession, writeFiles } from './testing'

/**
 * The session id can be changed so that a second session can ask for a branch that the first one
 * holds.
 */
const checkout = (branchName: string, sessionId = 's1') =>
  checkoutLocalGitRef({ ...session, ...access, sessionId, branchName })

test('a session gets a worktree on a branch of the remote', async () => {
  const { root, worktree, remote, sync, push: colleaguePushes } = startGitProject()
  // Before the first sync there is no clone to add a worktree to, and the checkout doesn't make
  // one.
  expect(await checkout('feature')).toEqual({
    success: false,
    error: `project clone missing at ${root} — open the project to clone first`,
  })
  await sync()
  // Taken before the colleague's commit: the answer must name main's commit as the base and the
  // new one as the head.
  const base = gitAs(remote, 'rev-parse', 'main')
  gitAs(remote, 'checkout', '-b', 'feature')
  const first = colleaguePushes({ 'a.txt': '' })
  const answer = {
    success: true,
    worktree_path: worktree,
    branch_name: 'feature',
    base_commit_sha: base,
    head_commit_sha: first,
  }
  // Two windows ask at once.
  expect(await Promise.all([checkout('feature'), checkout('feature')])).toEqual([answer, answer])
  // Git lets a branch be checked out in one worktree at a time, and `s1` has this one.
  expect(await checkout('feature', 's2')).toEqual({
    success: false,
    error: "branch 'feature' is already checked out in another worktree",
  })
  expect(await checkout('nowhere', 's2')).toEqual({
    success: false,
    error: "branch 'nowhere' not found on origin or locally",
  })
  expect(await checkout('--force', 's2')).toEqual({ success: false, error: 'invalid branch name: --force' })

  // This removes the folder but leaves the local branch at its old commit.
  gitAs(root, 'worktree', 'remove', worktree)
  // The amended commit replaces the first one on the remote, so the local branch is no longer an
  // ancestor of it. The old commit had been published, so the branch moves to the new one and no
  // kept branch is made.
  const rewritten = colleaguePushes({ 'a.txt': 'anew' }, '--amend')
  expect(await checkout('feature')).toEqual({ ...answer, head_commit_sha: rewritten })
  expect(gitAs(root, 'branch', '--list', '*.kept-*')).toBe('')
})

test('commits of a branch that were never published are kept beside it', async () => {
  const { root, worktree, remote } = await startSession()
  // The remote gets the branch before the commit below, so that this commit exists only in the
  // local clone.
  gitAs(remote, 'branch', 'work')
  writeFiles(worktree, { 'a.txt': 'mine' })
  await commit()
  const mine = gitAs(worktree, 'rev-parse', 'HEAD')
  gitAs(root, 'worktree', 'remove', worktree)
  const published = gitAs(remote, 'rev-parse', 'work')
  expect(await checkout('work')).toMatchObject({ success: true, head_commit_sha: published })
  // Lists each branch that contains the unpublished commit. The pattern spans the whole output, so
  // only the kept branch may have it, and `work` itself has moved to the published state.
  const names = () => gitAs(root, 'branch', '--format=%(refname:short)', '--contains', mine)
  expect(names()).toMatch(/^work\.kept-\d+$/)
})

test('a worktree that git no longer knows is made anew, and what lay in it is kept', async () => {
  const { root, worktree, remote } = await startSession()
  gitAs(remote, 'branch', 'feature')
  writeFiles(worktree, { 'unsaved.txt': 'mine' })
  // Deletes git's own record of the worktree, while the folder and the unsaved file in it stay.
  rmSync(join(root, '.git/worktrees'), { recursive: true })
  expect(await checkout('feature')).toMatchObject({ success: true, branch_name: 'feature' })
  // The new worktree holds just what the branch has; the unsaved file must not be mixed in.
  expect(readdirSync(worktree).sort()).toEqual(['.git', 'README.md'])
  // The old folder is moved aside as a whole, next to the new one and under the session's name
  // with `.kept-` and a number.
  const [kept = ''] = readdirSync(dirname(worktree)).filter((name) => name.startsWith('s1.kept-'))
  expect(readFileSync(join(dirname(worktree), kept, 'unsaved.txt'), 'utf8')).toBe('mine')
})

test('a worktree that the machine went off in the middle of is made anew', async () => {
  const { root, worktree, remote } = await startSession()
  gitAs(remote, 'branch', 'feature')
  const lock = join(root, '.git/worktrees/s1/locked')
  // Git keeps a lock with this text while it adds a worktree. Together with the missing README.md
  // this looks like a checkout that stopped halfway.
  writeFileSync(lock, 'initializing')
  rmSync(join(worktree, 'README.md'))
  // The lock is fresh, so another git could still be at work: the session is told to try again and
  // nothing is replaced.
  expect(await checkout('feature')).toEqual({ success: false, error: expect.stringContaining('Try again') })
  const before = gitAs(worktree, 'rev-parse', 'HEAD')
  // A commit now could record the file that is not yet written as deleted, so it is refused and
  // HEAD stays where it was.
  expect(await commit()).toEqual({ success: false, error: expect.stringContaining('nothing was committed') })
  expect(gitAs(worktree, 'rev-parse', 'HEAD')).toBe(before)
  // Sets the lock's time back to 1970. It is now too old to belong to a running checkout, and the
  // next request makes the worktree anew, with README.md back in it.
  utimesSync(lock, 0, 0)
  expect(await checkout('feature')).toMatchObject({ success: true, branch_name: 'feature' })
  expect(readdirSync(worktree).sort()).toEqual(['.git', 'README.md'])
})
