/*
 * Sets up a session's worktree with the shared helpers, changes it step by step with git and asks
 * for the status after each step. The first test depends on its order: the commit made halfway is
 * what the later ahead counts measure, first against main, then against the pushed branch, then
 * from a detached HEAD. The second puts a made-up repository in a session's place and checks that
 * no command from its config runs.
 */
import { existsSync } from 'node:fs'
import { dirname, join } from 'node:path'

import { expect, test } from 'vitest'

import { listProjectFilesLocal } from './local-files'
import { statusLocalGitSession } from './project-git-session'
import { commit, gitAs, PUBLIC_URL, session, startSession, writeFiles } from './testing'

test('the status counts files one by one, and the commits that nobody else has', async () => {
  const { worktree, credentials } = await startSession()
  const status = (options = {}) => statusLocalGitSession({ ...session, ...options })
  // A tag with the branch's name makes the short name ambiguous. The status asks git for the full
  // name of HEAD, so `head_branch` must still come out as plain `work`.
  gitAs(worktree, 'tag', 'work')
  writeFiles(worktree, { 'new/a.txt': '', 'new/b.txt': '' })
  expect(await status()).toEqual({
    success: true,
    dirty_count: 2,
    ahead_count: 0,
    ahead_state: 'known',
    head_branch: 'work',
    head_commit_sha: gitAs(worktree, 'rev-parse', 'HEAD'),
  })
  await commit()
  // Nothing is published yet and the branch has no upstream, so the 1 is counted from main. With
  // that fallback turned off no reference is left, and the state is unknown rather than a known 0.
  expect(await status()).toMatchObject({ dirty_count: 0, ahead_count: 1, ahead_state: 'known' })
  expect(await status({ allowBaseAheadFallback: false })).toMatchObject({
    ahead_count: 0,
    ahead_state: 'unknown',
  })

  // The status below is given a clone URL, so it fetches this branch into
  // `refs/remotes/origin/work` first and then finds nothing ahead of it.
  gitAs(worktree, 'push', PUBLIC_URL, 'HEAD:refs/heads/work')
  expect(await status({ authenticatedCloneUrl: credentials.authenticated_clone_url })).toMatchObject({
    ahead_count: 0,
    ahead_state: 'known',
  })
  gitAs(worktree, 'checkout', '--detach')
  // A detached HEAD has neither a published branch nor an upstream, so only the base can count. It
  // is given as a commit id here, and the one commit since main makes 1.
  const detached = await status({ defaultBranch: gitAs(worktree, 'rev-parse', 'main') })
  expect(detached).toMatchObject({ ahead_count: 1, head_branch: 'HEAD' })
  expect(await status({ authenticatedCloneUrl: PUBLIC_URL, remoteName: '--x' })).toEqual({
    success: false,
    error: 'invalid remote name: --x',
  })
  expect(await statusLocalGitSession({ ...session, sessionId: 's2' })).toEqual({
    success: false,
    error: `session worktree not found at ${join(dirname(worktree), 's2')}`,
  })
})

test('a folder of files that look like a repository runs no command that they name', async () => {
  const { folder, worktree } = await startSession()
  // Git would create this file if it ran the `fsmonitor` command of the planted config, so its
  // absence at the end is the proof.
  const harm = join(folder, 'harm')
  const planted = { ...session, sessionId: 's2' }
  writeFiles(join(dirname(worktree), 's2'), {
    HEAD: 'ref: refs/heads/main\n',
    config: `[core]\nrepositoryformatversion = 0\nworktree = .\nfsmonitor = "touch ${harm}; false"\n`,
    'objects/x': '',
    'refs/x': '',
  })
  expect(await statusLocalGitSession(planted)).toMatchObject({ success: false })
  expect(await listProjectFilesLocal(planted)).toMatchObject({ success: true, statuses: {} })
  expect(existsSync(harm)).toBe(false)
})
