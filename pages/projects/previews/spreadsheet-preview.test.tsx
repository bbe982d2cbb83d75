// @vitest-environment happy-dom
import { utils, write } from '@e965/xlsx'
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { CsvTableView } from './csv-table-view'
import { SpreadsheetPreview } from './spreadsheet-preview'

afterEach(cleanup)

it('shows the cells in use, however far the sheet is said to reach', async () => {
  const people = utils.sheet_add_aoa({}, [['Name', 'Age'], [], ['Ana', 31]], { origin: 'B2' })
  // The values end at C4, but the range now claims Z90: a reader that believed it would draw 25
  // columns and 89 rows.
  people['!ref'] = 'B2:Z90'
  const bytes: ArrayBuffer = write({ SheetNames: ['People'], Sheets: { People: people } }, { type: 'array' })
  render(<SpreadsheetPreview blob={new Blob([bytes])} />)
  await screen.findByText('Ana')
  const rows = screen.getAllByRole('row').map(({ children }) => [...children].map((cell) => cell.textContent))
  // Neither the unused column A nor the empty row between the two used ones may show up.
  expect(rows).toEqual([
    ['Name', 'Age'],
    ['Ana', '31'],
  ])
})

it('draws of a very wide table only the columns near the view', () => {
  const names = Array.from({ length: 20_000 }, (_, column) => `Column ${column}`)
  render(<CsvTableView content={`${names.join()}\n${[...names.keys()].join()}`} />)
  const drawn = () => screen.getAllByRole('columnheader').map(({ textContent }) => textContent)
  expect([drawn().length < 100, drawn()[0]]).toEqual([true, 'Column 0'])

  const table = screen.getByRole('region', { name: 'Table' })
  const at = (value: number) => ({ value, configurable: true })
  // The test DOM does no layout, so the scroll measures are set by hand. They put the view about
  // half way along, and half of 20,000 columns lies close to `Column 10009`.
  Object.defineProperties(table, { scrollLeft: at(1000), scrollWidth: at(2000), clientWidth: at(1) })
  fireEvent.scroll(table)
  expect([drawn().length < 100, drawn().includes('Column 10009')]).toEqual([true, true])
  // The second line holds each column's own number, so this cell proves that the body moved along
  // with the header.
  expect(screen.getByRole('cell', { name: '10009' })).toBeTruthy()
})
