/*
 * Makes changes in a session's worktree and checks the three texts that the dirty diff gives:
 * names, statistics and patch. The tests cover tracked changes, new files and a repository whose
 * last commit can't be read. The last one takes git's own staged diff as the measure, so that the
 * patch of untracked files has to match it to the letter.
 */
import { mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'

import { expect, test } from 'vitest'

import { git } from './git'
import { dirtyDiffLocalGitSession, truncateCommitDraftPatch } from './session-changes'
import { gitAs, session, startSession, writeFiles } from './testing'

test('a file that was moved or deleted is told by its paths, and nothing for a worktree without changes', async () => {
  const { worktree } = await startSession()
  expect(await dirtyDiffLocalGitSession(session)).toMatchObject({
    name_status: '',
    diff_stat: '',
    diff_patch: '',
  })
  // `git mv` stages the move with its content untouched, hence `R100` and both paths, which count
  // as one changed file.
  await git(worktree, ['mv', 'README.md', 'read me.md'])
  expect(await dirtyDiffLocalGitSession(session)).toMatchObject({
    name_status: 'R100\tREADME.md\tread me.md',
    diff_stat: expect.stringContaining('1 file changed'),
    diff_patch: expect.stringMatching(/^diff --git .*\nsimilarity index 100%/),
    changed_files_count: 1,
  })
  // Undoes the move, so that the deletion below is the only change.
  await git(worktree, ['reset', '--hard'])
  await git(worktree, ['rm', 'README.md'])
  expect(await dirtyDiffLocalGitSession(session)).toMatchObject({ name_status: 'D\tREADME.md' })
})

test('a last commit that git can not read is no worktree without changes', async () => {
  const { worktree } = await startSession()
  writeFiles(worktree, { 'README.md': 'two\n' })
  // Git may answer with a path relative to the worktree, which is why it is resolved against it
  // before writing.
  const branch = (await git(worktree, ['rev-parse', '--git-path', 'refs/heads/work'])).trim()
  // The branch now names a commit that doesn't exist. Git can't compare with it, and that has to
  // surface as a failure, since an empty diff would pass for a worktree without changes.
  writeFileSync(resolve(worktree, branch), `${'1'.repeat(40)}\n`)
  expect(await dirtyDiffLocalGitSession(session)).toMatchObject({ success: false })
})

test('uncommitted changes are listed by their plain names, with the beginning of the patch', async () => {
  const { worktree } = await startSession()
  // The 10,500 letters alone exceed the limit of 10,000 characters, so the patch has to be cut.
  // The accent and the tab are there because git would otherwise quote such names.
  writeFiles(worktree, { 'README.md': 'two\n', 'new/café.txt': 'x'.repeat(10_500), 'tab\tname': 'y' })
  const diff = await dirtyDiffLocalGitSession(session)
  expect(diff).toMatchObject({
    name_status: 'M\tREADME.md\nA\tnew/café.txt\nA\ttab\tname',
    diff_stat: expect.stringMatching(/README\.md.*\n[^]*\n2 untracked files$/),
    diff_patch: expect.stringMatching(/\+two\n[^]*\+x{8000}x*\n…\(truncated\)$/),
    head_branch: 'work',
    changed_files_count: 3,
  })
  // 10,000 characters of patch and the 13 of the marker: a line break, the ellipsis and
  // `(truncated)`.
  expect(diff.success && diff.diff_patch.length).toBeLessThanOrEqual(10_013)
  // Exactly at the limit nothing is cut and no marker is added; one character more is enough for
  // both.
  expect(truncateCommitDraftPatch('abcdef', 3)).toBe('abc\n…(truncated)')
  expect(truncateCommitDraftPatch('abc', 3)).toBe('abc')
})

test('the patch of a new file is the one that git writes, whatever it is called and holds', async () => {
  const { worktree } = await startSession()
  // Names that git quotes or could take for something else, and contents with their own patch
  // form: no line break at the end, none at all, bytes that are no valid UTF-8, zero bytes that
  // make a file binary. The `.gitattributes` turns off the text diff for the `data` file in a
  // folder below it.
  const files: Record<string, string | Buffer> = {
    '-': 'stdin\n',
    ' two blanks ': 'one line',
    'back\\slash': 'x',
    'bell\u0007': 'x',
    'café/☕.txt': 'é\n☕\n',
    'cut.txt': Buffer.from('half a letter \xe2\x82\n\xff\n\xe2\x82', 'latin1'),
    'empty.txt': '',
    'image.png': Buffer.from('PNG\0\0'),
    'lines/blank': '\n',
    'lines/several': '\n\none\r two\n\n',
    'lines/windows': 'one\r\ntwo\r\n',
    'marked/.gitattributes': 'data -diff\n',
    'marked/below/data': 'x\n',
    'quo"te': 'x',
  }
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(join(worktree, name)), { recursive: true })
    writeFileSync(join(worktree, name), content)
  }
  // An executable and a symbolic link, because the patch of a new file also states its mode.
  writeFileSync(join(worktree, 'run.sh'), 'echo\n', { mode: 0o755 })
  symlinkSync('empty.txt', join(worktree, 'shortcut'))
  // Git lists a repository within the worktree as a folder, with a slash at its end. It counts
  // among the names but has no patch.
  gitAs(worktree, 'init', 'sub')
  const diff = await dirtyDiffLocalGitSession(session)
  if (!diff.success) throw new Error(diff.error)
  const names = diff.name_status.split('\n').map((line) => line.slice('A\t'.length))
  // The 3 are the script, the link and the inner repository, which are not in the table.
  expect(names).toHaveLength(Object.keys(files).length + 3)
  // It has no commit, so `git add -A` would fail on it. The diff under test was taken before, so
  // removing it changes nothing there.
  rmSync(join(worktree, 'sub'), { recursive: true })
  gitAs(worktree, 'add', '-A')
  // Once staged, the same files give the patch to compare with. Together they stay below the
  // limit, so nothing is cut.
  expect(diff.diff_patch).toBe(gitAs(worktree, '-c', 'core.quotePath=false', 'diff', '--cached'))
})
