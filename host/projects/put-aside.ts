import { rename } from 'node:fs/promises'

/** Keeps a folder under a name beside its place that no session can have: work may lie in it. */
export async function putAside(folder: string, place = folder): Promise<void> {
  const kept = `${place}.kept-${Date.now()}`
  await rename(folder, kept)
  console.warn(`[project-git] kept what can't stay in its place: ${kept}`)
}
