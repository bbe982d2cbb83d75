import { useConnectionState } from '@livekit/components-react'
import { ConnectionState } from 'livekit-client'

/** Whether the call's connection is lost for now, so that nobody may hear the user. */
export function useIsReconnecting(): boolean {
  const state = useConnectionState()
  return state === ConnectionState.Reconnecting || state === ConnectionState.SignalReconnecting
}
