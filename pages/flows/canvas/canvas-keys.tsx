import { type FocusEvent, type KeyboardEvent, type ReactNode, useRef, useState } from 'react'

const STOPS = '[data-step], [data-add-step]'

const SIDES: Readonly<Record<string, readonly [x: number, y: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

const middleOf = (element: Element) => {
  const { left, top, width, height } = element.getBoundingClientRect()
  return { x: left + width / 2, y: top + height / 2 }
}

/** What lies next in this direction, and as little aside as possible. */
function nextOf(from: Element, all: readonly HTMLElement[], [x, y]: readonly [number, number]) {
  const here = middleOf(from)
  let nearest: { element: HTMLElement; distance: number } | undefined
  for (const element of all) {
    const there = middleOf(element)
    const [dx, dy] = [there.x - here.x, there.y - here.y]
    const ahead = dx * x + dy * y
    const aside = Math.abs(dx * y) + Math.abs(dy * x)
    const distance = ahead + aside * 2
    if (element !== from && ahead > 1 && distance < (nearest?.distance ?? Infinity))
      nearest = { element, distance }
  }
  return nearest?.element
}

interface CanvasKeysProps {
  /** Called with the step that the keyboard has come to. */
  onReach: (nodeId: string) => void
  children: ReactNode
}

/** One stop of the Tab key for the whole flow: the arrow keys go from card to card, and to the buttons between them. */
export function CanvasKeys({ onReach, children }: CanvasKeysProps) {
  const canvas = useRef<HTMLDivElement>(null)
  const [isLeftBackwards, setLeftBackwards] = useState(false)
  const stops = () => [...canvas.current!.querySelectorAll<HTMLElement>(STOPS)]

  const enter = ({ target }: FocusEvent<HTMLElement>) => {
    if (target === canvas.current && target.matches(':focus-visible')) {
      const all = stops()
      const start = all.find((stop) => stop.getAttribute('aria-pressed') === 'true') ?? all[0]
      start?.focus({ preventScroll: true })
      return
    }
    const step = target.dataset.step ?? target.closest('[data-id]')?.getAttribute('data-id')
    if (step && target.matches(':focus-visible')) onReach(step)
  }
  const press = (event: KeyboardEvent<HTMLElement>) => {
    if (event.key === 'Tab') setLeftBackwards(event.shiftKey)
    const side = SIDES[event.key]
    const { target, altKey, ctrlKey, metaKey, shiftKey } = event
    if (!side || altKey || ctrlKey || metaKey || shiftKey) return
    if (!(target instanceof HTMLElement) || !target.matches(STOPS)) return
    event.preventDefault()
    nextOf(target, stops(), side)?.focus({ preventScroll: true })
  }
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- the buttons in it take the keys
    <div
      ref={canvas}
      // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- a fieldset has a layout of its own
      role="group"
      aria-label="Flow"
      tabIndex={isLeftBackwards ? -1 : 0}
      onFocus={enter}
      onBlur={() => setLeftBackwards(false)}
      onKeyDown={press}
      className="size-full outline-none"
    >
      {children}
    </div>
  )
}
