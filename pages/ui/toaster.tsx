import { CircleAlert, CircleCheck, Info, TriangleAlert } from 'lucide-react'
import { Toaster as Sonner } from 'sonner'
import { useBrowserPanelStore } from '@/core/browser-panel'
import { isDesktopApp } from '@/core/desktop/bridge'
import { buttonClass } from './button'
import { Spinner } from './spinner'

/**
 * Shows what `toast` of "sonner" says, in the manner of the kit. One for each window. `pageStart`: the pixels before the
 * page, where the sidebar is.
 */
export function Toaster({ pageStart = 0 }: { pageStart?: number }) {
  const { open, width } = useBrowserPanelStore()
  // Whoever writes goes on sending, and a button at the end of a panel can be pressed.
  const offset = {
    bottom: 120,
    // Beside the sidebar, where there is room for it before the browser.
    left: `max(1rem, min(${pageStart}px + 1rem, 100vw - ${width}px - 23rem))`,
    right: 16,
  }
  return (
    <Sonner
      // A site in the browser at the right would cover them.
      position={open && isDesktopApp() ? 'bottom-left' : 'bottom-right'}
      offset={offset}
      mobileOffset={offset}
      style={{ fontFamily: 'inherit' }}
      icons={{
        success: <CircleCheck className="text-success" />,
        error: <CircleAlert className="text-danger" />,
        warning: <TriangleAlert className="text-warning" />,
        info: <Info className="text-info" />,
        loading: <Spinner />,
      }}
      toastOptions={{
        unstyled: true,
        classNames: {
          toast:
            'flex w-88 items-start gap-2.5 rounded-lg bg-popover p-3 text-base text-popover-foreground shadow-overlay',
          icon: 'relative mt-0.5 grid size-4 shrink-0 place-items-center',
          content: 'min-w-0 flex-1',
          title: 'font-medium',
          description: 'text-muted-foreground',
          actionButton: buttonClass({ size: 'sm' }),
          cancelButton: buttonClass({ size: 'sm', variant: 'ghost' }),
        },
      }}
    />
  )
}
