import { X } from 'lucide-react'
import { BROWSER_PANEL_MIN_WIDTH, useBrowserPanelStore } from '@/core/browser-panel'
import { isDesktopApp } from '@/core/desktop/bridge'
import { IconButton } from '@/ui/icon-button'
import { PanelToCome } from '@/ui/page-to-come'

/** The in-app browser, which only the desktop has. */
export function BrowserSidePanel() {
  const { open, width, close } = useBrowserPanelStore()
  if (!open || !isDesktopApp()) return null
  return (
    <aside
      aria-label="Browser"
      data-browser-side-panel
      style={{ width, minWidth: BROWSER_PANEL_MIN_WIDTH }}
      className="relative flex shrink-0 border-l bg-background"
    >
      <IconButton label="Close browser" onClick={close} className="absolute top-2 right-2">
        <X />
      </IconButton>
      <PanelToCome name="Browser" />
    </aside>
  )
}
