import { type ReactNode, useCallback, useMemo, useState } from 'react'
import { followNearView } from '@/ui/near-view'

/** Even, so that every other row is the same one in all slices. */
const SLICE = 50

/** Of a line with the padding and the border of a table's cells. */
const CELL_HEIGHT = '(1lh + 3 * var(--spacing) + 1px)'

/** Somebody selects text from there, or to there: that would be lost with the rows. */
const holdsSelection = (slice: Element): boolean => {
  const { anchorNode = null, focusNode = null } = document.getSelection() ?? {}
  return slice.contains(anchorNode) || slice.contains(focusNode)
}

interface LongTableRowsProps<Row> {
  rows: readonly Row[]
  /** One with the widest cell of each column: they keep their width, whatever is drawn. */
  widest: Row
  columns: number
  /** What CSS adds up to it, in brackets; `1lh` is the height of a line. */
  rowHeight?: string
  /** What the row says, in one line. */
  textOf: (row: Row) => string
  children: (row: Row, index: number) => ReactNode
}

/**
 * The rows of a table of any length. Those that the reader isn't near are mere text, many in one element: the last row is
 * there at once, and all of them are found, selected, copied and read out.
 */
export function LongTableRows<Row>({ rows, widest, ...slice }: LongTableRowsProps<Row>) {
  const slices = useMemo(
    () =>
      Array.from({ length: Math.ceil(rows.length / SLICE) }, (_, place) =>
        rows.slice(place * SLICE, (place + 1) * SLICE),
      ),
    [rows],
  )
  return (
    <>
      {slices.map((rows, place) => (
        <Slice key={place} rows={rows} first={place * SLICE} {...slice} />
      ))}
      <tbody aria-hidden className="collapse">
        {slice.children(widest, 0)}
      </tbody>
    </>
  )
}

interface SliceProps<Row> extends Omit<LongTableRowsProps<Row>, 'widest'> {
  /** The place of its first row among all. */
  first: number
}

function Slice<Row>({ rows, first, columns, rowHeight = CELL_HEIGHT, textOf, children }: SliceProps<Row>) {
  const [isDrawn, setIsDrawn] = useState(first === 0)
  const follow = useCallback((slice: HTMLElement | null) => {
    return slice ? followNearView(slice, (isNear) => setIsDrawn(isNear || holdsSelection(slice))) : undefined
  }, [])
  return (
    <tbody ref={follow}>
      {isDrawn ? (
        rows.map((row, index) => children(row, first + index))
      ) : (
        <tr>
          <td colSpan={columns} className="p-0">
            <div
              className="whitespace-pre [content-visibility:auto]"
              style={{ height: `${rows.length}lh`, lineHeight: `calc${rowHeight}` }}
            >
              {rows.map(textOf).join('\n')}
            </div>
          </td>
        </tr>
      )}
    </tbody>
  )
}
