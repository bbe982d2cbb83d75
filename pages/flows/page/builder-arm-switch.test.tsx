// @vitest-environment happy-dom
import { cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { FlowRecord } from '@/core/endpoints/flows'
import type { FlowTriggerConfig } from '@/core/flow-graph'
import { queryClient } from '@/core/query/query-cache'
import { playBackend, refuse, showPage } from '@/workspace/testing'
import { useFlowBuilderStore } from '../builder/flow-store'
import { BuilderArmSwitch } from './builder-arm-switch'

const store = () => useFlowBuilderStore.getState()

beforeEach(() => queryClient.removeQueries())
afterEach(() => {
  cleanup()
  store().reset()
})

function show(config: FlowTriggerConfig, fields: Partial<FlowRecord> = {}) {
  const flow: FlowRecord = {
    id: 'f',
    version: {
      display_name: 'Mine',
      trigger: { nodes: [{ id: 'start', type: 'TRIGGER', name: 'Start', config }], edges: [] },
    },
    ...fields,
  }
  store().setFlow(flow)
  showPage(() => null, { screen: <BuilderArmSwitch flow={flow} /> })
}

const flip = async () => fireEvent.click(await screen.findByRole('switch'))
/** Without what was sent. */
const calls = (written: string[]) => written.map((call) => call.split(' ').slice(0, 2).join(' '))

it('arms a webhook once what the builder shows is saved', async () => {
  let enabled = false
  const { written } = playBackend({
    'GET /flows/f/webhook': () => ({ enabled, prefix: 'abc' }),
    'PUT /flows/f/webhook': () => {
      enabled = true
      return {}
    },
  })
  show({ type: 'webhook' }, { webhook_configured: true })
  await flip()
  await screen.findByText('On')
  expect(calls(written())).toEqual(['PUT /flows/f', 'PUT /flows/f/webhook'])
  expect(written().at(-1)).toContain('{"enabled":true}')
})

it.each([
  ['the flow', 'PUT /flows/f', ['PUT /flows/f']],
  ['the switch', 'PUT /flows/f/webhook', ['PUT /flows/f', 'PUT /flows/f/webhook']],
])('stays off and says why when %s is refused', async (_what, refused, expected) => {
  const { written } = playBackend({
    'GET /flows/f/webhook': { enabled: false, prefix: 'abc' },
    [refused]: refuse(409, { error: 'Ask Mina first' }),
  })
  show({ type: 'webhook' }, { webhook_configured: true })
  await flip()
  await waitFor(() => expect(store().saveError).toBe('Ask Mina first'))
  await screen.findByText('Off')
  expect(calls(written())).toEqual(expected)
})

it('has nothing to arm without an address or an event', async () => {
  const { written } = playBackend({ 'GET /flows/f/webhook': { enabled: false } })
  show({ type: 'webhook' })
  await flip()
  cleanup()
  show({ type: 'integration' })
  await flip()
  expect(written()).toEqual([])
})

it('shows that the service has stopped asking a tool, once its settings are saved', async () => {
  let isOn = false
  playBackend({
    'GET /flows/f': () => ({ id: 'f', trigger_subscription_enabled: isOn }),
    'PUT /flows/f/trigger-subscription': () => {
      isOn = true
      return {}
    },
  })
  show({ type: 'integration', trigger_ref: { provider: 'mcp-handbook', name: 'search' } })
  await flip()
  await screen.findByText('On')
  isOn = false
  await store().saveFlow()
  expect(await screen.findByText('Off')).toBeTruthy()
})
