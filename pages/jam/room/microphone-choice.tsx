/** How the microphone is when the user joins a call. Who has muted themselves is not heard again for coming back. */
import { usePersistentUserChoices, useRoomContext } from '@livekit/components-react'
import { type Participant, RoomEvent, Track, type TrackPublication } from 'livekit-client'
import { useEffect, useMemo, useState } from 'react'
import { readStored, writeStored } from '@/core/page-storage'

/** Kept as long as the window: through a reload, and a connection that was lost. */
const STORAGE_KEY = 'lk-jam-muted'

/** Off, or the one that they have chosen before. */
export function useMicrophoneChoice(): boolean | { deviceId: string } {
  const { userChoices } = usePersistentUserChoices({ preventSave: true })
  const { audioEnabled, audioDeviceId: deviceId } = userChoices
  const [wasMuted] = useState(() => readStored('sessionStorage', STORAGE_KEY) === '1')
  const isOn = audioEnabled && !wasMuted
  return useMemo(() => isOn && (deviceId ? { deviceId } : true), [isOn, deviceId])
}

/** To be shown within the call. Who speaks in one call isn't heard in another one that is still open. */
export function OwnMicrophone({ jamId }: { jamId: string }) {
  const room = useRoomContext()
  useEffect(() => {
    const channel = new BroadcastChannel('orvel-jam-microphone')
    const note = ({ source, isMuted }: TrackPublication, { isLocal }: Participant) => {
      if (!isLocal || source !== Track.Source.Microphone) return
      writeStored('sessionStorage', STORAGE_KEY, isMuted ? '1' : null)
      // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a channel has only one origin
      if (!isMuted) channel.postMessage(jamId)
    }
    channel.addEventListener('message', ({ data: spokenIn }) => {
      if (spokenIn !== jamId) void room.localParticipant.setMicrophoneEnabled(false)
    })
    const events = [RoomEvent.TrackMuted, RoomEvent.TrackUnmuted, RoomEvent.LocalTrackPublished] as const
    for (const event of events) room.on(event, note)
    return () => {
      channel.close()
      for (const event of events) room.off(event, note)
    }
  }, [room, jamId])
  return null
}
