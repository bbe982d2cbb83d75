/** A running call as the small windows show it, and what they may do in it. */
import { useLocalParticipant, useTracks } from '@livekit/components-react'
import { Track } from 'livekit-client'
import { useMemo } from 'react'
import type { JamParticipant } from '@/core/records'
import { useLatest } from '@/core/use-latest'
import { useJamBackgroundEffects } from '../backgrounds/background-effects'
import { useJamCaptions } from '../room/captions'
import { useIsReconnecting } from '../room/connection'
import { useJamDirectory } from '../room/participant-directory'
import { isNonAgentParticipant } from '../room/participants'
import { buildPopOutTiles } from '../room/pop-out-tiles'
import { shortName } from '../room/reaction-rules'
import { useJamReactions } from '../room/reactions'
import type { PipDomHandlers, PipReaction, PipValues } from './pip-dom'
import type { PipParticipant } from './pip-tile'

/**
 * The placeholder gives participants without a camera track an entry too, so they can still get a
 * tile. Both lists stand outside the hook and so stay the same arrays across renders.
 */
const CAMERA = [{ source: Track.Source.Camera, withPlaceholder: true }]
/**
 * Without placeholders, an entry exists only where a screen is really shared.
 */
const SCREEN = [{ source: Track.Source.ScreenShare, withPlaceholder: false }]

/**
 * Gathers the state of the room's hooks into plain values for the small windows. The roster, the
 * screens and the cameras are turned into tiles first, and each tile is then completed with
 * picture and microphone state.
 */
export function useCallMirror(roster: readonly JamParticipant[]) {
  const { localParticipant, isMicrophoneEnabled, isCameraEnabled, isScreenShareEnabled } =
    useLocalParticipant()
  const directory = useJamDirectory()
  const cameras = useTracks(CAMERA, { onlySubscribed: true })
  const screens = useTracks(SCREEN, { onlySubscribed: true })
  const { enabled: captionsEnabled, lines: captionLines } = useJamCaptions()
  const { bursts } = useJamReactions()
  const { selection: bgSelection } = useJamBackgroundEffects()
  const isReconnecting = useIsReconnecting()
  const own = localParticipant.identity

  // Agents are taken out of both track lists before the tiles are built.
  const tiles = buildPopOutTiles(
    roster,
    screens.filter(({ participant }) => isNonAgentParticipant(participant)),
    cameras.filter(({ participant }) => isNonAgentParticipant(participant)),
  )
  // The user's own microphone state comes from the local participant, everybody else's from the
  // roster. Somebody who isn't in the roster counts as muted.
  const participantsForGrid = tiles.map(
    ({ id, identity, name, track, hasVideo, isOverflow, overflowCount }): PipParticipant => ({
      id,
      name,
      imageUrl: directory.get(identity)?.profileImageUrl,
      audioEnabled:
        identity === own
          ? isMicrophoneEnabled
          : (roster.find(({ user_id }) => user_id === identity)?.audio_enabled ?? false),
      hasVideo,
      track,
      isScreenShare: track?.source === Track.Source.ScreenShare,
      isOverflow,
      overflowCount,
    }),
  )
  // The windows take muted flags, so the enabled states of microphone and camera are turned round
  // here, but not that of screen sharing.
  const values: PipValues = {
    isMicMuted: !isMicrophoneEnabled,
    isCameraMuted: !isCameraEnabled,
    isScreenSharing: isScreenShareEnabled,
    isReconnecting,
    captionsEnabled,
    captionLines,
    bgSelection,
    participantsForGrid,
  }
  // An unknown sender has an empty name, which becomes undefined rather than a blank label.
  const reactions = bursts.map(({ id, emoji, senderIdentity }): PipReaction => {
    const name = shortName(directory.get(senderIdentity)?.name ?? '')
    return { id, emoji, name: senderIdentity === own ? 'You' : name || undefined }
  })
  // The || also catches a name of spaces only, which trim makes empty; ?? would let it through.
  return { values, reactions, captionLines, selfName: directory.get(own)?.name.trim() || 'In call' }
}

/** What the small windows can do, in the call as it is then. */
export function useCallRemote(onLeave: (() => void) | undefined): PipDomHandlers {
  const { localParticipant } = useLocalParticipant()
  // The handlers below outlive single renders, so they reach the participant, the callback and the
  // room's features through this.
  const latest = useLatest({
    localParticipant,
    onLeave,
    captions: useJamCaptions(),
    reactions: useJamReactions(),
    backgrounds: useJamBackgroundEffects(),
  })
  // Depends on latest alone, so the handlers aren't rebuilt when the microphone or the captions
  // change, yet each call reads the current state.
  return useMemo(() => {
    /** A device that is missing or refused stays off. */
    const change = (task: Promise<unknown>) =>
      void task.catch((error: unknown) => console.warn('[Jam]', error))
    // A function rather than a value: a participant read once here would be kept for as long as
    // the memo lives.
    const own = () => latest().localParticipant
    return {
      // The new state is the opposite of what the participant reports at the click. With the
      // microphone on, this asks for false.
      onToggleMic: () => change(own().setMicrophoneEnabled(!own().isMicrophoneEnabled)),
      onToggleCamera: () => change(own().setCameraEnabled(!own().isCameraEnabled)),
      onToggleShare: () => change(own().setScreenShareEnabled(!own().isScreenShareEnabled)),
      onToggleCaptions: () => {
        // Read at the click, so that two toggles in different windows don't both start from an old
        // value of enabled.
        const { captions } = latest()
        captions.setEnabled(!captions.enabled)
      },
      onSendReaction: (emoji) => latest().reactions.sendReaction(emoji),
      onSetBgSelection: (selection) => latest().backgrounds.setSelection(selection),
      // Adding an image is asynchronous as well, so a failure ends as a warning in the console and
      // not as an unhandled rejection.
      onUploadBgImage: (file) => change(latest().backgrounds.addCustomImage(file)),
      // Does nothing where no onLeave was given.
      onLeave: () => latest().onLeave?.(),
    }
  }, [latest])
}
