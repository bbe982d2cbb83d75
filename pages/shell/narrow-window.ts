import { useEffect } from 'react'
import { useLocation } from 'react-router'
import { useBrowserPanelStore } from '@/core/browser-panel'
import { isDesktopApp } from '@/core/desktop/bridge'
import { useMatches } from '@/core/use-matches'
import { useLayoutStore, useRightPanelStore } from '@/workspace/layout-store'
import { actionState } from './action-state'
import { useSidebarStore } from './sidebar-width'

const NARROW = '(max-width: 1099px)'

/** A window too narrow for a page and a panel closes the panel; widened again, it opens it. Others keep theirs. */
export function useNarrowWindow(): void {
  useEffect(() => {
    const narrow = matchMedia(NARROW)
    const follow = () => {
      const hasRoom = !narrow.matches
      useRightPanelStore.setState(({ open, openElsewhere, openWithRoom = openElsewhere ?? open }) => ({
        ...(openElsewhere === undefined
          ? { open: hasRoom }
          : { open: open && hasRoom, openElsewhere: hasRoom }),
        openWithRoom: hasRoom ? undefined : openWithRoom,
      }))
    }
    if (narrow.matches) follow()
    narrow.addEventListener('change', follow)
    return () => narrow.removeEventListener('change', follow)
  }, [])
  useSidebarGivesWay()
}

/** There is no room for a page beside the sidebar. */
const SLIM = '(max-width: 719px)'

/** An open sidebar lies over the page, which keeps its width. */
export const useIsSlimWindow = (): boolean => useMatches(SLIM)

/**
 * The sidebar leaves its place to a panel, or in a slim window to the page, and gets it back. What the user chose stays
 * stored.
 */
function useSidebarGivesWay(): void {
  const { pathname } = useLocation()
  const isNarrow = useMatches(NARROW)
  const isSlim = useIsSlimWindow()
  const isBrowserOpen = useBrowserPanelStore(({ open }) => open) && isDesktopApp()
  const hasPanel = useLayoutStore((state) => Boolean(state.panelWidth)) || isBrowserOpen
  const givesWay = isSlim || (hasPanel && isNarrow)
  useEffect(() => {
    const { getState, setState } = useSidebarStore
    if (!givesWay || getState().isCollapsed) return undefined
    setState({ isCollapsed: true })
    return () => setState({ isCollapsed: false })
  }, [givesWay])
  // Opened there, it has led to a page. What a new channel is called is asked for in it, wherever that was wished for.
  useEffect(() => {
    const isAsking = actionState.getState().newTopicField !== null
    if (isSlim && pathname && !isAsking) useSidebarStore.setState({ isCollapsed: true })
  }, [isSlim, pathname])
}
