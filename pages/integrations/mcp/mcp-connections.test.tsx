// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen, waitFor, within } from '@testing-library/react'
import { useLayoutEffect } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { completeMcpOAuth, MCP_OAUTH_CHANNEL } from '@/core/data/mcp'
import { mcpServersApi } from '@/core/endpoints/mcp-servers'
import { PermissionsProvider } from '@/core/permissions'
import { queryClient } from '@/core/query/query-cache'
import type { McpServerConfig } from '@/core/records'
import { playBackend, refuse, showPage } from '@/workspace/testing'
import { findMcpServer } from '../mcp-catalog'
import { type McpConnections, useMcpConnections } from './use-mcp-connections'

// The query client is shared by all tests here, so servers cached by one would show up in the
// next. The page is unmounted first, so that nothing mounted is still using the queries when they
// are removed. The last two calls undo the replaced fetch and the spies on window.open and the
// server list.
afterEach(() => {
  cleanup()
  queryClient.removeQueries()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/**
 * What the hook returned at the latest render. Tests read it afresh through this variable, because
 * a copy taken earlier would keep old values of busy, error and list.
 */
let mcp: McpConnections

function Screen() {
  const shown = useMcpConnections('here')
  // Without a dependency list this runs after every commit, and as a layout effect it does so
  // synchronously, so the variable is up to date as soon as act returns.
  useLayoutEffect(() => {
    mcp = shown
  })
  // The hook hands its dialogs over as nodes; they have to be rendered here for a test to find
  // their fields and buttons.
  return (
    <>
      <p>{shown.loaded ? 'Loaded' : 'Loading'}</p>
      {shown.list.map((server) => (
        <p key={server.id}>{shown.displayName(server)}</p>
      ))}
      {shown.dialogs}
    </>
  )
}

const server = (name: string, fields: Partial<McpServerConfig> = {}): McpServerConfig => ({
  id: `${name}-id`,
  name,
  config: { transport: 'remote', url: `https://${name}.example/mcp` },
  enabled: true,
  trusted: true,
  created_by: 'me',
  ...fields,
})

async function show(answers: Parameters<typeof playBackend>[0] = {}) {
  // The answers have to be in place before the page is shown, since the hook starts loading when
  // it mounts.
  const backend = playBackend(answers)
  showPage(() => null, {
    screen: (
      <PermissionsProvider>
        <Screen />
      </PermissionsProvider>
    ),
  })
  // A test that acted sooner would meet a hook that doesn't know its servers yet.
  await screen.findByText('Loaded')
  return backend
}

/**
 * A name given as text has to match in full, so "Connect" doesn't find "Connect anyway". The query
 * throws when no button matches or several do.
 */
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))
/**
 * Replaces the whole value of the field in one change, rather than adding to what is there.
 */
const type = (label: string, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } })
/**
 * Reads the variable anew at each attempt, so it sees the renders that happen while it waits.
 */
const settled = () => waitFor(() => expect(mcp.busy).toBe(false))

/**
 * Makes window.open return a plain object whose opener and address a test can compare before and
 * after. It must be called before the action that opens the window.
 */
const openPopUp = () => {
  const popUp = { opener: window, location: { href: '' }, close: vi.fn() }
  vi.spyOn(window, 'open').mockReturnValue(popUp as unknown as Window)
  return popUp
}

/**
 * Its address differs from the one the catalogue sends, which lets the test tell whether later
 * steps use the service's answer or what was typed.
 */
const CREATED = server('intercom', { enabled: false, trusted: false })

it('keeps a typed key out of all but the secrets, and takes it back when the server refuses it', async () => {
  // The answer below is a function that reads this at each call, so the same form can be refused
  // first and accepted later.
  let isRefused = true
  const { written } = await show({
    'POST /keys': { id: 'k1', name: 'INTERCOM_ACCESS_TOKEN' },
    'POST /mcp-servers/test': () => (isRefused ? refuse(422, { message: 'The key is not valid.' })() : {}),
    'POST /mcp-servers': CREATED,
    'PUT /mcp-servers/intercom-id': { ...CREATED, enabled: true },
  })
  act(() => mcp.openCatalogEntry(findMcpServer('intercom')!))
  press('Connect')
  // Connecting with an empty field stops at the form with a message.
  expect(screen.getByRole('alert').textContent).toBe('Enter the Access token.')
  type('Access token', ' typed-key ')
  press('Connect')
  await screen.findByText('The key is not valid.')
  // The refusal can be on screen while the key is still being taken back, so the last call is read
  // only after the work has ended.
  await settled()
  expect(written().at(-1)).toBe('DELETE /keys/k1')

  isRefused = false
  press('Connect anyway')
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  const calls = written()
  // Two attempts store the key twice, trimmed of its spaces. The filter covers every recorded
  // write, so the key appearing in a test or a server configuration would fail here.
  expect(calls.filter((call) => call.includes('typed-key'))).toEqual(
    Array.from({ length: 2 }, () => 'POST /keys {"name":"INTERCOM_ACCESS_TOKEN","value":"typed-key"}'),
  )
  // The backslash keeps the template from filling in the name, so the expected text contains the
  // reference itself, ${INTERCOM_ACCESS_TOKEN}, after "Bearer ".
  const config = `{"transport":"remote","url":"https://mcp.intercom.com/mcp","headers":{"Authorization":"Bearer \${INTERCOM_ACCESS_TOKEN}"}}`
  // The order is part of the check: the server is created switched off, then enabled, then
  // trusted. The last two calls carry the configuration the service returned for it.
  expect(calls.slice(-3)).toEqual([
    `POST /mcp-servers {"name":"intercom","config":${config},"enabled":false}`,
    `PUT /mcp-servers/intercom-id ${JSON.stringify({ name: 'intercom', config: CREATED.config, enabled: true })}`,
    `POST /mcp-servers/intercom-id/trust ${JSON.stringify({ name: 'intercom', config: CREATED.config })}`,
  ])
})

// Both addresses parse as URLs, so parsing alone can't tell them apart; the scheme has to decide.
// The first must leave the window empty and closed, the second must be loaded into it.
it.each([
  ['javascript:alert(1)', 'Could not start the connection.'],
  ['https://sign-in.example/?state=1', null],
])('opens %j in the window of the click, or not at all', async (authorize_url, error) => {
  const popUp = openPopUp()
  const { written } = await show({ 'POST /mcp-servers/oauth/start': { authorize_url } })
  act(() => mcp.openCatalogEntry(findMcpServer('linear')!))
  // Checked without waiting: the window has to open empty during the click, because browsers tend
  // to block one that opens after a request has been answered.
  expect(window.open).toHaveBeenCalledWith('', '_blank', 'width=520,height=720')
  await settled()
  expect(mcp.error).toBe(error)
  // On success the opener is cleared as well, so the page that signs the user in has no handle on
  // this one.
  expect(popUp).toMatchObject(
    error ? { location: { href: '' } } : { location: { href: authorize_url }, opener: null },
  )
  expect(popUp.close).toHaveBeenCalledTimes(error ? 1 : 0)
  expect(written()).toHaveLength(1)
})

it('asks the service for nothing when the window is blocked', async () => {
  vi.spyOn(window, 'open').mockReturnValue(null)
  const { written } = await show()
  act(() => mcp.openCatalogEntry(findMcpServer('linear')!))
  await waitFor(() => expect(mcp.error).toBe('Pop-up blocked. Allow pop-ups for this site and try again.'))
  // Holds only if the window is opened before the sign-in is requested; the other order would
  // leave a started sign-in behind.
  expect(written()).toEqual([])
})

it('waits in the editor for a sign-in, which can be begun again with what was typed', async () => {
  openPopUp()
  const own = server('crm', { oauth: { connected: false } })
  // Empty until the sign-in starts, then it contains the unconnected server, as the service would
  // list it from that moment.
  let list: McpServerConfig[] = []
  const { written } = await show({
    'GET /mcp-servers': () => list,
    'POST /mcp-servers/oauth/start': () => {
      list = [own]
      return { authorize_url: 'https://sign-in.example/' }
    },
    'POST /mcp-servers/crm-id/oauth/start': { authorize_url: 'https://sign-in.example/' },
    'PUT /mcp-servers/crm-id': own,
  })
  act(() => mcp.addConnection())
  type('Name', 'crm')
  type('Server URL', 'https://crm.example/mcp')
  press('Connect')
  await screen.findByText('Finish signing in in the pop-up window.')
  await settled()
  // Waiting for the pop-up is a state and not an error, so no alert may show.
  expect(screen.queryByRole('alert')).toBeNull()
  press('Connect')
  // The server exists by now, so the second attempt goes to the address with its id and doesn't
  // create another one.
  await waitFor(() => expect(written().at(-1)).toBe('POST /mcp-servers/crm-id/oauth/start'))
  await settled()
  // The list has to show the connected account before completion is announced, so that reading it
  // again finds the sign-in done.
  list = [server('crm', { oauth: { connected: true, source: 'own' } })]
  await completeMcpOAuth('state', 'code', '')
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
})

it('goes on waiting while somebody comes back from a sign-in of another window', async () => {
  const popUp = openPopUp()
  const authorize_url = 'https://sign-in.example/?state=own'
  await show({ 'POST /mcp-servers/oauth/start': { authorize_url } })
  act(() => mcp.addConnection())
  type('Name', 'crm')
  type('Server URL', 'https://crm.example/mcp')
  press('Connect')
  await waitFor(() => expect(popUp.location.href).toBe(authorize_url))
  // Opened before the completion is sent, because a channel keeps no messages for those who join
  // later.
  const heard = new BroadcastChannel(MCP_OAUTH_CHANNEL)
  const arrival = new Promise((resolve) => heard.addEventListener('message', resolve))
  await completeMcpOAuth('of-another-window', 'code', '')
  // Without this the dialog could be found open merely because the message hadn't arrived yet, and
  // the test would prove nothing.
  await arrival
  heard.close()
  await settled()
  expect(screen.queryByRole('dialog')).not.toBeNull()
  // The same call with the state from this sign-in's own address closes the editor, which shows
  // that the state made the difference.
  await completeMcpOAuth('own', 'code', '')
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
})

/** A service that lists a server as soon as a sign-in to it begins. */
const showWithSignIn = () => {
  // Created anew for each call, so tests don't see each other's servers. The answer that starts a
  // sign-in holds no id; "crm-id" can be learned only from this list.
  let list: McpServerConfig[] = []
  return show({
    'GET /mcp-servers': () => list,
    'POST /mcp-servers/oauth/start': () => {
      list = [server('crm', { oauth: { connected: false } })]
      return { authorize_url: 'https://sign-in.example/' }
    },
  })
}

it('ends a sign-in with the editor that waits for it, and keeps no server that nobody has signed in to', async () => {
  const popUp = openPopUp()
  const { written } = await showWithSignIn()
  act(() => mcp.addConnection())
  type('Name', 'crm')
  type('Server URL', 'https://crm.example/mcp')
  press('Connect')
  await waitFor(() => expect(popUp.location.href).toBe('https://sign-in.example/'))
  await settled()
  // The window must stay open while the editor waits, so that the single close below is due to
  // cancelling.
  expect(popUp.close).not.toHaveBeenCalled()
  press('Cancel')
  expect(popUp.close).toHaveBeenCalledOnce()
  // The listed server has connected: false, so cancelling has to remove it again.
  await waitFor(() => expect(written().at(-1)).toBe('DELETE /mcp-servers/crm-id'))
  await settled()
})

it('notices a sign-in that ends sooner than the servers are read again', async () => {
  openPopUp()
  await show({ 'POST /mcp-servers/oauth/start': { authorize_url: 'https://sign-in.example/' } })
  act(() => mcp.addConnection())
  type('Name', 'crm')
  type('Server URL', 'https://crm.example/mcp')
  // Set after the page has loaded, since show would otherwise wait in vain for "Loaded". From here
  // on, reading the list never finishes.
  const list = vi.spyOn(mcpServersApi, 'list').mockReturnValue(new Promise(() => {}))
  press('Connect')
  // Makes sure the reading is under way when the sign-in completes; the dialog then has to close
  // without its result.
  await waitFor(() => expect(list).toHaveBeenCalled())
  await completeMcpOAuth('state', 'code', '')
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
})

it('gives a further connection a name and secrets of its own, also when it is tried again after its last step', async () => {
  // Refuses the trust step, which comes after the key and the server have been stored.
  let isRefused = true
  const { written } = await show({
    'POST /mcp-servers': server('instantly_work', { trusted: false }),
    'POST /mcp-servers/instantly_work-id/trust': () =>
      isRefused ? refuse(500, { message: 'Not now.' })() : {},
    'GET /mcp-servers': [server('instantly'), server('instantly_old')],
    'GET /keys': [{ id: 'k', name: 'INSTANTLY_API_KEY' }],
    'POST /keys': { id: 'k2', name: 'INSTANTLY_API_KEY_WORK' },
  })
  // The name without a suffix reads as the default, and "instantly_old" reads as "old". The two
  // paragraphs follow each other without a space in textContent.
  expect(document.body.textContent).toContain('Instantly (default)Instantly (old)')
  act(() => mcp.openCatalogEntry(findMcpServer('instantly')!))
  // One label has no letter or digit, one equals the reserved word apart from its capital, and one
  // belongs to "instantly_old". Each message has to appear on typing, before Connect is pressed.
  for (const [label, error] of [
    ['!!!', 'Use letters or numbers in the label.'],
    ['Default', "default is the first connection's label. Choose another."],
    ['old', 'This label is already used. Choose another.'],
  ] as const) {
    type('Label', label)
    expect(screen.getByRole('alert').textContent).toBe(error)
  }
  type('Label', 'work')
  type('API key', 'secret')
  press('Connect')
  // INSTANTLY_API_KEY is taken, so the label "work" goes into the new secret's name as _WORK, and
  // into the server's name as instantly_work.
  await waitFor(() =>
    expect(written()[0]).toBe('POST /keys {"name":"INSTANTLY_API_KEY_WORK","value":"secret"}'),
  )
  await waitFor(() => expect(written()[2]).toContain('POST /mcp-servers {"name":"instantly_work"'))
  await screen.findByText('Not now.')
  await settled()
  isRefused = false
  // The form still holds the label and key, and pressing again must get through although the first
  // attempt had already stored both.
  press('Connect')
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
})

/** Keeps back what the service answers to that call. Returns what lets it go. */
function holdAnswer(path: string) {
  // Takes whatever fetch is in place now, so this has to be called after show; the page's first
  // requests are then not held.
  const { fetch } = globalThis
  let answer = () => {}
  // The executor runs at once, so `answer` is already the resolver when it is returned. Calling it
  // a second time does nothing.
  const answered = new Promise<void>((resolve) => (answer = resolve))
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    // The request goes out first and only its response is held back. The service has therefore
    // recorded and carried out the call while the page still waits.
    const response = await fetch(url, init)
    // Compares the end of the address: "/mcp-servers" holds the creation of a server but lets
    // "/mcp-servers/test" pass.
    if (init?.method === 'POST' && url.endsWith(path)) await answered
    return response
  })
  return answer
}

/**
 * The keys are the labels of the form's fields, which the test types into one after the other. The
 * "Name" field also tells it which of the two forms to open.
 */
const BY_HAND = { Name: 'crm', 'Server URL': 'https://crm.example/mcp' }
const OF_CATALOGUE = { 'Access token': 'typed' }

// The last column lists what has to be deleted after cancelling. By hand there is no key, so
// cancelling during the test leaves nothing to undo; a catalogue entry has stored its key by then,
// and during the save the new server comes on top.
it.each([
  [BY_HAND, 'test', []],
  [OF_CATALOGUE, 'test', ['DELETE /keys/k1']],
  [BY_HAND, 'save', ['DELETE /mcp-servers/crm-id']],
  [OF_CATALOGUE, 'save', ['DELETE /keys/k1', 'DELETE /mcp-servers/crm-id']],
])('connects no server with %j that is cancelled during its %s', async (values, moment, takenBack) => {
  const { written } = await show({
    'POST /keys': { id: 'k1', name: 'INTERCOM_ACCESS_TOKEN' },
    'POST /mcp-servers/test': moment === 'save' ? refuse(422, { message: 'No answer.' }) : {},
    'POST /mcp-servers': server('crm', { enabled: false, trusted: false }),
  })
  const path = moment === 'save' ? '/mcp-servers' : '/mcp-servers/test'
  const answer = holdAnswer(path)
  if ('Name' in values) {
    act(() => mcp.addConnection())
    // The editor begins with signing in, as the tests above show, so it has to be set to no
    // authentication to reach the test and the save.
    fireEvent.click(screen.getByRole('combobox', { name: 'Authentication' }))
    fireEvent.click(screen.getByRole('option', { name: /^None/ }))
  } else {
    act(() => mcp.openCatalogEntry(findMcpServer('intercom')!))
  }
  for (const [label, value] of Object.entries(values)) type(label, value)
  press('Connect')
  if (moment === 'save') fireEvent.click(await screen.findByRole('button', { name: 'Connect anyway' }))
  // The space and brace after the path tell "POST /mcp-servers {" from the call to its test
  // address.
  await waitFor(() => expect(written().at(-1)).toContain(`POST ${path} {`))
  // Deletions that follow a refused test are already counted here, so only those caused by
  // cancelling are compared below.
  const sent = written().length
  press('Cancel')
  // Another one can begin, however long the service takes.
  expect(mcp.busy).toBe(false)
  // A server being saved can be deleted only once its answer is there. During a test the key has
  // to go without waiting for the answer.
  if (moment === 'save') answer()
  // Sorted, because the order of the two deletions isn't fixed.
  await waitFor(() => expect(written().slice(sent).toSorted()).toEqual(takenBack))
  answer()
  // Lets work that is still pending run, so that a late write or error would show in the last
  // check.
  await act(async () => {})
  expect([written().length, mcp.error]).toEqual([sent + takenBack.length, null])
})

it('keeps no server whose sign-in was cancelled while it began', async () => {
  openPopUp()
  const { written } = await showWithSignIn()
  // Held after the service has listed the server but before the page knows the sign-in address, a
  // moment earlier than in the test that cancels with the pop-up loaded.
  const answer = holdAnswer('/mcp-servers/oauth/start')
  act(() => mcp.addConnection())
  for (const [label, value] of Object.entries(BY_HAND)) type(label, value)
  press('Connect')
  await waitFor(() => expect(written()).toHaveLength(1))
  press('Cancel')
  answer()
  await waitFor(() => expect(written().at(-1)).toBe('DELETE /mcp-servers/crm-id'))
  await settled()
})

it('finds what was typed into the editor again after a look at another page, and takes a new secret for its key', async () => {
  const { written } = await show({
    'GET /keys': () => written().map(() => ({ id: 'k', name: 'CRM_KEY' })),
    'POST /keys': { id: 'k', name: 'CRM_KEY' },
  })
  act(() => mcp.addConnection())
  type('Name', 'crm')
  type('Server URL', 'https://crm.example/mcp')
  fireEvent.click(screen.getByRole('combobox', { name: 'Authentication' }))
  fireEvent.click(screen.getByRole('option', { name: /^API key/ }))
  // Unmounts the page as leaving it would, while modules keep what they hold in memory.
  cleanup()
  await show({
    'GET /keys': () => written().map(() => ({ id: 'k', name: 'CRM_KEY' })),
    'POST /keys': { id: 'k', name: 'CRM_KEY' },
  })
  expect(screen.getByLabelText('Name')).toHaveProperty('value', 'crm')
  fireEvent.click(screen.getByRole('combobox', { name: 'Secret for Authorization' }))
  fireEvent.click(screen.getByRole('option', { name: 'New secret…' }))
  // The editor has a field called "Name" too, so the search is limited to this dialog.
  const dialog = within(await screen.findByRole('dialog', { name: 'Add Secret' }))
  fireEvent.change(dialog.getByLabelText('Name'), { target: { value: 'CRM_KEY' } })
  fireEvent.change(dialog.getByLabelText('Value', { selector: 'input' }), { target: { value: 'typed-key' } })
  fireEvent.click(dialog.getByRole('button', { name: 'Add Secret' }))
  await waitFor(() =>
    expect(screen.getByRole('combobox', { name: 'Secret for Authorization' }).textContent).toContain(
      'CRM_KEY',
    ),
  )
  // What was typed outlives the page and isn't cleared after each test; cancelling keeps it from
  // turning up in a later one.
  press('Cancel')
})

it('finds what was typed into the form of a catalogue entry again, until it is cancelled', async () => {
  const entry = findMcpServer('intercom')!
  await show()
  act(() => mcp.openCatalogEntry(entry))
  type('Access token', 'typed-key')
  type('Secret name for Access token', 'OUR_TOKEN')
  cleanup()
  await show()
  expect(screen.getByLabelText('Access token')).toHaveProperty('value', 'typed-key')
  expect(screen.getByLabelText('Secret name for Access token')).toHaveProperty('value', 'OUR_TOKEN')
  // The key survives the unmounting, but it may not be written to the browser's storage for that.
  expect(JSON.stringify([localStorage, sessionStorage].map(Object.entries))).not.toContain('typed-key')
  // Cancelling discards the draft, so the same entry opens empty afterwards.
  press('Cancel')
  act(() => mcp.openCatalogEntry(entry))
  expect(screen.getByLabelText('Access token')).toHaveProperty('value', '')
  press('Cancel')
})

it('switches a server off as others have left it', async () => {
  let crm = server('crm')
  const { written } = await show({ 'GET /mcp-servers': () => [crm], 'PUT /mcp-servers/crm-id': () => crm })
  const [shown] = mcp.list
  // Changed at the service after the page has loaded, so `shown` still has the old address. The
  // write has to carry the new one, which requires reading the server again first.
  crm = server('crm', { config: { transport: 'remote', url: 'https://theirs.example/mcp' } })
  await act(() => mcp.setEnabled(shown!, false))
  expect(written()).toEqual([
    'PUT /mcp-servers/crm-id {"name":"crm","config":{"transport":"remote","url":"https://theirs.example/mcp"},"enabled":false}',
  ])
})

it('turns on a server of the catalogue as others have left it, once that shows', async () => {
  openPopUp()
  let linear = server('linear', { enabled: false })
  const { written } = await show({
    'GET /mcp-servers': () => [linear],
    'PUT /mcp-servers/linear-id': () => linear,
    'POST /mcp-servers/linear-id/oauth/start': { authorize_url: 'https://sign-in.example' },
  })
  linear = server('linear', {
    enabled: false,
    config: { transport: 'remote', url: 'https://theirs.example' },
  })
  const open = () => act(() => mcp.openCatalogEntry(findMcpServer('linear')!))
  open()
  // Turning a server on would put a configuration to use that the user hasn't seen, so the first
  // attempt stops with a message. Switching off, in the test above, goes ahead.
  await waitFor(() => expect(mcp.error).toBe('Somebody else has changed this since you began.'))
  await settled()
  expect(written()).toEqual([])
  open()
  // The second attempt starts from the version now shown and makes two writes: enabling the server
  // with the others' address, and beginning the sign-in.
  await waitFor(() => expect(written()).toHaveLength(2))
  expect(written()[0]).toContain('https://theirs.example')
})

it('asks before it replaces what somebody else has changed of a server, and keeps the rest of theirs', async () => {
  let crm = server('crm')
  let isAway = false
  const { written } = await show({
    'GET /mcp-servers': () => (isAway ? refuse(400, { error: 'Not now' })() : [crm]),
    'PUT /mcp-servers/crm-id': () => crm,
  })
  act(() => mcp.edit(crm))
  type('Server URL', 'https://mine.example/mcp')
  // The id is given explicitly because it would otherwise become "sales-id", a different server.
  // Both name and address change, but the user has edited just the address.
  crm = server('sales', { id: 'crm-id', config: { transport: 'remote', url: 'https://theirs.example/mcp' } })
  isAway = true
  press('Save')
  await screen.findByText('Not now')
  isAway = false
  press('Save')
  await screen.findByText(/^Somebody else has changed the server URL/)
  // Neither the failed reading nor the conflict may have led to a write.
  expect(written()).toEqual([])
  press('Keep mine')
  press('Save')
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  // Merged field by field: the name comes from the others because the user left it alone, the
  // address from the user, who chose to keep it.
  expect(written().find((call) => call.startsWith('PUT'))).toBe(
    'PUT /mcp-servers/crm-id {"name":"sales","config":{"transport":"remote","url":"https://mine.example/mcp","headers":{}},"enabled":true}',
  )
})

it('leaves a server as others have made it where a change of it fails in the end', async () => {
  let crm = server('crm')
  const { written } = await show({
    'GET /mcp-servers': () => [crm],
    'PUT /mcp-servers/crm-id': () => crm,
    'POST /mcp-servers/crm-id/trust': refuse(400, { error: 'Not now' }),
  })
  act(() => mcp.edit(crm))
  type('Server URL', 'https://mine.example/mcp')
  crm = server('sales', { id: 'crm-id', config: crm.config })
  press('Save')
  await screen.findByText('Not now')
  const put = written().filter((call) => call.startsWith('PUT'))
  // The first write saves the edit and the second takes it back after the trust step fails. Both
  // must carry "sales"; restoring from what the editor opened with would bring back "crm".
  expect(put.map((call) => /"name":"(.*?)"/.exec(call)?.[1])).toEqual(['sales', 'sales'])
  press('Cancel')
})

it('removes a server for everybody only when that is confirmed', async () => {
  const { written } = await show({ 'GET /mcp-servers': [server('crm')] })
  const [crm] = mcp.list
  for (const [answer, isRemoved] of [
    ['Cancel', false],
    ['Remove', true],
  ] as const) {
    // The promise stays pending until the dialog is answered, so it is kept here and awaited after
    // the press.
    let removal: Promise<boolean> | undefined
    // The braces keep the callback from returning the promise; act would otherwise treat it as
    // asynchronous work to wait for.
    act(() => {
      removal = mcp.remove(crm!)
    })
    screen.getByRole('alertdialog', { name: 'Remove crm?' })
    press(answer)
    expect(await removal).toBe(isRemoved)
  }
  // One deletion over both rounds, so the cancelled one has sent nothing.
  expect(written()).toEqual(['DELETE /mcp-servers/crm-id'])
})
