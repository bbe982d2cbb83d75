// @vitest-environment happy-dom
import { act, cleanup, screen, waitFor } from '@testing-library/react'
import { DisconnectReason } from 'livekit-client'
import { Route, Routes } from 'react-router'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { authState } from '@/core/accounts/auth-state'
import { jamsApi } from '@/core/endpoints/jams'
import { socketRegistry } from '@/core/realtime/realtime-socket'
import { ThemeModeProvider } from '@/core/theme/theme-mode'
import { company, connect, playBackend, showPage, user } from '@/workspace/testing'
import { JamPopupPage } from './jam-popup-page'
import type { JamRoom } from './room/jam-room'

type RoomProps = Parameters<typeof JamRoom>[0]

/** What the page has handed to the room that shows. */
let room: RoomProps | undefined
// Replaces the media room by a line of text and keeps its props, so a test can find out that the
// room shows and then play its callbacks.
vi.mock('./room/jam-room', () => ({
  JamRoom: (props: RoomProps) => {
    room = props
    return 'In the room'
  },
}))

/**
 * Started by 'me' and with nobody in it yet. Tests that need somebody in the call spread it and
 * add participants.
 */
const jam = {
  id: 'j',
  status: 'active',
  started_by: 'me',
  anchor_type: 'topic',
  anchor_id: 't',
  participants: [],
}
/**
 * Two answers that most tests combine: the topic has no call at first, so the page joins without a
 * question, and the join names a media room.
 */
const joined = { 'POST /topics/t/jam': { jam, livekit: { url: 'u', token: 't' } } }
const nobody = { 'GET /topics/t/jam': null }

beforeEach(() => {
  // Keeps the test's window open when the page closes it, and records the call.
  vi.spyOn(window, 'close').mockReturnValue()
  // The history state outlives a page, and a test below reads it, so each test begins with an
  // empty one.
  history.replaceState(null, '')
})
// Unmounts while the mocks still hold, so that whatever the page does on its way out meets them
// and not the real functions.
afterEach(() => {
  cleanup()
  socketRegistry.reset()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const open = () => {
  const page = (
    <ThemeModeProvider>
      <Routes>
        <Route path="/jam/topics/:topicId" element={<JamPopupPage anchorType="topic" />} />
      </Routes>
    </ThemeModeProvider>
  )
  // The second id of the signed-in user matters further down, where a participant 'z-1' has to be
  // recognised as the same person.
  return showPage(() => null, { path: '/jam/topics/t', me: { zitadel_user_id: 'z-1' }, screen: page })
}

/**
 * Sends the event a browser fires when a page goes away, without unmounting anything.
 */
const closePage = () => act(() => void window.dispatchEvent(new Event('pagehide')))
const ended = { jam_id: 'j', anchor_type: 'topic', anchor_id: 't', status: 'ended' }

// Each row gives a way out, what it may write after the join, and the text that follows. The
// window closes in every row afterwards, so a way out that has already sent its leave must not
// send another. A call ended by others, and a second connection under the same identity, must send
// no leave at all.
test.each<[how: string, exit: () => unknown, left: string[], shown: string | null]>([
  ['leaves', () => room?.onLeave?.(), ['POST /jams/j/leave'], 'You left the jam'],
  ['closes the window', () => {}, ['POST /jams/j/leave'], null],
  ['ends the call', () => room?.onEndCall?.(), ['POST /jams/j/end'], 'You ended the jam for everyone.'],
  ['sees others end it', () => company('jam_update', ended), [], 'This jam has already ended.'],
  ['is sent away', () => room?.onDisconnected?.(DisconnectReason.DUPLICATE_IDENTITY), [], null],
])('who %s leaves once', async (_how, exit, left, shown) => {
  const { written } = playBackend({ ...joined, ...nobody })
  open()
  await screen.findByText('In the room')
  await act(async () => void exit())
  if (shown) await screen.findByText(shown)
  closePage()
  // The first entry is the join itself, which is cut off. For 'leaves' the rest must be the one
  // leave, although the page has gone away since.
  await waitFor(() => expect(written().slice(1)).toEqual(left))
})

test.each<[string, Parameters<typeof authState.setState>[0]]>([
  ['is signed out', { hasStoredSession: false, activeAccountSessionId: 'me' }],
  ['gives way to another one', { activeAccountSessionId: 'you' }],
  ['goes to another workspace', { activeWorkspaceId: 'other' }],
])('the window closes when its account %s', async (_, change) => {
  playBackend({ ...joined, ...nobody })
  // Set before the page opens, so that the change below is the first one it sees.
  authState.setState({ hasStoredSession: true, activeAccountSessionId: 'me' })
  open()
  await screen.findByText('In the room')
  // Shows that the closing further down comes from the change of account and not from the opening.
  expect(window.close).not.toHaveBeenCalled()
  act(() => authState.setState(change))
  expect(window.close).toHaveBeenCalled()
})

// As window.close is mocked, the page stays after leaving. Unmounting and opening it again then
// acts like a reload of that window.
test('a window in which a call has ended joins again only when it is told to', async () => {
  const { written } = playBackend({ ...joined, ...nobody })
  open()
  await screen.findByText('In the room')
  act(() => room?.onLeave?.())
  await screen.findByText('You left the jam')
  await waitFor(() => expect(window.close).toHaveBeenCalled())
  cleanup()

  open()
  const rejoin = await screen.findByRole('button', { name: 'Rejoin' })
  // The join and the leave from before: opening the page again has posted nothing yet.
  expect(written()).toHaveLength(2)
  act(() => rejoin.click())
  await screen.findByText('In the room')
  // Rejoining also clears what the history kept, or another reload would ask again in the middle
  // of a call.
  expect(history.state).toEqual({})
})

// Holds back the answer to the leave until the user is in the call again. What follows a leave,
// such as closing the window, must then not hit the new stay.
test('who joins again before the service knows that they have left stays in the call', async () => {
  let answerLate = () => {}
  const late = new Promise<void>((resolve) => {
    answerLate = resolve
  })
  let running: object | null = null
  playBackend({ ...joined, 'GET /topics/t/jam': () => running })
  vi.spyOn(jamsApi, 'leave').mockReturnValue(late)
  open()
  await screen.findByText('In the room')
  act(() => room?.onLeave?.())
  act(() => screen.getByRole('button', { name: 'Rejoin' }).click())
  await screen.findByText('In the room')
  // By the time the late answer arrives, the service already lists the user from the second join.
  running = { ...jam, participants: [{ user_id: 'me' }] }
  await act(async () => answerLate())
  // Waits until the fresh list of participants has reached the room. Checked earlier, the window
  // might still have been about to close.
  await waitFor(() => expect(room?.participants).toHaveLength(1))
  expect(window.close).not.toHaveBeenCalled()
})

test('a call whose media room nobody names could not start, and is tried again', async () => {
  // A call without media details at first. The route reads the variable at each request, so the
  // second try gets the complete answer.
  let answer: object = { jam }
  playBackend({ ...nobody, 'POST /topics/t/jam': () => answer })
  open()
  const retry = await screen.findByRole('button', { name: 'Try again' })
  expect(screen.getByText('Could not start jam')).toBeTruthy()
  answer = joined['POST /topics/t/jam']
  act(() => retry.click())
  await screen.findByText('In the room')
})

test('who is in the call elsewhere is asked first, and stays there when they cancel', async () => {
  // The participant carries the user's other id, 'z-1', and must still be recognised as them.
  const elsewhere = { ...jam, participants: [{ user_id: 'z-1' }] }
  const { written } = playBackend({ ...joined, 'GET /topics/t/jam': elsewhere })
  open()
  await screen.findByText("You're already in this meeting.")
  // The page goes away while the question is still open. It hasn't joined, so it must not send a
  // leave, which would take the user out of the call in the other place; the list at the end holds
  // nothing but the join.
  closePage()
  act(() => screen.getByRole('button', { name: 'Switch here' }).click())
  await screen.findByText('In the room')
  expect(written()).toEqual(['POST /topics/t/jam {"video":false}'])
})

test('a lost connection can be taken up again, in the call that runs by then', async () => {
  const { sent } = playBackend({ ...joined, ...nobody })
  open()
  await screen.findByText('In the room')
  // An unknown reason counts as a lost connection, which can be taken up again, unlike the
  // duplicate identity above.
  act(() => room?.onDisconnected?.(DisconnectReason.UNKNOWN_REASON))
  act(() => screen.getByRole('button', { name: 'Reconnect' }).click())
  expect(screen.queryByText('In the room')).toBeNull()
  await screen.findByText('In the room')
  // Reconnecting joins once more instead of reusing the old media details.
  expect(sent.filter((call) => call.startsWith('POST /topics/t/jam'))).toHaveLength(2)
  expect(window.close).not.toHaveBeenCalled()
  // The refusal of another call must not show here. The second one is about this call, and its
  // blank name becomes 'A teammate'.
  user('jam_declined', { jam_id: 'other', declined_by: 'b', declined_by_name: 'Ben' })
  user('jam_declined', { jam_id: 'j', declined_by: 'a', declined_by_name: ' ' })
  expect(screen.getByText('A teammate declined the jam')).toBeTruthy()
  expect(screen.queryByText('Ben declined the jam')).toBeNull()
})

test('who was cut off while the call ended is told so when the connection is back', async () => {
  playBackend({ ...joined, ...nobody })
  // Connected before the page opens, so that there is a connection to lose.
  const connection = connect()
  open()
  await screen.findByText('In the room')
  act(() => room?.onDisconnected?.(DisconnectReason.UNKNOWN_REASON))
  await screen.findByRole('button', { name: 'Reconnect' })
  // No event about the end is sent in this test. The page has to find out by itself after the
  // second connect, when the service answers that no call runs in the topic.
  connection.lose()
  connect()
  await screen.findByText('This jam has already ended.')
  expect(window.close).not.toHaveBeenCalled()
})

test('a call has ended for everyone also where the answer to that was lost', async () => {
  playBackend({
    ...joined,
    ...nobody,
    'POST /jams/j/end': () => {
      // The news of the end overtakes the failing answer. Taken alone it would show 'This jam has
      // already ended.', as in the table above, but whoever ended the call has to read that they
      // did.
      company('jam_update', ended)
      return new Response(null, { status: 504 })
    },
  })
  open()
  await screen.findByText('In the room')
  await act(async () => room?.onEndCall?.())
  expect(await screen.findByText('You ended the jam for everyone.')).toBeTruthy()
})
