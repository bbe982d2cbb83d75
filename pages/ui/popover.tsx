import { Popover as Primitive } from 'radix-ui'
import type { ReactElement, ReactNode, RefObject } from 'react'
import { cn } from './cn'
import { usePageFocus } from './dialog-focus'
import { OutsideField } from './field'

interface PopoverProps {
  /** The button that opens it, or what it stands at while it is there. */
  trigger: ReactElement | HTMLElement
  /** What it is, for screen readers. */
  label: string
  /** For one with a list that scrolls, inside a dialog. */
  modal?: boolean
  open?: boolean
  onOpenChange?: (open: boolean) => void
  align?: 'start' | 'center' | 'end'
  side?: 'top' | 'right' | 'bottom' | 'left'
  /** Pixels between the trigger and the popover. */
  sideOffset?: number
  /** A press there leaves it open. */
  neighbour?: RefObject<HTMLElement | null>
  /** Prevent its default where the focus starts elsewhere than at the first thing that takes it. */
  onOpenAutoFocus?: (event: Event) => void
  /** Takes the focus when it closes, in place of the trigger. */
  returnFocus?: () => void
  className?: string
  children: ReactNode
}

export function Popover({
  trigger,
  label,
  modal,
  open,
  onOpenChange,
  align = 'start',
  side,
  sideOffset = 4,
  neighbour,
  onOpenAutoFocus,
  returnFocus,
  className,
  children,
}: PopoverProps) {
  const page = usePageFocus()
  return (
    <Primitive.Root
      modal={modal}
      open={open}
      onOpenChange={(isOpen) => {
        page.noteOpen(isOpen)
        onOpenChange?.(isOpen)
      }}
    >
      {trigger instanceof HTMLElement ? (
        <Primitive.Anchor virtualRef={{ current: trigger }} />
      ) : (
        <Primitive.Trigger asChild>{trigger}</Primitive.Trigger>
      )}
      <Primitive.Portal>
        <Primitive.Content
          aria-label={label}
          align={align}
          side={side}
          sideOffset={sideOffset}
          collisionPadding={8}
          ref={page.ref}
          onOpenAutoFocus={onOpenAutoFocus}
          onInteractOutside={(event) => {
            if (neighbour?.current?.contains(event.target as Node)) event.preventDefault()
            else page.onInteractOutside()
          }}
          onCloseAutoFocus={(event) => {
            page.onCloseAutoFocus(event)
            if (!returnFocus || event.defaultPrevented) return
            event.preventDefault()
            returnFocus()
          }}
          className={cn(
            'floating max-h-(--radix-popover-content-available-height) w-72 overflow-y-auto rounded-lg bg-popover p-3',
            'text-popover-foreground shadow-overlay outline-none',
            className,
          )}
        >
          <OutsideField>{children}</OutsideField>
        </Primitive.Content>
      </Primitive.Portal>
    </Primitive.Root>
  )
}
