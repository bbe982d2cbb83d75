import { type RefObject, useContext, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useLatest } from '@/core/use-latest'
import { ScrollKeeperContext } from './chat-scroll-container'
import { extendRange, lastRowsWithin, nextRows, type RowRange, rowsWithin } from './drawn-range'
import type { ScrollKeeper } from './scroll-keeper'
import { listenForWantedMessages } from './wanted-messages'

/** Above and below the view, what shows with the next move is always drawn. */
const NEAR = 300
/** What the next moments of scrolling need is drawn in slices, each small enough for a frame. */
const AHEAD = 1500
const SLICE = 200
/** Those that are drawn are painted again with each piece of an answer, in view or not. */
const MOST_ROWS = 40
const MOST_IN_HASTE = 120

export interface SizedRow {
  key: string
  messageId: string | undefined
  estimatedHeight: number
}

/** The messages between which everything is drawn: others come and go before and after them. */
interface Drawn {
  firstId: string | undefined
  /** None as long as new rows at the end are drawn, too. */
  lastId: string | undefined
  /** How many rows there were from the first one on, for when that message is gone. */
  count: number
}

const heightOf = (heights: readonly number[], start: number, end: number): number =>
  heights.slice(start, end).reduce((sum, height) => sum + height, 0)

const drawnBetween = (rows: readonly SizedRow[], { start, end }: RowRange): Drawn => ({
  firstId: rows.find(({ messageId }, place) => place >= start && messageId !== undefined)?.key,
  lastId:
    end < rows.length ? rows.findLast(({ messageId }, place) => place < end && messageId)?.key : undefined,
  count: rows.length - start,
})

function rangeOf(rows: readonly SizedRow[], { firstId, lastId, count }: Drawn): RowRange {
  const first = rows.findIndex(({ key }) => key === firstId)
  const last = lastId === undefined ? -1 : rows.findIndex(({ key }) => key === lastId)
  // The line with the day belongs to the message below it.
  const hasDay = first > 0 && rows[first - 1]!.messageId === undefined
  return {
    start: first < 0 ? Math.max(0, rows.length - count) : first - Number(hasDay),
    end: last < 0 ? rows.length : last + 1,
  }
}

const holdsSelection = (list: Element): boolean => {
  const selection = document.getSelection()
  return Boolean(selection && !selection.isCollapsed && list.contains(selection.anchorNode))
}

/** Once the view is at rest and the page has nothing else to do. */
function whenCalm(keeper: ScrollKeeper, work: () => void): () => void {
  if (!('requestIdleCallback' in window)) return () => {}
  let id = 0
  const wait = () => {
    id = requestIdleCallback(() => (keeper.isMoving ? wait() : work()))
  }
  wait()
  return () => cancelIdleCallback(id)
}

/** Rows ahead of a view that moves. Those behind it may turn out higher, and would push it off its way. */
const onTheWay = (ahead: RowRange, drawn: RowRange, isMovingDown: boolean): RowRange =>
  isMovingDown
    ? { start: Math.max(ahead.start, drawn.start), end: ahead.end }
    : { start: ahead.start, end: Math.min(ahead.end, drawn.end) }

/**
 * Draws what is near the view. The rows above and below it are one empty stretch each, as high as they are thought to
 * be. Outside of a scroll container every row is drawn.
 */
export function useDrawnRows(rows: readonly SizedRow[]): {
  list: RefObject<HTMLDivElement | null>
  range: RowRange
  above: number
  below: number
} {
  const keeper = useContext(ScrollKeeperContext)
  const list = useRef<HTMLDivElement>(null)
  const [measured] = useState(() => new Map<string, number>())
  const heights = rows.map(({ key, estimatedHeight }) => measured.get(key) ?? estimatedHeight)
  const [drawn, setDrawn] = useState<Drawn | null>(null)

  let range: RowRange = { start: 0, end: rows.length }
  if (keeper) range = drawn ? rangeOf(rows, drawn) : lastRowsWithin(heights, window.innerHeight)
  const draw = (range: RowRange) =>
    setDrawn((drawn) => {
      const next = drawnBetween(rows, range)
      return drawn?.firstId === next.firstId && drawn?.lastId === next.lastId ? drawn : next
    })

  const latest = useLatest({ rows, heights, range, draw })

  /** Rows are drawn ahead of a view that is about to jump there. */
  const isJumping = useRef(false)
  const lastTop = useRef(0)
  /** Draws the rows that the view has come to, or, if they all are there and asked to, a slice of those ahead. */
  const [look] = useState(() => (drawsAhead: boolean) => {
    const { rows, range, heights, draw } = latest()
    const area = keeper?.area
    if (!area || !list.current || rows.length === 0 || isJumping.current) return
    const drawnRows = [...list.current.children].slice(1, -1)
    for (const [place, element] of drawnRows.entries()) {
      const key = rows[range.start + place]?.key
      if (key === undefined) continue
      const { height } = element.getBoundingClientRect()
      measured.set(key, height)
      heights[range.start + place] = height
    }
    const top = area.getBoundingClientRect().top - list.current.getBoundingClientRect().top
    const around = (margin: number) => rowsWithin(heights, top - margin, top + area.clientHeight + margin)
    const isMovingDown = area.scrollTop > lastTop.current
    lastTop.current = area.scrollTop
    let needed = around(NEAR)
    if (needed.start >= range.start && needed.end <= range.end) {
      // What was drawn ahead stays, or it would come and go for as long as the page is calm. While messages pour in, it
      // never is: what they leave behind goes now and then.
      if (!drawsAhead && range.end - range.start <= MOST_IN_HASTE) return
      const ahead = around(AHEAD)
      needed = nextRows(range, keeper.isMoving ? onTheWay(ahead, range, isMovingDown) : ahead, heights, SLICE)
    }
    const next = extendRange(range, needed, holdsSelection(list.current) ? rows.length : MOST_ROWS)
    if (next.start !== range.start || next.end !== range.end) draw(next)
  })

  useLayoutEffect(() => {
    keeper?.keepPlace()
    look(false)
  })

  useLayoutEffect(
    () => keeper?.listenForMoves((isEvent) => (isEvent ? flushSync(() => look(true)) : look(false))),
    [keeper, look],
  )

  useEffect(() => (keeper ? whenCalm(keeper, () => look(true)) : undefined))

  useLayoutEffect(
    () =>
      listenForWantedMessages((messageId) => {
        const { rows, heights, draw } = latest()
        const place = rows.findIndex((row) => row.messageId === messageId)
        if (!keeper?.area || place < 0) return
        const { clientHeight } = keeper.area
        const position = heightOf(heights, 0, place)
        isJumping.current = true
        flushSync(() => draw(rowsWithin(heights, position - clientHeight, position + clientHeight)))
        isJumping.current = false
      }),
    [keeper, latest],
  )

  const above = heightOf(heights, 0, range.start)
  return { list, range, above, below: heightOf(heights, range.end, rows.length) }
}
