/*
 * Shows the in-app browser in an aside beside the page and tells the desktop when to show or hide
 * the site's view. The open flag, the profile and the wanted width come from one store;
 * usePanelPlace turns the wanted width into the one used here, and a drag of the handle writes a
 * new one back. Once a profile is set, closing only hides the aside, so the panel inside stays
 * mounted.
 */
import { Suspense, useEffect } from 'react'
import { BROWSER_PANEL_MAX_WIDTH, BROWSER_PANEL_MIN_WIDTH, useBrowserPanelStore } from '@/core/browser-panel'
import { desktopBridge, isDesktopApp } from '@/core/desktop/bridge'
import { later } from '@/ui/later'
import { cn } from '@/ui/cn'
import { usePanelResize } from '@/ui/use-panel-resize'
import { usePanelPlace } from '@/workspace/panel-place'
import { isOverlayOpen } from './overlay-watch'

const BrowserPanel = later(() => import('./browser-panel'), 'BrowserPanel', { isExpected: isDesktopApp() })

function ResizeHandle({ width }: { width: number }) {
  const { setWidth, persistWidth } = useBrowserPanelStore()
  const startDrag = usePanelResize({
    direction: -1,
    min: BROWSER_PANEL_MIN_WIDTH,
    max: BROWSER_PANEL_MAX_WIDTH,
    // The drag starts from the width in use, which can differ from the wanted one in the store.
    getWidth: () => width,
    setWidth,
    onResizeEnd: persistWidth,
  })
  return (
    <hr
      aria-orientation="vertical"
      aria-label="Resize browser panel"
      title="Drag to resize browser panel"
      onPointerDown={startDrag}
      className="absolute inset-y-0 -left-1 z-10 w-2 h-full cursor-col-resize touch-none border-0 transition-colors hover:bg-primary/30"
    />
  )
}

/** The in-app browser beside the page, which only the desktop has. Closed it keeps what it shows. */
export function BrowserSidePanel() {
  const { open, profileId, width: wantedWidth, close } = useBrowserPanelStore()
  const { width, className } = usePanelPlace(wantedWidth, BROWSER_PANEL_MIN_WIDTH)
  useEffect(() => {
    const browser = desktopBridge()?.browser
    // A panel that opens under an overlay shows its site later.
    if (!profileId || !browser || (open && isOverlayOpen())) return
    // Bridge methods may be absent; then the request is undefined and there is no failure to
    // catch.
    const request = open ? browser.showViewport?.() : browser.hideViewport?.({ profileId })
    request?.catch((error: unknown) => console.warn('[browser] The page was not shown or hidden:', error))
  }, [open, profileId])

  // A closed panel still renders while it has a profile, since returning null would unmount the
  // browser.
  if (!isDesktopApp() || (!open && !profileId)) return null
  return (
    <aside
      aria-label="Browser"
      aria-hidden={!open}
      data-browser-side-panel={open ? '' : undefined}
      style={open ? { width, minWidth: BROWSER_PANEL_MIN_WIDTH } : undefined}
      className={cn('border-l bg-background', className, open ? 'flex' : 'hidden')}
    >
      {profileId && (
        <Suspense>
          <ResizeHandle width={width} />
          <BrowserPanel profileId={profileId} onClose={close} />
        </Suspense>
      )}
    </aside>
  )
}
