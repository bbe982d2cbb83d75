/*
 * Shows its children in a Radix popover that is open for as long as it is mounted, placed at a DOM
 * element handed in from outside. Closing is left to the owner, who has to unmount it after
 * onClose.
 */
import { Popover as Primitive } from 'radix-ui'
import type { ReactNode } from 'react'
import { OutsideField } from '@/ui/field'

interface ChipPopoverProps {
  chip: HTMLElement
  onClose: () => void
  /** Takes the focus when it closes. */
  onReturn: () => void
  children: ReactNode
}

/** Floats at a chip, which React doesn't know. */
export const ChipPopover = ({ chip, onClose, onReturn, children }: ChipPopoverProps) => (
  <Primitive.Root open onOpenChange={onClose}>
    <Primitive.Anchor virtualRef={{ current: chip }} />
    <Primitive.Portal>
      <Primitive.Content
        aria-label="Variable"
        align="start"
        sideOffset={6}
        collisionPadding={8}
        onCloseAutoFocus={(event) => {
          // Radix would move the focus by itself here; the owner decides where it goes instead.
          event.preventDefault()
          onReturn()
        }}
        className="floating max-h-(--radix-popover-content-available-height) w-64 overflow-y-auto rounded-lg bg-popover p-3 text-popover-foreground shadow-overlay outline-none"
      >
        <OutsideField>{children}</OutsideField>
      </Primitive.Content>
    </Primitive.Portal>
  </Primitive.Root>
)
