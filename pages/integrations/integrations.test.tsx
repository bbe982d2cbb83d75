// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen, waitFor, within } from '@testing-library/react'
import { Dialog } from 'radix-ui'
import { type ReactNode, useLayoutEffect } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import type { IntegrationRecord } from '@/core/endpoints/integrations'
import { PermissionsProvider } from '@/core/permissions'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { playBackend, refuse, showPage } from '@/workspace/testing'
import { connectedColumns } from './connected-apps-strip'
import { IntegrationConnectionDetail } from './integration-connection-detail'
import { Integrations } from './integrations'
import { type AppView, type IntegrationsPage, useIntegrationsPage } from './use-integrations-page'

// The query client is shared by all the tests here, so readings left in it could answer the next
// test in place of its own backend. Stubbed globals, such as the delayed `fetch` further down,
// have to be undone for the same reason.
afterEach(() => {
  cleanup()
  queryClient.removeQueries()
  vi.unstubAllGlobals()
})

const service = (key: string, display_name: string, ...categories: string[]) => ({
  unique_key: key,
  provider: key,
  display_name,
  categories,
  auth_mode: 'OAUTH2',
})

const MAIL = service('mail', 'Mail', 'communication')
const record = (id: string, relationship: string, fields: object = {}) => ({
  id,
  provider: 'mail',
  label: id,
  relationship,
  ...fields,
})

/**
 * Draws the whole page against a played backend. The answers passed in are spread last, so a test
 * can replace the default services or Slack status by naming the same route. The returned backend
 * lets a test check which writes were sent.
 */
function show(answers: Parameters<typeof playBackend>[0] = {}) {
  const backend = playBackend({
    'GET /nango/integrations': { data: [MAIL] },
    'GET /slack/status': { connected: false },
    ...answers,
  })
  showPage(() => null, {
    screen: (
      <PermissionsProvider>
        <Integrations />
      </PermissionsProvider>
    ),
  })
  return backend
}

const press = (name: string | RegExp) => fireEvent.click(screen.getByRole('button', { name }))
const dialog = () => within(screen.getByRole('dialog'))
const text = () => document.body.textContent

it('shows six rows of a category and the rest on request, and all that a search finds in one list', async () => {
  // Six services plus Canva, which the catalogue already has, make seven rows in the category.
  // That is one more than it shows at first, just enough to bring up the button.
  const designs = Array.from({ length: 6 }, (_, place) => service(`d${place}`, `Drawing ${place}`, 'design'))
  show({ 'GET /nango/integrations': { data: designs } })
  // The number is the 458 rows of the MCP catalogue plus the six services played here.
  await screen.findByPlaceholderText('Search 464 apps')
  expect(text()).toContain('Add your first app')
  const rows = () => screen.queryAllByText(/^(Drawing \d|Canva)$/).length
  expect(rows()).toBe(6)
  press('Show all 7')
  expect(rows()).toBe(7)
  // Capitals and outer spaces are deliberate: the search has to find 'Drawing 0' to 'Drawing 5'
  // regardless of both.
  fireEvent.change(screen.getByLabelText('Search apps'), { target: { value: ' DRAWING ' } })
  await waitFor(() => expect(text()).not.toContain('Developer toolsA'))
  // Canva no longer matches, which leaves six rows, and search results come without a button to
  // show more.
  expect([rows(), screen.queryByRole('button', { name: /^Show/ })]).toEqual([6, null])
  fireEvent.change(screen.getByLabelText('Search apps'), { target: { value: 'nothing like it' } })
  await screen.findByText(/No apps match your search/)
})

// The first and last widths work out at 200 pixels a column. 100 pixels is less than one column
// and still gives 1, never 0.
it.each([
  [400, 2],
  [100, 1],
  [1200, 6],
])('shows as many connected apps as %d pixels hold: %d', (width, columns) => {
  expect(connectedColumns(width)).toBe(columns)
})

it('says what could not be read, and still shows the rest', async () => {
  let isAway = true
  // A function is asked anew for each request, so flipping `isAway` lets the retry succeed where
  // the first reading failed.
  show({
    'GET /integrations': () => (isAway ? refuse(400, {})() : []),
    'GET /mcp-servers': refuse(400, {}),
  })
  await screen.findByText('Could not load MCP connections.')
  expect(text()).toContain('Failed to load integrations.')
  expect(text()).toContain('Add more apps')
  isAway = false
  // Both failures offer a retry. The page draws the one for integrations before the one for MCP,
  // so the first button is the right one.
  fireEvent.click(screen.getAllByRole('button', { name: 'Retry' })[0]!)
  await waitFor(() => expect(text()).not.toContain('Failed to load integrations.'))
  expect(screen.getByPlaceholderText(/Search \d+ apps/)).toBeTruthy()
})

const TOOL = { description: null, permission: 'write' }
/**
 * One tool blocked and two allowed under the same permission make the group read 'Mixed'. The tool
 * without a name covers the label taken from its id.
 */
const DETAIL = {
  tools: [
    { ...TOOL, integration_action_id: 'a', name: 'send_mail', disabled: true },
    { ...TOOL, integration_action_id: 'b', name: 'delete_mail', disabled: false },
    { ...TOOL, integration_action_id: 'nameless', name: null, disabled: false },
  ],
  disabled_action_ids: ['a'],
  shares: [],
}

it('sends only the tools that change, and goes back to the list when a connection ends', async () => {
  // The list and the access requests are both answered from this variable. Once the deletion
  // empties it, any later reading agrees that the connection and its request are gone.
  let records = [record('Work', 'owner', { disabled_action_ids: ['a'] })]
  const { written } = show({
    'GET /integrations': () => records,
    'GET /integrations/access-requests?status=pending': () =>
      records.map(({ id }) => ({ id: 'r', integration_connection_id: id, requester_name: 'Ada' })),
    'GET /integrations/Work': DETAIL,
    'DELETE /integrations/Work': () => {
      records = []
      return {}
    },
  })
  fireEvent.click(await screen.findByRole('button', { name: 'View all connected apps' }))
  expect(text()).toContain('1 tool blocked')
  fireEvent.click(dialog().getByRole('button', { name: /Work/ }))
  await screen.findByText('Delete mail')
  fireEvent.keyDown(screen.getByRole('button', { name: 'Mixed' }), { key: 'Enter' })
  fireEvent.click(screen.getByRole('menuitem', { name: 'Allowed' }))
  // Of the three tools only 'a' was blocked, so allowing the whole group sends that one alone,
  // with a minus for taking it off the blocked list.
  await waitFor(() => expect(written()).toEqual(['PATCH /integrations/Work {"disabled_action_ids":["-a"]}']))
  await screen.findByRole('button', { name: 'Allowed', expanded: false })
  // The tab is driven by the mouse button going down, which `fireEvent.click` doesn't send.
  fireEvent.mouseDown(screen.getByRole('tab', { name: 'Settings' }), { button: 0 })
  press('Disconnect')
  await screen.findByText('No apps connected yet.')
  await waitFor(() => expect(screen.queryByText('Pending access requests')).toBeNull())
  expect(written().at(-1)).toBe('DELETE /integrations/Work')
})

it('lets others ask for a connection, and shows what is shared without its settings', async () => {
  // 'none' is a connection that can only be asked for, 'shared' one that can be used but not
  // managed. The null list of blocked ids has to pass as an empty one.
  const { written } = show({
    'GET /integrations': [record('Theirs', 'none'), record('Ours', 'shared', { disabled_action_ids: null })],
    'GET /integrations/Ours': DETAIL,
  })
  fireEvent.click(await screen.findByRole('button', { name: 'View all connected apps' }))
  press('Request access')
  await waitFor(() =>
    expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Pending' }).disabled).toBe(true),
  )
  expect(written()).toEqual(['POST /integrations/Theirs/access-requests'])
  fireEvent.click(dialog().getByRole('button', { name: /Ours/ }))
  await screen.findByText('Delete mail')
  // Someone who doesn't manage the connection gets no settings, hence no tabs, and no change
  // handler, hence no group of choices. The state of tool 'a' is still spelled out as 'Blocked'.
  expect(dialog().queryByRole('tab')).toBeNull()
  expect(dialog().queryByRole('group')).toBeNull()
  expect(text()).toContain('Blocked')
})

/** What the page knows, with one of its views at most. */
function showState(draw: (page: IntegrationsPage) => ReactNode = () => null) {
  // Set after each commit, so the returned function gives the page as last drawn. Call it again
  // after every change: a page kept in a variable still holds the state and functions of its own
  // render.
  let latest: IntegrationsPage
  const Screen = () => {
    const page = useIntegrationsPage()
    useLayoutEffect(() => {
      latest = page
    })
    return draw(page)
  }
  showPage(() => null, {
    screen: (
      <PermissionsProvider>
        <Screen />
      </PermissionsProvider>
    ),
  })
  return () => latest
}

it('shows who was let in and what has ended, though older readings are still under way', async () => {
  // Both variables stand for what the server knows. They change during the test while answers made
  // from the earlier values are still on their way.
  let records = [record('Work', 'owner'), record('Old', 'owner')]
  let shares: object[] = []
  playBackend({
    'GET /integrations': () => records,
    'GET /integrations/Work': () => ({ ...DETAIL, shares }),
    'GET /users/groups': [{ id: 'leads', name: 'Leads' }],
    'POST /integrations/Work/shares': () => {
      shares = [{ id: 's', subject_type: 'org_group', subject_id: 'leads', subject_name: 'Leads' }]
      return {}
    },
  })
  const page = showState((page) => (
    <Dialog.Root open>
      <Dialog.Content>
        <IntegrationConnectionDetail page={page} record={record('Work', 'owner') as IntegrationRecord} />
      </Dialog.Content>
    </Dialog.Root>
  ))
  await screen.findByText('Delete mail')
  fireEvent.mouseDown(screen.getByRole('tab', { name: 'Settings' }), { button: 0 })
  press('Add people or groups')
  const leads = await screen.findByRole('option', { name: 'Leads' })

  // Requests made through this stub get their response from the backend at once but hand it over
  // only after `answer()` is called. They therefore carry the old state and arrive late, which is
  // the race under test.
  const { fetch } = globalThis
  let answer = () => {}
  const answered = new Promise<void>((resolve) => (answer = resolve))
  vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
    const response = await fetch(...request)
    await answered
    return response
  })
  // `void` keeps `act` from waiting for the readings to finish. They can't finish before
  // `answer()`, so awaiting them here would hang the test.
  await act(async () => void queryClient.invalidateQueries({ queryKey: ['integrations', 'W'] }))
  // From here on requests are answered without delay, so the share can be written while the older
  // readings are still held back.
  vi.stubGlobal('fetch', fetch)
  fireEvent.click(leads)
  await waitFor(() => expect(shares).toHaveLength(1))
  // 'Old' ends on the server only now, so the list reading that is held back still includes it.
  records = records.slice(0, 1)
  void page().refresh()
  // Lets the outdated answers in after the newer readings have been started. Neither may win: the
  // new share has to appear, and 'Old' must not come back.
  answer()
  await screen.findByRole('button', { name: 'Remove Leads' })
  await waitFor(() => expect(page().records).toHaveLength(1))
})

it('leaves no view but the one that is gone', () => {
  playBackend()
  const page = showState()
  const [gone, next] = ['Work', 'Ours'].map(
    (id) => ({ kind: 'connection', record: record(id, 'owner') }) as AppView,
  )
  act(() => page().open(gone))
  // Taken while the first view is open, as a slow deletion would hold it. Called after the second
  // view has opened, it must leave that one alone, whereas a freshly read `leave` closes it.
  const { leave } = page()
  act(() => page().open(next))
  act(leave)
  expect(page().view).toBe(next)
  act(() => page().leave())
  expect(page().view).toBeUndefined()
})

it('no longer lists a request that somebody else has decided on', async () => {
  const request = { id: 'r', integration_connection_id: 'Work', requester_id: 'ada', provider: 'mail' }
  let requests = [request]
  // The refusal empties the list in the same go, as when somebody else was quicker to decide. The
  // page therefore has to read the requests again after a failure too, not only after a success.
  playBackend({
    'GET /integrations/access-requests?status=pending': () => requests,
    'POST /integrations/Work/access-requests/r/decide': () => {
      requests = []
      return refuse(409, { message: 'This request has already been decided.' })()
    },
  })
  const page = showState()
  await waitFor(() => expect(page().requests).toHaveLength(1))
  // With an endless stale time `fetchQuery` answers from the cache unless the entry has been
  // invalidated. The second call to `look` thus proves that deciding, even when refused, outdates
  // the notifications.
  const inbox = { queryKey: queryKeys.notifications.item('W', 'n'), staleTime: Infinity }
  const look = vi.fn(async () => ({}))
  await queryClient.fetchQuery({ ...inbox, queryFn: look })
  await act(() => page().decideConnectionAccessRequest(request, 'approve'))
  await queryClient.fetchQuery({ ...inbox, queryFn: look })
  expect(look).toHaveBeenCalledTimes(2)
  expect(page().connect.error).toBe('This request has already been decided.')
  await waitFor(() => expect(page().requests).toHaveLength(0))
})

it('decides on a request once, wherever it is shown', async () => {
  // There is no requester name here, so the row falls back to the first eight characters of the
  // id: '0123456789' is shown as '01234567'.
  const request = { id: 'r', integration_connection_id: 'Work', requester_id: '0123456789', provider: 'mail' }
  const { written } = show({
    'GET /integrations': [record('Work', 'owner')],
    'GET /integrations/access-requests?status=pending': [request],
  })
  press((await screen.findByText('1 request')).textContent)
  expect(dialog().getByText('01234567')).toBeTruthy()
  press('Approve')
  await waitFor(() => expect(screen.queryByText('Pending access requests')).toBeNull())
  // Comparing the whole list of writes, not just the last one, is what shows that the decision was
  // sent once.
  expect(written()).toEqual(['POST /integrations/Work/access-requests/r/decide {"decision":"approve"}'])
})
