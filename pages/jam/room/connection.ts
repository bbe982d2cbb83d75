import { useConnectionState, useRoomContext } from '@livekit/components-react'
import { ConnectionState } from 'livekit-client'
import { useRef, useState } from 'react'
import { useAsyncInterval } from '@/core/clock'

const LOOK_MS = 1000
/** While the line stands, the media room answers at least every 2.5 seconds. */
const MOST_SILENCE_MS = 4000

/** Whether the media room is silent. The media kit itself notices that only after 10 to 20 seconds. */
function useIsSilent(isConnected: boolean): boolean {
  const room = useRoomContext()
  const [isSilent, setSilent] = useState(false)
  const heard = useRef({ count: 0, time: 0 })
  const look = async () => {
    const { publisher, subscriber } = room.engine?.pcManager ?? {}
    let count = 0
    for (const transport of [publisher, subscriber])
      (await transport?.getStats())?.forEach((report: RTCStats & Partial<RTCIceCandidatePairStats>) => {
        if (report.type === 'candidate-pair')
          count += (report.bytesReceived ?? 0) + (report.responsesReceived ?? 0)
      })
    const now = Date.now()
    if (count !== heard.current.count) heard.current = { count, time: now }
    setSilent(now - heard.current.time > MOST_SILENCE_MS)
  }
  useAsyncInterval(look, LOOK_MS, { enabled: isConnected, runInBackground: true })
  return isConnected && isSilent
}

/** Whether the call's connection is lost for now, so that nobody may hear the user. */
export function useIsReconnecting(): boolean {
  const state = useConnectionState()
  const isSilent = useIsSilent(state === ConnectionState.Connected)
  return isSilent || state === ConnectionState.Reconnecting || state === ConnectionState.SignalReconnecting
}

/** Whether the user isn't in the call yet. Who has lost it for good sees no call any more. */
export function useIsConnecting(): boolean {
  const state = useConnectionState()
  return state === ConnectionState.Connecting || state === ConnectionState.Disconnected
}
