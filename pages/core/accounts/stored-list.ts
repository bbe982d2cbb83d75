import { readStored, writeStored } from '../page-storage'

/** A list in the storage that all windows share: null when none was ever stored, empty when it is damaged. */
export function readStoredList(key: string): unknown[] | null {
  const text = readStored('localStorage', key)
  if (text === null) return null
  try {
    const list: unknown = JSON.parse(text)
    return Array.isArray(list) ? list : []
  } catch {
    return []
  }
}

export const writeStoredList = (key: string, list: readonly unknown[]): void =>
  writeStored('localStorage', key, JSON.stringify(list))
