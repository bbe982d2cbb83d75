import { useEffect, useSyncExternalStore } from 'react'
import { accountKey, authState } from './accounts/auth-state'
import { createEditSaver, type EditSaver, type EditSaverOptions, type EditState } from './saved-edit'

interface SharedSaver {
  saver: EditSaver<unknown>
  /** The places of the page that show it. */
  users: number
}

const shared = new Map<string, SharedSaver>()

type UsedSaver<Value> = EditState<Value> & Pick<EditSaver<Value>, 'edit' | 'flush' | 'discard'>

/**
 * A saver for what the key names in this workspace. All places that show it have the same draft, and one that couldn't
 * be saved is there again when the user comes back. `save` must depend on nothing but the key.
 */
export function useEditSaver<Value>(key: string, options: EditSaverOptions<Value>): UsedSaver<Value> {
  const workspaceId = authState((state) => state.activeWorkspaceId)
  const name = JSON.stringify([accountKey(), workspaceId, key])
  const known = shared.get(name) ?? { saver: createEditSaver(options) as EditSaver<unknown>, users: 0 }
  shared.set(name, known)

  useEffect(() => {
    shared.set(name, known)
    known.users += 1
    return () => {
      known.users -= 1
      void known.saver.flush().then((isSaved) => {
        if (isSaved && known.users === 0) shared.delete(name)
      })
    }
  }, [name, known])

  const saver = known.saver as EditSaver<Value>
  const state = useSyncExternalStore(saver.subscribe, saver.getState)
  return { ...state, edit: saver.edit, flush: saver.flush, discard: saver.discard }
}
