import { useCallback } from 'react'
import { authState } from '../accounts/auth-state'
import { type KeyedStore, useKey } from './keyed-store'

/**
 * What is open in a place, in this workspace and for this account. Whoever looks something up on another page finds it
 * as it was. It lies in memory alone: keys are typed into some of it.
 */
export function useKeptForm<Form>(forms: KeyedStore<Form>, place: string) {
  const key = authState(({ activeAccountSessionId, activeWorkspaceId }) =>
    JSON.stringify([place, activeAccountSessionId, activeWorkspaceId]),
  )
  return {
    form: useKey(forms, key),
    setForm: useCallback((form: Form | undefined) => forms.set(key, form), [forms, key]),
    /** Does nothing when it has been closed. */
    changeForm: useCallback(
      (change: (form: Form) => Form) => {
        const known = forms.get(key)
        if (known) forms.set(key, change(known))
      },
      [forms, key],
    ),
  }
}
