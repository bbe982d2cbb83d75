import { appendFile, mkdir, readFile, rename } from 'node:fs/promises'
import { dirname } from 'node:path'

import { placeInGit } from './session-worktree'

/** Keeps a file or folder beside its place, under a name that no session can have: work may lie in it. Answers where. */
export async function putAside(entry: string, place = entry): Promise<string> {
  const kept = `${place}.kept-${Date.now()}`
  await rename(entry, kept)
  console.warn(`[project-git] kept what can't stay in its place: ${kept}`)
  return kept
}

/** Has git ignore whatever is kept like that. */
export async function ignoreKept(worktree: string): Promise<void> {
  const file = await placeInGit(worktree, 'info/exclude')
  const text = await readFile(file, 'utf8').catch(() => '')
  if (text.includes('\n*.kept-[0-9]*\n')) return
  await mkdir(dirname(file), { recursive: true })
  await appendFile(file, '\n*.kept-[0-9]*\n')
}
