import { readdir } from 'node:fs/promises'
import { join } from 'node:path'

import type { LocalFileTreeNode } from '../bridge'

const HIDDEN = ['.git', '.orvel']
const { compare } = new Intl.Collator(undefined, { sensitivity: 'base' })

/** What lies in a folder: folders first, then files. Links are left out: they may lead anywhere. */
export async function walkLocalTree(folder: string): Promise<LocalFileTreeNode[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const shown = entries.filter(({ name }) => name && !HIDDEN.includes(name))
  const folders = shown.filter((entry) => entry.isDirectory()).map(({ name }) => name)
  const files = shown.filter((entry) => entry.isFile()).map(({ name }) => name)
  const nodes = folders.sort(compare).map(async (name): Promise<LocalFileTreeNode> => ({
    name,
    type: 'folder',
    children: await walkLocalTree(join(folder, name)),
  }))
  return [
    ...(await Promise.all(nodes)),
    ...files.sort(compare).map((name): LocalFileTreeNode => ({ name, type: 'file' })),
  ]
}
