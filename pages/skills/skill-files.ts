/** The files of a skill: a small tree around its root file, whose head carries the skill's name. */

export const ROOT_FILE = 'SKILL.md'

export type SkillFileNode =
  | { type: 'dir'; name: string; path: string; children: SkillFileNode[] }
  | { type: 'file'; name: string; path: string }

interface Folder {
  folders: Map<string, Folder>
  files: Set<string>
}

const newFolder = (): Folder => ({ folders: new Map(), files: new Set() })

const byName = (a: string, b: string): number => a.localeCompare(b)

const nodesOf = ({ folders, files }: Folder, parent = ''): SkillFileNode[] => [
  ...[...folders.keys()].sort(byName).map((name): SkillFileNode => {
    const path = parent + name
    return { type: 'dir', name, path, children: nodesOf(folders.get(name)!, `${path}/`) }
  }),
  ...[...files].sort(byName).map((name): SkillFileNode => ({ type: 'file', name, path: parent + name })),
]

/** Folders before files, each by name; the root file before all. */
export function buildSkillFileTree(files: readonly { path: string }[]): SkillFileNode[] {
  const root = newFolder()
  for (const { path } of files) {
    const names = path.split('/').filter(Boolean)
    const fileName = names.pop()
    if (fileName === undefined) continue
    let folder = root
    for (const name of names) {
      const next = folder.folders.get(name) ?? newFolder()
      folder.folders.set(name, next)
      folder = next
    }
    folder.files.add(fileName)
  }
  const nodes = nodesOf(root)
  const isRootFile = ({ type, path }: SkillFileNode) => type === 'file' && path === ROOT_FILE
  return [...nodes.filter(isRootFile), ...nodes.filter((node) => !isRootFile(node))]
}

/** Empty without one. Only a key at the very start of its line counts. */
export function skillNameFromFrontMatter(text: string): string {
  const file = text.replace(/^\uFEFF/, '')
  const end = file.startsWith('---') ? file.indexOf('\n---', 3) : -1
  if (end === -1) return ''
  const lines = file.slice(3, end).split('\n')
  const value = lines.map((line) => /^name:(.+)/.exec(line)?.[1]).find((found) => found !== undefined)
  return (value ?? '').trim().replace(/^["']/, '').replace(/["']$/, '').trim()
}
