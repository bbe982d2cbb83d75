/*
 * Draws one tab of the strip: a button that activates it, a button that closes it, and a wrapper
 * that can be dragged. It keeps no state; the tab and the active flag come in as props, and
 * presses go out through the two callbacks. The tooltip and the drag data use the same title and
 * address helpers, so both name the page alike.
 */
import { Globe, Volume2, X } from 'lucide-react'
import type { BrowserTabState } from '@host/bridge'
import { writeBrowserTabDrag } from '@/core/markup/browser-tabs'
import { cn } from '@/ui/cn'
import { ForeignIcon } from '@/ui/foreign-picture'
import { shownAddress } from './address-bar'

const titleOf = ({ title }: BrowserTabState): string => title || 'New Tab'

/**
 * The filter drops what does not apply: a silent tab with no title and an empty shown address gets
 * two lines, "New Tab" and the drag hint.
 */
export const browserTabTooltip = (tab: BrowserTabState): string =>
  [
    titleOf(tab),
    shownAddress(tab.url),
    tab.isAudible && 'Playing audio',
    'Drag to chat or search to ask Orvel about this page',
  ]
    .filter(Boolean)
    .join('\n')

interface BrowserTabItemProps {
  tab: BrowserTabState
  /** The one that is shown, also where the host has marked none. */
  isActive: boolean
  onActivate: () => void
  onClose: () => void
}

/**
 * The favicon's address is also its key, so a new one mounts a fresh icon and no state of the old
 * one carries over. The speaker and the close button share the right edge: the speaker fades on
 * hover or when the close button has keyboard focus, and an active tab with sound shows no cross
 * until then.
 */
export function BrowserTabItem({ tab, isActive, onActivate, onClose }: BrowserTabItemProps) {
  const { url, favicon, isAudible } = tab
  // Only the active tab's two buttons are in the Tab order; the arrow keys of the strip reach the
  // others.
  const tabIndex = isActive ? 0 : -1
  return (
    <div
      role="presentation"
      draggable
      title={browserTabTooltip(tab)}
      onDragStart={({ dataTransfer }) =>
        writeBrowserTabDrag(dataTransfer, {
          tabId: tab.id,
          url: shownAddress(url) || 'about:blank',
          title: titleOf(tab),
          favicon,
        })
      }
      // A press of the wheel would start to scroll the strip.
      onMouseDown={(event) => event.button === 1 && event.preventDefault()}
      onAuxClick={(event) => event.button === 1 && onClose()}
      className={cn(
        'group relative flex h-8 w-37 shrink-0 items-center rounded-lg transition-colors hover:bg-hover',
        isActive ? 'text-foreground' : 'text-muted-foreground',
      )}
    >
      <button
        type="button"
        role="tab"
        aria-selected={isActive}
        tabIndex={tabIndex}
        onClick={onActivate}
        className={cn(
          'flex h-full min-w-0 flex-1 items-center gap-2 rounded-lg pr-7 pl-2.5 text-left text-sm focus-visible:-outline-offset-2',
          isActive && 'font-medium',
        )}
      >
        {favicon ? (
          <ForeignIcon key={favicon} src={favicon} className="size-4 shrink-0 rounded-xs" />
        ) : (
          <Globe className="shrink-0 opacity-50" />
        )}
        <span className="truncate">{titleOf(tab)}</span>
      </button>
      {isAudible && (
        <Volume2
          aria-label="Playing audio"
          className="pointer-events-none absolute right-2 size-3.5 group-hover:opacity-0 group-has-[[data-close]:focus-visible]:opacity-0"
        />
      )}
      <button
        type="button"
        aria-label="Close tab"
        data-close
        tabIndex={tabIndex}
        onClick={onClose}
        className={cn(
          'absolute right-1 grid size-5 place-items-center rounded-md hover:bg-selected hover:text-foreground',
          'group-hover:opacity-100 focus-visible:opacity-100',
          isActive && !isAudible ? 'opacity-60' : 'opacity-0',
        )}
      >
        <X className="size-3.5" />
      </button>
      {isActive && <span className="absolute inset-x-2.5 -bottom-1 h-0.5 rounded-full bg-primary" />}
    </div>
  )
}
