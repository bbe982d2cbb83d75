/**
 * The page's storage for what may be lost without harm. A storage that is missing, full or forbidden reads as
 * empty and takes nothing; no caller has to care.
 */
import { type JsonRecord, parseJsonList, parseJsonRecord } from './json-record'

export type StorageArea = 'localStorage' | 'sessionStorage'

export const readStored = (area: StorageArea, key: string): string | null => {
  try {
    return globalThis[area]?.getItem(key) ?? null
  } catch {
    return null
  }
}

/** For what somebody would miss: answers whether there was room. Null removes the key. */
export const tryToStore = (area: StorageArea, key: string, text: string | null): boolean => {
  try {
    if (text === null) globalThis[area]?.removeItem(key)
    else globalThis[area]?.setItem(key, text)
    return true
  } catch {
    return false
  }
}

/** Null removes the key. */
export const writeStored = (area: StorageArea, key: string, text: string | null): void => {
  tryToStore(area, key, text)
}

/** Calls back with what another window has stored under the key; null when it was removed. Answers the end of it. */
export function onStoredElsewhere(key: string, listener: (text: string | null) => void): () => void {
  const follow = (event: StorageEvent) => {
    if (event.key === key) listener(event.newValue)
  }
  window.addEventListener('storage', follow)
  return () => window.removeEventListener('storage', follow)
}

export const storedKeys = (area: StorageArea): string[] => {
  try {
    return Object.keys(globalThis[area] ?? {})
  } catch {
    return []
  }
}

/** Damaged text is worth no more than none. */
export const readStoredRecord = (area: StorageArea, key: string): JsonRecord =>
  parseJsonRecord(readStored(area, key)) ?? {}

export const readStoredList = (area: StorageArea, key: string): readonly unknown[] =>
  parseJsonList(readStored(area, key))

export const writeStoredValue = (area: StorageArea, key: string, value: object): void =>
  writeStored(area, key, JSON.stringify(value))
