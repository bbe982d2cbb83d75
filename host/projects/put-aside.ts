import { appendFile, lstat, mkdir, readFile, rename } from 'node:fs/promises'
import { dirname, join } from 'node:path'

import { git } from './git'

/** What is at the path, or on the way to it and no folder. */
export async function inTheWay(root: string, path: string): Promise<string | null> {
  for (let end = path.indexOf('/'); end >= 0; end = path.indexOf('/', end + 1)) {
    const folder = await lstat(join(root, path.slice(0, end))).catch(() => null)
    if (!folder) return null
    if (!folder.isDirectory()) return path.slice(0, end)
  }
  return (await lstat(join(root, path)).catch(() => null)) && path
}

/** Keeps a file or folder beside its place, under a name that no session can have: work may lie in it. Answers where. */
export async function putAside(entry: string, place = entry): Promise<string> {
  const kept = `${place}.kept-${Date.now()}`
  await rename(entry, kept)
  console.warn(`[project-git] kept what can't stay in its place: ${kept}`)
  return kept
}

/** Has git ignore whatever is kept like that. */
export async function ignoreKept(worktree: string): Promise<void> {
  const place = ['rev-parse', '--path-format=absolute', '--git-path', 'info/exclude']
  const file = (await git(worktree, place)).trim()
  const text = await readFile(file, 'utf8').catch(() => '')
  if (text.includes('\n*.kept-[0-9]*\n')) return
  await mkdir(dirname(file), { recursive: true })
  await appendFile(file, '\n*.kept-[0-9]*\n')
}
