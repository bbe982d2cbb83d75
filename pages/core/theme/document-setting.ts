import { useCallback, useEffect, useLayoutEffect, useState } from 'react'
import { readStored, writeStored } from '../page-storage'

/**
 * A setting that is stored on this device and stands as an attribute on the document element of each window. `current`
 * turns any stored text into a valid id; an unknown id that is set is corrected before it reaches the document.
 */
export const useDocumentSetting = <Id extends string>(
  key: string,
  attribute: string,
  current: (stored: string | null) => Id,
) => {
  const [id, setId] = useState(() => current(readStored('localStorage', key)))

  useLayoutEffect(() => document.documentElement.setAttribute(attribute, id), [attribute, id])

  useEffect(() => {
    writeStored('localStorage', key, current(readStored('localStorage', key)))
    // Only who chooses writes: windows that wrote what they follow would answer each other for ever.
    const followOtherWindows = (event: StorageEvent) => {
      if (event.key === key) setId(current(event.newValue))
    }
    addEventListener('storage', followOtherWindows)
    return () => removeEventListener('storage', followOtherWindows)
  }, [key, current])

  const choose = useCallback(
    (next: Id) => {
      const valid = current(next)
      writeStored('localStorage', key, valid)
      setId(valid)
    },
    [key, current],
  )
  return [id, choose] as const
}
