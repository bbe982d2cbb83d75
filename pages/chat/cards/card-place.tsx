import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { cn } from '@/ui/cn'
import { useKeptFocus } from '@/ui/kept-focus'

/** Marks an area of several cards. */
export const cardAreaProps = { 'data-card-area': '' }

/** How high cards were that leave their place under the pointer, by their names, until they have found the next one. */
const leftRooms = new Map<string, number>()

/** While the pointer is among the cards, one that gets smaller leaves its room free. */
function holdRoom(place: HTMLElement, content: HTMLElement, name = ''): () => void {
  const area = place.closest<HTMLElement>('[data-card-area]') ?? place
  let height = leftRooms.get(name) ?? 0
  if (height) place.style.minHeight = `${height}px`
  const observer = new ResizeObserver(() => {
    const needed = content.offsetHeight
    if (needed < height && area.matches(':hover')) place.style.minHeight = `${height}px`
    else height = needed
  })
  const release = () => {
    height = content.offsetHeight
    place.style.minHeight = ''
  }
  observer.observe(content)
  area.addEventListener('pointerleave', release)
  return () => {
    if (name && area.matches(':hover')) {
      leftRooms.set(name, height)
      queueMicrotask(() => leftRooms.delete(name))
    }
    observer.disconnect()
    area.removeEventListener('pointerleave', release)
  }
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
 * Where a card stands in all its states. What follows it never moves under the pointer, where a second click would
 * decide something else; and the keyboard stays here when the button that had the focus is gone.
 */
export function CardPlace({ name, embedded = false, children }: CardPlaceProps) {
  const place = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  const keptFocus = useKeptFocus(() => place.current!.focus({ preventScroll: true }))
  useLayoutEffect(() => holdRoom(place.current!, content.current!, name), [name])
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
      className={cn('max-w-2xl min-w-0 rounded-xl outline-none', !embedded && 'mt-2')}
    >
      <div ref={content}>{children}</div>
    </div>
  )
}
