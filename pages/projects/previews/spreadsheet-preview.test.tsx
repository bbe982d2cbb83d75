// @vitest-environment happy-dom
import { utils, write } from '@e965/xlsx'
import { render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { SpreadsheetPreview } from './spreadsheet-preview'

it('shows the cells in use, however far the sheet is said to reach', async () => {
  const people = utils.sheet_add_aoa({}, [['Name', 'Age'], [], ['Ana', 31]], { origin: 'B2' })
  people['!ref'] = 'B2:Z90'
  const bytes: ArrayBuffer = write({ SheetNames: ['People'], Sheets: { People: people } }, { type: 'array' })
  render(<SpreadsheetPreview blob={new Blob([bytes])} />)
  await screen.findByText('Ana')
  const rows = screen.getAllByRole('row').map(({ children }) => [...children].map((cell) => cell.textContent))
  expect(rows).toEqual([
    ['Name', 'Age'],
    ['Ana', '31'],
  ])
})
