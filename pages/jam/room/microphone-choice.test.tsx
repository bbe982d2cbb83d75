// @vitest-environment happy-dom
import { RoomContext } from '@livekit/components-react'
import { cleanup, render, renderHook } from '@testing-library/react'
import { Room, RoomEvent, Track } from 'livekit-client'
import { afterEach, expect, test } from 'vitest'
import { MuteMemory, useMicrophoneChoice } from './microphone-choice'

afterEach(cleanup)

const joinsWithMicrophone = () => {
  const { result, unmount } = renderHook(() => useMicrophoneChoice())
  unmount()
  return result.current !== false
}

test('who has muted themselves comes back muted', () => {
  const room = new Room()
  render(
    <RoomContext value={room}>
      <MuteMemory />
    </RoomContext>,
  )
  const microphone = (isMuted: boolean) => ({ source: Track.Source.Microphone, isMuted }) as never
  room.emit(RoomEvent.LocalTrackPublished, microphone(false), room.localParticipant)
  expect(joinsWithMicrophone()).toBe(true)
  room.emit(RoomEvent.TrackMuted, microphone(true), room.localParticipant)
  expect(joinsWithMicrophone()).toBe(false)
  room.emit(RoomEvent.TrackUnmuted, microphone(false), room.localParticipant)
  expect(joinsWithMicrophone()).toBe(true)
})
