// @vitest-environment happy-dom
import { RoomContext } from '@livekit/components-react'
import { cleanup, render, renderHook, waitFor } from '@testing-library/react'
import { Room, RoomEvent, Track } from 'livekit-client'
import { afterEach, expect, test, vi } from 'vitest'
import { OwnMicrophone, useMicrophoneChoice } from './microphone-choice'

// Unmounts what each test rendered, so the rooms of one test are no longer listening on the
// channel during the next.
afterEach(cleanup)

/**
 * Mounts the hook afresh on each call, because the stored mute is read only for the initial state
 * and a hook that stays mounted would keep its first answer. The result is false, true or an
 * object with a device, so whatever isn't false counts as joining with the microphone.
 */
const joinsWithMicrophone = () => {
  const { result, unmount } = renderHook(() => useMicrophoneChoice())
  unmount()
  return result.current !== false
}

const enter = (jamId: string) => {
  const room = new Room()
  // Records the call instead of carrying it out, as this room is never connected.
  const mute = vi.spyOn(room.localParticipant, 'setMicrophoneEnabled').mockResolvedValue(undefined)
  render(
    <RoomContext value={room}>
      <OwnMicrophone jamId={jamId} />
    </RoomContext>,
  )
  const turn = (event: RoomEvent.TrackMuted | RoomEvent.TrackUnmuted | RoomEvent.LocalTrackPublished) => {
    const isMuted = event === RoomEvent.TrackMuted
    room.emit(event, { source: Track.Source.Microphone, isMuted } as never, room.localParticipant)
  }
  return { turn, mute }
}

test('who has muted themselves comes back muted', () => {
  const { turn } = enter('j')
  turn(RoomEvent.LocalTrackPublished)
  expect(joinsWithMicrophone()).toBe(true)
  turn(RoomEvent.TrackMuted)
  expect(joinsWithMicrophone()).toBe(false)
  turn(RoomEvent.TrackUnmuted)
  expect(joinsWithMicrophone()).toBe(true)
})

test('who speaks in one call is not heard in another', async () => {
  // The three rooms share one channel, so the message of the third reaches both others: the first
  // has another jam id and mutes, while the one with the same id ignores it.
  const [first, sameCall, second] = [enter('first'), enter('second'), enter('second')]
  second.turn(RoomEvent.LocalTrackPublished)
  await waitFor(() => expect(first.mute).toHaveBeenCalledExactlyOnceWith(false))
  expect(sameCall.mute).not.toHaveBeenCalled()
})
