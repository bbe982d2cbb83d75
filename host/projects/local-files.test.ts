/*
 * Checks reading, writing and listing on a real disk, inside a new temporary home for each test.
 * `root` is the main folder of one project there; it doesn't exist at first, so a test that needs
 * it creates it. The helpers `read` and `write` reduce an answer to its text, byte count or error,
 * so that expectations compare plain values.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs'
import os from 'node:os'
import { join } from 'node:path'

import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'

import { workspaceProjectRoot } from '../workspace-paths'
import { listProjectFilesLocal, readProjectFile, writeProjectFile } from './local-files'
import { gitAs, writeFiles } from './testing'

const project = { workspaceId: 'w1', projectId: 'p1' }
const read = async (path: string, sessionId?: string) => {
  const answer = await readProjectFile({ ...project, path, sessionId })
  return answer.success ? Buffer.from(answer.contentBase64, 'base64').toString() : answer.error
}
const write = async (path: string, content: string, sessionId?: string) => {
  const answer = await writeProjectFile({ ...project, path, content, sessionId })
  return answer.success ? answer.bytesWritten : answer.error
}

let root = ''
beforeEach(() => {
  const home = mkdtempSync(join(os.tmpdir(), 'orvel-files-'))
  // Has to come before `root` is worked out below, or the tests would touch the real home.
  vi.spyOn(os, 'homedir').mockReturnValue(home)
  onTestFinished(() => {
    vi.restoreAllMocks()
    rmSync(home, { recursive: true })
  })
  root = workspaceProjectRoot('w1', 'p1')
})

test('files are written where they belong, and read back', async () => {
  mkdirSync(join(root, '.orvel/worktrees/s1'), { recursive: true })
  expect(await write('src/a.txt', 'a longer text')).toBe(13)
  // One character, but two bytes in UTF-8. It also replaces 13 bytes with 2, so the read below
  // would show any tail left of the longer text.
  expect(await write('src/a.txt', 'é')).toBe(2)
  expect(await write('src/a.txt', '', 's1')).toBe(0)
  expect([await read('src/a.txt'), await read('src/a.txt', 's1')]).toEqual(['é', ''])
  expect(await write('src', '')).toBe('path is a directory')
  expect(await read('src')).toBe('not a file')
  // The parent is a file, so stat fails with something other than ENOENT; reading treats each such
  // failure as a missing file.
  expect(await read('src/a.txt/b')).toBe('file not found locally')
  // Only the first line is that of a git-lfs pointer; no object is named after it, so the text has
  // to come back as ordinary content.
  const note = 'version https://git-lfs.github.com/spec/v1\nis how a note of git-lfs begins'
  await write('docs/large-files.md', note)
  expect(await read('docs/large-files.md')).toBe(note)
})

test('of two writes at once the later one stays, and whole', async () => {
  writeFiles(root, { 'a.txt': 'before' })
  // Both calls join the queue of the folder in this order. The first writes 800,000 bytes, the
  // second 5, and nothing of the first may remain behind them.
  await Promise.all([write('a.txt', 'earlier '.repeat(100_000)), write('a.txt', 'later')])
  expect(await read('a.txt')).toBe('later')
})

test('without its folder nothing is written, read or listed', async () => {
  expect(await write('a.txt', '')).toBe('project directory not found locally')
  expect(await read('a.txt')).toBe('file not found locally')
  // Only a worktree is looked for by itself when reading; a missing main folder shows up as a
  // missing file, as above.
  expect(await read('a.txt', 's1')).toBe('worktree directory not found locally')
  const error = 'project directory not found locally'
  expect(await listProjectFilesLocal(project)).toEqual({ success: false, error })
})

test('no path and no link leads out of a project', async () => {
  writeFiles(join(root, '..'), { 'outside/secret': 'theirs', 'p1/.git/config': '' })
  symlinkSync('../outside', join(root, 'link'))
  symlinkSync('.git', join(root, 'settings'))
  // By turns: out by dots, through a link to a file that exists and to one that doesn't, into
  // `.git` through a link, and into it directly.
  for (const path of ['../outside/secret', 'link/secret', 'link/new', 'settings/config', '.git/config'])
    expect([await read(path), await write(path, 'mine')]).toEqual(['invalid path', 'invalid path'])
})

test('folders come first, each group by name; what git and the agents keep is left out', async () => {
  const files = [
    'cherry/.git/x',
    'apple/zzz.txt',
    'apple/Nested/a',
    'apple/aaa.txt',
    'zebra.txt',
    'Banana.txt',
  ]
  writeFiles(root, Object.fromEntries([...files, '.orvel/x'].map((path) => [path, ''])))
  symlinkSync('apple', join(root, 'link'))
  const file = (name: string) => ({ name, type: 'file' })
  const folder = (name: string, ...children: object[]) => ({ name, type: 'folder', children })
  expect(await listProjectFilesLocal(project)).toEqual({
    success: true,
    tree: [
      folder('apple', folder('Nested', file('a')), file('aaa.txt'), file('zzz.txt')),
      folder('cherry'),
      file('Banana.txt'),
      file('zebra.txt'),
    ],
  })
})

test('a worktree tells what is uncommitted, and lists without git too', async () => {
  const worktree = join(root, '.orvel/worktrees/s1')
  writeFiles(worktree, { 'a.txt': '' })
  const tree = [{ name: 'a.txt', type: 'file' }]
  const list = () => listProjectFilesLocal({ ...project, sessionId: 's1' })
  // Before `init` the statuses are an empty object, not left out.
  expect(await list()).toEqual({ success: true, tree, statuses: {} })
  gitAs(worktree, 'init')
  gitAs(worktree, 'add', '-A')
  gitAs(worktree, 'commit', '-m', 'Begin')
  // The new folder has to be reported file by file, and `ö` must arrive unescaped to match the
  // name in the tree.
  writeFiles(worktree, { 'a.txt': 'b', 'new/ö.txt': '', 'new/b.txt': '' })
  expect(await list()).toMatchObject({
    statuses: { 'a.txt': 'modified', 'new/ö.txt': 'added', 'new/b.txt': 'added' },
  })
})
