// @vitest-environment happy-dom
import { RoomContext } from '@livekit/components-react'
import { act, cleanup, render, screen } from '@testing-library/react'
import { ConnectionState, Room, RoomEvent } from 'livekit-client'
import { afterEach, expect, test, vi } from 'vitest'
import { JamSpeakingBadge } from './speaking-badge'

// One test runs on fake timers. The real ones come back here even when it fails, so the next test
// doesn't start with a stopped clock.
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

/**
 * The room never connects. It is returned so that a test can emit on it the events to which the
 * badge listens.
 */
const show = () => {
  const room = new Room()
  render(
    <RoomContext value={room}>
      <JamSpeakingBadge />
    </RoomContext>,
  )
  return room
}

/**
 * Only the event is emitted, inside act, so that React has rendered the new state before the next
 * assertion.
 */
const turn = (room: Room, state: ConnectionState) =>
  act(() => void room.emit(RoomEvent.ConnectionStateChanged, state))

test('a call says so until it is connected, and while its connection is lost', () => {
  const room = show()
  expect(screen.getByText('Connecting…')).toBeTruthy()
  turn(room, ConnectionState.SignalReconnecting)
  expect(screen.getByText('Reconnecting…')).toBeTruthy()
  turn(room, ConnectionState.Connected)
  // Without its first letter the pattern matches both 'Connecting…' and 'Reconnecting…'.
  expect(screen.queryByText(/onnecting…/)).toBeNull()
})

test('a call says within five seconds that nothing comes from its media room', async () => {
  vi.useFakeTimers()
  let bytesReceived = 0
  // The closure reads bytesReceived anew at each call, so raising the variable is all it takes to
  // let data arrive.
  const publisher = { getStats: async () => new Map([['pair', { type: 'candidate-pair', bytesReceived }]]) }
  const room = show()
  Object.assign(room, { engine: { pcManager: { publisher } } })
  turn(room, ConnectionState.Connected)
  const wait = (seconds: number) => act(() => vi.advanceTimersByTimeAsync(seconds * 1000))
  // Nine seconds are longer than the limit, but one more byte each second is enough to count as
  // alive.
  for (let second = 0; second < 9; second++) {
    bytesReceived += 1
    await wait(1)
  }
  expect(screen.queryByText('Reconnecting…')).toBeNull()
  await wait(5)
  expect(screen.getByText('Reconnecting…')).toBeTruthy()
  bytesReceived += 1
  await wait(1)
  expect(screen.queryByText('Reconnecting…')).toBeNull()
})

test('nobody speaks who has left', () => {
  const room = show()
  turn(room, ConnectionState.Connected)
  // Mina was never added to the room's participants. If she were counted, the badge would read '2
  // speaking'.
  const gone = { identity: 'mina', name: 'Mina' } as never
  act(() => void room.emit(RoomEvent.ActiveSpeakersChanged, [room.localParticipant, gone]))
  expect(screen.getByText('You')).toBeTruthy()
})
