// @vitest-environment happy-dom
import { RoomContext } from '@livekit/components-react'
import { act, cleanup, render, screen } from '@testing-library/react'
import { ConnectionState, Room, RoomEvent } from 'livekit-client'
import { afterEach, expect, test } from 'vitest'
import { JamSpeakingBadge } from './speaking-badge'

afterEach(cleanup)

const show = () => {
  const room = new Room()
  render(
    <RoomContext value={room}>
      <JamSpeakingBadge />
    </RoomContext>,
  )
  return room
}

test('a call says so while its connection is lost', () => {
  const room = show()
  const turn = (state: ConnectionState) => act(() => void room.emit(RoomEvent.ConnectionStateChanged, state))
  turn(ConnectionState.SignalReconnecting)
  expect(screen.getByText('Reconnecting…')).toBeTruthy()
  turn(ConnectionState.Connected)
  expect(screen.queryByText('Reconnecting…')).toBeNull()
})

test('nobody speaks who has left', () => {
  const room = show()
  const gone = { identity: 'mina', name: 'Mina' } as never
  act(() => void room.emit(RoomEvent.ActiveSpeakersChanged, [room.localParticipant, gone]))
  expect(screen.getByText('You')).toBeTruthy()
})
