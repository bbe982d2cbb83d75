/** Files by path. A path that ends in "/" is a folder that nothing lies in yet. */
import { found, Refusal, text } from '../http/call'

export type FileTree = Map<string, Buffer>

/** The path without slashes at its ends. Refused when it is empty or leaves the project. */
export function cleanPath(value: unknown): string {
  const names = text(value).split('/').filter(Boolean)
  if (names.length === 0) throw new Refusal(400, 'A path is missing.')
  if (names.some((name) => name === '.' || name === '..')) throw new Refusal(400, 'This path is not allowed.')
  return names.join('/')
}

export const requireFile = (tree: FileTree, path: string): Buffer =>
  found(tree.get(path), `File not found: ${path}`)

/** The paths at or below a file or folder. */
const pathsWithin = (tree: FileTree, path: string): string[] =>
  [...tree.keys()].filter((one) => one === path || one.startsWith(`${path}/`))

/** Removes a file or a whole folder and gives the paths that are gone. */
export function removeEntry(tree: FileTree, path: string): string[] {
  const gone = pathsWithin(tree, path)
  if (gone.length === 0) throw new Refusal(404, `File not found: ${path}`)
  for (const one of gone) tree.delete(one)
  return gone
}

/** Moves a file or a whole folder and gives each old path with its new one. */
export function moveEntry(tree: FileTree, from: string, to: string): [from: string, to: string][] {
  if (`${to}/`.startsWith(`${from}/`)) throw new Refusal(400, 'A folder cannot be moved into itself.')
  if (pathsWithin(tree, to).length > 0) throw new Refusal(409, `There is already something at ${to}.`)
  const moves = pathsWithin(tree, from).map((path): [string, string] => [path, to + path.slice(from.length)])
  if (moves.length === 0) throw new Refusal(404, `File not found: ${from}`)
  for (const [path, target] of moves) {
    tree.set(target, requireFile(tree, path))
    tree.delete(path)
  }
  return moves
}

export function addFolder(tree: FileTree, path: string): void {
  if (pathsWithin(tree, path).length > 0) throw new Refusal(409, `There is already something at ${path}.`)
  tree.set(`${path}/`, Buffer.alloc(0))
}

/** What lies directly in a folder; "" is the root. */
export function listFolder(tree: FileTree, folder: string): { path: string; is_folder: boolean }[] {
  const prefix = folder ? `${folder}/` : ''
  const entries = new Map<string, boolean>()
  for (const path of tree.keys()) {
    if (!path.startsWith(prefix) || path === prefix) continue
    const slash = path.indexOf('/', prefix.length)
    entries.set(slash < 0 ? path : path.slice(0, slash), slash >= 0)
  }
  return [...entries]
    .map(([path, is_folder]) => ({ path, is_folder }))
    .sort((a, b) => Number(b.is_folder) - Number(a.is_folder) || a.path.localeCompare(b.path))
}

interface FileNode {
  name: string
  type: 'folder' | 'file'
  children?: FileNode[]
}

export const nodesOf = (tree: FileTree, folder = ''): FileNode[] =>
  listFolder(tree, folder).map(({ path, is_folder }) => {
    const name = path.slice(path.lastIndexOf('/') + 1)
    return is_folder ? { name, type: 'folder', children: nodesOf(tree, path) } : { name, type: 'file' }
  })
