/** A live call: the connection to its media room, and within it everything that shows or steers the call. */
import {
  LiveKitRoom,
  RoomAudioRenderer,
  setLogLevel,
  usePersistentUserChoices,
} from '@livekit/components-react'
import type { DisconnectReason } from 'livekit-client'
import { useCallback, useMemo } from 'react'
import { isDesktopApp, isMacDesktopApp } from '@/core/desktop/bridge'
import type { JamJoinSession } from '@/core/endpoints/jams'
import type { JamParticipant } from '@/core/records'
import { useLatest } from '@/core/use-latest'
import { cn } from '@/ui/cn'
import { JamCallHeader } from './call-header'
import { JamControlBar } from './control-bar'
import { JamEnableAudioButton } from './enable-audio-button'
import { JamErrorBar } from './error-bar'
import { JamNoiseSuppressionProvider } from './noise-suppression'
import { JamParticipantDirectoryProvider } from './participant-directory'
import { JamPopupCallLayout } from './popup-call-layout'
import { JamReactionsProvider } from './reactions'
import { jamRoomOptions } from './room-options'
import { JamScreenSharePicker } from './screen-share-picker'
import { JamSelfViewProvider } from './self-view'
import { JamStage } from './stage'

/** What the controls of a call can do beside the media. */
export interface CallActions {
  onLeave?: (() => void) | undefined
  /** The user has started the call. */
  isHost?: boolean | undefined
  /** Ends the call for everyone. */
  onEndCall?: (() => void) | undefined
  shareUrl?: string | undefined
}

interface JamRoomProps extends Omit<CallActions, 'shareUrl'> {
  join: JamJoinSession
  /** Who is in the call now; who was in it at the time of joining unless given. */
  participants?: readonly JamParticipant[]
  topicTitle: string
  /** "popup" fills a call window, "inline" is a part of a page. */
  variant?: 'inline' | 'popup'
  error?: string | undefined
  onDisconnected?: (reason?: DisconnectReason) => void
}

const NOBODY: readonly JamParticipant[] = []

// A call has much to say about its connection, and it belongs to no console of a user.
setLogLevel('warn')

const reportRoomError = (error: Error) => console.error('[Jam] LiveKit room error:', error)

export function JamRoom({
  join: { jam, livekit },
  participants,
  topicTitle,
  variant = 'inline',
  error,
  onDisconnected,
  ...given
}: JamRoomProps) {
  const isPopup = variant === 'popup'
  const roster = participants ?? jam.participants ?? NOBODY
  const shareUrl = jam.join_token ? `${location.origin}/j/${jam.join_token}` : undefined
  const actions: CallActions = { ...given, shareUrl }

  const audio = useMicrophoneChoice()
  // The media kit connects anew for a new callback.
  const latest = useLatest(onDisconnected)
  const tellDisconnected = useCallback((reason?: DisconnectReason) => latest()?.(reason), [latest])

  return (
    <div
      className={cn(
        'relative flex min-h-0 flex-1 flex-col bg-background',
        isPopup ? 'h-full' : 'overflow-hidden rounded-xl border',
      )}
    >
      <JamParticipantDirectoryProvider roster={roster}>
        <LiveKitRoom
          serverUrl={livekit.url}
          token={livekit.token}
          options={jamRoomOptions}
          audio={audio}
          video={false}
          onDisconnected={tellDisconnected}
          onError={reportRoomError}
          className="flex min-h-0 flex-1 flex-col"
        >
          <JamSelfViewProvider>
            <JamNoiseSuppressionProvider>
              <JamReactionsProvider>
                <JamCallHeader
                  topicTitle={topicTitle}
                  participantCount={roster.length}
                  macPopupChrome={isPopup && isMacDesktopApp()}
                />
                <RoomAudioRenderer />
                {isPopup && !isDesktopApp() ? (
                  <JamPopupCallLayout {...actions} error={error} />
                ) : (
                  <>
                    <JamStage />
                    {error && <JamErrorBar error={error} />}
                    <JamControlBar {...actions} />
                  </>
                )}
                <JamEnableAudioButton />
              </JamReactionsProvider>
            </JamNoiseSuppressionProvider>
          </JamSelfViewProvider>
        </LiveKitRoom>
      </JamParticipantDirectoryProvider>
      <JamScreenSharePicker />
    </div>
  )
}

/** How the microphone is when the user joins: off, or the one that they have chosen before. */
function useMicrophoneChoice() {
  const { userChoices } = usePersistentUserChoices({ preventSave: true })
  const { audioEnabled, audioDeviceId: deviceId } = userChoices
  return useMemo(() => audioEnabled && (deviceId ? { deviceId } : true), [audioEnabled, deviceId])
}
