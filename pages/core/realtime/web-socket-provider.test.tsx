// @vitest-environment happy-dom
import { act, cleanup, renderHook } from '@testing-library/react'
import type { ReactNode } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { AuthContext, type AuthContextValue } from '../accounts/auth-provider'
import { AtomRegistryProvider } from '../atom-registry'
import { useCompanyEvents } from './company-events'
import { applyPresenceFrame, useOnlineUserIds } from './presence'
import { socketRegistry } from './realtime-socket'
import { useUserEvents } from './user-events'
import { useSubscriptionConfirmed, useWebSocket, WebSocketProvider } from './web-socket-provider'

/**
 * The wrapper reads this variable at each render, so a test changes workspace by assigning a new
 * object and calling `rerender`.
 */
let account = { isAuthenticated: true, isLoading: false, activeWorkspaceId: 'W' }
const wrapper = ({ children }: { children: ReactNode }) => (
  <AtomRegistryProvider>
    <AuthContext value={account as AuthContextValue}>
      <WebSocketProvider>{children}</WebSocketProvider>
    </AuthContext>
  </AtomRegistryProvider>
)
const show = <Result,>(hook: () => Result) => renderHook(hook, { wrapper })

let sent: Record<string, unknown>[]
/**
 * `sent` is emptied before attaching, because `attach` itself already sends the subscribe frames.
 * Each connection thus starts its own list. `act` lets the screens redraw before the test goes on.
 */
const connect = () => {
  sent = []
  const socket = { readyState: 1, send: (text: string) => void sent.push(JSON.parse(text)) }
  act(() => socketRegistry.attach(socket as never, 'W'))
  return socket as never
}
/**
 * Goes through the text form, so a frame passes the same parsing and routing as one from the
 * server.
 */
const receive = (frame: object) => act(() => socketRegistry.handleMessage(JSON.stringify(frame)))
const company = (type: string, fields: object = {}) => receive({ type, channel: 'company', ...fields })

beforeEach(() => {
  account = { isAuthenticated: true, isLoading: false, activeWorkspaceId: 'W' }
})
// The registry is shared by the whole page and outlives a test. Unmounting comes first, so that
// `reset` also cancels the unsubscribe timers this may start. It doesn't forget that there was a
// connection, so epochs carry on into the next test.
afterEach(() => {
  cleanup()
  act(() => socketRegistry.reset())
  vi.restoreAllMocks()
})

test('outside the provider there is no socket', () => {
  // React reports the error of a failed render on the console as well; the spy keeps that out of
  // the test output.
  vi.spyOn(console, 'error').mockReturnValue()
  for (const hook of [() => void useWebSocket(), () => void useSubscriptionConfirmed('chat', 'S')]) {
    expect(() => renderHook(hook)).toThrow('useWebSocket must be used within WebSocketProvider')
  }
})

test('a screen sees the connection, its epochs and the confirmation of its own key', () => {
  const drawn = vi.fn()
  const { result } = show(() => useWebSocket())
  const confirmed = show(() => {
    drawn()
    // The key contains the colon that also separates channel and key in the registry's ids, so it
    // has to survive being joined to `chat`.
    return useSubscriptionConfirmed('chat', 'a:b')
  })
  const { subscribe, reconnectEpoch } = result.current
  expect(result.current.isConnected).toBe(false)
  const socket = connect()
  // `subscribe` must be the same function as before the connection; effects that depend on it
  // would otherwise run again whenever the status changes.
  expect(result.current).toMatchObject({ isConnected: true, subscribe })
  act(() => socketRegistry.detach(socket))
  connect()
  // Compared with the earlier value and not with a fixed number, since connections of previous
  // tests may have raised the epoch already.
  expect(result.current.reconnectEpoch).toBeGreaterThan(reconnectEpoch)

  receive({ type: 'subscribed', channel: 'chat', session_id: 'other' })
  // Confirming another session raises the shared version, yet this screen is still at its first
  // drawing, despite the connections before it too.
  expect([drawn.mock.calls.length, confirmed.result.current]).toEqual([1, false])
  receive({ type: 'subscribed', channel: 'chat', session_id: 'a:b' })
  expect(confirmed.result.current).toBe(true)
})

test('the server is told on every connection, and on every change, whether somebody is looking', () => {
  // The mocked focus is the state that gets reported; changing it tells nobody until the window's
  // `blur` event is dispatched.
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  show(() => null)
  const attention = () => sent.filter(({ type }) => type === 'attention').map(({ active }) => active)
  const socket = connect()
  hasFocus.mockReturnValue(false)
  window.dispatchEvent(new Event('blur'))
  expect(attention()).toEqual([true, false])
  act(() => socketRegistry.detach(socket))
  connect()
  // The new connection has a fresh list and learns the present state, false, without another
  // event.
  expect(attention()).toEqual([false])
})

test('presence follows the workspace', () => {
  const { result, rerender } = show(useOnlineUserIds)
  // Of this list 7 is dropped, being no string. `ada` then goes, because only a real `true` counts
  // as online and `'yes'` doesn't. `cy` belongs to another workspace, so `bo` alone remains.
  company('online_users', { user_ids: ['ada', 7, 'bo'], company_id: 'W' })
  company('user_presence', { user_id: 'ada', online: 'yes' })
  company('user_presence', { user_id: 'cy', online: true, company_id: 'W2' })
  expect(result.current).toEqual(new Set(['bo']))
  account = { ...account, activeWorkspaceId: 'W2' }
  rerender()
  expect(result.current.size).toBe(0)
})

test('a presence frame that changes nothing leaves the same set', () => {
  // `toBe` asks for the very same set, not an equal one, so that a screen holding it has no reason
  // to redraw. The frames are, in turn, a user already online, one already absent, one without an
  // id, and a list that is a plain string.
  const online = new Set(['ada'])
  const frames = [
    { type: 'user_presence', user_id: 'ada', online: true },
    { type: 'user_presence', user_id: 'bo', online: false },
    { type: 'user_presence', online: true },
    { type: 'online_users', user_ids: 'ada' },
  ]
  for (const frame of frames) expect(applyPresenceFrame(online, frame, 'W')).toBe(online)
})

test('company events reach the latest callback once, also those of one project', () => {
  const [old, onThreadRenamed, onJamUpdate] = [vi.fn(), vi.fn(), vi.fn()]
  let callback = old
  const { rerender } = show(() =>
    useCompanyEvents({ companyId: 'W', projectId: 'P', onThreadRenamed: callback, onJamUpdate }),
  )
  connect()
  // The callback is swapped after the subscription was made, and the old one must end with no
  // calls at all.
  callback = onThreadRenamed
  rerender()
  const subscriptions = sent.filter(({ type }) => type === 'subscribe')
  // Both the project and the whole workspace are asked for; the frame for the latter has no
  // `project_id`, hence the `undefined`. Sets are compared because the order doesn't matter.
  expect(new Set(subscriptions.map(({ project_id }) => project_id))).toEqual(new Set(['P', undefined]))

  const title = { title: 'New' }
  company('thread_renamed', { ...title, project_id: 'P' })
  company('thread_renamed', { ...title, company_id: 'W' })
  company('thread_renamed', { ...title, company_id: null })
  company('thread_renamed', { ...title, company_id: 'W2' })
  // Every plain object inherits something called `constructor`, so a callback looked up by the
  // frame's type must not stumble over it.
  company('constructor')
  expect([old, onThreadRenamed, onJamUpdate].map(({ mock }) => mock.calls.length)).toEqual([0, 2, 0])
  expect(onThreadRenamed.mock.calls[0]![0]).toMatchObject(title)
})

test('user events need no subscription and end with the screen', () => {
  const onJamRing = vi.fn()
  const onJamUpdate = vi.fn()
  const { unmount } = show(() => useUserEvents({ companyId: 'W', onJamRing, onJamUpdate }))
  connect()
  receive({ type: 'jam_ring', channel: 'user', company_id: 'W', anchor_id: 'T' })
  // Comes over the `company` channel, which the user listeners don't hear, so `onJamUpdate` stays
  // uncalled although its type fits.
  company('jam_update')
  expect(sent.filter(({ channel }) => channel === 'user')).toEqual([])
  unmount()
  // After unmounting the listener is gone, so this second ring leaves the count at 1.
  receive({ type: 'jam_ring', channel: 'user', company_id: 'W' })
  expect([onJamRing.mock.calls.length, onJamUpdate.mock.calls.length]).toEqual([1, 0])
})
