import { Bell, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { useLatest } from '@/core/use-latest'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { useLayoutStore } from '@/workspace/layout-store'
import { besideAtRight, useBrowserWidth } from '@/workspace/panel-place'
import type { IncomingNotification } from './use-new-notification-watcher'

const SHOWN_MS = 6000
/** For so long, whoever presses there means what lies below it. */
const UNNOTICED_MS = 700

interface IncomingNotificationToastProps extends IncomingNotification {
  onOpen: () => void
  onDismiss: () => void
}

/** What has just come, at the top of the page for a while: below the title bar and beside the panels, which have buttons. */
export function IncomingNotificationToast({
  workspaceName,
  threadTitle,
  summaryLine,
  onOpen,
  onDismiss,
}: IncomingNotificationToastProps) {
  const latest = useLatest(onDismiss)
  const [isNoticed, setNoticed] = useState(false)
  useEffect(() => {
    const timers = [setTimeout(() => setNoticed(true), UNNOTICED_MS), setTimeout(() => latest()(), SHOWN_MS)]
    return () => timers.forEach(clearTimeout)
  }, [latest])
  const panelWidth = useLayoutStore((state) => state.panelWidth) ?? 0
  const right = besideAtRight(panelWidth + useBrowserWidth())
  const title = threadTitle.trim() || workspaceName.trim() || 'Notification'
  const summary = summaryLine.trim()

  return createPortal(
    <output
      style={{ right }}
      className={cn(
        'floating fixed top-[52px] z-50 flex w-[22rem] max-w-[calc(100vw-2rem)] items-start rounded-lg bg-popover text-popover-foreground shadow-overlay',
        // Also over a dialog, which keeps the pointer from the rest of the page.
        isNoticed ? 'pointer-events-auto' : 'pointer-events-none',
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
