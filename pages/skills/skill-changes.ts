/**
 * What somebody has changed of a skill's files and not saved: kept apart from the files themselves, so that no answer
 * of the service can replace it. Only what the service has is no change any more.
 */
import type { WorkspaceSkillFile } from '@/core/endpoints/skills'
import { KeptTexts } from '@/core/stores/kept-texts'
import { ROOT_FILE } from './skill-files'

/** Null stands for no file: one that is new, or that is to be deleted. */
interface SkillFileChange {
  /** What it was made from. */
  readonly base: string | null
  readonly content: string | null
}

/** By path. */
type SkillFileChanges = ReadonlyMap<string, SkillFileChange>

/** By workspace and slug. A reload, or a look into another page, finds them again. */
export const skillDrafts = new KeptTexts('skill')

const isText = (value: unknown): value is string | null => value === null || typeof value === 'string'

export function readSkillChanges(text: string | undefined): SkillFileChanges {
  try {
    const entries: unknown = JSON.parse(text ?? '[]')
    return new Map(
      (Array.isArray(entries) ? entries : []).flatMap((entry): [string, SkillFileChange][] => {
        const [path, content, base = null]: unknown[] = Array.isArray(entry) ? entry : []
        return typeof path === 'string' && isText(content) && isText(base) ? [[path, { base, content }]] : []
      }),
    )
  } catch {
    return new Map() // Damaged text is worth no more than none.
  }
}

export function keepSkillChanges(key: string, changes: SkillFileChanges): void {
  const entries = [...changes].map(([path, { base, content }]) => [path, content, base])
  if (entries.length > 0) skillDrafts.set(key, JSON.stringify(entries))
  else skillDrafts.delete(key)
}

export const contentOf = (files: readonly WorkspaceSkillFile[], path: string): string | null =>
  files.find((file) => file.path === path)?.content ?? null

/** Without those that the files have already. */
export const openSkillChanges = (
  changes: SkillFileChanges,
  saved: readonly WorkspaceSkillFile[],
): SkillFileChanges =>
  new Map([...changes].filter(([path, { content }]) => content !== contentOf(saved, path)))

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
  const contents = new Map(saved.map(({ path, content }) => [path, content]))
  for (const [path, { content }] of changes) {
    if (content === null) contents.delete(path)
    else contents.set(path, content)
  }
  return sortSkillFiles([...contents].map(([path, content]) => ({ path, content })))
}

/** Those that somebody else has changed too, in another way. */
export const conflictsOf = (changes: SkillFileChanges, saved: readonly WorkspaceSkillFile[]): string[] =>
  [...openSkillChanges(changes, saved)].flatMap(([path, { base }]) =>
    base === contentOf(saved, path) ? [] : path,
  )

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
