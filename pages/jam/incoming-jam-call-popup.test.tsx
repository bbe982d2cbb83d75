// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { Route, Routes } from 'react-router'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ownKey } from '@/core/accounts/user-key'
import { socketRegistry } from '@/core/realtime/realtime-socket'
import { playBackend, showPage } from '@/workspace/testing'
import { IncomingJamCallPopup } from './incoming-jam-call-popup'

/**
 * The user, "me", isn't among them, which is what makes the call an unanswered one. A later test
 * adds "me" to answer it.
 */
const participants = [{ user_id: 'b', name: 'Ben Stone', role: 'host' }]
const jam = { id: 'j', status: 'active', started_by: 'b', participants }

beforeEach(() => {
  // The faked clock also moves along with real time, so that findBy and waitFor can go on polling
  // between the explicit jumps.
  vi.useFakeTimers({ shouldAdvanceTime: true })
  vi.spyOn(window, 'close').mockReturnValue()
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue()
  vi.spyOn(HTMLMediaElement.prototype, 'pause').mockReturnValue()
})
afterEach(() => {
  // Unmounts first, while the faked clock and the mocks still stand, so that the page's own
  // cleanup meets the same surroundings it ran in.
  cleanup()
  socketRegistry.reset()
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

/**
 * Advances inside act, so that promises settled and state set by the timers have reached the page
 * before the test looks at it.
 */
const pass = (milliseconds: number) => act(() => vi.advanceTimersByTimeAsync(milliseconds))

/**
 * The answers of a test are spread last and can replace the default conversation. Each call
 * renders one ringing page, and written lists the requests that this page's backend has received.
 */
function ring(answers: Parameters<typeof playBackend>[0]) {
  const backend = playBackend({ 'GET /dms/d': { id: 'd', display_name: 'Ben Stone' }, ...answers })
  const page = (
    <Routes>
      <Route path="/jam/dms/:dmId/call" element={<IncomingJamCallPopup anchorType="dm" />} />
    </Routes>
  )
  return { ...backend, ...showPage(() => null, { path: '/jam/dms/d/call', screen: page }) }
}

test('an unanswered call is missed after 20 seconds, and its window closes', async () => {
  const { written } = ring({ 'GET /dms/d/jam': jam })
  await screen.findByText('Ben Stone is starting a jam')
  await pass(20_000)
  await screen.findByText('You missed a jam in Ben Stone.')
  await waitFor(() => expect(written()).toEqual(['POST /jams/j/missed']))
  // The notice of the missed call stays for a while: the window is still open here and closes
  // within the next 4 seconds.
  expect(window.close).not.toHaveBeenCalled()
  await pass(4000)
  await waitFor(() => expect(window.close).toHaveBeenCalledOnce())
})

test('a caller who hangs up is missed at the next look', async () => {
  // The answer is given as a function, so each request reads the current value. Changing the
  // variable is how the call changes on the service.
  let running: object | null = jam
  ring({ 'GET /dms/d/jam': () => running })
  await screen.findByText('Ben Stone is starting a jam')
  running = null
  // Long enough for the page to ask for the call again.
  await pass(3000)
  expect(await screen.findByText('Missed jam')).toBeTruthy()
})

test('a call that the user answers elsewhere rings here no longer, and is none that was missed', async () => {
  let running = jam
  const { written } = ring({ 'GET /dms/d/jam': () => running })
  await screen.findByText('Ben Stone is starting a jam')
  running = { ...jam, participants: [...participants, { user_id: 'me', name: 'Me', role: 'participant' }] }
  await pass(3000)
  await waitFor(() => expect(window.close).toHaveBeenCalledOnce())
  // Goes past the 20 seconds after which an unanswered call is reported as missed, to show that no
  // report follows.
  await pass(20_000)
  expect(written()).toEqual([])
})

test('declining waits for the service no longer than 1.5 seconds', async () => {
  const { written } = ring({ 'GET /dms/d/jam': jam })
  // Taken after ring, so this is the fetch that records requests. The decline still goes through
  // it and shows up in written, but the page gets a promise that never settles.
  const answer = fetch
  vi.stubGlobal('fetch', (url: string, init: RequestInit) => {
    const answered = answer(url, init)
    return url.endsWith('/decline') ? new Promise(() => {}) : answered
  })
  await screen.findByRole('button', { name: 'Decline' })
  act(() => void window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' })))
  // 1400 ms is just short of the limit, and the 100 ms that follow reach 1500, where the window
  // closes without an answer.
  await pass(1400)
  expect(window.close).not.toHaveBeenCalled()
  await pass(100)
  await waitFor(() => expect(window.close).toHaveBeenCalledOnce())
  expect(written()).toEqual(['POST /jams/j/decline'])
})

test('who declines in one window hears it ring in no other, and has missed nothing', async () => {
  ring({ 'GET /dms/d/jam': jam })
  fireEvent.click(await screen.findByRole('button', { name: 'Decline' }))
  const key = ownKey('orvel.answered-jam')
  // Read right after the click, so the page has to store its answer at once and not only when the
  // service has replied.
  const newValue = localStorage.getItem(key)
  await waitFor(() => expect(window.close).toHaveBeenCalledOnce())
  // Ends the first window, so that the second one is the only page to hear the event.
  cleanup()

  const { written } = ring({ 'GET /dms/d/jam': jam })
  await screen.findByRole('button', { name: 'Decline' })
  // A browser sends storage events only to other documents, so the test passes the first window's
  // entry on by hand.
  act(() => void dispatchEvent(new StorageEvent('storage', { key, newValue })))
  // The mock has kept the first window's call, so two means one for each window.
  expect(window.close).toHaveBeenCalledTimes(2)
  await pass(20_000)
  // The decline went to the first backend; this list belongs to the second window alone.
  expect(written()).toEqual([])
})

test('on the desktop the same page goes on into the call, and nothing of the ringing stays', async () => {
  const { written, unmount } = ring({ 'GET /dms/d/jam': jam })
  await screen.findByRole('button', { name: 'Accept' })
  unmount()
  // Well past the 20 seconds of ringing: a timer that survived the unmount would have reported a
  // missed call or closed the window by now.
  await pass(30_000)
  expect(written()).toEqual([])
  expect(window.close).not.toHaveBeenCalled()
})
