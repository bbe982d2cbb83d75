import { Bell, X } from 'lucide-react'
import { useEffect } from 'react'
import { createPortal } from 'react-dom'
import { useBrowserPanelStore } from '@/core/browser-panel'
import { isDesktopApp, isMacDesktopApp } from '@/core/desktop/bridge'
import { useLatest } from '@/core/use-latest'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import type { IncomingNotification } from './use-new-notification-watcher'

const SHOWN_MS = 6000

interface IncomingNotificationToastProps extends IncomingNotification {
  onOpen: () => void
  onDismiss: () => void
}

/** What has just come, at the top of the page for a while. */
export function IncomingNotificationToast({
  workspaceName,
  threadTitle,
  summaryLine,
  onOpen,
  onDismiss,
}: IncomingNotificationToastProps) {
  const latest = useLatest(onDismiss)
  useEffect(() => {
    const timer = setTimeout(() => latest()(), SHOWN_MS)
    return () => clearTimeout(timer)
  }, [latest])
  // A site in the browser at the right would cover it.
  const isBrowserOpen = useBrowserPanelStore(({ open }) => open) && isDesktopApp()
  const title = threadTitle.trim() || workspaceName.trim() || 'Notification'
  const summary = summaryLine.trim()

  return createPortal(
    <output
      className={cn(
        // Also over a dialog, which keeps the pointer from the rest of the page.
        'floating pointer-events-auto fixed z-50 flex w-88 max-w-[calc(100vw-2rem)] items-start rounded-lg bg-popover text-popover-foreground shadow-overlay',
        isBrowserOpen ? 'left-4' : 'right-4',
        isMacDesktopApp() ? 'top-14' : 'top-4',
      )}
    >
      <button
        type="button"
        onClick={onOpen}
        className="flex min-w-0 flex-1 items-start gap-2.5 rounded-lg p-3 text-left"
      >
        <span className="mt-0.5 grid size-6 shrink-0 place-items-center rounded-full bg-primary-soft text-primary">
          <Bell className="size-3.5" />
        </span>
        <span className="min-w-0 flex-1">
          <span className="block truncate font-medium">{title}</span>
          {summary && <span className="line-clamp-2 text-sm text-muted-foreground">{summary}</span>}
        </span>
      </button>
      <IconButton label="Dismiss" className="mt-2 mr-2" onClick={onDismiss}>
        <X />
      </IconButton>
    </output>,
    document.body,
  )
}
