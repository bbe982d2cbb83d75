/*
 * Draws the browser's controls: history, reload, the address bar, bookmarks, find and a menu for
 * the rest. The buttons act on the profile view they are given, and the active tab's state decides
 * which are enabled. Both menus take the same path: a list of items goes to the desktop with the
 * button's position, the chosen id comes back, and that id is looked up here to run the action.
 */
import {
  ArrowLeft,
  ArrowRight,
  Bookmark,
  BookmarkCheck,
  Ellipsis,
  Library,
  RotateCw,
  TextSearch,
} from 'lucide-react'
import type { ComponentProps, MouseEvent, Ref } from 'react'
import type { BrowserMenuItem } from '@host/bridge'
import { desktopBridge } from '@/core/desktop/bridge'
import { IconButton } from '@/ui/icon-button'
import { Spinner } from '@/ui/spinner'
import { AddressBar } from './address-bar'
import type { BrowserProfileView } from './use-browser-profile-state'

/**
 * A menu of the desktop below the button that was pressed: unlike one of the pages it shows above the visited site.
 * Answers the id of the chosen item, if there is one.
 */
async function openBrowserPopupMenu({ left, bottom }: DOMRect, items: BrowserMenuItem[]) {
  // Whole pixels, two below the button: a left of 100.4 and a bottom of 39.6 give x 100 and y 42.
  const menu = { x: Math.round(left), y: Math.round(bottom + 2), items }
  // Without the bridge or its menu the answer is undefined, the same as when nothing was chosen.
  return (await desktopBridge()?.browser?.popupMenu?.(menu))?.action
}

/** Below it the visited site would cover the tooltip. */
const ToolbarButton = (props: ComponentProps<typeof IconButton>) => (
  <IconButton tooltipSide="top" {...props} />
)

interface BrowserToolbarProps {
  browser: BrowserProfileView
  /**
   * Gives the owner a hold on the input of the address bar.
   */
  addressBar: Ref<HTMLInputElement>
  onOpenPermissions: () => void
}

export function BrowserToolbar({ browser, addressBar, onOpenPermissions }: BrowserToolbarProps) {
  const { activeTab, bookmarks, isBookmarked } = browser

  const toggleBookmark = () => {
    // Removing needs the id of a bookmark, so it is looked up by the tab's address; with no match
    // the press adds one instead.
    const kept = isBookmarked && bookmarks.find(({ url }) => url === activeTab?.url)
    void (kept ? browser.removeBookmark(kept.id) : browser.addBookmark())
  }

  async function openBookmarks({ currentTarget }: MouseEvent) {
    // The button is measured before the wait, because React clears currentTarget once the handler
    // has returned to it.
    const chosen = await openBrowserPopupMenu(
      currentTarget.getBoundingClientRect(),
      bookmarks.length > 0
        ? bookmarks.map(({ id, title, url }) => ({ id, label: title || url }))
        : [{ id: '_empty', label: 'No bookmarks yet', enabled: false }],
    )
    // The placeholder's id matches no bookmark, and neither does undefined, so both end here
    // without a visit.
    const bookmark = bookmarks.find(({ id }) => id === chosen)
    if (bookmark) await browser.openBookmark(bookmark.url)
  }

  async function openMore({ currentTarget }: MouseEvent) {
    // The keys have to equal the ids of the items below, since a chosen id without an entry does
    // nothing. Methods handed over as they are get called on this object, not on the browser, so
    // they must not rely on "this".
    const actions: Readonly<Record<string, () => unknown>> = {
      'zoom-in': () => browser.adjustZoom(0.1),
      'zoom-out': () => browser.adjustZoom(-0.1),
      'zoom-reset': browser.resetZoom,
      'pop-out': browser.popOutTab,
      'open-external': browser.openExternal,
      devtools: browser.openDevTools,
      permissions: onOpenPermissions,
    }
    // Rounding hides floating point remains: 1.1 * 100 is slightly more than 110 and shows as
    // 110%. Without a tab or a factor it reads 100%.
    const percent = Math.round((activeTab?.zoomFactor ?? 1) * 100)
    const chosen = await openBrowserPopupMenu(currentTarget.getBoundingClientRect(), [
      { id: 'zoom-in', label: `Zoom in (${percent}%)` },
      { id: 'zoom-out', label: 'Zoom out' },
      { id: 'zoom-reset', label: 'Reset zoom' },
      { type: 'separator' },
      { id: 'pop-out', label: 'Pop out page' },
      { id: 'open-external', label: 'Open in system browser' },
      { id: 'devtools', label: 'Developer tools' },
      { type: 'separator' },
      { id: 'permissions', label: 'Site permissions' },
    ])
    if (chosen) actions[chosen]?.()
  }

  return (
    <div role="toolbar" aria-label="Browser" className="flex shrink-0 items-center gap-0.5 px-1.5 py-1.5">
      <ToolbarButton label="Back" disabled={!activeTab?.canGoBack} onClick={() => void browser.goBack()}>
        <ArrowLeft />
      </ToolbarButton>
      <ToolbarButton
        label="Forward"
        disabled={!activeTab?.canGoForward}
        onClick={() => void browser.goForward()}
      >
        <ArrowRight />
      </ToolbarButton>
      <ToolbarButton
        label="Reload"
        disabled={!activeTab}
        onClick={() => void browser.reload()}
        className="mr-1"
      >
        {activeTab?.isLoading ? <Spinner /> : <RotateCw />}
      </ToolbarButton>
      <AddressBar ref={addressBar} url={activeTab?.url} onNavigate={(text) => void browser.navigate(text)} />
      <ToolbarButton
        label={isBookmarked ? 'Bookmarked' : 'Bookmark this page'}
        disabled={!activeTab}
        onClick={toggleBookmark}
        className="ml-1"
      >
        {isBookmarked ? <BookmarkCheck className="fill-primary-soft text-primary" /> : <Bookmark />}
      </ToolbarButton>
      <ToolbarButton label="Bookmarks" aria-haspopup="menu" onClick={(event) => void openBookmarks(event)}>
        <Library />
      </ToolbarButton>
      <ToolbarButton label="Find in page (⌘F)" onClick={() => browser.setFindOpen(true)}>
        <TextSearch />
      </ToolbarButton>
      <ToolbarButton label="More" aria-haspopup="menu" onClick={(event) => void openMore(event)}>
        <Ellipsis />
      </ToolbarButton>
    </div>
  )
}
