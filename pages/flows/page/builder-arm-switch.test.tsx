// @vitest-environment happy-dom
import { cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { FlowRecord } from '@/core/endpoints/flows'
import type { FlowTriggerConfig } from '@/core/flow-graph'
import { queryClient } from '@/core/query/query-cache'
import { playBackend, refuse, showPage } from '@/workspace/testing'
import { useFlowBuilderStore } from '../builder/flow-store'
import { useOpenedFlow } from '../builder/use-opened-flow'
import { BuilderArmSwitch } from './builder-arm-switch'

const store = () => useFlowBuilderStore.getState()

// The cached flow would otherwise be served to the next test, which uses the same id.
beforeEach(() => queryClient.removeQueries())
afterEach(() => {
  cleanup()
  // What could not be saved would show again.
  store().setFlow({ id: 'f' })
  store().reset()
})

/**
 * Stands for the flow that the service has stored. It is kept outside show so that a test can
 * replace it while the page is open.
 */
let flow: FlowRecord

/** The flow is kept by a backend, which answers the rest as it is told. */
function show(
  config: FlowTriggerConfig,
  fields: Partial<FlowRecord> = {},
  answers: Parameters<typeof playBackend>[0] = {},
) {
  const trigger = { nodes: [{ id: 'start', type: 'TRIGGER', name: 'Start', config }], edges: [] }
  flow = { id: 'f', version: { display_name: 'Mine', trigger }, ...fields }
  // A function, so that each request reads the flow as it is by then.
  const backend = playBackend({ 'GET /flows/f': () => flow, ...answers })
  showPage(() => null, { screen: <Opened /> })
  return backend
}

function Opened() {
  // This is the flow as the builder has opened it, not the outer variable of the same name.
  const { flow } = useOpenedFlow('f')
  return flow && <BuilderArmSwitch flow={flow} />
}

/**
 * Waits for the switch, which appears only when the flow has been loaded.
 */
const flip = async () => fireEvent.click(await screen.findByRole('switch'))
/** Without what was sent. */
const calls = (written: string[]) => written.map((call) => call.split(' ').slice(0, 2).join(' '))

it('arms a webhook once what the builder shows is saved', async () => {
  let enabled = false
  const { written } = show(
    { type: 'webhook' },
    { webhook_configured: true },
    {
      'GET /flows/f/webhook': () => ({ enabled, prefix: 'abc' }),
      'PUT /flows/f/webhook': () => {
        enabled = true
        return {}
      },
    },
  )
  await flip()
  await screen.findByText('On')
  // The order is the point: the flow is saved before it is armed, so the service does not start
  // running an older state than the builder shows.
  expect(calls(written())).toEqual(['PUT /flows/f', 'PUT /flows/f/webhook'])
  expect(written().at(-1)).toContain('{"enabled":true}')
})

it('is on also where only the answer of the service got lost', async () => {
  let enabled = false
  show(
    { type: 'webhook' },
    { webhook_configured: true },
    {
      'GET /flows/f/webhook': () => ({ enabled, prefix: 'abc' }),
      'PUT /flows/f/webhook': () => {
        // Set before the error is thrown, so the builder can learn that the webhook is on only by
        // asking the service again.
        enabled = true
        throw new TypeError('Failed to fetch')
      },
    },
  )
  await flip()
  await screen.findByText('On')
  expect(store().saveError).toBe('Could not update flow status')
})

const because = refuse(409, { error: 'Ask Mina first' })
/**
 * The body is a page and not JSON with an error field, so the general message is expected for it.
 */
const gatewayPage = () => new Response('<html><title>502 Bad Gateway', { status: 502 })
/**
 * Used both as keys of the played answers and as the calls that are expected.
 */
const [save, arm] = ['PUT /flows/f', 'PUT /flows/f/webhook']

// In each case one of the two requests fails. A refused save ends the attempt, so the list of
// expected calls then lacks the switch.
it.each([
  ['the flow is refused', save, because, [save], 'Ask Mina first'],
  ['the switch is refused', arm, because, [save, arm], 'Ask Mina first'],
  ['a gateway answers the switch', arm, gatewayPage, [save, arm], 'Could not update flow status'],
])('stays off and says why when %s', async (_what, refused, answer, expected, reason) => {
  const { written } = show(
    { type: 'webhook' },
    { webhook_configured: true },
    {
      'GET /flows/f/webhook': { enabled: false, prefix: 'abc' },
      [refused]: answer,
    },
  )
  await flip()
  await waitFor(() => expect(store().saveError).toBe(reason))
  await screen.findByText('Off')
  expect(calls(written())).toEqual(expected)
})

it('has nothing to arm without an address or an event', async () => {
  // Neither the record nor the answer tells of an address: webhook_configured and the prefix are
  // both absent.
  const webhook = show({ type: 'webhook' }, {}, { 'GET /flows/f/webhook': { enabled: false } })
  await flip()
  // Takes the first page away, so that the next look-up finds a single switch.
  cleanup()
  const event = show({ type: 'integration' })
  await flip()
  // Not even a save was sent, so the click stops before the first request.
  expect([...webhook.written(), ...event.written()]).toEqual([])
})

it('shows that the service has stopped asking a tool, once its settings are saved', async () => {
  // Changes the stored flow and doubles as the answer to the PUT. The test also calls it directly,
  // which plays a service that turns the subscription off by itself.
  const turn = (isOn: boolean) => {
    flow = { ...flow, trigger_subscription_enabled: isOn }
    return {}
  }
  show(
    { type: 'integration', trigger_ref: { provider: 'mcp-handbook', name: 'search' } },
    {},
    {
      'PUT /flows/f/trigger-subscription': () => turn(true),
    },
  )
  await flip()
  await screen.findByText('On')
  turn(false)
  // Nothing tells the open page about that change, so the switch shows it only after this save.
  await store().saveFlow()
  expect(await screen.findByText('Off')).toBeTruthy()
})
