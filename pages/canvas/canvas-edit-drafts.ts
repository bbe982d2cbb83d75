/** Elements of canvases that wait for the messages which ask agents to change them. */
import { createAtomStore, withPersist } from '@/core/stores/atom-store'
import type { CanvasSelection } from '@/core/markup/canvas-selection'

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

/** A draft belongs to the conversation at this path. */
export const canvasEditDraftKey = (userId: string, companyId: string, path: string): string =>
  JSON.stringify([userId, companyId, path])

export const canvasEditDrafts = createAtomStore(
  withPersist<CanvasEditDrafts>(
    (set, get) => ({
      drafts: {},
      images: {},
      set: (key, selection, image) =>
        set(({ drafts, images }) => ({
          drafts: selection ? { ...drafts, [key]: selection } : without(drafts, [key]),
          images: selection && image ? { ...images, [key]: image } : without(images, [key]),
        })),
      clearIf: (key, selection) => {
        if (get().drafts[key] === selection) get().set(key, null)
      },
      invalidate: (canvasId, version) => {
        const { drafts, images } = get()
        const old = Object.keys(drafts).filter(
          (key) => drafts[key]!.canvasId === canvasId && drafts[key]!.version < version,
        )
        if (old.length > 0) set({ drafts: without(drafts, old), images: without(images, old) })
      },
    }),
    { name: 'canvas-edit-drafts', partialize: ({ drafts }) => ({ drafts }) },
  ),
)
