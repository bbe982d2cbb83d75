import { type CSSProperties, useState } from 'react'
import type { OrgUser } from '@/core/records'
import { avatarColor, avatarLook } from '@/core/theme/avatar-color'
import { cn } from './cn'
import { DrawnImage } from './drawn-image'
import { AgentMascotTile } from './mascot'
import { initialsOf, nameInitials, orgUserDisplayName } from './members'
import { profileImageUrl } from './profile-image'

/** Every image address known to have loaded, for the life of the page. */
const loadedAvatarImages = new Set<string>()

/** Whether the browser can draw the image in the first frame, without a flash of initials. */
const isAvatarImageReady = (url?: string): boolean => {
  if (!url) return false
  if (loadedAvatarImages.has(url)) return true
  const image = new Image()
  image.referrerPolicy = 'no-referrer'
  image.src = url
  if (!image.complete || image.naturalWidth === 0) return false
  loadedAvatarImages.add(url)
  return true
}

interface ImageWithInitialsProps {
  src?: string
  alt: string
  initials: string
  initialsClassName?: string
  initialsStyle?: CSSProperties
  imageClassName?: string
}

/** The initials, and the image over them once it has loaded. Fills its frame. */
export function AvatarImageWithInitials(props: ImageWithInitialsProps) {
  return <ImageOverInitials key={props.src} {...props} />
}

function ImageOverInitials({
  src,
  alt,
  initials,
  initialsClassName,
  initialsStyle,
  imageClassName,
}: ImageWithInitialsProps) {
  const [ready, setReady] = useState(() => isAvatarImageReady(src))
  return (
    <>
      <span
        aria-hidden={ready}
        style={initialsStyle}
        className={cn(
          'flex size-full items-center justify-center font-semibold select-none',
          initialsClassName,
          ready && 'opacity-0',
        )}
      >
        {initials}
      </span>
      {src && (
        <img
          src={src}
          alt={alt}
          draggable={false}
          referrerPolicy="no-referrer"
          loading="eager"
          decoding="sync"
          onLoad={() => {
            loadedAvatarImages.add(src)
            setReady(true)
          }}
          onError={() => {
            loadedAvatarImages.delete(src)
            setReady(false)
          }}
          className={cn('absolute inset-0 size-full object-cover', !ready && 'opacity-0', imageClassName)}
        />
      )}
    </>
  )
}

const frameClass = 'relative inline-flex shrink-0 overflow-hidden'

const userSizes = {
  '2xs': { box: 'size-5', text: 'text-[0.5625rem]', isSmall: true },
  xs: { box: 'size-6', text: 'text-[0.5625rem]', isSmall: true },
  sm: { box: 'size-6', text: 'text-2xs', isSmall: true },
  md: { box: 'size-9', text: 'text-xs', isSmall: false },
  lg: { box: 'size-9', text: 'text-xs', isSmall: false },
  xl: { box: 'size-20', text: 'text-2xl', isSmall: false },
}

const shapes = { circle: 'rounded-full', rounded: 'rounded-lg', square: 'rounded-xl' }

interface UserAvatarProps {
  label: string
  /** The seed of the colour; the label stands in for it. */
  userId?: string | null
  imageUrl?: string | null
  /** A stored image, used without an `imageUrl`. */
  imageKey?: string | null
  size?: keyof typeof userSizes
  shape?: keyof typeof shapes
  /** Draws the agent's mascot. */
  isBot?: boolean
  online?: boolean
  /** One of several that overlap, each with room for one letter. */
  stacked?: boolean
  className?: string
}

export function UserAvatar({
  label,
  userId,
  imageUrl,
  imageKey,
  size = 'md',
  shape = 'circle',
  isBot = false,
  online = false,
  stacked = false,
  className,
}: UserAvatarProps) {
  const { box, text, isSmall } = userSizes[size]
  if (isBot) {
    return (
      <DrawnImage label={label} className={cn('mascot-tile', frameClass, box, shapes[shape], className)}>
        <AgentMascotTile className="size-full" />
      </DrawnImage>
    )
  }

  const initials = nameInitials(label)
  const corners = shapes[size === 'sm' ? 'circle' : shape]
  const avatar = (
    <span className={cn(frameClass, box, corners, !online && className)}>
      <AvatarImageWithInitials
        src={imageUrl || profileImageUrl(imageKey)}
        alt={label}
        initials={stacked ? Array.from(initials)[0]! : initials}
        initialsClassName={text}
        initialsStyle={avatarLook(userId?.trim() || label)}
        imageClassName={corners}
      />
    </span>
  )
  if (!online) return avatar
  return (
    <span className={cn('relative inline-flex shrink-0', className)}>
      {avatar}
      <OnlineDot isSmall={isSmall} />
    </span>
  )
}

interface MemberAvatarProps extends Omit<UserAvatarProps, 'label' | 'imageUrl' | 'imageKey'> {
  /** None for somebody whom the workspace doesn't know any more. */
  member: OrgUser | null | undefined
  /** In place of the member's name. */
  label?: string
}

/** The face of a member of the workspace. */
export const MemberAvatar = ({
  member,
  label = orgUserDisplayName(member),
  userId = member?.id,
  ...look
}: MemberAvatarProps) => (
  <UserAvatar {...look} label={label} userId={userId} imageKey={member?.profile_image_url} />
)

/** At the corner of a face, clear of its letters. */
function OnlineDot({ isSmall }: { isSmall: boolean }) {
  return (
    <DrawnImage
      label="Online"
      className={cn(
        'absolute z-1 rounded-full bg-success ring-background',
        isSmall ? '-right-0.5 -bottom-0.75 size-1.75 ring-[1.5px]' : '-right-px -bottom-px size-2 ring-2',
      )}
    />
  )
}

const workspaceSizes = {
  sm: { box: 'size-8', text: 'text-2xs' },
  md: { box: 'size-10', text: 'text-xs' },
  lg: { box: 'size-16', text: 'text-[1.125rem]' },
  xl: { box: 'size-20', text: 'text-2xl' },
}

const workspaceInitials = (name: string): string => initialsOf(name, 'W')

/**
 * The initials' ground, which runs out into what is behind it: both are of the workspace's own hue, and deep enough for
 * white.
 */
const workspaceLook = (companyId: string) => {
  const shade = (lightness: number) => `oklch(from ${avatarColor(companyId)} ${lightness} max(c, 0.12) h)`
  return {
    '--primary': shade(0.56),
    '--primary-foreground': 'white',
    backgroundColor: shade(0.3),
  } as CSSProperties
}

interface WorkspaceAvatarProps {
  companyId: string
  name: string
  imageUrl?: string | null
  imageKey?: string | null
  size?: keyof typeof workspaceSizes
  imageClassName?: string
}

export function WorkspaceAvatar({
  companyId,
  name,
  imageUrl,
  imageKey,
  size = 'md',
  imageClassName,
}: WorkspaceAvatarProps) {
  const { box, text } = workspaceSizes[size]
  const src = imageUrl || profileImageUrl(imageKey)
  return (
    <span style={src ? undefined : workspaceLook(companyId)} className={cn(frameClass, box, shapes.square)}>
      <AvatarImageWithInitials
        src={src}
        alt={name}
        initials={workspaceInitials(name)}
        initialsClassName={cn(
          'bg-linear-to-br from-primary to-primary/70 font-bold text-primary-foreground',
          shapes.square,
          text,
        )}
        imageClassName={cn(shapes.square, imageClassName)}
      />
    </span>
  )
}
