/*
 * Checks which session id a thread yields, which git actions a worktree offers, and how branch
 * names are shortened.
 */
import { expect, it } from 'vitest'
import { displayBranchName, gitSessionActions, threadGitSessionId } from './git-sessions'

it('reads the git session of a thread and what it allows', () => {
  expect(threadGitSessionId({ reuse_git_session_id: ' ', session_id: ' s1 ' })).toBe('s1')
  expect(threadGitSessionId({ session_id: '' })).toBeNull()
  // Uncommitted changes hide the plain push, even with three commits ahead.
  expect(gitSessionActions({ dirty_count: 2, ahead_count: 3 })).toMatchObject({
    showCommit: true,
    showPush: false,
  })
  expect(gitSessionActions({ ahead_count: 3 })).toMatchObject({ showCommitAndPush: false, showPush: true })
  expect([' Orvel/fix-login', 'my/orvel/x'].map(displayBranchName)).toEqual(['fix-login', 'my/orvel/x'])
})
