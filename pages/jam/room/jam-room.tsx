/** A live call: the connection to its media room, and within it everything that shows or steers the call. */
import {
  LiveKitRoom,
  RoomAudioRenderer,
  setLogLevel,
  StartAudio,
  useRoomContext,
} from '@livekit/components-react'
import { type DisconnectReason, type RoomOptions, VideoPresets } from 'livekit-client'
import { useCallback, useEffect } from 'react'
import { linkOrigin } from '@/chat/place/message-links'
import { isDesktopApp, isMacDesktopApp } from '@/core/desktop/bridge'
import type { JamJoinSession } from '@/core/endpoints/jams'
import { pathInCompany } from '@/core/paths'
import type { Jam, JamParticipant } from '@/core/records'
import { useDarkWindow } from '@/core/theme/theme-mode'
import { useLatest } from '@/core/use-latest'
import { useWindowEvent } from '@/core/use-window-event'
import { buttonClass } from '@/ui/button'
import { cn } from '@/ui/cn'
import { JamBackgroundEffectsProvider } from '../backgrounds/background-effects'
import { JamDesktopMiniSync } from '../pip/desktop-mini-sync'
import { JamCallHeader } from './call-header'
import { JamCaptionsProvider } from './captions'
import { JamControlBar } from './control-bar'
import { JamErrorBar } from './error-bar'
import type { InviteTarget } from './invite-dialog'
import { OwnMicrophone, useMicrophoneChoice } from './microphone-choice'
import { JamNoiseSuppressionProvider } from './noise-suppression'
import { JamParticipantDirectoryProvider } from './participant-directory'
import { JamPopupCallLayout } from './popup-call-layout'
import { JamReactionsProvider } from './reactions'
import { JamScreenSharePicker } from './screen-share-picker'
import { JamSelfViewProvider } from './self-view'
import { JamShareLinkCard } from './share-link-card'
import { JamStage } from './stage'

const FRAMES_PER_SECOND = 24

/** The same for every call. */
const jamRoomOptions: RoomOptions = {
  adaptiveStream: false,
  dynacast: false,
  disconnectOnPageLeave: false, // `LeaveWithPage` does it
  publishDefaults: { videoCodec: 'vp8', backupCodec: false, simulcast: false, dtx: false, red: false },
  videoCaptureDefaults: {
    resolution: { ...VideoPresets.h360.resolution, frameRate: FRAMES_PER_SECOND },
  },
}

/** What the controls of a call can do beside the media. */
export interface CallActions {
  onLeave?: (() => void) | undefined
  /** The user has started the call. */
  isHost?: boolean | undefined
  /** Ends the call for everyone. */
  onEndCall?: (() => void) | undefined
  shareUrl?: string | undefined
  /** None for a guest. */
  invite?: InviteTarget | undefined
}

interface JamRoomProps extends Omit<CallActions, 'shareUrl' | 'invite'> {
  join: JamJoinSession
  /** Who is in the call now; who was in it at the time of joining unless given. */
  participants?: readonly JamParticipant[]
  /** Unknown to those who were let in from outside of the conversation. */
  topicTitle?: string
  /** "popup" fills a call window, "inline" is a part of a page. */
  variant?: 'inline' | 'popup'
  error?: string | undefined
  onDisconnected?: (reason?: DisconnectReason) => void
}

const NOBODY: readonly JamParticipant[] = []

// A call has much to say about its connection, and it belongs to no console of a user.
setLogLevel('warn')

const reportRoomError = (error: Error) => console.error('[Jam] LiveKit room error:', error)

/**
 * A browser may still be opening a microphone, a camera or a screen when the user leaves. What it hands over then
 * belongs to no call, and nobody else would close it.
 */
function useDevicesWithinCall(): void {
  useEffect(() => {
    const mediaDevices = navigator.mediaDevices as MediaDevices | undefined // none without a safe connection
    if (!mediaDevices) return undefined
    const open = {
      getUserMedia: mediaDevices.getUserMedia.bind(mediaDevices),
      getDisplayMedia: mediaDevices.getDisplayMedia.bind(mediaDevices),
    }
    let isOver = false
    const within = async (opening: Promise<MediaStream>) => {
      const stream = await opening
      if (isOver) for (const track of stream.getTracks()) track.stop()
      return stream
    }
    mediaDevices.getUserMedia = (wanted) => within(open.getUserMedia(wanted))
    mediaDevices.getDisplayMedia = (wanted) => within(open.getDisplayMedia(wanted))
    return () => {
      isOver = true
      Object.assign(mediaDevices, open)
    }
  }, [])
}

/**
 * The media client would leave as soon as another load begins. A page that still waits for that would hear that its call
 * is over, and close the window.
 */
function LeaveWithPage() {
  const room = useRoomContext()
  useWindowEvent('pagehide', () => void room.disconnect())
  return null
}

export function JamRoom({
  join: { jam, livekit },
  participants,
  topicTitle = '',
  variant = 'inline',
  error,
  onDisconnected,
  ...given
}: JamRoomProps) {
  const isPopup = variant === 'popup'
  useDarkWindow(isPopup)
  const roster = participants ?? jam.participants ?? NOBODY
  const shareUrl = jam.join_token
    ? linkOrigin() + pathInCompany(`/j/${jam.join_token}`, jam.company_id)
    : undefined
  const actions: CallActions = { ...given, shareUrl, invite: inviteTarget(jam, roster) }

  useDevicesWithinCall()
  const audio = useMicrophoneChoice()
  // The media kit connects anew for a new callback.
  const latest = useLatest(onDisconnected)
  const tellDisconnected = useCallback((reason?: DisconnectReason) => latest()?.(reason), [latest])

  return (
    <div
      className={cn(
        'group/call relative flex min-h-0 flex-1 flex-col bg-background',
        isPopup ? 'h-full' : 'overflow-hidden rounded-xl border',
      )}
    >
      {given.isHost && shareUrl && <JamShareLinkCard jamId={jam.id} shareUrl={shareUrl} />}
      <JamParticipantDirectoryProvider roster={roster}>
        <JamCaptionsProvider jamId={jam.id} companyId={jam.company_id}>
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
            <LeaveWithPage />
            <OwnMicrophone jamId={jam.id} />
            <JamSelfViewProvider>
              <JamBackgroundEffectsProvider>
                <JamNoiseSuppressionProvider>
                  <JamReactionsProvider>
                    <JamCallHeader
                      topicTitle={topicTitle}
                      participantCount={roster.length}
                      hostOf={given.isHost ? jam.id : undefined}
                      macPopupChrome={isPopup && isMacDesktopApp()}
                    />
                    <RoomAudioRenderer />
                    {isPopup && !isDesktopApp() ? (
                      <JamPopupCallLayout {...actions} roster={roster} error={error} />
                    ) : (
                      <>
                        <JamStage />
                        {error && <JamErrorBar error={error} />}
                        <JamControlBar {...actions} />
                        {isPopup && <JamDesktopMiniSync roster={roster} onLeave={given.onLeave} />}
                      </>
                    )}
                    <JamEnableAudioButton />
                  </JamReactionsProvider>
                </JamNoiseSuppressionProvider>
              </JamBackgroundEffectsProvider>
            </JamSelfViewProvider>
          </LiveKitRoom>
        </JamCaptionsProvider>
      </JamParticipantDirectoryProvider>
      <JamScreenSharePicker />
    </div>
  )
}

const inviteTarget = (
  { id, anchor_type, anchor_id }: Jam,
  roster: readonly JamParticipant[],
): InviteTarget | undefined =>
  anchor_type === 'dm' || anchor_type === 'topic'
    ? {
        jamId: id,
        anchorType: anchor_type,
        anchorId: anchor_id,
        participantIds: roster.map(({ user_id }) => user_id),
      }
    : undefined

/** Shows only while the browser doesn't let the page play sound, until somebody clicks. */
const JamEnableAudioButton = () => (
  <StartAudio
    label="Enable audio"
    className={cn(
      buttonClass({ variant: 'primary', size: 'lg' }),
      'absolute bottom-24 left-1/2 z-20 -translate-x-1/2 shadow-overlay',
    )}
  />
)
