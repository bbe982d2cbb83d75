import { expect, test } from 'vitest'

import { dirtyDiffLocalGitSession, truncateCommitDraftPatch } from './session-changes'
import { session, startSession, writeFiles } from './testing'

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
