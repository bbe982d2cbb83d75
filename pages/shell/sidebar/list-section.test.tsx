// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import type { ReactNode } from 'react'
import { afterEach, expect, test } from 'vitest'
import { playRead } from '@/core/query/testing'
import { clearUnread, countUnread } from '@/workspace/lists/unread'
import { showPage } from '@/workspace/testing'
import { ListSection } from './list-section'

afterEach(cleanup)

/**
 * Each letter of `ids` becomes one item. The open one, 'f', is the sixth and so the first beyond
 * the preview of five.
 */
function Section({ ids }: { ids: string }) {
  return (
    <ListSection
      title="Channels"
      items={ids.split('').map((id) => ({ id }))}
      query={playRead()}
      name="channels"
      empty="No channels yet"
      activeId="f"
    >
      {({ id }) => <li>{id}</li>}
    </ListSection>
  )
}
const show = (section: ReactNode) => showPage(() => null, { screen: section })
const rows = () =>
  screen
    .queryAllByRole('listitem')
    .map(({ textContent }) => textContent)
    .join('')

test('beyond the fifth row only what is open or unread shows, until all are asked for', () => {
  show(<Section ids="abcdefgh" />)
  expect(rows()).toBe('abcdef')
  // 'h' appears behind 'f' while 'g' between them stays hidden: rows are picked one by one and
  // keep their order.
  act(() => countUnread('h'))
  expect(rows()).toBe('abcdefh')
  // Once read, 'h' goes again, as neither its place nor being open keeps it.
  act(() => clearUnread('h'))
  expect(rows()).toBe('abcdef')
  // No `switches` are given, so the click changes the section's own state, which starts with
  // `showAll` false.
  fireEvent.click(screen.getByRole('button', { name: 'Show more' }))
  expect(rows()).toBe('abcdefgh')
})
