// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { showPage } from '@/workspace/testing'
import { useFlowBuilderStore } from '../builder/flow-store'
import { FlowTitle } from './flow-title'

afterEach(() => {
  cleanup()
  // The store outlives the page that a test shows, so what one test sets would reach the next.
  useFlowBuilderStore.getState().reset()
})

it('takes no name while an agent works on the flow: it would be lost', async () => {
  showPage(() => null, { screen: <FlowTitle /> })
  const lock = (readOnly: boolean) => act(async () => useFlowBuilderStore.setState({ readOnly }))
  fireEvent.click(screen.getByRole('button', { name: 'Rename flow' }))
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Digest' } })
  // The lock closes the field, yet 'Digest' stays, because typing had already written it to the
  // store.
  await lock(true)
  expect(screen.queryByRole('textbox')).toBeNull()
  expect(screen.getByRole('heading').textContent).toBe('Digest')
  // The button is disabled now, so this click must not be remembered and open the field once the
  // lock is gone.
  fireEvent.click(screen.getByRole('button', { name: 'Rename flow' }))
  await lock(false)
  expect(screen.queryByRole('textbox')).toBeNull()
})

it('has a name that comes from elsewhere replaced by what is typed, as the one before', async () => {
  showPage(() => null, { screen: <FlowTitle /> })
  fireEvent.click(screen.getByRole('button', { name: 'Rename flow' }))
  const field = screen.getByRole<HTMLInputElement>('textbox')
  // Set past the field, so the name differs from what was last typed and the whole text gets
  // selected: 'Weekly digest' is 13 characters, hence 0 to 13.
  await act(async () => useFlowBuilderStore.setState({ displayName: 'Weekly digest' }))
  expect([field.value, field.selectionStart, field.selectionEnd]).toEqual(['Weekly digest', 0, 13])
  fireEvent.change(field, { target: { value: 'D' } })
  field.setSelectionRange(1, 1)
  expect([field.value, field.selectionStart]).toEqual(['D', 1])
})
