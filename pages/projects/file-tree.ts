/**
 * A project's files as a tree, put together from whole listings, single levels, uploads under way and git changes.
 * Each operation answers a new tree, or the very one it was given when there is nothing to change.
 */
import { lookUp } from '@/core/look-up'
import type { GitChangeKind } from './git-changes'
import { joinProjectPath, namesOfPath } from '@/files/project-paths'

export interface ProjectTreeNode {
  name: string
  type: 'folder' | 'file'
  /** Of folders only; absent while not loaded. */
  children?: ProjectTreeNode[]
  /** Absent: loaded when there are children. */
  childrenLoaded?: boolean
  /** Made by an upload under way: nothing can be done with it yet. */
  pending?: true
  gitStatus?: GitChangeKind
  hasDeletedChildren?: boolean
}

type Tree = readonly ProjectTreeNode[]
/** Change words by path. */
type Statuses = Readonly<Record<string, string>>

const byName = new Intl.Collator(undefined, { sensitivity: 'base' })

const sortLevel = (nodes: ProjectTreeNode[]): ProjectTreeNode[] =>
  nodes.sort(
    (a, b) => Number(b.type === 'folder') - Number(a.type === 'folder') || byName.compare(a.name, b.name),
  )

/** Sorts in place. */
export const sortProjectTree = (nodes: ProjectTreeNode[]): void => {
  sortLevel(nodes)
  for (const { children } of nodes) if (children) sortProjectTree(children)
}

const cloneProjectTree = (tree: Tree): ProjectTreeNode[] =>
  tree.map((node) => (node.children ? { ...node, children: cloneProjectTree(node.children) } : { ...node }))

const isFolder = ({ type }: ProjectTreeNode): boolean => type === 'folder'

export const isFolderLoaded = ({ childrenLoaded, children }: ProjectTreeNode): boolean =>
  childrenLoaded ?? children !== undefined

const pathBelow = (base: string, { name }: ProjectTreeNode): string => (base ? `${base}/${name}` : name)

interface ListingEntry {
  /** May hold the path of the listed folder. */
  path: string
  is_folder?: boolean | null
}

const trimSlashes = (path: string): string => path.replaceAll(/^\/+|\/+$/g, '')

/** What lies directly in a folder; the listing may go deeper. */
export const treeLevelFromListing = (
  entries: readonly ListingEntry[],
  basePath: string,
): ProjectTreeNode[] => {
  const base = trimSlashes(basePath)
  const level = entries.flatMap(({ path, is_folder }): ProjectTreeNode[] => {
    const full = trimSlashes(path)
    const rest = base && full.startsWith(`${base}/`) ? full.slice(base.length + 1) : full
    const [name, ...deeper] = namesOfPath(rest)
    if (name === undefined || deeper.length > 0) return []
    return [
      is_folder || path.endsWith('/')
        ? { name, type: 'folder', childrenLoaded: false }
        : { name, type: 'file' },
    ]
  })
  return sortLevel(level)
}

const folderAt = (tree: Tree, names: readonly string[]): ProjectTreeNode | undefined => {
  let folder: ProjectTreeNode | undefined
  for (const name of names) {
    folder = (folder ? folder.children : tree)?.find((node) => isFolder(node) && node.name === name)
    if (!folder) return undefined
  }
  return folder
}

export const isFolderLoadedAt = (tree: Tree, folderPath: string): boolean => {
  const names = namesOfPath(folderPath)
  const folder = folderAt(tree, names)
  return names.length === 0 || (folder !== undefined && isFolderLoaded(folder))
}

export const folderPathExists = (tree: Tree, folderPath: string): boolean => {
  const names = namesOfPath(folderPath)
  return names.length === 0 || folderAt(tree, names) !== undefined
}

const withFolder = (
  tree: Tree,
  [name, ...deeper]: readonly string[],
  change: (folder: ProjectTreeNode) => ProjectTreeNode,
): ProjectTreeNode[] => {
  const place = tree.findIndex((node) => isFolder(node) && node.name === name)
  const folder = tree[place]!
  const changed =
    deeper.length === 0
      ? change(folder)
      : { ...folder, children: withFolder(folder.children ?? [], deeper, change) }
  return tree.with(place, changed)
}

/** Folders beside the path stay the same objects. */
export const setFolderChildren = (
  tree: ProjectTreeNode[],
  folderPath: string,
  children: ProjectTreeNode[],
): ProjectTreeNode[] => {
  const names = namesOfPath(folderPath)
  if (names.length === 0)
    return children.map((node) =>
      isFolder(node) && node.childrenLoaded === undefined ? { ...node, childrenLoaded: false } : node,
    )
  if (!folderAt(tree, names)) return tree
  return withFolder(tree, names, (folder) => ({ ...folder, children: [...children], childrenLoaded: true }))
}

export const dropDeletedFiles = (
  tree: ProjectTreeNode[],
  statuses: Statuses,
  basePath = '',
): ProjectTreeNode[] => {
  if (Object.keys(statuses).length === 0) return tree
  const drop = (nodes: ProjectTreeNode[], base: string): ProjectTreeNode[] => {
    const kept = nodes.flatMap((node) => {
      const path = pathBelow(base, node)
      if (!isFolder(node)) return lookUp(statuses, path) === 'deleted' ? [] : node
      const children = node.children && drop(node.children, path)
      return children === node.children ? node : { ...node, children: children! }
    })
    return kept.length === nodes.length && kept.every((node, index) => node === nodes[index]) ? nodes : kept
  }
  return drop(tree, basePath)
}

/** The list to look on in, below the node. */
const openFolder = (folder: ProjectTreeNode): ProjectTreeNode[] => {
  if (!folder.children) {
    folder.children = []
    folder.childrenLoaded ??= false
  }
  return folder.children
}

/**
 * Without deleted files, and with every other changed one, also where no listing has shown it yet. A folder that
 * is only known by its changes still loads when it is opened.
 */
export const applyGitStatusesToTree = (tree: ProjectTreeNode[], statuses: Statuses): ProjectTreeNode[] => {
  const changed = cloneProjectTree(dropDeletedFiles(tree, statuses))
  const grown = new Set<ProjectTreeNode[]>()
  for (const [key, status] of Object.entries(statuses)) {
    const path = key.replace(/^\/+/, '')
    if (!path || path.endsWith('/') || status === 'deleted' || lookUp(statuses, path) === 'deleted') continue
    const names = namesOfPath(path)
    let level = changed
    for (const [depth, name] of names.entries()) {
      const isLast = depth === names.length - 1
      let node = level.find((each) => each.name === name)
      if (!node) {
        node = isLast ? { name, type: 'file' } : { name, type: 'folder', children: [], childrenLoaded: false }
        level.push(node)
        grown.add(level)
      }
      if (isLast || !isFolder(node)) break
      level = openFolder(node)
    }
  }
  for (const level of grown) sortLevel(level)
  return changed
}

export interface PendingUpload {
  fileName: string
  /** The folder; empty for the project's root. */
  destinationPath: string
}

/** Uploads stand behind what is there already. */
export const addPendingUploads = (
  tree: ProjectTreeNode[],
  uploads: readonly PendingUpload[],
): ProjectTreeNode[] => {
  if (uploads.length === 0) return tree
  const grown = cloneProjectTree(tree)
  for (const { fileName, destinationPath } of uploads) {
    const file = fileName.trim()
    if (!file) continue
    let level = grown
    for (const name of namesOfPath(joinProjectPath(destinationPath))) {
      let folder = level.find((node) => isFolder(node) && node.name === name)
      if (!folder) {
        folder = { name, type: 'folder', children: [], childrenLoaded: false, pending: true }
        level.push(folder)
      }
      level = openFolder(folder)
    }
    if (level.every(({ name }) => name !== file)) level.push({ name: file, type: 'file', pending: true })
  }
  return grown
}

const folderPaths = (tree: Tree, base: string, isListed: (folder: ProjectTreeNode) => boolean): string[] =>
  tree
    .filter((node) => isFolder(node) && isListed(node))
    .flatMap((folder) => {
      const path = pathBelow(base, folder)
      return [path, ...folderPaths(folder.children ?? [], path, isListed)]
    })

/** Each folder before its own ones. */
export const listFolderPaths = (tree: Tree, basePath = ''): string[] =>
  folderPaths(tree, basePath, () => true)

export const loadedFolderPaths = (tree: Tree, basePath = ''): string[] =>
  folderPaths(tree, basePath, isFolderLoaded)
