/** The rows of a file tree as they stand below each other, for a list that draws only those in sight. */
import { isFolderLoaded, type ProjectTreeNode } from '../file-tree'

export type TreeRow =
  | { kind: 'entry'; key: string; path: string; depth: number; node: ProjectTreeNode; isOpen: boolean }
  /** The field that names a new folder. */
  | { kind: 'new-folder'; key: string; depth: number; parentPath: string; siblings: readonly string[] }
  | { kind: 'loading'; key: string; depth: number }

interface VisibleRows {
  rows: TreeRow[]
  /** Open folders whose content has to be fetched. */
  unloaded: string[]
}

export function visibleRows(
  tree: readonly ProjectTreeNode[],
  openPaths: ReadonlySet<string>,
  /** The folder that gets a new one; empty for the root. */
  newFolderParent: string | undefined,
): VisibleRows {
  const rows: TreeRow[] = []
  const unloaded: string[] = []
  const addLevel = (nodes: readonly ProjectTreeNode[], base: string, depth: number): void => {
    if (newFolderParent === base)
      rows.push({
        kind: 'new-folder',
        key: `${base}/ new`,
        depth,
        parentPath: base,
        siblings: nodes.map(({ name }) => name),
      })
    for (const node of nodes) {
      const path = base ? `${base}/${node.name}` : node.name
      const isOpen = node.type === 'folder' && openPaths.has(path)
      rows.push({
        kind: 'entry',
        key: `${path}${node.pending ? ' pending' : ''}`,
        path,
        depth,
        node,
        isOpen,
      })
      if (!isOpen) continue
      const children = node.children ?? []
      const isLoaded = isFolderLoaded(node)
      if (!isLoaded && !node.pending) unloaded.push(path)
      if (!isLoaded && children.length === 0 && newFolderParent !== path)
        rows.push({ kind: 'loading', key: `${path}/ loading`, depth })
      else addLevel(children, path, depth + 1)
    }
  }
  addLevel(tree, '', 0)
  return { rows, unloaded }
}
