/** Keeps the desktop's mini window like the call, and does here what is asked for there. */
import type { JamMiniState } from '@host/bridge-records'
import { Track } from 'livekit-client'
import { useEffect, useRef, useState } from 'react'
import { useInterval } from '@/core/clock'
import { desktopBridge } from '@/core/desktop/bridge'
import type { JamParticipant } from '@/core/records'
import { useJamBackgroundEffects } from '../backgrounds/background-effects'
import { JAM_REACTIONS } from '../room/reaction-rules'
import { usePlaying } from '../use-playing'
import { useCallMirror, useCallRemote } from './call-mirror'
import { dataUrlOf, fileOfDataUrl } from './data-urls'

/**
 * The pause between two captures: 66 ms asks for about 15 pictures a second (1000 / 66 ≈ 15.2).
 * That is an upper bound, because a capture is skipped while the one before it is still being
 * encoded.
 */
const FRAME_MS = 66
/**
 * Width in pixels to which a picture is scaled before it becomes a JPEG, and the JPEG quality
 * between 0 and 1. The height isn't fixed here: it follows from the shape of the video.
 */
const CAMERA = { width: 480, quality: 0.82 }
const SCREEN = { width: 640, quality: 0.85 }

interface JamDesktopMiniSyncProps {
  roster: readonly JamParticipant[]
  onLeave: (() => void) | undefined
}

/**
 * State and background pictures go out through effects, frames through the interval of each
 * MirroredTrack, and requests come back into `remote`. Every bridge call is optional, so without a
 * bridge nothing is sent.
 */
export function JamDesktopMiniSync({ roster, onLeave }: JamDesktopMiniSyncProps) {
  const { values, reactions, captionLines, selfName } = useCallMirror(roster)
  const { isSupported, customImages } = useJamBackgroundEffects()
  const remote = useCallRemote(onLeave)
  const [isShown, setShown] = useState(false)

  useEffect(() => {
    const bridge = desktopBridge()
    void bridge?.jamMiniRegister?.()
    return () => void bridge?.jamMiniUnregister?.()
  }, [])
  // Each subscription answers its own removal, or undefined where the bridge lacks it. All are
  // taken off and made again when `remote` changes, so that no request reaches an outdated
  // handler.
  useEffect(() => {
    const bridge = desktopBridge()
    const removals = [
      bridge?.onJamMiniVisibilityChanged?.(setShown),
      bridge?.onJamMiniLeaveRequested?.(remote.onLeave),
      bridge?.onJamMiniToggleMicRequested?.(remote.onToggleMic),
      bridge?.onJamMiniToggleCameraRequested?.(remote.onToggleCamera),
      bridge?.onJamMiniToggleShareRequested?.(remote.onToggleShare),
      bridge?.onJamMiniToggleCaptionsRequested?.(remote.onToggleCaptions),
      bridge?.onJamMiniSetBgSelectionRequested?.(remote.onSetBgSelection),
      bridge?.onJamMiniSendReactionRequested?.((emoji) => {
        // The emoji arrives as a plain string from another window. Looking it up in the list
        // narrows its type and drops whatever isn't a known reaction.
        const known = JAM_REACTIONS.find((one) => one === emoji)
        if (known) remote.onSendReaction(known)
      }),
      bridge?.onJamMiniUploadBgImageRequested?.(({ name, dataUrl }) =>
        remote.onUploadBgImage(fileOfDataUrl(dataUrl, name)),
      ),
    ]
    return () => {
      for (const remove of removals) remove?.()
    }
  }, [remote])

  const state: JamMiniState = {
    participants: values.participantsForGrid.map((participant) => {
      // The live track is left out because the state must pass through JSON. A missing picture
      // becomes null, since JSON.stringify would drop an undefined field altogether.
      const { id, imageUrl, track: _, ...tile } = participant
      return { ...tile, userId: id, profileImageUrl: imageUrl ?? null }
    }),
    selfName,
    selfMicEnabled: !values.isMicMuted,
    selfCameraEnabled: !values.isCameraMuted,
    selfScreenShareEnabled: values.isScreenSharing,
    isReconnecting: values.isReconnecting,
    captionsEnabled: values.captionsEnabled,
    captionLines: captionLines.map(({ key, speaker, text }) => ({ key, speaker, text })),
    reactionBursts: reactions.map(({ id, emoji, name }) => ({ id, emoji, ...(name && { name }) })),
    bgSupported: isSupported,
    bgSelection: values.bgSelection,
  }
  // The same text is the same state: the call is drawn more often than it changes.
  const text = JSON.stringify(state)
  useEffect(() => desktopBridge()?.jamMiniPushState?.(JSON.parse(text)), [text])

  useEffect(() => {
    // Reading the blobs takes time. If the images change meanwhile, the cleanup clears this flag,
    // and a slow older list can't overwrite a newer one.
    let isCurrent = true
    const push = async () => {
      // One unreadable image rejects the whole list: nothing is pushed then, and only the warning
      // below is left.
      const images = await Promise.all(
        customImages.map(async ({ id, name, blob }) => ({ id, name, dataUrl: await dataUrlOf(blob) })),
      )
      if (isCurrent) desktopBridge()?.jamMiniPushBgImages?.(images)
    }
    push().catch((error: unknown) => console.warn('[jam-mini] backgrounds were not read:', error))
    return () => {
      isCurrent = false
    }
  }, [customImages])

  // The videos stand far outside the left edge instead of being hidden, as they have to play for
  // their frames to be drawn.
  return (
    <div aria-hidden className="pointer-events-none fixed -left-[9999px]">
      {values.participantsForGrid.map(({ id, track, hasVideo }) =>
        track && hasVideo ? <MirroredTrack key={id} tileId={id} track={track} isShown={isShown} /> : null,
      )}
    </div>
  )
}

interface MirroredTrackProps {
  tileId: string
  track: Track
  isShown: boolean
}

/** Sends the pictures of one tile, one after the other, while somebody can see them. */
function MirroredTrack({ tileId, track, isShown }: MirroredTrackProps) {
  const video = usePlaying(track)
  const canvas = useRef<HTMLCanvasElement>(null)
  const isBusy = useRef(false)
  const { width, quality } = track.source === Track.Source.ScreenShare ? SCREEN : CAMERA
  const capture = () => {
    const push = desktopBridge()?.jamMiniPushFrame
    const [from, to] = [video.current, canvas.current]
    // videoWidth is 0 until the video knows its size, which would also make the division below
    // meaningless.
    if (!push || !from?.videoWidth || !to || isBusy.current) return
    // Keeps the proportions: a camera of 1280 × 720 gives 480 × 270, a screen of 1920 × 1080 gives
    // 640 × 360.
    const height = Math.round((width * from.videoHeight) / from.videoWidth)
    // Setting the size of a canvas clears it and resets its context, even to the same numbers, so
    // it is done only on a change.
    if (to.width !== width || to.height !== height) Object.assign(to, { width, height })
    to.getContext('2d', { alpha: false })?.drawImage(from, 0, 0, width, height)
    // Encoding goes on after this function returns. The mark keeps a second capture from starting
    // before the bytes of this one were handed over, which also keeps the frames in order.
    isBusy.current = true
    const send = async (picture: Blob | null) => {
      if (picture) push(tileId, new Uint8Array(await picture.arrayBuffer()))
      isBusy.current = false
    }
    to.toBlob((picture) => void send(picture), 'image/jpeg', quality)
  }
  useInterval(capture, FRAME_MS, { enabled: isShown, runInBackground: true })
  return (
    <>
      <video ref={video} autoPlay playsInline muted width={300} height={200} />
      <canvas ref={canvas} hidden />
    </>
  )
}
