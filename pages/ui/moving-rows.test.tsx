// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'
import { MovingRows } from './moving-rows'
import { showAnswered, SteadyArea } from './steady-area'

// One test below installs fake timers; left in place, they would stall whatever waits in a later
// test.
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

/**
 * Each letter becomes one row with that id, so 'cadb' gives four rows and `order` reads the same
 * string back from the document.
 */
const rows = (ids: string) => (
  <MovingRows items={ids.split('').map((id) => ({ id }))}>
    {({ id }) => <button type="button">{id}</button>}
  </MovingRows>
)
const order = () =>
  screen
    .getAllByRole('button')
    .map(({ textContent }) => textContent)
    .join('')

test('a row that comes to the front moves alone, and keeps the focus', () => {
  const { rerender, container } = render(rows('cadb'))
  expect(order()).toBe('cadb')
  const last = screen.getByRole('button', { name: 'b' })
  last.focus()
  // The callback can stay empty: the records are taken by hand right after the rerender, before
  // the observer would deliver them.
  const watch = new MutationObserver(() => {})
  watch.observe(container, { childList: true, subtree: true })
  rerender(rows('bcad'))
  // Only 'b' may be put in anew. React's own reordering would leave 'b' in place and move 'c', 'a'
  // and 'd' behind it.
  const moved = watch.takeRecords().flatMap(({ addedNodes }) => [...addedNodes])
  expect([order(), moved.map(({ textContent }) => textContent)]).toEqual(['bcad', ['b']])
  expect(document.activeElement).toBe(last)
})

test.each(['dcb', 'cabde', 'ea', ''])('rows that come, go and change places stand as told: %s', (ids) => {
  const { rerender, container } = render(rows('abcd'))
  rerender(rows(ids))
  expect(container.textContent).toBe(ids)
})

test.each([
  ['leaves', () => fireEvent.pointerLeave(screen.getByTestId('area'))],
  ['presses', () => fireEvent.click(screen.getByText('a'))],
  ['types', () => fireEvent.keyDown(document.body)],
  ['are answered', () => act(showAnswered)],
  ['have left the pointer there', () => act(() => void vi.advanceTimersByTime(5000))],
])('nothing changes its place from when somebody aims at a row until they %s', (_case, goOn) => {
  vi.useFakeTimers()
  const area = (ids: string) => (
    <MemoryRouter>
      <SteadyArea data-testid="area">{rows(ids)}</SteadyArea>
    </MemoryRouter>
  )
  const { rerender } = render(area('abc'))
  // Aiming at 'b' starts the hold. The new order 'dca' then has to wait: 'd' is not shown yet, and
  // 'b', which is gone, keeps its place unseen.
  fireEvent.pointerMove(screen.getByText('b'))
  rerender(area('dca'))
  expect(order()).toBe('abc')
  // What has gone can't be pressed any more.
  expect(screen.getByText('b').closest('.invisible')).not.toBeNull()
  goOn()
  expect(order()).toBe('dca')
})
