// @vitest-environment happy-dom
import { cleanup } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { socketRegistry } from '@/core/realtime/realtime-socket'
import { forgetJamCallWindow } from '@/jam/call-windows'
import { company, showPage, user } from '@/workspace/testing'
import { useCallEvents } from './use-call-events'

// The cases share the topic 'c', and a window that is open for it stops further rings, so it has
// to be forgotten between them.
afterEach(() => {
  cleanup()
  socketRegistry.reset()
  forgetJamCallWindow('topic', 'c')
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const secondsAgo = (seconds: number) => new Date(Date.now() - seconds * 1000).toISOString()
/**
 * An active call that somebody else began on a topic. Each case overrides just the fields that it
 * is about.
 */
const call = { anchor_type: 'topic', anchor_id: 'c', status: 'active', started_by: 'you', participants: [] }

// The number is how many windows open. A call from one second ago rings and one from 40 seconds
// ago doesn't. Null in place of the participants, or among them, must not stop the ring.
test.each([
  ['of somebody else', {}, 1],
  ['of which nobody is listed', { participants: null }, 1],
  ['with somebody of whom nothing is told', { participants: [null, { user_id: 'you' }] }, 1],
  ['that the user began', { started_by: 'me' }, 0],
  ['that the user has left', { left_by: 'me' }, 0],
  ['that the user began, by another of their ids', { started_by: 'z-1' }, 0],
  ['that the user is in', { participants: [{ user_id: 'me' }] }, 0],
  ['that has ended', { status: 'ended' }, 0],
  ['that began long ago', { started_at: secondsAgo(40) }, 0],
  ['of nothing that rings', { anchor_type: 'thread' }, 0],
])('a call %s rings %#', (name, fields, times) => {
  const open = vi.spyOn(window, 'open').mockReturnValue({ closed: false, focus: () => {} } as Window)
  showPage(useCallEvents, { me: { zitadel_user_id: 'z-1' } })
  const frame = { ...call, jam_id: name, started_at: secondsAgo(1), ...fields }
  company('jam_update', frame)
  // The same frame arrives on the company's and the user's channel, and still may open one window
  // at the most.
  user('jam_update', frame)
  expect(open).toHaveBeenCalledTimes(times)
})

test('somebody can ring again, unless the window is open; the desktop tells when it is closed', () => {
  let close: (kind: 'topic', id: string) => void = () => {}
  const openJamCallWindow = vi.fn()
  vi.stubGlobal('desktopBridge', {
    openJamCallWindow,
    onJamCallWindowClosed: (listener: typeof close) => {
      // Keeps the hook's listener, so that the test can report a closed window by hand.
      close = listener
      return () => {}
    },
  })
  // Set before the ring, because the session is handed to the desktop as the third argument.
  sessionStorage.setItem('orvel_active_auth_session', 'me')
  showPage(useCallEvents)
  user('jam_ring', call)
  // This one opens nothing, as the window from the first ring still counts as open.
  user('jam_ring', call)
  // The window rings for whomever the page shows.
  expect(openJamCallWindow.mock.calls).toEqual([['topic', 'c', 'orvel_active_auth_session=me']])
  close('topic', 'c')
  user('jam_ring', call)
  expect(openJamCallWindow).toHaveBeenCalledTimes(2)
})
