import { useCallback, useEffect, useState } from 'react'
import { onStoredElsewhere, readStored, writeStored } from '../page-storage'

/**
 * A setting that is stored on this device, and the same in all its windows. `current` turns any stored text into a
 * valid value; an unknown one that is set is corrected before it shows.
 */
export function useStoredSetting<Value extends string>(
  key: string,
  current: (stored: string | null) => Value,
) {
  const [value, setValue] = useState(() => current(readStored('localStorage', key)))
  // Only who chooses writes: windows that wrote what they follow would answer each other for ever.
  useEffect(() => onStoredElsewhere(key, (stored) => setValue(current(stored))), [key, current])
  const choose = useCallback(
    (next: Value) => {
      const valid = current(next)
      writeStored('localStorage', key, valid)
      setValue(valid)
    },
    [key, current],
  )
  return [value, choose] as const
}
