/*
 * Wraps the Radix dialog in the app's overlay and surface, with a close button but no visible
 * header. The caller owns the open state: Escape, a click outside and the button merely call
 * `onOpenChange`, and the dialog stays until `open` turns false.
 */
import { X } from 'lucide-react'
import { Dialog as Primitive } from 'radix-ui'
import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'

interface BareDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  /** For screen readers; the content shows a heading of its own. */
  title: string
  className?: string
  children: ReactNode
}

export function BareDialog({ open, onOpenChange, title, className, children }: BareDialogProps) {
  // The content sits inside the overlay because the overlay's grid centres it. `aria-describedby`
  // is passed as undefined on purpose, since Radix otherwise warns about a missing description.
  return (
    <Primitive.Root open={open} onOpenChange={onOpenChange}>
      <Primitive.Portal>
        <Primitive.Overlay className="veil grid place-items-center overflow-hidden p-4">
          <Primitive.Content
            aria-describedby={undefined}
            className={cn(
              'floating relative flex w-full flex-col overflow-y-auto rounded-xl bg-surface-main shadow-overlay outline-none',
              className,
            )}
          >
            <Primitive.Title className="sr-only">{title}</Primitive.Title>
            {children}
            <Primitive.Close asChild>
              <IconButton label="Close" className="absolute top-3.5 right-3.5">
                <X />
              </IconButton>
            </Primitive.Close>
          </Primitive.Content>
        </Primitive.Overlay>
      </Primitive.Portal>
    </Primitive.Root>
  )
}
