import { useMemo, useSyncExternalStore } from 'react'
import { KeptTexts } from '@/core/stores/kept-texts'
import type { Edits, EditsState } from '@/core/use-shared-edit'
import type { SkillFiles } from './skill-files'

type SkillEdits = Edits<SkillFiles>

/** By workspace and slug: what somebody has changed of the files. A reload, or a look into another page, finds it again. */
const drafts = new KeptTexts('skill')

const isText = (value: unknown): value is string | null => value === null || typeof value === 'string'

/** Each entry has the path, the text, and the texts that it was made from; null stands for no file. */
function readEdits(text = '[]'): SkillEdits {
  try {
    const entries: unknown = JSON.parse(text)
    return new Map(
      (Array.isArray(entries) ? entries : []).flatMap((entry) => {
        const [path, mine, ...madeFrom]: unknown[] = Array.isArray(entry) ? entry : []
        if (typeof path !== 'string' || !isText(mine) || !madeFrom.every(isText)) return []
        const fileOf = (content: string | null = null) => (content === null ? undefined : { path, content })
        return [
          [path, { mine: fileOf(mine), madeFrom: [fileOf(madeFrom[0]), ...madeFrom.slice(1).map(fileOf)] }],
        ]
      }),
    )
  } catch {
    return new Map() // Damaged text is worth no more than none.
  }
}

function keepEdits(key: string, edits: SkillEdits): void {
  const entries = [...edits].map(([path, { mine, madeFrom }]) => [
    path,
    ...[mine, ...madeFrom].map((file) => file?.content ?? null),
  ])
  if (entries.length > 0) drafts.set(key, JSON.stringify(entries))
  else drafts.delete(key)
}

export function useSkillDraft(key: string) {
  const text = useSyncExternalStore(drafts.subscribe, () => drafts.get(key))
  const edits = useMemo(() => readEdits(text), [text])
  const state: EditsState<SkillFiles> = [
    edits,
    (change) => keepEdits(key, change(readEdits(drafts.get(key)))),
  ]
  return { state, discard: () => drafts.delete(key) }
}
