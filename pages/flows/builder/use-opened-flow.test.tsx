// @vitest-environment happy-dom
import { act, cleanup, waitFor } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { playBackend, refuse, showPage } from '@/workspace/testing'
import { graphOf } from '../graph/testing'
import { useFlowBuilderStore } from './flow-store'
import { useOpenedFlow } from './use-opened-flow'

afterEach(cleanup)

const store = () => useFlowBuilderStore.getState()
const show = (event: string) => act(async () => void window.dispatchEvent(new Event(event)))

// Goes through three reads: the first opens the flow, the one on focus brings in another name, and
// the one on online leads takeIn to flush the change whose save was refused.
it('shows what others have changed when somebody comes back to it, and saves what could not be saved', async () => {
  const stored = (display_name: string) => ({
    id: 'f',
    version: { display_name, trigger: graphOf(['start a']) },
  })
  // Changed in place as the test goes on, so a later request gets the answer that stands here at
  // that time.
  const answers: NonNullable<Parameters<typeof playBackend>[0]> = { 'GET /flows/f': stored('Mine') }
  const { written } = playBackend(answers)
  showPage(() => useOpenedFlow('f'))
  await waitFor(() => expect(store().displayName).toBe('Mine'))
  answers['GET /flows/f'] = stored('Theirs')
  await show('focus')
  await waitFor(() => expect(store().displayName).toBe('Theirs'))

  answers['PUT /flows/f'] = refuse(503, { error: 'Away' })
  await act(async () => {
    store().setDisplayName('Ours')
    await store().saveFlow()
  })
  expect(store().saveError).toBe('Away')
  // A write that succeeds also changes what is read next, so that a later read agrees with the
  // save.
  answers['PUT /flows/f'] = () => {
    answers['GET /flows/f'] = stored('Ours')
    return {}
  }
  await show('online')
  await waitFor(() => expect(store()).toMatchObject({ displayName: 'Ours', hasDraftChanges: false }))
  // One write that was refused with 503 and one that went through.
  expect(written()).toHaveLength(2)
})

it('leaves people at the step of a nameless flow that they have opened', async () => {
  const { sent } = playBackend({ 'GET /flows/f': { id: 'f', version: { trigger: graphOf(['start a']) } } })
  showPage(() => useOpenedFlow('f'))
  await waitFor(() => expect(store().flowId).toBe('f'))
  act(() => store().selectNode('a'))
  const shown = store()
  await show('focus')
  // This counts requests, not answers taken in, so the empty act below lets the pending effects
  // run before the state is compared.
  await waitFor(() => expect(sent).toHaveLength(2))
  await act(async () => {})
  // Compares identity: replacing the state object would fail here, even with equal values in it.
  expect(store()).toBe(shown)
})
