import { createContext, type ReactNode, useEffect, useLayoutEffect } from 'react'
import { readStored, writeStored } from '../page-storage'
import { useProvided } from '../provided'
import { useStoredSetting } from './stored-setting'

/** A stored setting that also stands as an attribute on the document element. What is stored is put right at the start. */
export function documentSetting<Id extends string>(
  key: string,
  attribute: string,
  current: (stored: string | null) => Id,
) {
  const Context = createContext<readonly [Id, (id: Id) => void] | null>(null)

  function Provider({ children }: { children: ReactNode }) {
    const setting = useStoredSetting(key, current)
    const [id] = setting
    useLayoutEffect(() => document.documentElement.setAttribute(attribute, id), [id])
    useEffect(() => writeStored('localStorage', key, current(readStored('localStorage', key))), [])
    return <Context value={setting}>{children}</Context>
  }

  const useSetting = () => useProvided(Context, `${key} must be used within its provider`)
  return [Provider, useSetting] as const
}
