// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { toast } from 'sonner'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { flowApi, type FlowRecord } from '@/core/endpoints/flows'
import { schedulesApi } from '@/core/endpoints/schedules'
import type { FlowTriggerConfig } from '@/core/flow-graph'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import type { Schedule } from '@/core/records'
import { playBackend, showPage } from '@/workspace/testing'
import { FlowStatus } from './flow-status'
import { listFlow } from './listed-flow'

// The query client is shared by all tests here, and each uses a flow with the id "f", so a list
// cached by one test would show up in the next.
beforeEach(() => queryClient.removeQueries())
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

/** As the list of flows shows the one flow that there is. */
function Status() {
  const { data: flows = [] } = useWorkspaceQuery({
    queryKey: queryKeys.flows.all,
    queryFn: () => flowApi.list(),
  })
  // Until the schedules arrive the empty list stands in for them, and a recurring flow then has a
  // disabled switch. The tests with schedules therefore wait before they click.
  const { data: schedules = [] } = useWorkspaceQuery({
    queryKey: queryKeys.schedules.all,
    queryFn: () => schedulesApi.list(),
  })
  // The status is derived again on each render from the two cached lists, so a refetched or
  // patched list shows without further wiring.
  return flows.map((flow) => <FlowStatus key={flow.id} {...listFlow(flow, schedules)} companyId="W" />)
}

/**
 * The extra fields land on the record itself, beside the version, because flags such as
 * webhook_enabled are read from there and not from the graph.
 */
const flowWith = (config: FlowTriggerConfig, fields: Partial<FlowRecord> = {}): FlowRecord => ({
  id: 'f',
  version: { trigger: { nodes: [{ id: 'start', type: 'TRIGGER', name: 'Start', config }], edges: [] } },
  ...fields,
})

// Both triggers are armed by a flag on the flow record, but each has its own endpoint.
it.each<{ config: FlowTriggerConfig; path: string; on: Partial<FlowRecord> }>([
  {
    config: { type: 'webhook' },
    path: '/flows/f/webhook',
    on: { webhook_configured: true, webhook_enabled: true },
  },
  {
    config: { type: 'integration', trigger_ref: { provider: 'github', name: 'issue_opened' } },
    path: '/flows/f/trigger-subscription',
    on: { trigger_subscription_enabled: true },
  },
])('turns a flow off by $path, and shows what the service then says', async ({ config, path, on }) => {
  // Stands for what the service has stored. The list handler is a function, so it reads this anew
  // at each request and a refetch sees what the PUT has changed.
  let fields: Partial<FlowRecord> = on
  const { written } = playBackend({
    'GET /flows': () => [flowWith(config, fields)],
    [`PUT ${path}`]: () => {
      // Clears both flags, so that one handler serves both cases.
      fields = { ...on, webhook_enabled: false, trigger_subscription_enabled: false }
      return {}
    },
  })
  showPage(() => null, { screen: <Status /> })
  // The label names what a click will do, not the present state: a flow that is on offers "Turn
  // flow off".
  fireEvent.click(await screen.findByRole('switch', { name: 'Turn flow off' }))
  await screen.findByRole('switch', { name: 'Turn flow on' })
  expect(written()).toEqual([`PUT ${path} {"enabled":false}`])
})

it('shows a flow as it is also where the answer to its switch got lost', async () => {
  const said = vi.spyOn(toast, 'error')
  let webhook_enabled = true
  playBackend({
    'GET /flows': () => [flowWith({ type: 'webhook' }, { webhook_configured: true, webhook_enabled })],
    'PUT /flows/f/webhook': () => {
      // The change is made before the request fails, so the service has the flow off while the
      // client knows only of an error. Only fetching the list again can settle it.
      webhook_enabled = false
      throw new TypeError('Failed to fetch')
    },
  })
  showPage(() => null, { screen: <Status /> })
  fireEvent.click(await screen.findByRole('switch', { name: 'Turn flow off' }))
  await screen.findByRole('switch', { name: 'Turn flow on' })
  // The failure is still reported, though the flow turns out to be off.
  expect(said).toHaveBeenCalledOnce()
})

it('says why a flow could not be turned off, and leaves it on', async () => {
  const said = vi.spyOn(toast, 'error')
  // The list is a fixed answer here, so fetching it again after the refusal finds the flow still
  // on.
  playBackend({
    'GET /flows': [flowWith({ type: 'webhook' }, { webhook_configured: true, webhook_enabled: true })],
    'PUT /flows/f/webhook': () => new Response('{"error":"The webhook is in use"}', { status: 409 }),
  })
  showPage(() => null, { screen: <Status /> })
  fireEvent.click(await screen.findByRole('switch', { name: 'Turn flow off' }))
  // The text comes from the body of the answer and not from the general "Could not turn the flow
  // off".
  await waitFor(() => expect(said).toHaveBeenCalledWith('The webhook is in use'))
  screen.getByRole('switch', { name: 'Turn flow off' })
})

it('turns a schedule on at once, and back when that is refused, and says why', async () => {
  const said = vi.spyOn(toast, 'error')
  playBackend({
    'GET /flows': [flowWith({ type: 'recurring' })],
    'GET /schedules': [{ id: 's', schedule_type: 'flow', flow_id: 'f', enabled: false }],
  })
  // Replaced by the real reject function as soon as the promise below is built, since a promise
  // runs its executor at once. The test can then hold the request open and refuse it later.
  let refuse = (_reason: Error) => {}
  const update = vi
    .spyOn(schedulesApi, 'update')
    .mockReturnValue(new Promise((_resolve, reject) => (refuse = reject)))
  showPage(() => null, { screen: <Status /> })
  // Without its schedule the switch is inert.
  await waitFor(() => expect(screen.getByRole('switch').getAttribute('aria-disabled')).toBeNull())
  fireEvent.click(screen.getByRole('switch', { name: 'Turn flow on' }))
  await screen.findByText('On')
  // The request is still open at this point, so the "On" above is the user's choice and not an
  // answer of the service.
  expect(update.mock.calls).toEqual([['s', { enabled: true }]])
  refuse(new Error('Not now'))
  await screen.findByText('Off')
  expect(said.mock.calls).toEqual([['Not now']])
})

it('saves the last of two quick choices last, and goes back without a network', async () => {
  let hasNetwork = true
  playBackend({
    'GET /flows': [flowWith({ type: 'recurring' })],
    'GET /schedules': () =>
      hasNetwork
        ? [{ id: 's', schedule_type: 'flow', flow_id: 'f', enabled: false }]
        : new Response(null, { status: 500 }),
  })
  // Holds one function for each update, in the order of the calls. Called without an argument it
  // lets that request succeed, and with an error it makes it fail.
  const ends: ((failure?: Error) => void)[] = []
  const update = vi
    .spyOn(schedulesApi, 'update')
    .mockImplementation(
      () =>
        new Promise((resolve, reject) =>
          ends.push((failure) => (failure ? reject(failure) : resolve({} as Schedule))),
        ),
    )
  showPage(() => null, { screen: <Status /> })
  await waitFor(() => expect(screen.getByRole('switch').getAttribute('aria-disabled')).toBeNull())
  fireEvent.click(screen.getByRole('switch', { name: 'Turn flow on' }))
  fireEvent.click(await screen.findByRole('switch', { name: 'Turn flow off' }))
  // Lets waiting promises run, so that a second request sent too early would be counted by the
  // next check.
  await act(async () => {})
  expect(update).toHaveBeenCalledOnce()
  ends[0]!()
  // The second choice is sent only when the first request has ended. Were both under way together,
  // the earlier one could arrive last and win.
  await waitFor(() => expect(update).toHaveBeenLastCalledWith('s', { enabled: false }))
  ends[1]!()
  await act(async () => {})
  expect(screen.getByText('Off')).toBeTruthy()

  // From here the schedules cannot be fetched either, so the return to "Off" must come from
  // dropping the refused choice and showing the cached value.
  hasNetwork = false
  fireEvent.click(screen.getByRole('switch', { name: 'Turn flow on' }))
  await screen.findByText('On')
  ends[2]!(new Error('Offline'))
  await screen.findByText('Off')
})
