import { useEffect, useState, useSyncExternalStore } from 'react'
import { activeTabOf, createBrowserProfile } from './browser-profile'

/** The profile as the host has it, with everything that the panel can ask of the host. */
export function useBrowserProfileState(profileId: string) {
  const [profile] = useState(createBrowserProfile)
  const { store, open, followOverlays, operations } = profile
  const state = useSyncExternalStore(store.subscribe, store.getState)
  const { ready, tabs, bookmarks } = state
  useEffect(() => open(profileId), [open, profileId])
  useEffect(() => (ready ? followOverlays() : undefined), [followOverlays, ready])

  const activeTab = activeTabOf(tabs)
  return {
    ...state,
    ...operations,
    activeTab,
    isBookmarked: Boolean(activeTab?.url) && bookmarks.some(({ url }) => url === activeTab?.url),
  }
}

export type BrowserProfileView = ReturnType<typeof useBrowserProfileState>
