/** Elements of canvases that wait for the messages which ask agents to change them. */
import { isRecord, parseJsonList } from '@/core/json-record'
import type { CanvasSelection } from '@/core/markup/canvas-selection'
import { readStoredRecord, storedKeys, writeStored, writeStoredValue } from '@/core/page-storage'
import { createAtomStore } from '@/core/stores/atom-store'
import { conversationDraftKey, storeWriting } from '@/core/stores/drafts'

type ByDraft<Value> = Readonly<Record<string, Value>>

interface CanvasEditDrafts {
  drafts: ByDraft<CanvasSelection>
  /** Pictures of the elements as data addresses, for as long as the page lives. */
  images: ByDraft<string>
  set: (key: string, selection: CanvasSelection | null, image?: string | null) => void
  /** Does nothing when another element waits there by now. */
  clearIf: (key: string, selection: CanvasSelection) => void
  /** Drops what was selected in versions of the canvas before this one. */
  invalidate: (canvasId: string, version: number) => void
}

const without = <Value>(values: ByDraft<Value>, keys: readonly string[]): ByDraft<Value> =>
  Object.fromEntries(Object.entries(values).filter(([key]) => !keys.includes(key)))

const KIND = 'canvas-element'

/** A draft belongs to the conversation at this path, and is stored under its key. */
export const canvasEditDraftKey = (userId: string, companyId: string, path: string): string =>
  conversationDraftKey(userId, companyId, `${KIND}:${path}`) ?? ''

/** Where all drafts of this device once lay together, by user, workspace and path. */
const FORMER_KEY = 'canvas-edit-drafts'

function readDrafts(): ByDraft<CanvasSelection> {
  const { state } = readStoredRecord('localStorage', FORMER_KEY)
  for (const [place, selection] of Object.entries((isRecord(state) && state.drafts) || {})) {
    const [userId, companyId, path] = parseJsonList(place).map(String)
    const key = canvasEditDraftKey(userId ?? '', companyId ?? '', path ?? '')
    if (key && isRecord(selection)) writeStoredValue('localStorage', key, selection)
  }
  writeStored('localStorage', FORMER_KEY, null)
  const keys = storedKeys('localStorage').filter((key) => key.includes(`:${KIND}:`))
  return Object.fromEntries(
    keys.map((key) => [key, readStoredRecord('localStorage', key) as unknown as CanvasSelection]),
  )
}

export const canvasEditDrafts = createAtomStore<CanvasEditDrafts>((set, get) => ({
  drafts: readDrafts(),
  images: {},
  set: (key, selection, image) => {
    storeWriting(key, selection && JSON.stringify(selection))
    set(({ drafts, images }) => ({
      drafts: selection ? { ...drafts, [key]: selection } : without(drafts, [key]),
      images: selection && image ? { ...images, [key]: image } : without(images, [key]),
    }))
  },
  clearIf: (key, selection) => {
    if (get().drafts[key] === selection) get().set(key, null)
  },
  invalidate: (canvasId, version) => {
    for (const [key, draft] of Object.entries(get().drafts))
      if (draft.canvasId === canvasId && draft.version < version) get().set(key, null)
  },
}))
