/** What a page puts into the title bar, above itself and above its panel. */
import { type ReactNode, useLayoutEffect } from 'react'
import { createPortal } from 'react-dom'
import { useLayoutStore } from './layout-store'

export const PANEL_WIDTH_TRANSITION_CLASS = 'duration-180 ease-panel motion-safe:transition-[width]'

/**
 * What stands in it can go by its width, as in `@max-lg:hidden`. Where there is no room for all, the end stays in sight:
 * the button that closes the panel beside it.
 */
export function TopBar({ children }: { children: ReactNode }) {
  const host = useLayoutStore((state) => state.pageHost)
  return (
    host &&
    createPortal(
      <div className="@container flex min-w-0 flex-1 items-center gap-2 has-[>.ml-auto]:justify-end">
        {children}
      </div>,
      host,
    )
  )
}

interface SidePanelPortalProps {
  /** The width of the panel. */
  width: number
  eased?: boolean
  children: ReactNode
}

/** The header of a panel. The title bar has the panel's width before either is painted. */
export function SidePanelPortal({ width, eased = false, children }: SidePanelPortalProps) {
  const host = useLayoutStore((state) => state.panelHost)
  const setPanelWidth = useLayoutStore((state) => state.setPanelWidth)
  useLayoutEffect(() => setPanelWidth(width, eased), [setPanelWidth, width, eased])
  useLayoutEffect(() => () => setPanelWidth(null), [setPanelWidth])
  return host && createPortal(children, host)
}
