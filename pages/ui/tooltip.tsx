import { Tooltip as Primitive } from 'radix-ui'
import { type ReactElement, type ReactNode, useEffect } from 'react'

/** Whether the user goes from control to control by key. */
let isWalking = false

const noteKey = ({ key }: KeyboardEvent): void => {
  isWalking = key === 'Tab' || key.startsWith('Arrow')
}

/** One for the whole interface: after a first tooltip its neighbours show at once. */
export function TooltipProvider({ children }: { children: ReactNode }) {
  useEffect(() => {
    addEventListener('keydown', noteKey, true)
    return () => removeEventListener('keydown', noteKey, true)
  }, [])
  return <Primitive.Provider delayDuration={500}>{children}</Primitive.Provider>
}

interface TooltipProps {
  label: ReactNode
  side?: 'top' | 'right' | 'bottom' | 'left'
  /** Pixels between the element and the tooltip. */
  sideOffset?: number
  /** Milliseconds of rest before it shows. */
  delay?: number
  /** Points at the element. */
  arrow?: boolean
  /** The one element that it explains. */
  children: ReactElement
}

export function Tooltip({ label, side = 'bottom', sideOffset = 6, delay, arrow, children }: TooltipProps) {
  return (
    <Primitive.Root delayDuration={delay}>
      <Primitive.Trigger
        asChild
        // A menu or dialog that closes gives the focus back; that alone explains nothing anew.
        onFocus={(event) => {
          if (!isWalking || !event.currentTarget.matches(':focus-visible')) event.preventDefault()
        }}
      >
        {children}
      </Primitive.Trigger>
      <Primitive.Portal>
        <Primitive.Content
          side={side}
          sideOffset={sideOffset}
          collisionPadding={8}
          className="floating max-w-72 rounded-md bg-foreground px-2 py-1 text-xs font-medium text-background"
        >
          {label}
          {arrow && <Primitive.Arrow className="fill-foreground" />}
        </Primitive.Content>
      </Primitive.Portal>
    </Primitive.Root>
  )
}
