// @vitest-environment happy-dom
import { act, cleanup, waitFor } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { playBackend, refuse, showPage } from '@/workspace/testing'
import { useFlowBuilderStore } from '../builder/flow-store'
import { graphOf, step } from '../graph/testing'
import { useRunControl } from './use-run-control'

// The store is shared by the whole module, so a saveError left in it would reach the next test.
afterEach(() => {
  cleanup()
  useFlowBuilderStore.getState().reset()
})

it('tells why the service refuses a run', async () => {
  // A manual trigger without further steps: nothing is invalid and no input is asked for, so run()
  // goes straight to the request.
  const flow = { id: 'f', version: { trigger: graphOf([], step('start', 'TRIGGER', { type: 'manual' })) } }
  playBackend({
    'GET /flows/f': flow,
    'POST /flows/f/execute': refuse(409, { error: 'No runs are left', details: ['Ask Mina.'] }),
  })
  useFlowBuilderStore.getState().setFlow(flow)
  const { value } = showPage(() => useRunControl('f', { onInvalidStep: () => {} }))
  act(() => value().run())
  // run() gives back no promise, so the refusal can be seen only once it has reached the store.
  await waitFor(() =>
    expect(useFlowBuilderStore.getState()).toMatchObject({
      saveError: 'No runs are left',
      saveErrorDetails: ['Ask Mina.'],
    }),
  )
  expect(value().isRunning).toBe(false)
})
