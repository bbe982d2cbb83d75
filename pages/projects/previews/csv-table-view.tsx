/*
 * Parses CSV text and shows it as a scrollable table, or a note when the parser yields no table.
 * The longest cell of each column is worked out once per content and handed to the row list along
 * with the rows. A table with very many columns draws only a window of them, which moves as the
 * section scrolls. Spacer cells on either side take the place of the columns left out, so header
 * and rows share one column range.
 */
import { type UIEvent, useMemo, useState } from 'react'
import { cn } from '@/ui/cn'
import { parseCsvTable } from './csv-table'
import { LongTableRows } from './long-table-rows'
import { PreviewNote } from './preview-states'

const cellClass = 'border-r border-b px-3 py-1.5 text-left whitespace-nowrap last:border-r-0'

/**
 * Tabs and line breaks inside a cell become single blanks, so a row stays one line and a tab only
 * ever parts two cells.
 */
const lineOf = (row: readonly string[]): string => row.map((cell) => cell.replace(/\s+/g, ' ')).join('\t')

/** The longest cell of each column. */
function widestOf(rows: readonly (readonly string[])[]): string[] {
  // Grows to the length of the longest row. The -1 lets even an empty cell claim its column, so no
  // gaps arise; among equally long cells the first stays.
  const widest: string[] = []
  for (const row of rows)
    for (let column = 0; column < row.length; column++)
      if (row[column]!.length > (widest[column]?.length ?? -1)) widest[column] = row[column]!
  return widest
}

/** In a table with more of them, all are equally wide, and only those near the view are drawn. */
const MOST_COLUMNS = 100
const FIRST_COLUMNS = 40
const COLUMNS_AHEAD = 10

/**
 * Every column of a wide table takes 9rem, so the spacers are exactly as wide as the columns they
 * replace.
 */
const widthOf = (columns: number): string => `${columns * 9}rem`

/**
 * With 200 columns and columns 45 to 52 in view, 52 lies beyond the initial 40, so the range
 * becomes 35 to 62. Nothing is set again until the view passes one of those ends, which spares a
 * render on most scroll events.
 */
function useNearColumns(count: number) {
  const isWide = count > MOST_COLUMNS
  const [near, setNear] = useState({ from: 0, to: FIRST_COLUMNS })
  const { from, to } = isWide ? near : { from: 0, to: count }
  const onScroll = ({ currentTarget: { scrollLeft, scrollWidth, clientWidth } }: UIEvent) => {
    // The share of the width scrolled past equals the share of columns passed only because the
    // columns are equally wide.
    const first = Math.floor((scrollLeft / scrollWidth) * count)
    const last = Math.ceil(((scrollLeft + clientWidth) / scrollWidth) * count)
    if (first < from || last > to)
      setNear({ from: Math.max(0, first - COLUMNS_AHEAD), to: Math.min(count, last + COLUMNS_AHEAD) })
  }
  return { isWide, from, to, onScroll }
}

export function CsvTableView({ content }: { content: string }) {
  const table = useMemo(() => {
    const parsed = parseCsvTable(content)
    // The header is measured with the rows, as its cells may be the longest.
    return parsed && { ...parsed, widest: widestOf([parsed.header, ...parsed.rows]) }
  }, [content])
  return table ? <Table {...table} /> : <PreviewNote>Empty CSV file</PreviewNote>
}

interface TableProps extends NonNullable<ReturnType<typeof parseCsvTable>> {
  widest: string[]
}

function Table({ header, rows, widest }: TableProps) {
  // Counts the columns of the longest row, which may have more than the header.
  const count = widest.length
  const { isWide, from, to, onScroll } = useNearColumns(count)
  const near = (row: readonly string[]) => row.slice(from, to)
  const before = from > 0 && <td aria-hidden style={{ width: widthOf(from) }} />
  const behind = to < count && <td aria-hidden style={{ width: widthOf(count - to) }} />
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- the arrow keys scroll it
    <section tabIndex={0} aria-label="Table" onScroll={onScroll} className="size-full overflow-auto">
      <table
        style={isWide ? { width: widthOf(count) } : undefined}
        className={cn('border-separate border-spacing-0 text-sm', isWide ? 'table-fixed' : 'min-w-full')}
      >
        <thead>
          <tr>
            {before}
            {near(header).map((cell, column) => (
              <th
                key={from + column}
                scope="col"
                className={cn(cellClass, 'sticky top-0 bg-muted font-semibold', isWide && 'truncate')}
              >
                {cell}
              </th>
            ))}
            {behind}
          </tr>
        </thead>
        <LongTableRows
          rows={rows}
          widest={widest}
          columns={to - from + Number(from > 0) + Number(to < count)}
          textOf={(row) => lineOf(near(row))}
        >
          {(row, index) => (
            <tr key={index} className="even:bg-muted/50">
              {before}
              {near(row).map((cell, column) => (
                <td
                  key={from + column}
                  title={isWide ? cell : undefined}
                  className={cn(cellClass, isWide && 'truncate')}
                >
                  {cell}
                </td>
              ))}
              {behind}
            </tr>
          )}
        </LongTableRows>
      </table>
    </section>
  )
}
