import { readdir } from 'node:fs/promises'
import { join } from 'node:path'

import type { LocalFileTreeNode } from '../bridge'

const HIDDEN = ['.git', '.orvel']
/** Folders that are read at once: enough to keep the disk busy, few enough for the host to hear others meanwhile. */
const AT_ONCE = 8

const { compare } = new Intl.Collator(undefined, { sensitivity: 'base' })

interface Folder {
  path: string
  /** Filled once the folder has been read. */
  nodes: LocalFileTreeNode[]
}

/** What lies in a folder: folders first, then files. Links are left out: they may lead anywhere. */
export async function walkLocalTree(folder: string): Promise<LocalFileTreeNode[]> {
  const root: Folder = { path: folder, nodes: [] }
  for (let level = [root]; level.length > 0;) {
    const below: Folder[] = []
    for (let start = 0; start < level.length; start += AT_ONCE)
      below.push(...(await Promise.all(level.slice(start, start + AT_ONCE).map(readFolder))).flat())
    level = below
  }
  return root.nodes
}

/** Answers the folders in it. */
async function readFolder({ path, nodes }: Folder): Promise<Folder[]> {
  const entries = await readdir(path, { withFileTypes: true }).catch(() => [])
  const shown = entries.filter(({ name }) => name && !HIDDEN.includes(name))
  const folders = shown.filter((entry) => entry.isDirectory()).map(({ name }) => name)
  const files = shown.filter((entry) => entry.isFile()).map(({ name }) => name)
  const below = folders.sort(compare).map((name): Folder => {
    const children: LocalFileTreeNode[] = []
    nodes.push({ name, type: 'folder', children })
    return { path: join(path, name), nodes: children }
  })
  for (const name of files.sort(compare)) nodes.push({ name, type: 'file' })
  return below
}
