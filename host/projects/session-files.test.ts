/*
 * Reads files as the last commit has them and gives up the changes of single paths, then compares
 * what git status and the disk still hold. Paths go through the same preparation for both
 * requests: backslashes become slashes, slashes at the start are dropped, and a `..` is refused. A
 * restore may delete files, so much of this is about what has to stay: neighbours, files in the
 * place of others, and edits that git could not bring back. Each test starts a session of its own,
 * on which `restore` and `readAtHead` then work.
 */
import { existsSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

import { expect, test } from 'vitest'

import { readLocalGitSessionFileAtHead, restoreLocalGitSessionPath } from './session-files'
import { commit, gitAs, session, startSession, writeFiles } from './testing'

const restore = (path: string) => restoreLocalGitSessionPath({ ...session, path })
const readAtHead = (path: string) => readLocalGitSessionFileAtHead({ ...session, path })

test('a file is read as its last commit has it', async () => {
  const { worktree } = await startSession()
  writeFiles(worktree, { 'README.md': 'two\n', 'new.txt': '' })
  const content = 'one\n'
  // `\README.md` becomes `/README.md` and then `README.md`.
  expect(await readAtHead('\\README.md')).toEqual({ success: true, content, missing: false })
  // Git fails for both, and that failure is told as a missing file, not as an error. The brackets
  // must not be read as a pattern on the way.
  for (const path of ['new.txt', 'pages/[...slug].tsx'])
    expect(await readAtHead(path)).toEqual({ success: true, content: '', missing: true })
  expect(await readAtHead('../README.md')).toEqual({ success: false, error: 'invalid path' })
})

test('a path goes back to its last commit, and no other does', async () => {
  // Read as a pattern, `img[...1].png` would match `img1.png` and not itself. Its neighbour shows
  // whether a restore takes the name literally.
  const { worktree } = await startSession({
    'img[...1].png': 'one',
    'img1.png': 'one',
    'gone.txt': 'one',
    'docs/a': '',
  })
  writeFiles(worktree, {
    'img[...1].png': 'two',
    'img1.png': 'two',
    'café.txt': '',
    'staged.txt': '',
    'docs/b': '',
  })
  rmSync(join(worktree, 'gone.txt'))
  gitAs(worktree, 'add', 'staged.txt')
  // Each step names a path and what git status still lists afterwards. The steps build on one
  // another, so the list gets shorter until only `img1.png` is left.
  const steps: [string, string[]][] = [
    ['img[...1].png', ['D gone.txt', 'M img1.png', 'A  staged.txt', '?? café.txt', '?? docs/b']],
    ['café.txt', ['D gone.txt', 'M img1.png', 'A  staged.txt', '?? docs/b']],
    ['staged.txt', ['D gone.txt', 'M img1.png', '?? docs/b']],
    ['/gone.txt', ['M img1.png', '?? docs/b']],
    ['docs', ['M img1.png']],
  ]
  for (const [path, left] of steps) {
    expect(await restore(path)).toEqual({ success: true })
    // Without this setting, git would print the é of `café.txt` as escaped bytes.
    const status = gitAs(worktree, '-c', 'core.quotePath=false', 'status', '--porcelain').split('\n')
    expect(status.map((line) => line.trim())).toEqual(left)
  }
  // Restoring a folder deletes the new file in it and keeps the committed one.
  expect(readdirSync(join(worktree, 'docs'))).toEqual(['a'])

  // The backslash turns into a slash, so `back/slash.txt` is looked for. That is neither in the
  // commit nor on disk nor in the status, and success would be told for a file that still stands
  // there.
  writeFiles(worktree, { 'back\\slash.txt': '' })
  const lost = { success: false, error: 'could not fully restore back/slash.txt' }
  expect(await restore('back\\slash.txt')).toEqual(lost)
})

test('a merge without one of its files counts as none, and takes nothing back from others', async () => {
  const { worktree, push, sync } = await startSession({ 'README.md': 'one\n', 'own.txt': '' })
  push({ 'README.md': 'theirs\n', 'new.txt': '' })
  await sync()
  gitAs(worktree, 'merge', '--no-commit', '--no-ff', 'main')
  writeFiles(worktree, { 'own.txt': 'mine' })
  // In a linked worktree `.git` is a file, so git has to say where `MERGE_HEAD` lies.
  const isMerging = () => existsSync(gitAs(worktree, 'rev-parse', '--git-path', 'MERGE_HEAD'))
  // `own.txt` is changed but not staged, so it is no part of the merge, which stays open.
  expect(await restore('own.txt')).toEqual({ success: true })
  expect(isMerging()).toBe(true)
  // The merge has staged `README.md`. Once that is taken back, a commit that still counted as a
  // merge would tell git that `main` is included, and their text would never come again.
  expect(await restore('README.md')).toEqual({ success: true })
  expect(isMerging()).toBe(false)
  await commit()
  gitAs(worktree, 'merge', 'main')
  // `main` does not count as merged, so a second merge brings their version after all.
  expect(readFileSync(join(worktree, 'README.md'), 'utf8')).toBe('theirs\n')
})

test('a file that was moved goes back to its place, or stays where another has taken that', async () => {
  const { worktree } = await startSession({ 'docs/a.txt': 'one\n', 'docs/b.txt': 'two\n' })
  const status = () => gitAs(worktree, 'status', '--porcelain')
  // Git sees a rename here. `moved.txt` is not in the last commit, so its origin `docs/a.txt` is
  // restored first and only then is the new place deleted.
  gitAs(worktree, 'mv', 'docs/a.txt', 'moved.txt')
  expect(await restore('moved.txt')).toEqual({ success: true })
  expect(status()).toBe('')

  gitAs(worktree, 'mv', 'docs', 'moved')
  writeFiles(worktree, { docs: 'new' })
  const error = expect.stringContaining('"docs" is something else')
  // Restoring the origin fails because `docs` is a file by now. That happens before `moved/a.txt`
  // is deleted, which would otherwise be the last copy on disk.
  expect(await restore('moved/a.txt')).toEqual({ success: false, error })
  expect(readFileSync(join(worktree, 'moved/a.txt'), 'utf8')).toBe('one\n')
  expect(readFileSync(join(worktree, 'docs'), 'utf8')).toBe('new')
})

test('what has taken the place of a deleted file or folder stays', async () => {
  const { worktree } = await startSession({ notes: 'one', 'docs/a.txt': '' })
  rmSync(join(worktree, 'notes'))
  rmSync(join(worktree, 'docs'), { recursive: true })
  writeFiles(worktree, { 'notes/today.txt': 'new', docs: 'new' })
  // The second name is the one in the way: for `notes` a folder at the path itself, for
  // `docs/a.txt` a file where its parent folder was.
  for (const [path, other] of [
    ['notes', 'notes'],
    ['docs/a.txt', 'docs'],
  ] as const)
    expect(await restore(path)).toEqual({
      success: false,
      error: expect.stringContaining(`"${other}" is something else`),
    })
  expect([
    readFileSync(join(worktree, 'notes/today.txt'), 'utf8'),
    readFileSync(join(worktree, 'docs'), 'utf8'),
  ]).toEqual(['new', 'new'])
})

test('a restore never leaves the worktree, nor touches what git keeps', async () => {
  const { worktree, folder, replaceGit } = await startSession()
  writeFiles(folder, { 'outside/file': '' })
  symlinkSync(join(folder, 'outside'), join(worktree, 'link'))
  // The first path would lead back into the worktree, but any `..` is refused.
  for (const path of ['../s1/README.md', 'link/file', '.git', '.Git/config', '.orvel/x', 'a\0b', ''])
    expect(await restore(path)).toEqual({ success: false, error: 'invalid path' })
  // The link itself may go, as it is a new entry of the worktree. What it points to stays.
  expect(await restore('link')).toEqual({ success: true })
  expect(existsSync(join(folder, 'outside/file'))).toBe(true)

  // A git that can't tell whether a file is committed must not have it deleted.
  writeFiles(worktree, { 'README.md': 'two\n' })
  replaceGit('exit 1')
  expect(await restore('README.md')).toMatchObject({ success: false })
  expect(readFileSync(join(worktree, 'README.md'), 'utf8')).toBe('two\n')
})

test('a file stays when its last commit cannot be read', async () => {
  const { root, worktree } = await startSession()
  writeFiles(worktree, { 'README.md': 'two\n' })
  // The worktree's branch is kept in the clone. With its ref ruined, `HEAD` can't be read, and a
  // file that seems to be in no commit would be deleted as new.
  writeFileSync(join(root, '.git/refs/heads/work'), '')
  expect(await restore('README.md')).toMatchObject({ success: false })
  expect(readFileSync(join(worktree, 'README.md'), 'utf8')).toBe('two\n')
})

test('a file stays when git has lost what it held', async () => {
  const { root, worktree } = await startSession()
  writeFiles(worktree, { 'new.txt': 'committed' })
  await commit()
  const id = gitAs(worktree, 'rev-parse', 'HEAD:new.txt')
  // Git keeps a newly written object in a file of its own, in a folder named by the first two
  // characters of its id. The restore has to notice the loss before git removes the edited file.
  rmSync(join(root, '.git/objects', id.slice(0, 2), id.slice(2)))
  writeFiles(worktree, { 'new.txt': 'edited' })
  expect(await restore('new.txt')).toMatchObject({ success: false })
  expect(readFileSync(join(worktree, 'new.txt'), 'utf8')).toBe('edited')
})
