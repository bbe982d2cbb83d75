/*
 * Checks how lists of git changes are read, written and laid over a file tree. Text with a letter,
 * a tab and a path per line is parsed into paths with change words, and decorateTreeGitStatus
 * carries those words to files and up to their folders.
 */
import { expect, it } from 'vitest'
import {
  decorateTreeGitStatus,
  fileStatusesToNameStatus,
  gitChangeEntries,
  gitChangeLabel,
  gitChangeLetter,
  gitChangeTextClass,
  parseGitChangedFiles,
  parseGitNameStatus,
} from './git-changes'

// A rename yields two changes, the new path and the old one as deleted. In the quoted path,
// \303\244 are the two UTF-8 bytes of "ä" in octal; String.raw keeps the backslashes while the
// inserted tab stays a real one. Lines with an unknown letter or none are dropped, and the later
// line wins for a repeated path.
it.each([
  ['R100\told.txt\tnew.txt', 'new.txt renamed, old.txt deleted'],
  ['R100\tonly.txt', 'only.txt deleted'],
  ['  M\t"dir/a b.txt"  ', 'dir/a b.txt modified'],
  [String.raw`A${'\t'}"dir/\303\244 \"b\".txt"`, 'dir/ä "b".txt added'],
  ['D\t/lead/slash/', 'lead/slash deleted'],
  ['X\ta.txt\n\tb.txt\n\nu\tc.txt', 'c.txt modified'],
  ['M\ta.txt\nA\ta.txt', 'a.txt added'],
  ['A\ta.txt\nD\ta.txt', 'a.txt deleted'],
  ['C75\tfrom.txt\tto.txt', 'from.txt modified'],
])('reads %j as %s', (text, changes) => {
  expect(
    parseGitChangedFiles(text)
      .map(({ path, status }) => `${path} ${status}`)
      .join(', '),
  ).toBe(changes)
})

it('reads change words of other sources, in order', () => {
  // Words are trimmed and read in any case, and the result is sorted by path. Unknown words and
  // null are left out.
  expect(gitChangeEntries({ b: 'changed', a: ' ADD ', c: 'copied', d: null })).toEqual([
    { path: 'a', status: 'added' },
    { path: 'b', status: 'modified' },
  ])
})

it('writes a list of changes that it reads again', () => {
  const statuses = { 'b.txt': 'deleted', 'a.txt': 'odd', 'c.txt': 'renamed' }
  const text = fileStatusesToNameStatus(statuses)
  // Unlike in gitChangeEntries, an unknown word isn't dropped: "odd" is written as M.
  expect(text).toBe('M\ta.txt\nD\tb.txt\nR\tc.txt')
  expect(parseGitNameStatus(text).get('c.txt')).toBe('renamed')
})

it('marks folders by the strongest change below them, listed or not', () => {
  const tree = [
    {
      name: 'src',
      type: 'folder' as const,
      children: [
        { name: 'main.c', type: 'file' as const },
        { name: 'util.c', type: 'file' as const },
      ],
    },
    { name: 'docs', type: 'folder' as const },
    { name: 'src.txt', type: 'file' as const },
  ]
  // "added" outranks "modified" on "src". The deleted file is in no listing, yet "docs" gets
  // marked for it, while "src.txt" stays plain although its name begins like the folder's.
  const changes = parseGitNameStatus('M\tsrc/main.c\nA\tsrc/util.c\nD\tdocs/old/gone.md')
  const decorated = decorateTreeGitStatus(tree, changes)
  expect(decorated).toEqual([
    {
      name: 'src',
      type: 'folder',
      gitStatus: 'added',
      children: [
        { name: 'main.c', type: 'file', gitStatus: 'modified' },
        { name: 'util.c', type: 'file', gitStatus: 'added' },
      ],
    },
    { name: 'docs', type: 'folder', children: [], gitStatus: 'deleted', hasDeletedChildren: true },
    { name: 'src.txt', type: 'file' },
  ])
  // Decorating anew with no changes removes earlier marks, so a decorated tree can be passed in
  // again.
  expect(decorateTreeGitStatus(decorated, new Map())[0]).not.toHaveProperty('gitStatus')
  // The third argument is the path the nodes lie in: "util.c" is looked up as "src/util.c".
  expect(decorateTreeGitStatus(tree[0]!.children!, changes, 'src')[1]?.gitStatus).toBe('added')
})

it('names a change', () => {
  expect([gitChangeLabel('REMOVE'), gitChangeLabel(), gitChangeLetter('rename')]).toEqual([
    'Deleted',
    'Modified',
    'R',
  ])
  expect(gitChangeTextClass(undefined)).toBeUndefined()
  expect(gitChangeTextClass(undefined, true)).toBe(gitChangeTextClass('deleted'))
})
