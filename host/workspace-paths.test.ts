/*
 * Checks how ids and relative paths become absolute ones, first by their text and then against
 * real links on the disk. The text cases call the functions directly and create no files. The last
 * case builds a temporary folder with a project, a folder beside it and links between them, then
 * compares which paths may be accessed and which may be removed.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'

import { expect, onTestFinished, test } from 'vitest'

import {
  assertSafeId,
  normalizeRelativePath,
  projectWorktreesStashPath,
  resolveForAccess,
  resolveForRemoval,
  resolveUnderProject,
  sessionWorktreeRoot,
  workspaceProjectRoot,
} from './workspace-paths'

test('projects and sessions have folders of their own in the workspace', () => {
  const project = workspaceProjectRoot(' ws-1 ', 'proj-1')
  expect(project).toBe(join(homedir(), '.orvel', 'workspace', 'ws-1', 'proj-1'))
  expect(sessionWorktreeRoot('ws-1', 'proj-1', 'sess-1')).toBe(join(project, '.orvel', 'worktrees', 'sess-1'))
  expect(projectWorktreesStashPath(project)).toBe(join(project, '..', '.orvel-wt-stash-proj-1'))
})

test('an id is a plain name of up to 128 characters', () => {
  expect(assertSafeId('projectId', 'a'.repeat(128))).toHaveLength(128)
  // The first character must be a letter or a digit, so "_a" and "-a" fail although both signs may
  // stand further on.
  for (const id of ['a'.repeat(129), '_a', '-a', 'a.b', 'a/b', 'a b', ' ', undefined])
    expect(() => assertSafeId('sessionId', id)).toThrow(/^invalid sessionId$/)
})

// Reserved names are refused as the first segment and in any case: ".GIT/config" gives null, while
// "lib/.git/config" passes.
test.each([
  ['a/b/c.txt', 'a/b/c.txt'],
  ['  foo//bar/ ', 'foo/bar'],
  ['foo\\bar', 'foo/bar'],
  ['lib/.git/config', 'lib/.git/config'],
  ['../secret', null],
  ['foo/../bar', null],
  ['/abs/path', null],
  ['\\abs', null],
  ['.', null],
  ['', null],
  ['a\0b', null],
  ['.Orvel/sessions/x', null],
  ['.GIT/config', null],
  [undefined, null],
])('%j is %j in a project', (path, normal) => {
  expect(normalizeRelativePath(path)).toBe(normal)
})

// The check asks whether the path relative to the root starts with "..": "..hidden" does,
// "a/..hidden" starts with "a".
test('a first segment that begins with two dots is refused, a later one is not', () => {
  expect(resolveUnderProject('/root', '..hidden')).toBeNull()
  expect(resolveUnderProject('/root', 'a/..hidden')).toBe('/root/a/..hidden')
})

test('a name that the system can’t have is refused there alone', () => {
  expect(resolveUnderProject('/root', 'What next?.md', 'win32')).toBeNull()
  expect(resolveUnderProject('/root', 'What next?.md', 'darwin')).toBe('/root/What next?.md')
})

test('links are followed as long as they stay in the project', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'orvel-paths-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  // The root is itself a link, so root and path must both be resolved before they are compared.
  const root = join(folder, 'linked')
  for (const path of ['project/.git', 'project/docs', 'outside'])
    mkdirSync(join(folder, path), { recursive: true })
  writeFileSync(join(folder, 'outside/secret'), '')
  // A target is read from the folder of its link: "../outside" in project/out leads beside the
  // project. The two "not-yet" targets don't exist, so realpath fails on them and the link is
  // followed by hand.
  for (const [name, target] of Object.entries({
    linked: 'project',
    'project/inside': 'docs',
    'project/new': 'docs/not-yet',
    'project/out': '../outside',
    'project/secret': '../outside/secret',
    'project/out-new': '../outside/not-yet',
    'project/settings': '.git',
    'project/circle': 'circle',
  }))
    symlinkSync(target, join(folder, name))

  const allowed = async (resolver: typeof resolveForAccess, paths: string[]) => {
    // Promise.all keeps the order of the paths, so a result's place finds its path again.
    const found = await Promise.all(paths.map((path) => resolver(root, path)))
    return paths.filter((_, place) => found[place])
  }
  const harmless = ['docs/a/b.txt', 'inside/a.txt', 'new']
  const harmful = ['out/a.txt', 'settings/config', 'circle/a.txt']
  // For access a link counts by its target. For removal only its parent folder is resolved, so
  // these links may go, while "out/a.txt" is still refused because its parent lies outside.
  const links = ['secret', 'out', 'out-new', 'settings', 'circle']
  expect(await allowed(resolveForAccess, [...harmless, ...harmful, ...links])).toEqual(harmless)
  expect(await allowed(resolveForRemoval, [...harmless, ...harmful, ...links])).toEqual([
    ...harmless,
    ...links,
  ])
})
