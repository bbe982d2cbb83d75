/**
 * What somebody has changed of a skill's files and not saved: kept apart from the files themselves, so that no answer
 * of the service can replace it. Only what the service has is no change any more.
 */
import type { WorkspaceSkillFile } from '@/core/endpoints/skills'
import { KeptTexts } from '@/core/stores/kept-texts'
import { ROOT_FILE } from './skill-files'

/** By path; null stands for a file that is to be deleted. */
type SkillFileChanges = ReadonlyMap<string, string | null>

/** By workspace and slug. A reload, or a look into another page, finds them again. */
export const skillDrafts = new KeptTexts('skill')

export function readSkillChanges(text: string | undefined): SkillFileChanges {
  try {
    const entries: unknown = JSON.parse(text ?? '[]')
    const isChange = (entry: unknown): entry is [string, string | null] =>
      Array.isArray(entry) &&
      typeof entry[0] === 'string' &&
      (entry[1] === null || typeof entry[1] === 'string')
    return new Map(Array.isArray(entries) ? entries.filter(isChange) : [])
  } catch {
    return new Map() // Damaged text is worth no more than none.
  }
}

export function keepSkillChanges(key: string, changes: SkillFileChanges): void {
  if (changes.size > 0) skillDrafts.set(key, JSON.stringify([...changes]))
  else skillDrafts.delete(key)
}

const contentsOf = (files: readonly WorkspaceSkillFile[]): ReadonlyMap<string, string> =>
  new Map(files.map(({ path, content }) => [path, content]))

/** Without those that the files have already. */
export function openSkillChanges(
  changes: SkillFileChanges,
  saved: readonly WorkspaceSkillFile[],
): SkillFileChanges {
  const contents = contentsOf(saved)
  return new Map([...changes].filter(([path, content]) => content !== (contents.get(path) ?? null)))
}

/** The root file first, the others by path. */
const sortSkillFiles = (files: readonly WorkspaceSkillFile[]): WorkspaceSkillFile[] =>
  [...files].sort(
    (a, b) => Number(b.path === ROOT_FILE) - Number(a.path === ROOT_FILE) || a.path.localeCompare(b.path),
  )

/** The files as they are with the changes. */
export function changedSkillFiles(
  saved: readonly WorkspaceSkillFile[],
  changes: SkillFileChanges,
): WorkspaceSkillFile[] {
  const contents = new Map<string, string | null>([...contentsOf(saved), ...changes])
  return sortSkillFiles(
    [...contents].flatMap(([path, content]) => (content === null ? [] : { path, content })),
  )
}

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
