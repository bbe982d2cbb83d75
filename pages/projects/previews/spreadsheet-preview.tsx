/*
 * Shows a workbook as one CSV table at a time, with a row of buttons to switch when it has several
 * sheets. The blob is read once into a CSV text for each sheet, and the chosen name only picks
 * among these texts, so switching reads nothing again.
 */
import { useAsyncValue } from '@/core/use-async-value'
import type { utils as Utils, WorkSheet } from '@e965/xlsx'
import { useState } from 'react'
import { cn } from '@/ui/cn'
import { CsvTableView } from './csv-table-view'
import { PreviewNote, PreviewStatus } from './preview-states'

interface WorkbookSheets {
  names: string[]
  /** Each sheet as CSV. */
  csv: Readonly<Record<string, string>>
}

/** Some programs have a sheet reach to the last cell that there can be: only rows and columns in use are looked at. */
function csvOf(sheet: WorkSheet, utils: typeof Utils): string {
  // Unused rows are holes in the dense data. Dropping them moves later rows up, so places in
  // `rows` are no longer the row numbers of the sheet.
  const rows = (sheet['!data'] ?? []).filter(Boolean)
  const width = rows.reduce((most, { length }) => Math.max(most, length), 0)
  if (!sheet['!ref'] || width === 0) return ''
  // Rows count from 0 because they were closed up, but columns keep their places, so the declared
  // first column still holds. With two used rows that reach column C, `B2:Z90` becomes `B1:C2`.
  const start = { r: 0, c: utils.decode_range(sheet['!ref']).s.c }
  const range = utils.encode_range(start, { r: rows.length - 1, c: width - 1 })
  return utils.sheet_to_csv({ ...sheet, '!data': rows, '!ref': range }, { blankrows: false })
}

async function readWorkbookSheets(blob: Blob): Promise<WorkbookSheets> {
  // The import at the top brings types alone, so the library is loaded when a workbook is first
  // read.
  const { read, utils } = await import('@e965/xlsx')
  // `dense` is what fills `!data`; without it `csvOf` would find no rows and return an empty text.
  const { SheetNames: names, Sheets: sheets } = read(new Uint8Array(await blob.arrayBuffer()), {
    dense: true,
  })
  const csv = names.map((name) => [name, csvOf(sheets[name]!, utils)])
  return { names, csv: Object.fromEntries(csv) as Record<string, string> }
}

export function SpreadsheetPreview({ blob }: { blob: Blob }) {
  const { value: workbook, error } = useAsyncValue(blob, readWorkbookSheets)
  const [chosen, setChosen] = useState<string>()
  if (!workbook) return <PreviewStatus error={error} />
  const { names, csv } = workbook
  // A name chosen in an earlier workbook may be missing from this one; the first sheet is shown
  // then.
  const shown = names.find((name) => name === chosen) ?? names[0]
  if (shown === undefined) return <PreviewNote>Empty workbook</PreviewNote>
  return (
    <div className="flex size-full flex-col">
      <div className="min-h-0 flex-1">
        <CsvTableView key={shown} content={csv[shown] ?? ''} />
      </div>
      {names.length > 1 && (
        <div className="flex shrink-0 gap-1 overflow-x-auto border-t p-1.5">
          {names.map((name) => (
            <button
              key={name}
              type="button"
              aria-pressed={name === shown}
              onClick={() => setChosen(name)}
              className={cn(
                'h-7 shrink-0 rounded-md px-2.5 text-sm text-muted-foreground hover:bg-hover hover:text-foreground',
                'aria-pressed:bg-selected aria-pressed:font-medium aria-pressed:text-foreground',
              )}
            >
              {name}
            </button>
          ))}
        </div>
      )}
    </div>
  )
}
