/*
 * Puts the browser's controls together around one profile state: the hook gives the state and the
 * operations, the parts below call those operations, and what changes comes back through a new
 * render. Three things are kept here because they concern the page alone: the address field's ref,
 * whether the permissions dialog is open, and where the focus goes after a new tab. An error takes
 * the place of the whole panel, while a profile that is still opening gets a spinner over the
 * place of the site.
 */
import { useRef, useState } from 'react'
import { shortcutLetter } from '@/core/shortcut-letter'
import { useWindowEvent } from '@/core/use-window-event'
import { Button } from '@/ui/button'
import { Spinner } from '@/ui/spinner'
import { BrowserDownloadsBar } from './browser-downloads-bar'
import { BrowserPermissionsDialog } from './browser-permissions-dialog'
import { BrowserTabStrip } from './browser-tab-strip'
import { BrowserToolbar } from './browser-toolbar'
import { BrowserViewportSlot } from './browser-viewport-slot'
import { FindInPageBar } from './find-in-page-bar'
import { useBrowserProfileState } from './use-browser-profile-state'

interface BrowserPanelProps {
  profileId: string
  /** Without it the panel can't be closed. */
  onClose?: () => void
}

/** Everything of the browser but the visited sites, which the desktop draws. */
export function BrowserPanel({ profileId, onClose }: BrowserPanelProps) {
  const browser = useBrowserProfileState(profileId)
  const { ready, error, findOpen, findRequests, findQuery, findMatches, setFindOpen } = browser
  const addressBar = useRef<HTMLInputElement>(null)
  const [arePermissionsOpen, setArePermissionsOpen] = useState(false)
  // Opens the find bar with Ctrl or Cmd and F, and keeps the web view's own search away. Asking
  // again while the bar is open still raises findRequests, which is the bar's key: it mounts anew
  // and takes the focus back.
  useWindowEvent('keydown', (event) => {
    if (!(event.metaKey || event.ctrlKey) || shortcutLetter(event) !== 'f') return
    event.preventDefault()
    setFindOpen(true)
  })

  // Moves the focus to the address bar once the host has answered. A request that fails resolves
  // as well, so the focus moves then too.
  const openTab = async () => {
    // Must be read before the wait, as it is what tells later whether the user has stayed.
    const pressed = document.activeElement
    await browser.createTab()
    // By then the bar shows the new tab's address, which stays in it while somebody types.
    requestAnimationFrame(() => {
      // Whoever has clicked or tabbed elsewhere in the meantime, say into a message field, keeps
      // the focus there.
      if (document.activeElement === pressed) addressBar.current?.focus()
    })
  }

  // Stands after all the hooks, since React needs them called in the same order in each render.
  if (error)
    return (
      <div
        role="alert"
        className="m-auto flex max-w-88 flex-col items-center gap-4 p-6 text-center text-balance"
      >
        <p>{error}</p>
        {onClose && <Button onClick={onClose}>Close</Button>}
      </div>
    )
  return (
    <div className="flex min-w-0 flex-1 flex-col">
      <BrowserTabStrip browser={browser} onNewTab={() => void openTab()} onClose={onClose} />
      <BrowserToolbar
        browser={browser}
        addressBar={addressBar}
        onOpenPermissions={() => setArePermissionsOpen(true)}
      />
      <div className="relative flex min-h-0 flex-1 flex-col px-1.5 pb-1.5">
        <FindInPageBar
          key={findRequests} // takes the focus anew
          open={findOpen}
          query={findQuery}
          activeMatch={findMatches.active}
          totalMatches={findMatches.total}
          onQueryChange={browser.setFindQuery}
          onFind={(text, options) => void browser.findInPage(text, options)}
          onClose={() => void browser.stopFind()}
        />
        {/* Each profile has its view placed anew: the host forgets the place with the profile that it leaves. */}
        <BrowserViewportSlot
          key={profileId}
          onBounds={browser.setViewportBounds}
          freezeSrc={browser.overlayFreezeUrl ?? undefined}
        />
        {!ready && (
          <div className="absolute inset-0 grid place-items-center bg-background/70 text-muted-foreground">
            <Spinner label="Loading the browser" className="size-5" />
          </div>
        )}
      </div>
      <BrowserDownloadsBar
        downloads={browser.downloads}
        onCancel={browser.cancelDownload}
        onShowInFolder={browser.showDownloadInFolder}
        onOpen={browser.openDownload}
        onClearCompleted={() => void browser.clearCompletedDownloads()}
      />
      <BrowserPermissionsDialog
        open={arePermissionsOpen}
        onOpenChange={setArePermissionsOpen}
        browser={browser}
      />
    </div>
  )
}
