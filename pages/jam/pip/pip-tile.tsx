/*
 * Draws one tile of the small call as a React component: a count for the overflow tile, otherwise
 * a picture or an avatar with a label over its lower edge. The participant decides what is shown,
 * while the caller decides the kind of media element and the tile's size and place. A video gets
 * its track through usePlaying, whereas an img gets only an id, by which other code can find it
 * and draw into it.
 */
import type { Track } from 'livekit-client'
import { MonitorUp } from 'lucide-react'
import type { CSSProperties } from 'react'
import { countText } from '@/core/count-text'
import { avatarLook } from '@/core/theme/avatar-color'
import { AvatarImageWithInitials } from '@/ui/avatar'
import { cn } from '@/ui/cn'
import { nameInitials } from '@/ui/members'
import { identityOfTile } from '../room/pop-out-tiles'
import { usePlaying } from '../use-playing'

export interface PipParticipant {
  /** The tile's: somebody may have two. */
  id: string
  name: string
  imageUrl?: string | undefined
  /**
   * Colours the dot beside the name. A shared screen shows an icon there instead, so the value has
   * no effect on it.
   */
  audioEnabled: boolean
  hasVideo: boolean
  /** What a video shows. A picture is drawn from outside. */
  track?: Track | undefined
  isScreenShare: boolean
  /**
   * When set, the tile shows only the count, and no media, avatar or label is rendered.
   */
  isOverflow: boolean
  overflowCount: number
}

/**
 * Must give different ids for different tiles, as the result is used as a DOM id.
 */
export const pipTileVideoId = (tileId: string): string => `orvel-pip-tile-video-${tileId}`

interface PipTileProps {
  participant: PipParticipant
  /** What it shows people in. */
  videoKind: 'video' | 'img'
  /** It stands below a shared screen. */
  isThumbnail?: boolean
  className: string
  style?: CSSProperties
}

export function PipTile({ participant, videoKind, isThumbnail, className, style }: PipTileProps) {
  const { id, name, imageUrl, audioEnabled, hasVideo, track, isScreenShare, isOverflow } = participant
  // A missing or NaN count becomes 0, so the tile reads "+0" rather than "+NaN".
  const overflowCount = participant.overflowCount || 0
  // Shared by the video and the img. A screen is fitted whole on black, so that none of it is cut
  // off, while a camera picture is cropped to fill the tile.
  const media = {
    id: pipTileVideoId(id),
    className: cn('absolute inset-0 size-full', isScreenShare ? 'bg-black object-contain' : 'object-cover'),
  }
  // The tile is the size container for the cqw units inside it. In a tile 100px wide, 40cqw makes
  // the avatar 40px, but a thumbnail stops at 28px.
  return (
    <div
      title={isOverflow ? countText(overflowCount, 'more participant') : name}
      data-tile-id={id}
      className={cn(
        '@container-size relative grid min-w-0 place-items-center overflow-hidden rounded-lg bg-surface-raised',
        className,
      )}
      style={style}
    >
      {isOverflow ? (
        <span className="text-md font-semibold">+{overflowCount}</span>
      ) : (
        <>
          {!hasVideo && (
            <span
              className={cn(
                'relative aspect-square overflow-hidden rounded-full',
                isThumbnail
                  ? 'w-[clamp(20px,40cqw,28px)] text-[10px]'
                  : 'w-[clamp(28px,40cqw,96px)] text-[clamp(14px,12cqw,28px)]',
              )}
            >
              <AvatarImageWithInitials
                src={imageUrl}
                alt=""
                initials={nameInitials(name)}
                initialsStyle={avatarLook(identityOfTile(id))}
              />
            </span>
          )}
          {hasVideo &&
            (videoKind === 'video' ? <Video {...media} track={track} /> : <img {...media} alt="" />)}
          <div
            className={cn(
              'absolute inset-x-0 bottom-0 flex items-center gap-1.25 bg-linear-to-t from-black/70 text-white',
              isThumbnail ? 'px-1 pt-2 pb-0.5 text-[9px]' : 'px-2 pt-3 pb-1.25 text-xs',
            )}
          >
            {isScreenShare ? (
              <MonitorUp className="size-3" />
            ) : (
              <span
                className={cn('size-1.75 shrink-0 rounded-full', audioEnabled ? 'bg-success' : 'bg-danger')}
              />
            )}
            <span className="truncate">{isScreenShare ? `${name} · Presenting` : name}</span>
          </div>
        </>
      )}
    </div>
  )
}

/**
 * A component of its own, so that the usePlaying hook runs only while there is a video to show.
 * The track is taken out of the props to keep it off the DOM element, and muted lets browsers
 * start playback without a click.
 */
const Video = ({ track, ...props }: { id: string; className: string; track: Track | undefined }) => (
  <video ref={usePlaying(track)} {...props} autoPlay playsInline muted />
)
