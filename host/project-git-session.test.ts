/*
 * Follows one session worktree through new files, a commit, a push and a detached head, then asks
 * with bad input. The steps build on one another: the counts expected later rest on the commit
 * made earlier.
 */
import { dirname, join } from 'node:path'

import { expect, test } from 'vitest'

import { statusLocalGitSession } from './project-git-session'
import { commit, gitAs, PUBLIC_URL, session, startSession, writeFiles } from './projects/testing'

test('the status counts files one by one, and the commits that nobody else has', async () => {
  const { worktree, credentials } = await startSession()
  const status = (options = {}) => statusLocalGitSession({ ...session, ...options })
  // Two files in one new folder: without `-uall` git would list the folder as a single entry.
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
  expect(await status()).toMatchObject({ dirty_count: 0, ahead_count: 1, ahead_state: 'known' })
  // With no published branch and no base to compare with, the count is unknown and is told as 0.
  expect(await status({ allowBaseAheadFallback: false })).toMatchObject({
    ahead_count: 0,
    ahead_state: 'unknown',
  })

  // A push to a URL moves no remote-tracking branch. The URL given to the next status makes it
  // fetch `work` first and find the commit there.
  gitAs(worktree, 'push', PUBLIC_URL, 'work')
  expect(await status({ authenticatedCloneUrl: credentials.authenticated_clone_url })).toMatchObject({
    ahead_count: 0,
    ahead_state: 'known',
  })
  // A detached head has no published branch and no upstream, so the count falls back to the base,
  // given here as a commit.
  gitAs(worktree, 'checkout', '--detach')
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
