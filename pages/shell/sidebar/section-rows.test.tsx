// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, expect, test } from 'vitest'
import { clearUnread, countUnread } from '@/workspace/lists/unread'
import { SectionRows } from './section-rows'

// The queries search the whole document, so rows left over from an earlier test would be counted
// in the next.
afterEach(cleanup)

/**
 * A read that has settled without error; each case overrides just the flags it is about.
 */
const query = {
  isPending: false,
  isError: false,
  isFetching: false,
  refetch: async () => ({ data: undefined, error: null }),
}

/**
 * Each letter of ids becomes one item, and f is always the open one. The showAll state lives here
 * because SectionRows leaves it to its parent.
 */
function Section({
  ids,
  ...state
}: {
  ids: string
  isPending?: boolean
  isError?: boolean
  isFetching?: boolean
}) {
  const [showAll, setShowAll] = useState(false)
  return (
    <SectionRows
      items={ids.split('').map((id) => ({ id }))}
      query={{ ...query, ...state }}
      name="channels"
      none="No channels yet"
      activeId="f"
      showAll={showAll}
      onToggleAll={() => setShowAll(!showAll)}
    >
      {({ id }) => <li>{id}</li>}
    </SectionRows>
  )
}
/**
 * Joins the visible rows into one string, so a single comparison checks both which rows show and
 * their order.
 */
const rows = () =>
  screen
    .queryAllByRole('listitem')
    .map(({ textContent }) => textContent)
    .join('')

// The first five, a to e, show by position and f because it is open. Marking h as unread brings it
// in while g stays out, and clearing it takes it away again.
test('beyond the fifth row only what is open or unread shows, until all are asked for', () => {
  render(<Section ids="abcdefgh" />)
  expect(rows()).toBe('abcdef')
  act(() => countUnread('h'))
  expect(rows()).toBe('abcdefh')
  act(() => clearUnread('h'))
  expect(rows()).toBe('abcdef')
  fireEvent.click(screen.getByRole('button', { name: 'Show more' }))
  expect(rows()).toBe('abcdefgh')
})

// The last case differs from the one before by isFetching alone: an error gives way to the loading
// note while a retry is under way.
test.each([
  ['is empty', {}, 'No channels yet'],
  ['is loading', { isPending: true }, 'Loading channels…'],
  ['could not be read', { isError: true }, "Couldn't load channels"],
  ['is read once more', { isError: true, isFetching: true }, 'Loading channels…'],
])('a section whose list %s says so', (_case, state, text) => {
  render(<Section ids="" {...state} />)
  expect(screen.getByText(text)).toBeTruthy()
})
