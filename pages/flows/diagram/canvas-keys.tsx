import { useStoreApi } from '@xyflow/react'
import { type FocusEvent, type KeyboardEvent, type ReactNode, useRef, useState } from 'react'
import { useFlowBuilderStore } from '../builder/flow-store'
import { directPredecessorIds } from '../graph/read-graph'
import type { Point } from './edge-paths'

const STOPS = '[data-step], [data-add-step]'

const SIDES: Readonly<Record<string, Point>> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
}

const LONGEST_WAIT_MS = 1000

/** A card that comes into view is drawn a little later. */
export function focusStep(id: string, since = performance.now()): void {
  const card = document.querySelector<HTMLElement>(`[data-step="${CSS.escape(id)}"]`)
  if (card) card.focus({ preventScroll: true })
  else if (performance.now() - since < LONGEST_WAIT_MS) requestAnimationFrame(() => focusStep(id, since))
}

/** Whoever had the keyboard on the step, or in its settings, goes on at the one before. */
export function deleteStep(id: string): void {
  const { graph, removeNode } = useFlowBuilderStore.getState()
  const [before] = directPredecessorIds(graph, id)
  removeNode(id)
  // A menu that the step had open takes the keyboard with it as it closes.
  if (before) requestAnimationFrame(() => focusStep(before))
}

const middleOf = (element: Element): Point => {
  const { left, top, width, height } = element.getBoundingClientRect()
  return { x: left + width / 2, y: top + height / 2 }
}

/** What lies next in this direction, and as little aside as possible. */
function nearest<Item>(here: Point, side: Point, items: Iterable<Item>, placeOf: (item: Item) => Point) {
  let found: { item: Item; distance: number } | undefined
  for (const item of items) {
    const there = placeOf(item)
    const [dx, dy] = [there.x - here.x, there.y - here.y]
    const ahead = dx * side.x + dy * side.y
    const aside = Math.abs(dx * side.y) + Math.abs(dy * side.x)
    const distance = ahead + aside * 2
    if (ahead > 1 && distance < (found?.distance ?? Infinity)) found = { item, distance }
  }
  return found?.item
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
  const store = useStoreApi()
  const stops = () => [...canvas.current!.querySelectorAll<HTMLElement>(STOPS)]

  const enter = ({ target }: FocusEvent<HTMLElement>) => {
    if (target === canvas.current && target.matches(':focus-visible')) {
      const cards = stops().filter(({ dataset }) => dataset.step !== undefined)
      const start = cards.find((card) => card.getAttribute('aria-pressed') === 'true') ?? cards[0]
      start?.focus({ preventScroll: true })
      return
    }
    const step = target.closest('[data-id]')?.getAttribute('data-id')
    if (step && target.matches(':focus-visible')) onReach(step)
  }

  /** Of a large flow only what is in view stands in the document. */
  const goOutOfView = (from: HTMLElement, side: Point) => {
    const { nodeLookup } = store.getState()
    const placeOf = (id: string): Point => {
      const { internals, width = 0, height = 0 } = nodeLookup.get(id)!
      return { x: internals.positionAbsolute.x + width / 2, y: internals.positionAbsolute.y + height / 2 }
    }
    const here = from.dataset.step
    const next = here && nearest(placeOf(here), side, nodeLookup.keys(), placeOf)
    if (!next) return
    onReach(next)
    focusStep(next)
  }

  const press = (event: KeyboardEvent<HTMLElement>) => {
    if (event.key === 'Tab') setLeftBackwards(event.shiftKey)
    const side = SIDES[event.key]
    const { target, altKey, ctrlKey, metaKey, shiftKey } = event
    if (!side || altKey || ctrlKey || metaKey || shiftKey) return
    if (!(target instanceof HTMLElement) || !target.matches(STOPS)) return
    event.preventDefault()
    const next = nearest(middleOf(target), side, stops(), middleOf)
    if (next) next.focus({ preventScroll: true })
    else goOutOfView(target, side)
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
