import { CircleAlert, CircleCheck, Info, TriangleAlert } from 'lucide-react'
import { Toaster as Sonner } from 'sonner'
import { buttonClass } from './button'
import { Spinner } from './spinner'

/** Shows what `toast` of "sonner" says, in the manner of the kit. One for each window. */
export function Toaster({ right = '1rem' }: { right?: string }) {
  // Whoever writes goes on sending, and a button at the end of a panel can be pressed.
  const offset = { bottom: 120, left: 16, right }
  return (
    <Sonner
      position="bottom-right"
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
