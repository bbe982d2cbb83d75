import { useState } from 'react'
import { readStored, writeStored } from './page-storage'

/** Something that is on or off, as this device remembers it. Off at first. */
export function useStoredSwitch(storageKey: string) {
  const [isOn, setOn] = useState(() => readStored('localStorage', storageKey) === '1')
  const [change] = useState(() => (next: boolean) => {
    writeStored('localStorage', storageKey, next ? '1' : '0')
    setOn(next)
  })
  return [isOn, change] as const
}
