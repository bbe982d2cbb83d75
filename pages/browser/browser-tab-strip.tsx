/*
 * Lays out the open tabs in a strip that scrolls sideways, with a button for a new tab and, if the
 * owner can be closed, one for that. Tabs and actions come from the profile view, so a press
 * changes that state and the strip draws what comes back. Keyboard moves work on the rendered
 * elements, found by their tab role, not on the data.
 */
import { Plus, X } from 'lucide-react'
import { type KeyboardEvent, useRef } from 'react'
import { IconButton } from '@/ui/icon-button'
import { useKeptFocus } from '@/ui/kept-focus'
import { scrollSideways, useActiveTabInView } from '@/ui/tab-scrolling'
import { BrowserTabItem } from './browser-tab-item'
import type { BrowserProfileView } from './use-browser-profile-state'

/** As in other tab lists the arrow keys go from tab to tab. */
function walkTabs({ key, target, currentTarget }: KeyboardEvent<HTMLElement>) {
  const step = { ArrowLeft: -1, ArrowRight: 1 }[key]
  const tabs = [...currentTarget.querySelectorAll<HTMLElement>('[role="tab"]')]
  // A key pressed on a close button gives -1, as that button has no tab role, and nothing moves.
  const at = tabs.indexOf(target as HTMLElement)
  // Adding the length wraps both ends: of three tabs, left from 0 gives (0 - 1 + 3) % 3 = 2, and
  // right from 2 gives 0.
  const next = step && at >= 0 ? tabs[(at + step + tabs.length) % tabs.length] : undefined
  next?.focus()
  // The click runs the tab's own onActivate, so focus and the shown page move together.
  next?.click()
}

interface BrowserTabStripProps {
  browser: BrowserProfileView
  onNewTab: () => void
  onClose?: (() => void) | undefined
}

export function BrowserTabStrip({ browser, onNewTab, onClose }: BrowserTabStripProps) {
  const { tabs, activeTab, activateTab, closeTab } = browser
  const strip = useRef<HTMLDivElement>(null)
  // The active tab is found by identity here and below, so it has to be the very object in the
  // list.
  useActiveTabInView(strip, activeTab ? tabs.indexOf(activeTab) : -1)
  // The button that closed a tab goes with it.
  const keptFocus = useKeptFocus(() =>
    strip.current?.querySelector<HTMLElement>('[aria-selected="true"]')?.focus(),
  )
  return (
    <div className="flex h-10 shrink-0 items-center gap-1 border-b px-1.5">
      <div
        ref={strip}
        role="tablist"
        aria-label="Browser tabs"
        tabIndex={-1}
        onKeyDown={walkTabs}
        onWheel={scrollSideways}
        {...keptFocus}
        className="flex h-full min-w-0 scrollbar-none items-center gap-0.5 overflow-x-auto overflow-y-clip"
      >
        {tabs.map((tab) => (
          <BrowserTabItem
            key={tab.id}
            tab={tab}
            isActive={tab === activeTab}
            onActivate={() => void activateTab(tab.id)}
            onClose={() => void closeTab(tab.id)}
          />
        ))}
      </div>
      <IconButton label="New tab" tooltipSide="top" onClick={onNewTab}>
        <Plus />
      </IconButton>
      {onClose && (
        <IconButton label="Close browser panel" tooltipSide="top" onClick={onClose} className="ml-auto">
          <X />
        </IconButton>
      )}
    </div>
  )
}
