/**
 * Saving what people edit, while they go on editing: one save at a time, and the newest is the one that stays. What
 * isn't saved when the page leaves its workspace, or closes, goes out before.
 */
import { pagePlace } from './accounts/auth-state'
import { sendFrom } from './api/request-place'
import { messageOf } from './message-of'
import { Subscribable } from './stores/subscribable'

export interface EditState<Value> {
  /** What was edited last, until it is saved. */
  readonly draft?: Value | undefined
  readonly isSaving: boolean
  /** Why the latest save has failed. The next edit, or `flush`, tries again. */
  readonly failure?: string | undefined
}

export interface EditSaver<Value> {
  readonly edit: (value: Value) => void
  /** Saves without delay. Answers whether all that was edited until now is saved, as soon as that is known. */
  readonly flush: () => Promise<boolean>
  /** Forgets the draft. A save that is under way can't be taken back. */
  readonly discard: () => void
  readonly getState: () => EditState<Value>
  readonly subscribe: (listener: () => void) => () => void
}

export interface EditSaverOptions<Value, Latest = unknown> {
  /**
   * The request that it begins with goes to the workspace in which the value was edited, also when the page has left
   * that. The draft is gone when it resolves: by then, what shows in its place must be the new value.
   */
  readonly save: (value: Value, latest?: Latest) => Promise<unknown>
  /**
   * What must be known before the save, as what others have written meanwhile. It throws what speaks against the save.
   * The save gets its answer: a page that has left the workspace has cached nothing of that. A closing page can't wait
   * for it.
   */
  readonly check?: ((value: Value) => Promise<Latest>) | undefined
  /**
   * How long the user must have paused before a save, in milliseconds. Without it, each edit is saved at once; with
   * `Infinity`, once it is flushed.
   */
  readonly delay?: number | undefined
  /** What to say of a failure that doesn't explain itself. */
  readonly unexplained?: string | undefined
  /** For what shows as it was before when it was refused, or is kept elsewhere: no later save tries it again. */
  readonly forgetsRefused?: boolean | undefined
}

interface Unsaved {
  readonly flush: () => Promise<boolean>
  readonly sendAtOnce: () => void
}

const allUnsaved = new Set<Unsaved>()

/** Sends all that anybody has edited and that isn't saved. Answers whether all of it is. */
export async function flushEdits(): Promise<boolean> {
  const outcomes = await Promise.all([...allUnsaved].map(({ flush }) => flush()))
  return outcomes.every(Boolean)
}

if (typeof window !== 'undefined')
  window.addEventListener('pagehide', () => {
    // Some fields save when they are left, and a closing page leaves none.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    for (const { sendAtOnce } of allUnsaved) sendAtOnce()
  })

export function createEditSaver<Value, Latest>({
  save,
  check,
  delay = 0,
  unexplained = 'Failed to save',
  forgetsRefused = false,
}: EditSaverOptions<Value, Latest>): EditSaver<Value> {
  let state: EditState<Value> = { isSaving: false }
  const screens = new Subscribable()
  const change = (next: EditState<Value>) => {
    state = next
    screens.tell()
  }

  let place = pagePlace()
  let timer: ReturnType<typeof setTimeout> | undefined
  // Edits by their number: the latest, the one that was sent last, and the one up to which nothing is left to save.
  let edited = 0
  let sent = 0
  let settled = 0
  let running: Promise<boolean> | undefined

  const settle = (edit: number) => {
    settled = Math.max(settled, edit)
    if (settled === edited) allUnsaved.delete(unsaved)
  }

  /** Answers whether it went well. */
  const send = async (isClosing = false) => {
    const edit = (sent = edited)
    const value = state.draft as Value
    let failure: string | undefined
    try {
      const from = place
      const saving = sendFrom(from, async () => {
        if (!check || isClosing) return save(value)
        const latest = await check(value)
        return sendFrom(from, () => save(value, latest))
      })
      change({ ...state, isSaving: true })
      await saving
      settle(edit)
    } catch (thrown) {
      if (edit > settled) failure = messageOf(thrown, unexplained)
      if (forgetsRefused && edit === edited) settle(edit)
    }
    if (sent === edit) running = undefined
    const draft = settled === edited ? undefined : state.draft
    change({ draft, isSaving: running !== undefined, failure })
    return failure === undefined
  }

  const saveUpTo = async (edit: number): Promise<boolean> => {
    if (settled >= edit) return true
    const isOlder = running !== undefined && sent < edit
    const isSaved = await (running ??= send())
    return isOlder ? saveUpTo(edit) : isSaved
  }

  const flush = () => {
    clearTimeout(timer)
    return saveUpTo(edited)
  }

  const unsaved: Unsaved = {
    flush,
    // A closing page can't wait for the save before, nor for what that still checks.
    sendAtOnce: () => {
      clearTimeout(timer)
      if (!running || sent < edited || check) running = send(true)
    },
  }

  return {
    edit: (value) => {
      edited += 1
      place = pagePlace()
      allUnsaved.add(unsaved)
      change({ ...state, draft: value })
      clearTimeout(timer)
      if (delay === 0) void flush()
      else if (delay < Infinity) timer = setTimeout(() => void flush(), delay)
    },
    flush,
    discard: () => {
      clearTimeout(timer)
      settle(edited)
      change({ isSaving: running !== undefined })
    },
    getState: () => state,
    subscribe: screens.subscribe,
  }
}
