/** Which canvases the list shows. */
import { isUser } from '@/core/accounts/user-key'
import type { Canvas, CurrentUser } from '@/core/records'

export const CANVAS_TABS = [
  { value: 'all', label: 'All' },
  { value: 'mine', label: 'Mine' },
  { value: 'shared', label: 'Shared with me' },
  { value: 'archived', label: 'Archived' },
] as const

export type CanvasTab = (typeof CANVAS_TABS)[number]['value']

interface CanvasFilter {
  tab: CanvasTab
  search: string
  user: CurrentUser | null
}

/**
 * Keeps the order of the given list; a canvas must pass both the tab and the search.
 */
export function filterCanvases(canvases: readonly Canvas[], { tab, search, user }: CanvasFilter): Canvas[] {
  const isInTab = ({ archived_at: archivedAt, owner_user_id: owner }: Canvas): boolean => {
    // Settles whatever involves the archive: archived canvases show in that tab alone, and it
    // shows no others.
    if (tab === 'archived' || archivedAt) return tab === 'archived' && Boolean(archivedAt)
    // “Mine” needs true === true, “shared” needs false === false, so the two tabs split the
    // unarchived canvases by owner.
    return tab === 'all' || (tab === 'mine') === isUser(user, owner)
  }
  const text = search.trim().toLowerCase()
  // An empty search is part of every name, so it hides nothing.
  const isFound = ({ name, description }: Canvas) =>
    [name, description].some((part) => part?.toLowerCase().includes(text))
  return canvases.filter((canvas) => isInTab(canvas) && isFound(canvas))
}
