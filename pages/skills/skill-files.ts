/** The files of a skill: a small tree around its root file, whose head carries the skill's name. */
import type { WorkspaceSkillFile } from '@/core/endpoints/skills'
import { groupBy } from '@/core/group-by'

export const ROOT_FILE = 'SKILL.md'

/** By path. Nothing stands for a file that is deleted. */
export type SkillFiles = Readonly<Record<string, WorkspaceSkillFile | undefined>>

export const skillFilesByPath = (files: readonly WorkspaceSkillFile[]): SkillFiles =>
  Object.fromEntries(files.map((file) => [file.path, file]))

/** The root file first, the others by path. */
export const sortSkillFiles = (files: SkillFiles): WorkspaceSkillFile[] =>
  Object.values(files)
    .filter((file) => file !== undefined)
    .sort(
      (a, b) => Number(b.path === ROOT_FILE) - Number(a.path === ROOT_FILE) || a.path.localeCompare(b.path),
    )

export type SkillFileNode =
  | { type: 'dir'; name: string; path: string; children: SkillFileNode[] }
  | { type: 'file'; name: string; path: string }

const byName = (a: string, b: string): number => a.localeCompare(b)

/** What lies `depth` folders down. All paths, each given as its names, lead through the parent. */
function nodesOf(paths: readonly (readonly string[])[], parent = '', depth = 0): SkillFileNode[] {
  const nameOf = (names: readonly string[]) => names[depth]!
  const files = new Set(paths.filter(({ length }) => length === depth + 1).map(nameOf))
  const folders = groupBy(
    paths.filter(({ length }) => length > depth + 1),
    nameOf,
  )
  return [
    ...[...folders.keys()].sort(byName).map((name): SkillFileNode => {
      const path = parent + name
      return { type: 'dir', name, path, children: nodesOf(folders.get(name)!, `${path}/`, depth + 1) }
    }),
    ...[...files].sort(byName).map((name): SkillFileNode => ({ type: 'file', name, path: parent + name })),
  ]
}

/** Folders before files, each by name; the root file before all. */
export function buildSkillFileTree(files: readonly { path: string }[]): SkillFileNode[] {
  const nodes = nodesOf(files.map(({ path }) => path.split('/').filter(Boolean)))
  const isRootFile = ({ type, path }: SkillFileNode) => type === 'file' && path === ROOT_FILE
  return [...nodes.filter(isRootFile), ...nodes.filter((node) => !isRootFile(node))]
}

/** Empty without one. Only a key at the very start of its line counts. */
function frontMatterOf(text: string, key: RegExp): string {
  const file = text.replace(/^\uFEFF/, '')
  const end = file.startsWith('---') ? file.indexOf('\n---', 3) : -1
  if (end === -1) return ''
  const lines = file.slice(3, end).split('\n')
  const value = lines.map((line) => key.exec(line)?.[1]).find((found) => found !== undefined)
  return (value ?? '').trim().replace(/^["']/, '').replace(/["']$/, '').trim()
}

export const skillNameFromFrontMatter = (text: string): string => frontMatterOf(text, /^name:(.+)/)
export const skillDescriptionFromFrontMatter = (text: string): string =>
  frontMatterOf(text, /^description:(.+)/)

/** What is wrong with the path of a new file. */
export function validateNewSkillFilePath(
  text: string,
  files: readonly { path: string }[],
): string | undefined {
  const path = text.trim()
  if (!path) return 'Enter a file path'
  // An empty segment would stand for no file of the tree.
  if (/^\/|\\|\.\.|\/\/|\/$/.test(path)) return 'Invalid path'
  return files.some((file) => file.path === path) ? 'A file with that path already exists' : undefined
}
