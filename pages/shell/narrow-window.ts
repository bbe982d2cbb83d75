import { useEffect, useSyncExternalStore } from 'react'
import { useBrowserPanelStore } from '@/core/browser-panel'
import { isDesktopApp } from '@/core/desktop/bridge'
import { useLayoutStore, useRightPanelStore } from '@/workspace/layout-store'
import { useSidebarStore } from './sidebar-width'

const NARROW = '(max-width: 1099px)'

/** A window too narrow for a page and a panel closes the panel; widened again, it opens it. */
export function useNarrowWindow(): void {
  useEffect(() => {
    const { setOpen } = useRightPanelStore.getState()
    const narrow = matchMedia(NARROW)
    if (narrow.matches) setOpen(false)
    const follow = () => setOpen(!narrow.matches)
    narrow.addEventListener('change', follow)
    return () => narrow.removeEventListener('change', follow)
  }, [])
  useSidebarGivesWay()
}

const followWidth = (onChange: () => void) => {
  const narrow = matchMedia(NARROW)
  narrow.addEventListener('change', onChange)
  return () => narrow.removeEventListener('change', onChange)
}

/** There a panel that opens takes the sidebar's place, and gives it back. What the user chose stays stored. */
function useSidebarGivesWay(): void {
  const isNarrow = useSyncExternalStore(followWidth, () => matchMedia(NARROW).matches)
  const isBrowserOpen = useBrowserPanelStore(({ open }) => open) && isDesktopApp()
  const hasPanel = useLayoutStore((state) => Boolean(state.panelWidth)) || isBrowserOpen
  useEffect(() => {
    const { getState, setState } = useSidebarStore
    if (!hasPanel || !isNarrow || getState().isCollapsed) return undefined
    setState({ isCollapsed: true })
    return () => setState({ isCollapsed: false })
  }, [hasPanel, isNarrow])
}
