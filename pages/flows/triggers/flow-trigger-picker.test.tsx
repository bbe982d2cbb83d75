// @vitest-environment happy-dom
import { cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { playBackend, showPage } from '@/workspace/testing'
import { FlowTriggerPicker } from './flow-trigger-picker'

afterEach(cleanup)

it('leaves the keys to an input method until it has finished its word', () => {
  playBackend()
  const onPick = vi.fn()
  showPage(() => null, { screen: <FlowTriggerPicker open onOpenChange={() => {}} onPick={onPick} /> })
  const search = screen.getByLabelText('Search triggers')
  search.focus()
  fireEvent.change(search, { target: { value: 'schedule' } })
  // These keys belong to the input method, so they must neither move the focus nor pick the match.
  fireEvent.keyDown(search, { key: 'ArrowDown', isComposing: true })
  fireEvent.keyDown(search, { key: 'Enter', isComposing: true })
  expect([document.activeElement, onPick.mock.calls]).toEqual([search, []])
  fireEvent.keyDown(search, { key: 'ArrowDown' })
  expect(document.activeElement?.textContent).toContain('On a schedule')
  // Sent to the search field although the focus is on the row, so it is the field's own handler
  // that picks the first match, and it does so once.
  fireEvent.keyDown(search, { key: 'Enter' })
  expect(onPick.mock.calls).toEqual([[{ kind: 'recurring' }]])
})
