// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { DisconnectReason } from 'livekit-client'
import { Route, Routes } from 'react-router'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { AuthContext, type AuthContextValue } from '@/core/accounts/auth-provider'
import { queryClient } from '@/core/query/query-cache'
import { socketRegistry } from '@/core/realtime/realtime-socket'
import type { CurrentUser } from '@/core/records'
import { ThemeModeProvider } from '@/core/theme/theme-mode'
import { playBackend, refuse, showPage, user } from '@/workspace/testing'
import { JamLinkPage } from './jam-link-page'
import type { JamRoom } from './room/jam-room'

type RoomProps = Parameters<typeof JamRoom>[0]
/**
 * The props of the latest render of the room. Tests call its callbacks to play what the real room
 * would report.
 */
let room: RoomProps | undefined
// Vitest lifts this call above the imports. That works because the factory touches `room` during a
// render, long after the variable exists.
vi.mock('./room/jam-room', () => ({
  JamRoom: (props: RoomProps) => {
    room = props
    return 'In the room'
  },
}))

beforeEach(() => {
  // The faked clock moves along with real time, so findBy and waitFor still get their turns, and a
  // test may also jump ahead.
  vi.useFakeTimers({ shouldAdvanceTime: true })
})
// Unmounts first, so that no page is left to react while its stores are emptied. The guest's
// details, the cached queries and the sockets outlive a test and would otherwise leak into the
// next one.
afterEach(() => {
  cleanup()
  localStorage.removeItem('orvel_jam_guest')
  queryClient.removeQueries()
  socketRegistry.reset()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * Opens the link page at the token 'secret'. The second route shows a plain text, which makes a
 * redirect into the call's window visible. The account is there even when `isAuthenticated` is
 * false, so that flag alone decides between member and guest.
 */
function open(isAuthenticated: boolean, props: Parameters<typeof JamLinkPage>[0] = {}) {
  const auth = {
    isAuthenticated,
    isLoading: false,
    activeWorkspaceId: 'W',
    dbUser: { id: 'me', name: 'Yara', email: 'yara@x.example' } as CurrentUser,
  }
  const page = (
    <AuthContext value={auth as AuthContextValue}>
      <ThemeModeProvider>
        <Routes>
          <Route path="/j/:token" element={<JamLinkPage {...props} />} />
          <Route path="/jam/dms/:id" element="The call's own window" />
        </Routes>
      </ThemeModeProvider>
    </AuthContext>
  )
  return showPage(() => null, { path: '/j/secret', screen: page })
}

/**
 * Waits for the button to be enabled as well as present, since a click on a disabled button does
 * nothing and the test would hang at its next step.
 */
const press = async (name: string) => {
  const button = await screen.findByRole('button', { name })
  await waitFor(() => expect((button as HTMLButtonElement).disabled).toBe(false))
  act(() => button.click())
}

const livekit = { url: 'u', token: 't' }
/**
 * By default a running call whose link was opened by somebody who isn't a member. The tests spread
 * it and change one field at a time.
 */
const link = { jam_id: 'j', status: 'active', is_member: false, anchor_type: 'dm', anchor_id: 'd' }

// The first row goes to /jam/dms/d, built from the anchor of the link. The refusals differ on
// purpose: a 404 is an answer about the link, while 503 and 429 say nothing about it and must not
// be shown as a missing one.
test.each([
  [{ ...link, is_member: true }, "The call's own window"],
  [{ ...link, status: 'ended' }, 'This jam has already ended.'],
  [link, "You're not a member of this conversation. Ask the host to admit you."],
  [refuse(404, {}), 'Link not found'],
  [refuse(503, {}), "Couldn't reach the jam. Please try again."],
  [refuse(429, {}), "Couldn't reach the jam. Please try again."],
])('a link leads members to where they belong %#', async (answer, shown) => {
  playBackend({ 'GET /jams/link/secret': answer })
  open(true)
  expect(await screen.findByText(shown)).toBeTruthy()
})

test('a member who was let in joins once, and leaves', async () => {
  // `written` lists what was posted; the lookup of the link, a GET, doesn't appear in it.
  const { written } = playBackend({
    'GET /jams/link/secret': link,
    'POST /jams/j/join-requests': { id: 'r', status: 'pending' },
    'POST /jams/j/join': { jam: { id: 'j', participants: [] }, livekit },
  })
  open(true)
  await press('Request to join')
  await screen.findByText('Your request has been sent')
  // A decision about another request must pass unnoticed. If it were taken for 'r', the denial
  // would come first and the room would not open.
  user('jam_join_request', { jam_id: 'j', request_id: 'of another', status: 'denied' })
  user('jam_join_request', { jam_id: 'j', request_id: 'r', status: 'admitted' })
  await screen.findByText('In the room')
  // Leaving makes the room report its own disconnect right after. The two together must send one
  // leave, which the exact list below checks.
  act(() => room?.onLeave?.())
  act(() => room?.onDisconnected?.(DisconnectReason.CLIENT_INITIATED))
  await screen.findByText('You left the jam. You can ask to join again.')
  await waitFor(() =>
    expect(written()).toEqual(['POST /jams/j/join-requests', 'POST /jams/j/join {}', 'POST /jams/j/leave']),
  )
})

// The member is let in with a media address but no token, the guest with no media details at all.
// Neither may reach the room, and both must be able to ask again.
test.each([
  ['member', true, "Couldn't reach the jam. Please try again."],
  ['guest', false, 'This jam may have ended. Please try again.'],
])('a %s who was let in into a call without a media room can ask again', async (_who, isMember, shown) => {
  // Details kept from an earlier visit, so the guest can press the button without filling in the
  // form.
  localStorage.setItem('orvel_jam_guest', JSON.stringify({ name: 'Ann', email: 'ann@x.example' }))
  playBackend({
    'GET /jams/link/secret': link,
    'POST /jams/j/join-requests': { id: 'r', status: 'admitted' },
    'POST /jams/j/join': { jam: { id: 'j' }, livekit: { url: 'u' } },
    'POST /public/jams/link/secret/requests': { request_id: 'g', status: 'admitted' },
    'POST /public/jams/link/secret/requests/g/token': { jam_id: 'j' },
  })
  open(isMember)
  await press('Request to join')
  await screen.findByText(shown)
  expect(screen.getByRole('button', { name: 'Ask again' })).toBeTruthy()
})

test('a guest gives a name and an address, waits, and may be refused', async () => {
  // The route for the GET is a function and reads this variable at each poll; changing it is how
  // the host decides. The POST keeps the 'pending' it was given here.
  let status = 'pending'
  const { written } = playBackend({
    'POST /public/jams/link/secret/requests': { request_id: 'g', status },
    'GET /public/jams/link/secret/requests/g': () => ({ request_id: 'g', status }),
    'POST /public/jams/link/secret/requests/g/token': { jam_id: 'j', livekit },
  })
  open(false)
  fireEvent.change(screen.getByLabelText('Name'), { target: { value: ' Ann ' } })
  fireEvent.change(screen.getByLabelText('Email'), { target: { value: 'ann@' } })
  // An address still being typed isn't called wrong; the complaint comes once the field is left.
  expect(screen.queryByText('Enter a valid email address.')).toBeNull()
  fireEvent.blur(screen.getByLabelText('Email'))
  await screen.findByText('Enter a valid email address.')
  fireEvent.change(screen.getByLabelText('Email'), { target: { value: 'ann@x.example' } })
  await press('Request to join')
  await screen.findByText('Waiting to be admitted')
  status = 'denied'
  await screen.findByText('Request again')
  // Set back before the second request, or the next poll would bring the old denial again.
  status = 'pending'
  await press('Request again')
  await screen.findByText('Waiting to be admitted')
  status = 'admitted'
  await screen.findByText('In the room')
  expect(room?.join.jam).toMatchObject({ id: 'j', company_id: '', join_token: 'secret' })
  // The typed ' Ann ' arrives trimmed.
  expect(written()[0]).toBe('POST /public/jams/link/secret/requests {"name":"Ann","email":"ann@x.example"}')
  // Two requests and one token: the polls are reads and don't count.
  expect(written()).toHaveLength(3)
  act(() => room?.onDisconnected?.(DisconnectReason.ROOM_DELETED))
  await screen.findByText('This jam has already ended.')
})

test('somebody of another workspace asks as who they are, and the device keeps nothing of it', async () => {
  const { written } = playBackend({
    'POST /public/jams/link/secret/requests': { request_id: 'g', status: 'pending' },
    'GET /public/jams/link/secret/requests/g': { request_id: 'g', status: 'pending' },
  })
  open(true, { isGuest: true })
  await press('Request to join')
  await screen.findByText('Waiting to be admitted')
  // The name and address come from the account, without a form. The check below matters because a
  // stored guest would greet whoever uses the device next.
  expect(written()).toEqual([
    'POST /public/jams/link/secret/requests {"name":"Yara","email":"yara@x.example"}',
  ])
  expect(localStorage.getItem('orvel_jam_guest')).toBeNull()
})

test('nobody waits on at a link that was withdrawn', async () => {
  localStorage.setItem('orvel_jam_guest', JSON.stringify({ name: 'Ann', email: 'ann@x.example' }))
  // refuse() gives a handler, and the route calls whichever one is set at the time of the poll.
  let answer = refuse(503, {})
  playBackend({
    'POST /public/jams/link/secret/requests': { request_id: 'g', status: 'pending' },
    'GET /public/jams/link/secret/requests/g': () => answer(),
  })
  open(false)
  await press('Request to join')
  await screen.findByText('Waiting to be admitted')
  // Seven seconds of a service that can't answer must not end the waiting. The 404 afterwards is
  // an answer, and does.
  await act(() => vi.advanceTimersByTimeAsync(7000))
  expect(screen.getByText('Waiting to be admitted')).toBeTruthy()
  answer = refuse(404, {})
  await screen.findByText('This jam may have ended. Please try again.')
})
