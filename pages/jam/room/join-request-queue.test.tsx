// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { type JamJoinRequest, jamsApi } from '@/core/endpoints/jams'
import { socketRegistry } from '@/core/realtime/realtime-socket'
import { showPage, user } from '@/workspace/testing'
import { JamJoinRequestQueue } from './join-request-queue'

// The socket registry and the spies outlive a single render, so they are reset here to keep one
// test from reaching into the next.
afterEach(() => {
  cleanup()
  socketRegistry.reset()
  vi.restoreAllMocks()
})

test('who has been let in does not come back with the answer to an earlier look', async () => {
  const guest: JamJoinRequest = { id: 'r', status: 'pending', guest_name: 'Gil' }
  let answerLate = (_requests: JamJoinRequest[]) => {}
  // Stays open until `answerLate` is called, which lets the test place the old answer after the
  // decision.
  const late = new Promise<JamJoinRequest[]>((resolve) => {
    answerLate = resolve
  })
  // The answers in order: the first look finds the guest, the second hangs, and each later one
  // finds nobody.
  vi.spyOn(jamsApi, 'listJoinRequests')
    .mockResolvedValueOnce([guest])
    .mockReturnValueOnce(late)
    .mockResolvedValue([])
  const decide = vi.spyOn(jamsApi, 'decideJoinRequest').mockResolvedValue(undefined)
  showPage(() => null, { screen: <JamJoinRequestQueue jamId="j" /> })
  const waiting = await screen.findByRole('button', { name: /Waiting/ })
  // The event makes the queue look again, which starts the hanging second request before the guest
  // is let in.
  user('jam_join_request', { jam_id: 'j' })
  act(() => waiting.click())
  // Meant for the one who stood there before.
  fireEvent.click(screen.getByRole('button', { name: 'Accept' }), { detail: 2 })
  // A click with `detail: 2` is the second press of a double click, which the list must swallow;
  // the plain click after it goes through.
  expect(decide).not.toHaveBeenCalled()
  act(() => screen.getByRole('button', { name: 'Accept' }).click())
  await waitFor(() => expect(screen.queryByText('Gil')).toBeNull())
  // The old answer still names the guest. It arrives only after the row has gone, and the button
  // must not return.
  await act(async () => answerLate([guest]))
  expect(screen.queryByRole('button', { name: /Waiting/ })).toBeNull()
})
