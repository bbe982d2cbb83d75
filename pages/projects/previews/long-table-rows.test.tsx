// @vitest-environment happy-dom
import { act, cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { LongTableRows } from './long-table-rows'

afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

it('holds the text of all rows, and draws those that come near the view', () => {
  type Entry = Pick<IntersectionObserverEntry, 'isIntersecting' | 'target'>
  // Keeps the callback for each watched element, so that the test can play the observer and say
  // itself what is near.
  const watched = new Map<Element, (entries: Entry[]) => void>()
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      constructor(readonly tell: (entries: Entry[]) => void) {}
      observe = (element: Element) => void watched.set(element, this.tell)
      unobserve = () => {}
    },
  )
  const rows = Array.from({ length: 1030 }, (_, place) => `Row ${place}`)
  render(
    <table>
      <LongTableRows rows={rows} widest="Row 1000" columns={1} textOf={(row) => row}>
        {(row, index) => (
          <tr key={index}>
            <td>{`${row} at ${index}`}</td>
          </tr>
        )}
      </LongTableRows>
    </table>,
  )
  // Only the first slice starts out drawn, with 50 rows. The other 20 are one row of text each,
  // which makes 70; the hidden row of widest cells has no role to be found by.
  expect(screen.queryAllByRole('row').length).toBeLessThan(100)
  // Slices are watched in their order, so the last entry is the slice of rows 1000 to 1029.
  const [slice, tell] = [...watched].at(-1)!
  const move = (isIntersecting: boolean) => act(() => tell([{ isIntersecting, target: slice }]))
  const isDrawn = () => screen.queryByText('Row 1029 at 1029') !== null
  expect(slice.textContent?.split('\n').at(-1)).toBe('Row 1029')
  move(false)
  expect(isDrawn()).toBe(false)
  move(true)
  // Row 500 lies in a slice that was never reported near, so it is still part of a block of text.
  expect([isDrawn(), screen.queryByText('Row 500 at 500')]).toEqual([true, null])

  // Text is selected from there.
  document.getSelection()!.collapse(slice.querySelector('td'))
  move(false)
  expect(isDrawn()).toBe(true)
  document.getSelection()!.removeAllRanges()
  // Clearing the selection redraws nothing by itself: the slice turns back into text at the next
  // report.
  move(false)
  expect([isDrawn(), slice.textContent?.split('\n').at(-1)]).toEqual([false, 'Row 1029'])
})
