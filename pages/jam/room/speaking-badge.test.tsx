// @vitest-environment happy-dom
import { RoomContext } from '@livekit/components-react'
import { act, cleanup, render, screen } from '@testing-library/react'
import { ConnectionState, Room, RoomEvent } from 'livekit-client'
import { afterEach, expect, test } from 'vitest'
import { JamSpeakingBadge } from './speaking-badge'

afterEach(cleanup)

test('a call says so while its connection is lost', () => {
  const room = new Room()
  render(
    <RoomContext value={room}>
      <JamSpeakingBadge />
    </RoomContext>,
  )
  const turn = (state: ConnectionState) => act(() => void room.emit(RoomEvent.ConnectionStateChanged, state))
  turn(ConnectionState.SignalReconnecting)
  expect(screen.getByText('Reconnecting…')).toBeTruthy()
  turn(ConnectionState.Connected)
  expect(screen.queryByText('Reconnecting…')).toBeNull()
})
