/*
 * Draws one tile of a call from the track reference in the context around it: the video, or the
 * person's picture when a camera is off. The tile reads the state of the participant through hooks
 * and passes it as plain props to the face and the name strip. The microphone's state appears in
 * just one of these two, on the face while the camera is off and in the strip otherwise. Tiles of
 * the local participant also carry the noise ring, and their own camera gets a menu while the self
 * view is in the grid.
 */
import {
  isTrackReference,
  useEnsureTrackRef,
  useIsMuted,
  useIsSpeaking,
  VideoTrack,
  type TrackReferenceOrPlaceholder,
} from '@livekit/components-react'
import { Track } from 'livekit-client'
import { Mic, MicOff, Minimize2, Pin } from 'lucide-react'
import type { CSSProperties } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { AvatarImageWithInitials } from '@/ui/avatar'
import { avatarLook } from '@/core/theme/avatar-color'
import { Badge } from '@/ui/badge'
import { cn } from '@/ui/cn'
import { DrawnImage } from '@/ui/drawn-image'
import { nameInitials } from '@/ui/members'
import { useJamNoiseSuppression } from './noise-suppression'
import { type JamPerson, participantLabel, useJamParticipant } from './participant-directory'
import { isGuestIdentity, isNonAgentParticipant } from './participants'
import { useJamSelfView } from './self-view'
import { JamTileMenu } from './tile-menu'

/** One camera or one shared screen, of whom the tracks around it are. */
export function JamParticipantTile() {
  const trackRef = useEnsureTrackRef()
  // The check stands apart from the tile because hooks can't follow an early return: this way
  // those of the tile run only for participants who are shown.
  return isNonAgentParticipant(trackRef.participant) ? <Tile trackRef={trackRef} /> : null
}

/**
 * Expects a participant who is no agent; the caller has checked that.
 */
function Tile({ trackRef }: { trackRef: TrackReferenceOrPlaceholder }) {
  const { participant, source } = trackRef
  const { dbUser } = useAuth()
  // Only a call that is connected knows its own user.
  const id = participant.identity || (dbUser?.id ?? '')
  // With the account's id as the fallback, the user's own tile finds its name and picture before
  // the connection has given them an identity.
  const person = useJamParticipant(id)
  const isSpeaking = useIsSpeaking(participant)
  // Asks for the microphone by its source, since the tile's own track reference is a camera or a
  // screen.
  const isMuted = useIsMuted({ participant, source: Track.Source.Microphone })
  // The hook comes first in the condition so that it runs on every render; behind the source check
  // it would be skipped for screens and break the order of hooks. A shared screen that is muted
  // doesn't turn into a face.
  const isCameraOff = useIsMuted(trackRef) && source === Track.Source.Camera
  const { mode, setMode } = useJamSelfView()
  // Also decides on mirroring: one's own camera is flipped like a mirror, but one's own shared
  // screen is not, as its text would read backwards.
  const isOwnCamera = participant.isLocal && source === Track.Source.Camera
  // Falls back from the directory's name to the participant's own, then to the identity, so the
  // strip and the initials have some text to show.
  const name = participantLabel(person, participant)
  return (
    <div
      className={cn(
        'jam-tile group/tile @container-size relative size-full min-h-0 min-w-0 overflow-hidden rounded-lg bg-surface-raised',
        isSpeaking && 'jam-participant-speaking',
        isCameraOff && 'jam-participant-avatar-mode',
      )}
    >
      {isTrackReference(trackRef) && !isCameraOff && (
        <VideoTrack
          trackRef={trackRef}
          className={cn(
            'size-full',
            source === Track.Source.ScreenShare ? 'bg-black object-contain' : 'object-cover',
            isOwnCamera && '-scale-x-100',
          )}
        />
      )}
      {isCameraOff && <Face name={name} person={person} id={id} isMuted={isMuted} />}
      <TileName
        name={name}
        isGuest={isGuestIdentity(participant.identity)}
        microphone={isCameraOff ? undefined : isMuted ? 'muted' : isSpeaking ? 'speaking' : 'on'}
      />
      {participant.isLocal && <NoiseRing />}
      {isOwnCamera && mode === 'grid' && (
        <JamTileMenu
          items={[
            { label: 'Minimize', icon: <Minimize2 />, onClick: () => setMode('minimized') },
            { label: 'Pin to the screen', icon: <Pin />, onClick: () => setMode('pinned') },
          ]}
        />
      )}
    </div>
  )
}

/**
 * The mute flag here is that of the microphone. That the camera is off is already settled when a
 * face is drawn.
 */
interface FaceProps {
  name: string
  person: JamPerson | undefined
  /**
   * The avatar's look is derived from this and not from the name, so a new name leaves it as it
   * was.
   */
  id: string
  isMuted: boolean
}

/** Stands in for a camera that is off. */
function Face({ name, person, id, isMuted }: FaceProps) {
  // The same flag picks the icon, the label and the colours, which keeps the three in agreement.
  const Icon = isMuted ? MicOff : Mic
  return (
    <div className="grid size-full place-items-center pb-[8cqh]">
      <span className="relative">
        <span className="jam-face relative block overflow-hidden rounded-full">
          <AvatarImageWithInitials
            src={person?.profileImageUrl}
            alt=""
            initials={nameInitials(name)}
            initialsStyle={avatarLook(id)}
          />
        </span>
        <DrawnImage
          label={isMuted ? 'Microphone muted' : 'Microphone unmuted'}
          className={cn(
            'absolute -right-1 -bottom-1 grid size-6 place-items-center rounded-full border-2 border-surface-raised @max-[10rem]:hidden',
            isMuted ? 'bg-danger text-danger-foreground' : 'bg-muted text-success',
          )}
        >
          <Icon className="size-3" />
        </DrawnImage>
      </span>
    </div>
  )
}

interface TileNameProps {
  name: string
  isGuest: boolean
  /** Undefined where it shows elsewhere. */
  microphone: 'muted' | 'speaking' | 'on' | undefined
}

/**
 * Without a microphone state the name is centred in the normal text colour, as it stands below a
 * face. With one it is white on a dark gradient, to stay legible over video. A muted microphone
 * takes precedence over speaking in the caller, and someone speaking gets a pulsing dot in place
 * of the icon.
 */
const TileName = ({ name, isGuest, microphone }: TileNameProps) => (
  <div
    className={cn(
      'absolute inset-x-0 bottom-0 flex items-center gap-1.5 px-2.5 pt-5 pb-1.5 text-sm font-medium @max-[10rem]:px-1.5 @max-[10rem]:pb-1 @max-[10rem]:text-2xs',
      microphone ? 'bg-linear-to-t from-black/70 text-white' : 'justify-center text-foreground',
    )}
  >
    {(microphone === 'muted' || microphone === 'on') && (
      <DrawnImage label={microphone === 'muted' ? 'Microphone muted' : 'Microphone unmuted'}>
        {microphone === 'muted' ? <MicOff className="size-3.5" /> : <Mic className="size-3.5" />}
      </DrawnImage>
    )}
    {microphone === 'speaking' && (
      <span className="mx-0.75 size-2 shrink-0 animate-pulse rounded-full bg-[#4ac27d] motion-reduce:animate-none" />
    )}
    <span className="truncate">{name}</span>
    {isGuest && <Badge>Guest</Badge>}
  </div>
)

/** Shows how much noise is being kept from the others. */
function NoiseRing() {
  // The level comes from the provider in steps of 0.05 and belongs to the user's own microphone,
  // hence the ring on local tiles only. A measured 0.43 arrives as 0.45, while 0.02 is rounded to
  // 0 and draws no ring. The style needs its cast because the CSS type doesn't know custom
  // properties.
  const { enabled, suppressionLevel } = useJamNoiseSuppression()
  if (!enabled || suppressionLevel <= 0) return null
  return (
    <span
      aria-hidden
      className="jam-noise-suppression-ring"
      style={{ '--jam-noise-level': suppressionLevel } as CSSProperties}
    />
  )
}
