import { type ReactNode, useCallback, useMemo, useState } from 'react'
import { whenNearView } from '@/ui/near-view'

/** Even, so that every other row is the same one in all slices. */
const SLICE = 50

/** Of a line with the padding and the border of a table's cells. */
const CELL_HEIGHT = '(1lh + 3 * var(--spacing) + 1px)'

interface LongTableRowsProps<Row> {
  rows: readonly Row[]
  columns: number
  /** What CSS adds up to it, in brackets; `1lh` is the height of a line. */
  rowHeight?: string
  /** What the row says, in one line. */
  textOf: (row: Row) => string
  children: (row: Row, index: number) => ReactNode
}

/**
 * The rows of a table of any length. Those that the reader hasn't come near yet are mere text, many in one element:
 * the last row is there at once, and all of them are found, selected, copied and read out.
 */
export function LongTableRows<Row>({ rows, ...slice }: LongTableRowsProps<Row>) {
  const slices = useMemo(
    () =>
      Array.from({ length: Math.ceil(rows.length / SLICE) }, (_, place) =>
        rows.slice(place * SLICE, (place + 1) * SLICE),
      ),
    [rows],
  )
  return slices.map((rows, place) => <Slice key={place} rows={rows} first={place * SLICE} {...slice} />)
}

interface SliceProps<Row> extends LongTableRowsProps<Row> {
  /** The place of its first row among all. */
  first: number
}

function Slice<Row>({ rows, first, columns, rowHeight = CELL_HEIGHT, textOf, children }: SliceProps<Row>) {
  const [isDrawn, setIsDrawn] = useState(first === 0)
  const watch = useCallback((text: HTMLElement | null) => {
    return text ? whenNearView(text, () => setIsDrawn(true)) : undefined
  }, [])
  return (
    <tbody>
      {isDrawn ? (
        rows.map((row, index) => children(row, first + index))
      ) : (
        <tr>
          <td colSpan={columns} className="p-0">
            <div
              ref={watch}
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
