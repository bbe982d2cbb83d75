import {
  type RefObject,
  startTransition,
  useContext,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { flushSync } from 'react-dom'
import { useLatest } from '@/core/use-latest'
import { ScrollKeeperContext } from './chat-scroll-container'
import { extendRange, lastRowsWithin, type RowRange, rowsWithin } from './drawn-range'
import { listenForWantedMessages } from './wanted-messages'

/** Drawn above and below the view, for the next moments of scrolling. */
const AHEAD = 1500
/** Those that are drawn are painted again with each piece of an answer, in view or not. */
const MOST_ROWS = 60
/** Drawn at once, while nobody waits. */
const IDLE_ROWS = 20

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

const whenIdle = (work: () => void): (() => void) => {
  if (!('requestIdleCallback' in window)) return () => {}
  const id = requestIdleCallback(work)
  return () => cancelIdleCallback(id)
}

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
  /** Draws the rows that the view has come to. */
  const [look] = useState(() => () => {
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
    const needed = rowsWithin(heights, top - AHEAD, top + area.clientHeight + AHEAD)
    const next = extendRange(range, needed, holdsSelection(list.current) ? rows.length : MOST_ROWS)
    if (next.start !== range.start || next.end !== range.end) draw(next)
  })

  useLayoutEffect(() => {
    keeper?.keepPlace()
    look()
  })

  useLayoutEffect(
    () => keeper?.listenForMoves((isEvent) => (isEvent ? flushSync(look) : look())),
    [keeper, look],
  )

  const { start: first, end } = range
  useEffect(() => {
    if (!keeper || first === 0 || end - first >= MOST_ROWS) return undefined
    return whenIdle(() => {
      const { range, draw } = latest()
      startTransition(() => draw({ ...range, start: Math.max(0, range.start - IDLE_ROWS) }))
    })
  }, [keeper, latest, first, end])

  useLayoutEffect(
    () =>
      listenForWantedMessages((messageId) => {
        const { rows, heights, draw } = latest()
        const place = rows.findIndex((row) => row.messageId === messageId)
        if (!keeper || place < 0) return
        const position = heights.slice(0, place).reduce((sum, height) => sum + height, 0)
        isJumping.current = true
        flushSync(() => draw(rowsWithin(heights, position - AHEAD, position + AHEAD)))
        isJumping.current = false
      }),
    [keeper, latest],
  )

  const sum = (from: number, to: number) =>
    heights.slice(from, to).reduce((total, height) => total + height, 0)
  return { list, range, above: sum(0, range.start), below: sum(range.end, rows.length) }
}
