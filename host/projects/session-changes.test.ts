import { expect, test } from 'vitest'

import { git } from './git'
import { dirtyDiffLocalGitSession, truncateCommitDraftPatch } from './session-changes'
import { session, startSession, writeFiles } from './testing'

test('a file that was moved or deleted is told by its paths, and nothing for a worktree without changes', async () => {
  const { worktree } = await startSession()
  expect(await dirtyDiffLocalGitSession(session)).toMatchObject({
    name_status: '',
    diff_stat: '',
    diff_patch: '',
  })
  await git(worktree, ['mv', 'README.md', 'read me.md'])
  expect(await dirtyDiffLocalGitSession(session)).toMatchObject({
    name_status: 'R100\tREADME.md\tread me.md',
    diff_stat: expect.stringContaining('1 file changed'),
    diff_patch: expect.stringMatching(/^diff --git .*\nsimilarity index 100%/),
    changed_files_count: 1,
  })
  await git(worktree, ['reset', '--hard'])
  await git(worktree, ['rm', 'README.md'])
  expect(await dirtyDiffLocalGitSession(session)).toMatchObject({ name_status: 'D\tREADME.md' })
})

test('uncommitted changes are listed by their plain names, with the beginning of the patch', async () => {
  const { worktree } = await startSession()
  writeFiles(worktree, { 'README.md': 'two\n', 'new/café.txt': 'x'.repeat(10_500), 'tab\tname': 'y' })
  const diff = await dirtyDiffLocalGitSession(session)
  expect(diff).toMatchObject({
    name_status: 'M\tREADME.md\nA\tnew/café.txt\nA\ttab\tname',
    diff_stat: expect.stringMatching(/README\.md.*\n[^]*\n2 untracked files$/),
    diff_patch: expect.stringMatching(/\+two\n[^]*\+x{8000}x*\n…\(truncated\)$/),
    head_branch: 'work',
    changed_files_count: 3,
  })
  expect(diff.success && diff.diff_patch.length).toBeLessThanOrEqual(10_013)
  expect(truncateCommitDraftPatch('abcdef', 3)).toBe('abc\n…(truncated)')
  expect(truncateCommitDraftPatch('abc', 3)).toBe('abc')
})
