import { useMemo, useSyncExternalStore } from 'react'
import type { MemberEdit } from '@/core/shared-edit'
import { KeptTexts } from '@/core/stores/kept-texts'
import type { Edits, EditsState } from '@/core/use-shared-edit'
import type { SkillFiles } from './skill-files'

type SkillEdits = Edits<SkillFiles>
type SkillEdit = MemberEdit<SkillFiles[string]>

/** What somebody has changed of each file, by `keyOf`. A reload, another page, or another window finds it again. */
const drafts = new KeptTexts('skill')

/** The skill stands for its workspace and slug. */
const keyOf = (skill: string, path: string): string => `${skill}\n${path}`

const keysOf = (skill: string): string[] => drafts.keys().filter((key) => key.startsWith(keyOf(skill, '')))

const isText = (value: unknown): value is string | null => value === null || typeof value === 'string'

/** The path, the text, and the texts that it was made from; null stands for no file. */
function readEdit(text: string): [string, SkillEdit][] {
  try {
    const [path, mine, ...madeFrom] = JSON.parse(text) as unknown[]
    if (typeof path !== 'string' || !isText(mine) || !madeFrom.every(isText)) return []
    const fileOf = (content: string | null = null) => (content === null ? undefined : { path, content })
    const edit = { mine: fileOf(mine), madeFrom: [fileOf(madeFrom[0]), ...madeFrom.slice(1).map(fileOf)] }
    return [[path, edit]]
  } catch {
    return [] // Damaged text is worth no more than none.
  }
}

/** A line for each file. */
const stored = (skill: string): string =>
  keysOf(skill)
    .sort()
    .map((key) => drafts.get(key))
    .join('\n')

const readEdits = (lines: string): SkillEdits => new Map(lines.split('\n').flatMap(readEdit))

function changeEdits(skill: string, change: (edits: SkillEdits) => SkillEdits): void {
  const known = readEdits(stored(skill))
  const edits = change(known)
  for (const [path, edit] of edits) {
    if (edit === known.get(path)) continue
    const texts = [edit.mine, ...edit.madeFrom].map((file) => file?.content ?? null)
    drafts.set(keyOf(skill, path), JSON.stringify([path, ...texts]))
  }
  for (const path of known.keys()) if (!edits.has(path)) drafts.delete(keyOf(skill, path))
}

/** The slugs of the skills in this workspace that have drafts. */
export function useDraftedSkills(companyId: string): string[] {
  const keys = useSyncExternalStore(drafts.subscribe, () => drafts.keys().join('\n\n'))
  const skills = new Set(keys.split('\n\n').map((key) => key.split('\n')[0]!))
  const workspace = `${companyId}/`
  return [...skills].flatMap((skill) => (skill.startsWith(workspace) ? [skill.slice(workspace.length)] : []))
}

export function useSkillDraft(skill: string) {
  const lines = useSyncExternalStore(drafts.subscribe, () => stored(skill))
  const edits = useMemo(() => readEdits(lines), [lines])
  const state: EditsState<SkillFiles> = [edits, (change) => changeEdits(skill, change)]
  return { state, discard: () => keysOf(skill).forEach((key) => drafts.delete(key)) }
}
