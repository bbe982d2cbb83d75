/** What stands behind the user's own picture in calls. This device remembers it for their next one. */
import type { BackgroundSelection } from '@host/bridge-records'
import { ownKey } from '@/core/accounts/user-key'
import { readStoredRecord, writeStoredValue } from '@/core/page-storage'

const STORAGE_KEY = 'lk-jam-background-selection'

export const NO_BACKGROUND: BackgroundSelection = { kind: 'none' }

export function loadBackgroundSelection(): BackgroundSelection {
  const stored = readStoredRecord('localStorage', ownKey(STORAGE_KEY))
  // Only the presence of a kind is checked, not whether its value or the other fields fit. A
  // record without one counts as no background.
  return 'kind' in stored ? (stored as BackgroundSelection) : NO_BACKGROUND
}

/**
 * Must use the same storage and key as loadBackgroundSelection, or the choice is lost with the
 * next load.
 */
export const saveBackgroundSelection = (selection: BackgroundSelection): void =>
  writeStoredValue('localStorage', ownKey(STORAGE_KEY), selection)

/** Tells selections apart. */
export function backgroundSelectionKey(selection: BackgroundSelection): string {
  // The prefix keeps a preset and an own picture apart even if their ids were equal.
  switch (selection.kind) {
    case 'blur':
      return `blur:${selection.intensity}`
    case 'preset':
      return `preset:${selection.presetId}`
    case 'custom':
      return `custom:${selection.imageId}`
    default:
      return 'none'
  }
}
