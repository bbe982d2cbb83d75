/*
 * Checks the operations on the file tree and the path helpers they build on. Small trees are made
 * with file and folder, run through an operation and turned into one line by drawn, so that order,
 * nesting, unloaded folders and pending nodes are compared in a single string. Where toBe gets a
 * tree instead of a string, it checks identity: an operation with nothing to change has to hand
 * back the very object it got. Drawing the input again afterwards shows that it wasn't changed in
 * place.
 */
import { describe, expect, it } from 'vitest'
import {
  addPendingUploads,
  applyGitStatusesToTree,
  dropDeletedFiles,
  folderPathExists,
  isFolderLoadedAt,
  listFolderPaths,
  loadedFolderPaths,
  type ProjectTreeNode,
  setFolderChildren,
  treeLevelFromListing,
} from './file-tree'
import {
  ancestorFolderPaths,
  baseNameOf,
  folderLabel,
  isPathWithin,
  joinProjectPath,
  moveIntoTarget,
  renameTarget,
} from '@/files/project-paths'

const file = (name: string): ProjectTreeNode => ({ name, type: 'file' })
/**
 * Sets children even when there are none, so the folder counts as loaded unless childrenLoaded
 * says otherwise. A folder that was never loaded is written out by hand, without children.
 */
const folder = (name: string, ...children: ProjectTreeNode[]): ProjectTreeNode => ({
  name,
  type: 'folder',
  children,
})
/** "docs?(a.md) readme.md"; "?" marks a folder that still has to load, "~" what is under way. */
const drawn = (tree: readonly ProjectTreeNode[]): string =>
  tree
    .map((node) => {
      const own = `${node.pending ? '~' : ''}${node.name}`
      if (node.type === 'file') return own
      // Only an explicit false draws the "?". A folder with neither field looks like an empty
      // loaded one here.
      return `${own}${node.childrenLoaded === false ? '?' : ''}(${drawn(node.children ?? [])})`
    })
    .join(' ')

describe('paths', () => {
  it('are joined without blanks and empty names', () => {
    expect(joinProjectPath('', 'a/', ' b ', '/c//d')).toBe('a/b/c/d')
    expect(renameTarget('/a/b.txt', 'c.txt')).toEqual({ from: '/a/b.txt', to: 'a/c.txt' })
    expect(moveIntoTarget('a/b.txt', '')).toEqual({ from: 'a/b.txt', to: 'b.txt' })
    expect([baseNameOf(' /a/b.txt '), folderLabel('  ')]).toEqual(['b.txt', 'Project root'])
  })

  it('know what they lie in', () => {
    expect(ancestorFolderPaths('/a/b/c.txt')).toEqual(['a', 'a/b'])
    expect(ancestorFolderPaths('c.txt')).toEqual([])
    // Whole names are compared, so "docs" doesn't match "docs2". A path lies within itself,
    // whatever its leading slash.
    expect(isPathWithin('docs', 'docs2/a')).toBe(false)
    expect(isPathWithin('/docs', 'docs')).toBe(true)
    expect(isPathWithin('', 'docs')).toBe(false)
  })
})

describe('a listing', () => {
  const entries = [
    { path: 'readme.md' },
    { path: 'docs/' },
    { path: '/docs/a.md' },
    { path: 'Art', is_folder: true },
  ]

  it('gives one level, folders first', () => {
    // "/docs/a.md" lies a level deeper and is left out. "Art" is a folder by its flag, "docs/" by
    // its closing slash, and case doesn't affect their order.
    expect(drawn(treeLevelFromListing(entries, ''))).toBe('Art?() docs?() readme.md')
    expect(drawn(treeLevelFromListing(entries.slice(2, 3), '/docs/'))).toBe('a.md')
  })

  it('fills its folder and leaves the others as they are', () => {
    const tree = [folder('a', folder('b')), folder('c')]
    const filled = setFolderChildren(tree, 'a/b', [file('x')])
    expect(drawn(filled)).toBe('a(b(x)) c()')
    expect(drawn(tree)).toBe('a(b()) c()')
    // The untouched folder stays the same object, although its sibling was rebuilt.
    expect(filled[1]).toBe(tree[1])
    expect(setFolderChildren(tree, 'a/gone/b', [])).toBe(tree)
    const unloaded: ProjectTreeNode[] = [{ name: 'a', type: 'folder' }]
    expect(setFolderChildren(unloaded, 'a/b', [])).toBe(unloaded)
    // An empty path replaces the top level. The new folder doesn't say whether it is loaded, so it
    // is marked as still to load, despite its empty list of children.
    expect(drawn(setFolderChildren(tree, '', [folder('d')]))).toBe('d?()')
  })
})

describe('git changes', () => {
  it('take deleted files away', () => {
    const tree = [folder('a', file('x'), file('y')), file('x')]
    // The mark on "a" itself does nothing, as only files are dropped, and the "x" at the top is
    // another path than "a/x".
    expect(drawn(dropDeletedFiles(tree, { 'a/x': 'deleted', a: 'deleted' }))).toBe('a(y) x')
    expect(dropDeletedFiles(tree, { 'a/z': 'deleted', x: 'modified' })).toBe(tree)
  })

  it('show files that no listing has shown, in folders that still load', () => {
    const tree = [folder('lib', file('a')), file('readme')]
    // "src" and "new" get made on the way to "x.md", and "/lib/B" loses its slash. The key ending
    // in a slash is skipped, "readme/below" stops at a file, and the deleted one adds nothing.
    const statuses = {
      'src/new/x.md': 'added',
      '/lib/B': 'added',
      'lib/': 'modified',
      'readme/below': 'added',
      'lib/gone': 'deleted',
    }
    expect(drawn(applyGitStatusesToTree(tree, statuses))).toBe('lib(a B) src?(new?(x.md)) readme')
    expect(drawn(tree)).toBe('lib(a) readme')
  })
})

it('shows uploads under way behind what is there', () => {
  const tree = [folder('docs', file('z'))]
  // Names are trimmed, and a blank one is skipped before its folder "x" is made. "z" is in "docs"
  // already and isn't added twice; "a" goes behind it, since uploads aren't sorted in.
  const uploads = [
    { fileName: ' a.png ', destinationPath: 'img/ icons ' },
    { fileName: 'z', destinationPath: 'docs' },
    { fileName: 'a', destinationPath: '/docs' },
    { fileName: ' ', destinationPath: 'x' },
  ]
  expect(drawn(addPendingUploads(tree, uploads))).toBe('docs(z ~a) ~img?(~icons?(~a.png))')
  expect(addPendingUploads(tree, [])).toBe(tree)
})

it('knows which folders there are, and which are loaded', () => {
  // The false wins over the children that are there. "closed" is therefore missing from the loaded
  // paths, and "inner" with it, because the walk doesn't enter a folder it leaves out.
  const closed: ProjectTreeNode = { ...folder('closed', folder('inner')), childrenLoaded: false }
  const tree = [folder('a', folder('b'), closed), { name: 'c', type: 'folder' } as const, file('d')]
  expect(listFolderPaths(tree)).toEqual(['a', 'a/b', 'a/closed', 'a/closed/inner', 'c'])
  expect(loadedFolderPaths(tree, 'base')).toEqual(['base/a', 'base/a/b'])
  expect(['', 'a/b', 'a/closed', 'c', 'd'].map((path) => isFolderLoadedAt(tree, path))).toEqual([
    true,
    true,
    false,
    false,
    false,
  ])
  // The empty path is the root and exists in any tree; "d" is a file and so no folder path.
  expect(['', 'a/closed/inner', 'd', 'e'].map((path) => folderPathExists(tree, path))).toEqual([
    true,
    true,
    false,
    false,
  ])
})
