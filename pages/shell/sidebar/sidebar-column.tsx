import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react'
import { cn } from '@/ui/cn'
import {
  SIDEBAR_COLLAPSED_WIDTH,
  SIDEBAR_ICON_STRIP_WIDTH,
  SIDEBAR_MIN_WIDTH,
} from '@/workspace/layout-constants'
import { PANEL_WIDTH_TRANSITION_CLASS } from '@/workspace/layout-slots'
import { useLayoutStore } from '@/workspace/layout-store'
import { useIsSlimWindow } from '../narrow-window'
import { useSidebarStore } from '../sidebar-width'

interface SidebarColumnProps {
  label: string
  /** What is left of the column when it collapses; without it nothing is. */
  strip?: ReactNode
  children: ReactNode
}

/**
 * The content keeps its width while the column is dragged narrow or collapses, so that nothing in it moves. A drag
 * redraws the column alone.
 */
export function SidebarColumn({ label, strip, children }: SidebarColumnProps) {
  const { width, isCollapsed, isResizing } = useSidebarStore()
  const isHidden = isCollapsed && !isResizing
  const collapsedWidth = strip ? SIDEBAR_ICON_STRIP_WIDTH : SIDEBAR_COLLAPSED_WIDTH
  const columnWidth = isHidden ? collapsedWidth : width

  const coversPage = useIsSlimWindow() && !isHidden
  const widthBeside = coversPage ? 0 : columnWidth
  const { railWidth, setLeadWidth } = useLayoutStore()
  useLayoutEffect(() => setLeadWidth(railWidth + widthBeside), [setLeadWidth, railWidth, widthBeside])
  useLayoutEffect(() => () => setLeadWidth(null), [setLeadWidth])

  const column = useRef<HTMLElement>(null)
  // Whoever turns to the page wants to see it whole. A field there that takes the focus by itself doesn't count.
  useEffect(() => {
    if (!coversPage) return undefined
    const listening = new AbortController()
    const giveWay = ({ target }: Event) => {
      if (!column.current?.contains(target as Node)) useSidebarStore.setState({ isCollapsed: true })
    }
    const page = column.current!.parentElement!
    page.addEventListener('pointerdown', giveWay, listening)
    page.addEventListener('keyup', (event) => event.key === 'Tab' && giveWay(event), listening)
    return () => listening.abort()
  }, [coversPage])

  return (
    <aside
      ref={column}
      aria-label={label}
      // The site of the in-app browser has to go for it.
      data-slot={coversPage ? 'app-overlay' : undefined}
      style={{ width: columnWidth }}
      className={cn(
        'shrink-0 overflow-clip bg-background',
        coversPage ? 'absolute inset-y-0 left-0 z-31 shadow-overlay' : 'relative',
        columnWidth > 0 && 'border-r',
        !isResizing && PANEL_WIDTH_TRANSITION_CLASS,
      )}
    >
      <div
        style={{ width: Math.max(width, SIDEBAR_MIN_WIDTH) }}
        className={cn(
          'flex h-full flex-col duration-140 ease-out',
          // Visible at once when it opens: what it opens for takes the focus.
          isHidden ? 'invisible opacity-0 transition-[opacity,visibility]' : 'transition-opacity',
        )}
      >
        {children}
      </div>
      {isHidden && strip && (
        <div style={{ width: SIDEBAR_ICON_STRIP_WIDTH }} className="absolute inset-y-0 left-0 flex flex-col">
          {strip}
        </div>
      )}
    </aside>
  )
}
