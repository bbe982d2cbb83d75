/** The native menus of the browser: they paint above the guest view, which nothing of the pages can. */
import { cutText } from '../cut-text'
import type { BrowserMenuItem } from '../bridge'
import type { GuestContext } from '../runtime/guests'
import type { MenuItem } from '../runtime/runtime'
import { WEB_SEARCH } from '../settings'
import type { BrowserManager } from './browser-manager'
import { type BrowserLiveTab, searchUrl } from './types'

/**
 * Limits only what the label shows; the search itself gets the whole selection.
 */
const SHOWN_SELECTION_LENGTH = 32
const separator: MenuItem = { type: 'separator' }

export class Menus {
  constructor(private readonly browser: BrowserManager) {}

  showContextMenu(profileId: string, tab: BrowserLiveTab, context: GuestContext): void {
    // A group is either empty or ends with its own separator, so they can be joined without a look
    // at their neighbours. The page's items are never empty and come last, without a separator at
    // the end.
    this.browser.host.runtime.system.popupMenu(
      [
        ...this.#linkItems(profileId, context),
        ...this.#editItems(profileId, context),
        ...this.#imageItems(profileId, context),
        ...this.#pageItems(profileId, tab, context),
      ],
      { window: this.browser.getMainWindow() ?? undefined },
    )
  }

  #linkItems(profileId: string, { linkURL }: GuestContext): MenuItem[] {
    if (!linkURL) return []
    const { tabs, commands, host } = this.browser
    return [
      { label: 'Open link in new tab', click: () => tabs.createTab(profileId, linkURL) },
      {
        label: 'Open link in new window',
        // openTabInWindow takes its address from an existing tab, so the link has to become a tab
        // first. That tab stays open beside the window, and if it can't be made, no window opens.
        click() {
          const created = tabs.createTab(profileId, linkURL)
          if (created.success) commands.openTabInWindow(profileId, created.tab.id)
        },
      },
      {
        label: 'Open link in system browser',
        // The manager passes the address through openExternalIfAllowed, so choosing this may open
        // nothing, as with a mailto link.
        click: () => this.browser.openInSystemBrowser(linkURL),
      },
      { label: 'Copy link address', click: () => host.runtime.system.writeClipboard(linkURL) },
      separator,
    ]
  }

  #editItems(profileId: string, { isEditable, selectionText }: GuestContext): MenuItem[] {
    // A field gets the editing commands alone: even with text selected in it, no search is
    // offered. These items carry a role instead of a click handler.
    if (isEditable)
      return [
        { role: 'undo' },
        { role: 'redo' },
        separator,
        { role: 'cut' },
        { role: 'copy' },
        { role: 'paste' },
        { role: 'selectAll' },
        separator,
      ]
    const text = selectionText.trim()
    if (!text) return []
    // A selection of 39 characters shows its first 32 and an ellipsis, and one of exactly 32 is
    // shown whole.
    const shown = text.length > SHOWN_SELECTION_LENGTH ? `${cutText(text, SHOWN_SELECTION_LENGTH)}…` : text
    return [
      { role: 'copy' },
      {
        label: `Search ${WEB_SEARCH.name} for “${shown}”`,
        click: () => this.browser.tabs.createTab(profileId, searchUrl(text)),
      },
      separator,
    ]
  }

  #imageItems(profileId: string, { srcURL, mediaType }: GuestContext): MenuItem[] {
    // Other media can have a source address too, so the address alone doesn't make it an image.
    if (!srcURL || mediaType !== 'image') return []
    const { tabs, host } = this.browser
    return [
      { label: 'Open image in new tab', click: () => tabs.createTab(profileId, srcURL) },
      { label: 'Copy image address', click: () => host.runtime.system.writeClipboard(srcURL) },
      separator,
    ]
  }

  #pageItems(profileId: string, { state, view }: BrowserLiveTab, { x, y }: GuestContext): MenuItem[] {
    const { tabs, bookmarks, commands } = this.browser
    const { page } = view
    // Whether Back and Forward are enabled is settled when the menu is built, but the click
    // handlers read state.url and state.title only when chosen.
    return [
      { label: 'Back', enabled: page.canGoBack(), click: () => tabs.goBack(profileId, state.id) },
      { label: 'Forward', enabled: page.canGoForward(), click: () => tabs.goForward(profileId, state.id) },
      { label: 'Reload', click: () => tabs.reload(profileId, state.id) },
      separator,
      {
        label: 'Save page as bookmark',
        click: () => bookmarks.addBookmark(profileId, { url: state.url, title: state.title }),
      },
      { label: 'Pop out page', click: () => commands.openTabInWindow(profileId, state.id) },
      { label: 'Open in system browser', click: () => this.browser.openInSystemBrowser(state.url) },
      separator,
      {
        label: 'Inspect element',
        click() {
          page.inspectElement(x, y)
          // Opens the tools only where inspecting hasn't already left them open.
          if (!page.isDevToolsOpened()) page.openDevTools()
        },
      },
    ]
  }

  /** A menu that the pages describe. Answers the chosen item's id. */
  popupMenu({ x, y, items }: { x: number; y: number; items: BrowserMenuItem[] }): Promise<{
    action: string | null
  }> {
    const window = this.browser.getMainWindow()
    // Without a main window there is nothing to show the menu over, and the page gets the same
    // answer as for a menu closed without a choice.
    if (!window) return Promise.resolve({ action: null })
    return new Promise((resolve) => {
      // Missing items make an empty menu. An item is enabled unless it says false, and checked
      // only if it says true.
      const template = (items ?? []).map(({ id, label, type, enabled, checked }): MenuItem =>
        type === 'separator'
          ? separator
          : {
              label,
              type: type ?? 'normal',
              enabled: enabled !== false,
              checked: checked === true,
              // An item without an id answers null, which the page can't tell from a close without
              // a choice.
              click: () => resolve({ action: id ?? null }),
            },
      )
      // The first answer settles the promise and later ones are ignored. The null on closing is
      // therefore put off with setImmediate, so that a click told just after the close still comes
      // first. Without that answer a menu closed without a choice would leave the page waiting
      // forever.
      this.browser.host.runtime.system.popupMenu(template, {
        window,
        x: Math.round(x),
        y: Math.round(y),
        // The system may tell the choice only after the close.
        onClosed: () => setImmediate(() => resolve({ action: null })),
      })
    })
  }
}
