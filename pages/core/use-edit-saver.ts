import { useEffect, useSyncExternalStore } from 'react'
import { accountKey, authState } from './accounts/auth-state'
import { createEditSaver, type EditSaver, type EditSaverOptions, type EditState } from './saved-edit'

interface SharedSaver {
  saver: EditSaver<unknown>
  /** How many places of the page show it. */
  users: number
}

const shared = new Map<string, SharedSaver>()

function sharedSaver<Value, Latest>(
  name: string,
  options: EditSaverOptions<Value, Latest>,
): EditSaver<Value> {
  const known = shared.get(name)
  if (known) return known.saver as EditSaver<Value>
  const saver = createEditSaver(options)
  shared.set(name, { saver: saver as EditSaver<unknown>, users: 0 })
  return saver
}

/** Answers the end of the use, at which what isn't saved yet is sent. */
function holdSaver(name: string, saver: EditSaver<unknown>): () => void {
  const entry = shared.get(name) ?? { saver, users: 0 }
  shared.set(name, entry)
  entry.users += 1
  return () => {
    entry.users -= 1
    void saver.flush().then((isSaved) => {
      if (isSaved && entry.users === 0) shared.delete(name)
    })
  }
}

type UsedSaver<Value> = EditState<Value> & Pick<EditSaver<Value>, 'edit' | 'flush' | 'discard'>

/**
 * A saver for what the key names in this workspace. All places that show it have the same draft, and one that couldn't
 * be saved is there again when the user comes back. `save` must depend on nothing but the key.
 */
export function useEditSaver<Value, Latest = unknown>(
  key: string,
  options: EditSaverOptions<Value, Latest>,
): UsedSaver<Value> {
  const companyId = authState((state) => state.activeWorkspaceId)
  const name = JSON.stringify([accountKey(), companyId, key])
  const saver = sharedSaver(name, options)
  useEffect(() => holdSaver(name, saver as EditSaver<unknown>), [name, saver])
  const state = useSyncExternalStore(saver.subscribe, saver.getState)
  return { ...state, edit: saver.edit, flush: saver.flush, discard: saver.discard }
}
