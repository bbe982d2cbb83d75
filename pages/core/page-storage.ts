/**
 * The page's storage for what may be lost without harm. A storage that is missing, full or forbidden reads as
 * empty and takes nothing; no caller has to care.
 */
import { isRecord } from './outside-values'

export type StorageArea = 'localStorage' | 'sessionStorage'

export const readStored = (area: StorageArea, key: string): string | null => {
  try {
    return globalThis[area]?.getItem(key) ?? null
  } catch {
    return null
  }
}

/** Null removes the key. */
export const writeStored = (area: StorageArea, key: string, text: string | null): void => {
  try {
    if (text === null) globalThis[area]?.removeItem(key)
    else globalThis[area]?.setItem(key, text)
  } catch {
    // Lost on purpose: see above.
  }
}

/** Damaged text is worth no more than none. */
function readStoredValue(area: StorageArea, key: string): unknown {
  try {
    return JSON.parse(readStored(area, key) ?? 'null')
  } catch {
    return null
  }
}

export function readStoredRecord(area: StorageArea, key: string): Readonly<Record<string, unknown>> {
  const value = readStoredValue(area, key)
  return isRecord(value) ? value : {}
}

export function readStoredList(area: StorageArea, key: string): readonly unknown[] {
  const value = readStoredValue(area, key)
  return Array.isArray(value) ? value : []
}

export const writeStoredValue = (area: StorageArea, key: string, value: object): void =>
  writeStored(area, key, JSON.stringify(value))
