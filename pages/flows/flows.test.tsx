// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { useLocation, useNavigate } from 'react-router'
import { toast } from 'sonner'
import { afterEach, expect, test, vi } from 'vitest'
import { flowApi, type FlowRecord } from '@/core/endpoints/flows'
import { ROUTES } from '@/core/paths'
import { queryClient } from '@/core/query/query-cache'
import { playBackend, showPage } from '@/workspace/testing'
import { useFlowBuilderStore } from './builder/flow-store'
import { Flows } from './flows'

// The spies, the page and the query cache outlast a test unless they are cleared here.
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
  queryClient.removeQueries()
})

test('lists the schedule that a flow has got while it was saved on the way here', async () => {
  // Nothing is asked for again merely because time passes.
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  // Filled later in the test. The backend hands out a copy each time, so a later push can't alter
  // an answer already given.
  const schedules: object[] = []
  const trigger = { nodes: [{ id: 't', type: 'TRIGGER', config: { type: 'recurring' } }], edges: [] }
  const flow = { id: 'f', version: { display_name: 'Digest', trigger } }
  playBackend({ 'GET /flows': [flow], 'GET /schedules': () => [...schedules] })
  useFlowBuilderStore.getState().setFlow(flow)
  const save = vi.spyOn(flowApi, 'update')
  // The callback of a Promise runs at once, so answer is already the real resolver when the save
  // starts.
  let answer = () => {}
  save.mockReturnValue(new Promise((resolve) => (answer = () => resolve(undefined))))
  // Not awaited, since the save stays open until answer is called.
  void useFlowBuilderStore.getState().saveFlow()
  // Empties the builder while its save is still under way, as leaving the page would.
  useFlowBuilderStore.getState().reset()
  showPage(() => null, { screen: <Flows /> })
  const isOn = () => screen.getByRole('switch').getAttribute('aria-checked')
  await screen.findByText('Digest')
  // The list has been read before the schedule exists, so the switch must be off at first.
  expect(isOn()).toBe('false')
  // Added before the save is answered: the switch can only turn on if the schedules are read again
  // after that.
  schedules.push({ id: 's', schedule_type: 'flow', flow_id: 'f', enabled: true })
  await act(async () => answer())
  await waitFor(() => expect(isOn()).toBe('true'))
})

/**
 * Renders nothing at any other path, so going elsewhere unmounts the list while its request is
 * still open.
 */
const Page = () => useLocation().pathname === ROUTES.FLOWS && <Flows />

// Both rows hold back the answer to the creation. With no other place given, the answer must lead
// to the new flow; with one, the path must stay where the user went meanwhile.
test.each([
  ['opens a new flow', undefined, '/flows/f'],
  ['leaves those alone who have gone elsewhere meanwhile', '/topics/t', '/topics/t'],
])('%s', async (_what, elsewhere, expected) => {
  playBackend()
  let answer = (_flow: FlowRecord) => {}
  vi.spyOn(flowApi, 'create').mockReturnValue(new Promise((resolve) => (answer = resolve)))
  const { value: navigate, path } = showPage(useNavigate, { path: ROUTES.FLOWS, screen: <Page /> })
  fireEvent.click(await screen.findByRole('button', { name: 'Create flow' }))
  // Must come before the answer below, or the case of having left in the meantime would not arise.
  if (elsewhere) await act(async () => navigate()(elsewhere))
  await act(async () => answer({ id: 'f' }))
  expect(path()).toBe(expected)
})

test('says why no flow could be made, and lists one whose answer got lost', async () => {
  const said = vi.spyOn(toast, 'error')
  const flows: FlowRecord[] = []
  playBackend({ 'GET /flows': () => [...flows] })
  // The flow is stored although the request fails, as when only the answer is lost. Its name can
  // then appear only if the list is read again after the error.
  vi.spyOn(flowApi, 'create').mockImplementation(() => {
    flows.push({ id: 'f', version: { display_name: 'Untitled Flow' } })
    return Promise.reject(new Error('Too many flows'))
  })
  showPage(() => null, { path: ROUTES.FLOWS, screen: <Page /> })
  fireEvent.click(await screen.findByRole('button', { name: 'Create flow' }))
  // The message of the error itself must reach the user, not a general one.
  await waitFor(() => expect(said).toHaveBeenCalledWith('Too many flows'))
  await screen.findByText('Untitled Flow')
})
