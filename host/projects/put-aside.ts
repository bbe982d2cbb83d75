import { rename } from 'node:fs/promises'

/** Keeps a file or folder beside its place, under a name that no session can have: work may lie in it. */
export async function putAside(entry: string, place = entry): Promise<void> {
  const kept = `${place}.kept-${Date.now()}`
  await rename(entry, kept)
  console.warn(`[project-git] kept what can't stay in its place: ${kept}`)
}
