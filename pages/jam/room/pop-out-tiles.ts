/** The tiles of a call in the small windows that float over other work. */
import type { TrackReference, TrackReferenceOrPlaceholder } from '@livekit/components-react'
import type { Track } from 'livekit-client'
import type { JamParticipant } from '@/core/records'

/**
 * Includes the overflow tile, so with more tiles than this only five real ones are shown.
 */
const maxGridTiles = 6

interface PopOutTile {
  id: string
  identity: string
  name: string
  track?: Track | undefined
  hasVideo: boolean
  /** Stands for all that find no place, and tells how many they are. */
  isOverflow: boolean
  overflowCount: number
}

/** Whose tile it is. */
export const identityOfTile = (id: string): string => id.replace(/:(camera|screen)$/, '')

/**
 * A placeholder has no publication and therefore counts as not sent, just like a muted track.
 */
const isSent = ({ publication }: TrackReferenceOrPlaceholder): boolean =>
  publication !== undefined && !publication.isMuted

/**
 * People who share a screen come first, then the others in the order of the camera tracks. Someone
 * who does both gets two tiles side by side, the screen before the camera.
 */
export function buildPopOutTiles(
  roster: readonly JamParticipant[],
  screenShareTracks: readonly TrackReferenceOrPlaceholder[],
  cameraTracks: readonly TrackReferenceOrPlaceholder[],
): PopOutTile[] {
  // A share that is muted or has no track yet gets no tile, whereas a camera that is off keeps its
  // tile without video, so its owner stays visible.
  const shares = screenShareTracks.filter(
    (share): share is TrackReference => isSent(share) && share.publication?.track !== undefined,
  )
  // A set keeps the order of first insertion, so a sharer with a camera is listed once, in the
  // place of the share.
  const identities = new Set([...shares, ...cameraTracks].map(({ participant }) => participant.identity))
  const tiles = [...identities].flatMap((identity) => {
    const isOwn = ({ participant }: TrackReferenceOrPlaceholder) => participant.identity === identity
    const share = shares.find(isOwn)
    const camera = cameraTracks.find(isOwn)
    const names = [
      roster.find((one) => one.user_id === identity)?.name,
      camera?.participant.name,
      share?.participant.name,
    ]
    // Takes the first name that isn't blank: roster, camera, then share.
    const name = names.map((one) => one?.trim()).find(Boolean) ?? 'Participant'
    const tile = { identity, name, isOverflow: false, overflowCount: 0 }
    return [
      share && { ...tile, id: `${identity}:screen`, track: share.publication.track, hasVideo: true },
      camera && {
        ...tile,
        id: `${identity}:camera`,
        track: camera.publication?.track,
        hasVideo: isSent(camera),
      },
    ].filter((one) => one !== undefined)
  })
  if (tiles.length <= maxGridTiles) return tiles

  // The extra one is the tile that gives up its place to the overflow. Of 8 tiles 5 remain, and 8
  // - 6 + 1 = 3 are summed up as "+3 more". It counts tiles, not people.
  const overflowCount = tiles.length - maxGridTiles + 1
  const overflow = {
    id: '__overflow__',
    identity: '__overflow__',
    name: `+${overflowCount} more`,
    hasVideo: false,
    isOverflow: true,
    overflowCount,
  }
  return [...tiles.slice(0, maxGridTiles - 1), overflow]
}
