/** How files of a worktree differ from the project's default branch, in one vocabulary for lists and trees. */
import { lookUp } from '@/core/look-up'
import { byWord } from '@/core/markup/languages'

const KINDS = {
  added: { priority: 3, letter: 'A', label: 'Added', text: 'text-hue-green', badge: 'bg-hue-green/10' },
  modified: { priority: 1, letter: 'M', label: 'Modified', text: 'text-hue-amber', badge: 'bg-hue-amber/10' },
  deleted: { priority: 4, letter: 'D', label: 'Deleted', text: 'text-hue-red', badge: 'bg-hue-red/10' },
  renamed: { priority: 2, letter: 'R', label: 'Renamed', text: 'text-hue-blue', badge: 'bg-hue-blue/10' },
} as const

export type GitChangeKind = keyof typeof KINDS

type GitStatusMap = ReadonlyMap<string, GitChangeKind>

export interface GitChange {
  path: string
  status: GitChangeKind
}

const gitChangePriority = (kind: GitChangeKind): number => KINDS[kind].priority

/** Of two changes to one path the one that matters more. */
const mergeGitChangeKind = (
  held: GitChangeKind | undefined,
  other: GitChangeKind | undefined,
): GitChangeKind | undefined => {
  if (!held || !other) return held ?? other
  return gitChangePriority(other) > gitChangePriority(held) ? other : held
}

const bytesOf = (escapes: string): Uint8Array =>
  Uint8Array.from(escapes.slice(1).split('\\'), (octal) => parseInt(octal, 8))

/** Git quotes names with unusual characters, and writes each of their bytes as three octal digits. */
const unquote = (path: string): string =>
  path.length >= 2 && path.startsWith('"') && path.endsWith('"')
    ? path
        .slice(1, -1)
        .replaceAll(/(?:\\[0-3][0-7]{2})+/g, (escapes) => new TextDecoder().decode(bytesOf(escapes)))
        .replaceAll(String.raw`\"`, '"')
    : path

const normaliseStatusPath = (path: string | null | undefined): string =>
  unquote((path ?? '').trim())
    .replaceAll('\\', '/')
    .replaceAll(/^\/+|\/+$/g, '')

/** In words, and in git's own letters. */
const CHANGE_WORDS = byWord(`
  added: added add A
  modified: modified mod change changed M T C U
  deleted: deleted removed remove delete D
  renamed: renamed rename R
`)

const changeOf = (word: string) => lookUp(CHANGE_WORDS, word) as GitChangeKind | undefined

const normaliseChangeWord = (word: unknown): GitChangeKind | undefined =>
  typeof word === 'string' ? changeOf(word.trim().toLowerCase()) : undefined

type NamedChange = readonly [path: string | undefined, kind: GitChangeKind]

const changesOfLine = (line: string): readonly NamedChange[] => {
  const [code = '', path, newPath] = line.split('\t')
  const kind = changeOf(code.trim().charAt(0).toUpperCase())
  if (kind !== 'renamed') return kind ? [[path, kind]] : []
  // Git names both paths and how alike they are; a bare letter comes from a list that knows the new path alone.
  const isBare = code.trim().length === 1 && newPath === undefined
  return [...(isBare ? [] : [[path, 'deleted'] as const]), [newPath ?? path, 'renamed']]
}

export const parseGitNameStatus = (text: string | null | undefined): Map<string, GitChangeKind> => {
  const statuses = new Map<string, GitChangeKind>()
  for (const line of (text ?? '').split('\n'))
    for (const [named, kind] of changesOfLine(line.trim())) {
      const path = normaliseStatusPath(named)
      if (path) statuses.set(path, mergeGitChangeKind(statuses.get(path), kind)!)
    }
  return statuses
}

const byPath = new Intl.Collator()

export const gitChangeEntries = (statuses: GitStatusMap | Readonly<Record<string, unknown>>): GitChange[] =>
  [...(statuses instanceof Map ? statuses : Object.entries(statuses))]
    .flatMap(([named, word]) => {
      const path = normaliseStatusPath(named)
      const status = normaliseChangeWord(word)
      return path && status ? [{ path, status }] : []
    })
    .sort((a, b) => byPath.compare(a.path, b.path))

export const parseGitChangedFiles = (text: string | null | undefined): GitChange[] =>
  gitChangeEntries(parseGitNameStatus(text))

interface Decorated {
  gitStatus?: GitChangeKind
  /** Something below is gone, whether or not the tree still lists it. */
  hasDeletedChildren?: boolean
}

interface TreeNode {
  name: string
  type: 'folder' | 'file'
  children?: TreeNode[]
}

/** What each folder comes to by all changes at or below it, listed in the tree or not. */
const folderChanges = (statuses: GitStatusMap): ReadonlyMap<string, Decorated> => {
  const folders = new Map<string, Decorated>()
  for (const [path, kind] of statuses)
    for (let end = path.length; end > 0; end = path.lastIndexOf('/', end - 1)) {
      const folder = path.slice(0, end)
      const known = folders.get(folder)
      folders.set(folder, {
        gitStatus: mergeGitChangeKind(known?.gitStatus, kind)!,
        ...((known?.hasDeletedChildren || kind === 'deleted') && { hasDeletedChildren: true }),
      })
    }
  return folders
}

/** The tree anew, with what has changed marked up to its roots. */
export const decorateTreeGitStatus = <Node extends TreeNode>(
  roots: readonly Node[],
  statuses: GitStatusMap,
  basePath = '',
): (Node & Decorated)[] => {
  const folders = folderChanges(statuses)
  const decorate = (nodes: readonly TreeNode[], base: string): TreeNode[] =>
    nodes.map((node) => {
      const path = base ? `${base}/${node.name}` : node.name
      const { gitStatus: _status, hasDeletedChildren: _deleted, ...plain } = node as TreeNode & Decorated
      if (node.type === 'folder')
        return { ...plain, children: decorate(node.children ?? [], path), ...folders.get(path) }
      const gitStatus = statuses.get(path)
      return gitStatus ? { ...plain, gitStatus } : plain
    })
  return decorate(roots, basePath) as (Node & Decorated)[]
}

const shownKind = (word: string | null | undefined) => KINDS[normaliseChangeWord(word) ?? 'modified']

export const gitChangeLabel = (word?: string | null): string => shownKind(word).label
export const gitChangeLetter = (word?: string | null): string => shownKind(word).letter
export const gitChangeBadgeClass = (word?: string | null): string =>
  `${shownKind(word).badge} ${shownKind(word).text}`

/** None for a row in its normal colour. */
export const gitChangeTextClass = (
  kind: GitChangeKind | undefined,
  hasDeletedChildren = false,
): string | undefined => {
  const shown = kind ?? (hasDeletedChildren ? 'deleted' : undefined)
  return shown && KINDS[shown].text
}

export const fileStatusesToNameStatus = (statuses: Readonly<Record<string, string>>): string =>
  Object.keys(statuses)
    .sort()
    .map((path) => `${lookUp(KINDS, statuses[path]!)?.letter ?? 'M'}\t${path}`)
    .join('\n')
