import { useMemo } from 'react'
import { parseCsvTable } from './csv-table'
import { LongTableRows } from './long-table-rows'
import { PreviewNote } from './preview-states'

const cellClass = 'border-r border-b px-3 py-1.5 text-left whitespace-nowrap last:border-r-0'

const lineOf = (row: readonly string[]): string => row.map((cell) => cell.replace(/\s+/g, ' ')).join('\t')

export function CsvTableView({ content }: { content: string }) {
  const table = useMemo(() => parseCsvTable(content), [content])
  if (!table) return <PreviewNote>Empty CSV file</PreviewNote>
  const { header, rows } = table
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- the arrow keys scroll it
    <section tabIndex={0} aria-label="Table" className="size-full overflow-auto">
      <table className="min-w-full border-separate border-spacing-0 text-sm">
        <thead>
          <tr>
            {header.map((cell, column) => (
              <th key={column} scope="col" className={`${cellClass} sticky top-0 bg-muted font-semibold`}>
                {cell}
              </th>
            ))}
          </tr>
        </thead>
        <LongTableRows rows={rows} columns={header.length} textOf={lineOf}>
          {(row, index) => (
            <tr key={index} className="even:bg-muted/50">
              {row.map((cell, column) => (
                <td key={column} className={cellClass}>
                  {cell}
                </td>
              ))}
            </tr>
          )}
        </LongTableRows>
      </table>
    </section>
  )
}
