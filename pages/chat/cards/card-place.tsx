import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { cn } from '@/ui/cn'
import { useKeptFocus } from '@/ui/kept-focus'

/** For so long somebody presses once more where nothing seems to happen. */
const IMPATIENCE_MS = 1000
const SAME_PLACE_PX = 5

let lastPress: { card: unknown; event: MouseEvent } | undefined

/** Whether the press was meant for another card, which has stood in this one's place. */
function isMeantForAnother(card: unknown, event: MouseEvent): boolean {
  const last = lastPress
  lastPress = { card, event }
  // The keyboard presses nothing but what has the focus.
  if (!last || last.card === card || event.detail === 0) return false
  const { clientX, clientY, timeStamp } = last.event
  const distance = Math.hypot(event.clientX - clientX, event.clientY - clientY)
  if (distance >= SAME_PLACE_PX || event.timeStamp - timeStamp >= IMPATIENCE_MS) return false
  // So is the next one of a row.
  lastPress.card = last.card
  return true
}

/** Where the keyboard goes on when a card has left the conversation: to what the user writes next. */
function focusComposer(conversation: Element | null): void {
  if (document.activeElement !== document.body) return
  conversation?.querySelector<HTMLElement>('[role=textbox][contenteditable]')?.focus({ preventScroll: true })
}

interface CardPlaceProps {
  /** Of the tool call: while an answer goes on, its card moves to another place of the same message. */
  name?: string | undefined
  /** Inside another row, which has its own distance to what stands above. */
  embedded?: boolean | undefined
  children: ReactNode
}

/**
 * Where a card stands in all its states. The second press on one that has gone decides nothing of the next, and the
 * keyboard stays here when the button that had the focus is gone.
 */
export function CardPlace({ name, embedded = false, children }: CardPlaceProps) {
  const place = useRef<HTMLDivElement>(null)
  const keptFocus = useKeptFocus(() => place.current!.focus({ preventScroll: true }))
  useLayoutEffect(() => {
    const card = place.current!
    const conversation = card.closest('[data-chat-composer-root]')
    return () => {
      if (card.contains(document.activeElement)) queueMicrotask(() => focusComposer(conversation))
    }
  }, [])
  return (
    <div
      {...keptFocus}
      ref={place}
      tabIndex={-1}
      onClickCapture={(event) => {
        if (!isMeantForAnother(name ?? place.current, event.nativeEvent)) return
        event.preventDefault()
        event.stopPropagation()
      }}
      className={cn('max-w-2xl min-w-0 rounded-xl outline-none', !embedded && 'mt-2')}
    >
      {children}
    </div>
  )
}
