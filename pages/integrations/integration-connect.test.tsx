// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { authState } from '@/core/accounts/auth-state'
import { nangoApi } from '@/core/endpoints/nango'
import { queryCache } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { fillCache } from '@/core/query/testing'
import type { NangoCatalogEntry } from '@/core/records'
import { playBackend, refuse, showPage } from '@/workspace/testing'
import { desktopAuthWindow } from './auth-window'
import { connectService } from './connect-service'
import { useIntegrationConnect } from './use-integration-connect'

/**
 * Holds just the fields these tests need, hence the cast. The defaults describe a service with a
 * sign-in window and no form; tests override fields to get one that takes keys.
 */
const entry = (fields: Partial<NangoCatalogEntry> = {}) =>
  ({
    unique_key: 'mail',
    provider: 'mail',
    display_name: 'Mail',
    auth_mode: 'OAUTH2',
    ...fields,
  }) as NangoCatalogEntry

const popUp = { closed: false, close: vi.fn() }
const openWindow = vi.fn()

// The return value is set again each time because one test makes it null to play a blocked pop-up.
beforeEach(() => {
  popUp.closed = false
  openWindow.mockReturnValue(popUp)
  vi.stubGlobal('open', openWindow)
})
// Unmounts first, while the stubs are still in place, and then takes them away. Clearing the mocks
// sets the recorded calls back to none; otherwise the counts on the shared window would run on
// from one test to the next.
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  vi.clearAllMocks()
})

/**
 * Renders a small screen around the hook, with one button for a sign-in service and one for a
 * service with keys. The given answers are spread last, so a test can replace the default session.
 * The hook's state is written out as JSON, where the helpers below read it.
 */
function show(answers: Parameters<typeof playBackend>[0] = {}, takenNames: string[] = []) {
  const backend = playBackend({ 'POST /nango/connect': { token: 'session' }, ...answers })
  const onConnected = vi.fn()
  const Screen = () => {
    const { dialogs, connect, connecting, error, successKey } = useIntegrationConnect({
      takenNames,
      onConnected,
    })
    return (
      <>
        {[entry(), entry({ unique_key: 'keyed', auth_mode: 'API_KEY' })].map((one) => (
          <button key={one.unique_key} type="button" onClick={() => connect(one)}>
            {`Begin ${one.unique_key}`}
          </button>
        ))}
        <output>{JSON.stringify({ connecting, error, successKey })}</output>
        {dialogs}
      </>
    )
  }
  showPage(() => null, { screen: <Screen /> })
  return { ...backend, onConnected }
}

const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))
const state = () => JSON.parse(document.querySelector('output')!.textContent) as object
/**
 * Waits for the whole state: whatever the test doesn't name must be null. So settled({ successKey:
 * 'mail' }) also demands that nothing is still connecting and that no error is left.
 */
const settled = (expected: object) =>
  waitFor(() => expect(state()).toEqual({ connecting: null, error: null, successKey: null, ...expected }))

it('hands the window of the click to the connect service, once, and names the new connection', async () => {
  const handed: unknown[] = []
  // Plays the connect service, which opens its own window. The first call must get the window from
  // the click; the second, with an address, must reach the ordinary window.open.
  vi.spyOn(connectService, 'authorize').mockImplementation(() => {
    handed.push(window.open('', '_blank'), window.open('https://elsewhere.example'))
    return Promise.resolve({ connectionId: 'c1' })
  })
  // Naming the connection is refused with 500 on purpose: the connection itself exists by then, so
  // it must still end as a success.
  const { written, onConnected } = show({ 'POST /integration-connections': refuse(500, {}) })
  press('Begin mail')
  // Checked before anything is awaited, because browsers tie pop-ups to the click and may block
  // one that opens later.
  expect(openWindow).toHaveBeenCalledTimes(1)
  await settled({ successKey: 'mail' })
  expect(handed[0]).toBe(popUp)
  expect(openWindow).toHaveBeenLastCalledWith('https://elsewhere.example')
  expect(window.open).toBe(openWindow)
  expect(onConnected).toHaveBeenCalledOnce()
  // The first written request is the one for the session, so the naming comes at index 1.
  expect(written()[1]).toBe(
    'POST /integration-connections {"provider":"mail","connection_id":"c1","label":"Mail"}',
  )
})

it('has flows and projects look for the new app', async () => {
  vi.spyOn(connectService, 'authorize').mockResolvedValue({ connectionId: 'c1' })
  const lists = [
    queryKeys.integrations.connectedActions('W'),
    queryKeys.integrations.connectedTriggers('W'),
    queryKeys.projects.toolsProfile('W', 'P'),
  ]
  // Only a list that is in the cache can be marked as out of date, so each one is filled before
  // connecting.
  for (const list of lists) fillCache(list, [])
  show()
  press('Begin mail')
  await settled({ successKey: 'mail' })
  expect(lists.map((list) => queryCache.getState(list).isInvalidated)).toEqual([true, true, true])
})

it('names it in the workspace in which it was connected, though the user has gone to another one', async () => {
  // Switches the workspace in the middle of the sign-in. The request sent last must still carry W,
  // the workspace of the click, and not W2.
  vi.spyOn(connectService, 'authorize').mockImplementation(async () => {
    authState.setState({ activeWorkspaceId: 'W2' })
    return { connectionId: 'c1' }
  })
  show()
  const fetched = vi.spyOn(globalThis, 'fetch')
  press('Begin mail')
  await settled({ successKey: 'mail' })
  expect(new Headers(fetched.mock.lastCall![1]?.headers).get('X-Orvel-Company-Id')).toBe('W')
})

// The details of the first service are held back until the second one's form is open. The taken
// name makes Mail ask for a label, so there is a form to disturb. That the very same input is
// still in the document shows that the form wasn't replaced.
it('leaves the form of one service to whoever fills it in, also when that of another one comes late', async () => {
  let tell!: (details: NangoCatalogEntry) => void
  vi.spyOn(nangoApi, 'getIntegration').mockReturnValue(new Promise((resolve) => (tell = resolve)))
  show({}, ['mail'])
  press('Begin keyed')
  press('Begin mail')
  const name = screen.getByLabelText<HTMLInputElement>('Connection name')
  await act(async () => tell(entry({ unique_key: 'keyed', auth_mode: 'API_KEY' })))
  expect(name.isConnected).toBe(true)
  expect(screen.queryByLabelText('API Key')).toBeNull()
})

// Both failures carry the same message, so the type alone decides: a cancelled sign-in ends
// silently, a refused one shows its text.
it.each([
  ['user_cancelled', null],
  ['access_denied', 'Access was not allowed.'],
])('tells of %s: %s', async (type, error) => {
  const failure = Object.assign(new Error('Access was not allowed.'), { type })
  vi.spyOn(connectService, 'authorize').mockRejectedValue(failure)
  show()
  press('Begin mail')
  // The closing is awaited first, since the final state of the cancelled case equals the state
  // before the click and would prove nothing by itself.
  await waitFor(() => expect(popUp.close).toHaveBeenCalled())
  await settled({ error })
  expect(window.open).toBe(openWindow)
})

// The first attempt gets a window but no session, so the window must be closed again. In the
// second, window.open gives null, and the count of written requests stays at one because no
// session is asked for.
it('closes the window when no session can be had, and asks for none when it was blocked', async () => {
  const { written } = show({ 'POST /nango/connect': refuse(404, { message: 'Not offered here.' }) })
  press('Begin mail')
  await settled({ error: 'Not offered here.' })
  expect(popUp.close).toHaveBeenCalledOnce()
  openWindow.mockReturnValue(null)
  press('Begin mail')
  await settled({ error: 'Modal blocked by browser. Please allow pop-ups for this site and try again.' })
  expect(written()).toHaveLength(1)
})

// Typed keys may go to the connect service but not to this app's own backend, so the last check
// searches everything sent there for the typed text. The suggested name is "Mail 2", as the keyed
// service is also displayed as Mail and that name is taken.
it('sends keys to the connect service alone, without a window', async () => {
  const authorize = vi.spyOn(connectService, 'authorize').mockResolvedValue({ connectionId: 'c2' })
  const { sent } = show(
    { 'GET /nango/integrations/keyed': { auth_mode: 'API_KEY', connection_config: {} } },
    ['mail'],
  )
  press('Begin keyed')
  const name = await screen.findByLabelText<HTMLInputElement>('Connection name')
  expect(name.value).toBe('Mail 2')
  fireEvent.change(screen.getByLabelText('API Key'), { target: { value: 'typed' } })
  press('Connect')
  await settled({ successKey: 'keyed' })
  expect(openWindow).not.toHaveBeenCalled()
  expect(authorize).toHaveBeenCalledWith('keyed', 'session', {
    detectClosedAuthWindow: true,
    credentials: { apiKey: 'typed' },
  })
  expect(sent.join()).not.toContain('typed')
})

// The sign-in never settles, which keeps the dialog busy. With a window, cancelling works and
// closes it. With keys already on their way, Cancel is disabled and Escape leaves the form and its
// text in place.
it('ends a sign-in whose dialog is cancelled, and waits for keys that are sent', async () => {
  vi.spyOn(connectService, 'authorize').mockReturnValue(new Promise(() => {}))
  show({ 'GET /nango/integrations/keyed': { auth_mode: 'API_KEY', connection_config: {} } }, ['mail'])
  press('Begin mail')
  press('Connect')
  press('Cancel')
  expect(popUp.close).toHaveBeenCalledOnce()

  press('Begin keyed')
  fireEvent.change(await screen.findByLabelText('API Key'), { target: { value: 'typed' } })
  press('Connect')
  expect(screen.getByRole('button', { name: 'Cancel' })).toHaveProperty('disabled', true)
  fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' })
  expect(screen.getByLabelText('API Key')).toHaveProperty('value', 'typed')
})

// The sign-in is finished by hand through allow, after the other form has been filled in. The
// connection still has to be reported once, but its end must neither close that form nor empty it.
it('leaves the form of another service as it is when a sign-in ends late', async () => {
  let allow = (_answer: { connectionId: string }) => {}
  const authorize = vi
    .spyOn(connectService, 'authorize')
    .mockReturnValue(new Promise((resolve) => (allow = resolve)))
  const { onConnected } = show({
    'GET /nango/integrations/keyed': { auth_mode: 'API_KEY', connection_config: {} },
  })
  press('Begin mail')
  await waitFor(() => expect(authorize).toHaveBeenCalled())
  press('Begin keyed')
  fireEvent.change(await screen.findByLabelText('API Key'), { target: { value: 'typed' } })
  allow({ connectionId: 'c1' })
  await waitFor(() => expect(onConnected).toHaveBeenCalledOnce())
  expect(screen.getByLabelText('API Key')).toHaveProperty('value', 'typed')
})

// MAIL and Mail count as the same name, so case is ignored. The form comes before any window, with
// the next free name filled in.
it('asks for a name first where there is a connection of that name', () => {
  show({}, ['MAIL'])
  press('Begin mail')
  expect(screen.getByLabelText<HTMLInputElement>('Connection name').value).toBe('Mail 2')
  expect(openWindow).not.toHaveBeenCalled()
})

// Tries the four ways to send a window somewhere: setting location, setting href, assign and
// replace. Object.assign sets the property like an ordinary assignment, so a setter on the
// substitute runs. Each address must reach the bridge once and in order.
it('opens the system browser on the desktop, whichever way the address is given', () => {
  const opened: string[] = []
  const openExternal = (url: string) => {
    opened.push(url)
    return Promise.resolve()
  }
  vi.stubGlobal('desktopBridge', { openExternal })
  const substitute = desktopAuthWindow()
  act(() => {
    Object.assign(substitute, { location: 'https://a.example/' })
    substitute.location.href = 'https://b.example/'
    substitute.location.assign('https://c.example/')
    substitute.location.replace('https://d.example/')
  })
  expect(opened).toEqual(['a', 'b', 'c', 'd'].map((host) => `https://${host}.example/`))
})
