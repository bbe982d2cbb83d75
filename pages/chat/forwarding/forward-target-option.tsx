/*
 * Draws one row of a forwarding list: a small stack of avatars, the label, and a check mark once
 * it is chosen. The row keeps no state of its own; the parent passes highlight, choice and
 * obstacle in, and hears back through two callbacks. An obstacle withholds both callbacks, dims
 * the row and takes over its tooltip.
 */
import { Check, Hash } from 'lucide-react'
import type { ReactNode } from 'react'
import type { OrgUser } from '@/core/records'
import { MemberAvatar } from '@/ui/avatar'
import { avatarLook } from '@/core/theme/avatar-color'
import { cn } from '@/ui/cn'
import type { ForwardTarget } from './forward-targets'

const PersonAvatar = ({ user, stacked = false }: { user: OrgUser; stacked?: boolean }) => (
  <MemberAvatar member={user} size="2xs" stacked={stacked} className="ring-2 ring-surface-raised" />
)

export function ForwardTargetAvatar({ target }: { target: ForwardTarget }) {
  const { avatarUser, secondUser, label } = target
  if (target.kind === 'person') return <PersonAvatar user={target.user} />
  // People beyond the one already pictured. A count of 4 leaves "+3"; a count of 0 or 1 leaves no
  // badge, and so does a missing count, which stands for one person or nobody.
  const others = Math.max(0, (target.memberCount ?? (avatarUser ? 1 : 0)) - 1)
  let rest: ReactNode = null
  // A second face replaces "+1" when exactly one person is left and is known. If that user was not
  // found, the badge appears instead.
  if (others === 1 && secondUser) rest = <PersonAvatar stacked user={secondUser} />
  else if (others > 0) {
    rest = (
      <span className="inline-flex h-5 min-w-5 items-center justify-center rounded-full bg-selected px-1 text-[0.5625rem] font-semibold text-muted-foreground ring-2 ring-surface-raised">
        +{others}
      </span>
    )
  }
  return (
    <span aria-hidden className="flex shrink-0 -space-x-1">
      {avatarUser ? (
        <PersonAvatar stacked={rest !== null} user={avatarUser} />
      ) : (
        <span style={avatarLook(label)} className="grid size-5 place-items-center rounded-full">
          <Hash className="size-3" />
        </span>
      )}
      {rest}
    </span>
  )
}

interface ForwardTargetOptionProps {
  id: string
  target: ForwardTarget
  isHighlighted: boolean
  isChosen: boolean
  /**
   * Null leaves the row open to choice. The row compares with null, so even an empty string would
   * block it.
   */
  obstacle: string | null
  onHighlight: () => void
  onChoose: () => void
}

/** The keys of the field above move through the options. */
export const ForwardTargetOption = ({
  id,
  target,
  isHighlighted,
  isChosen,
  obstacle,
  onHighlight,
  onChoose,
}: ForwardTargetOptionProps) => (
  // oxlint-disable-next-line jsx-a11y/click-events-have-key-events
  <div
    id={id}
    // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- an option element shows no pictures
    role="option"
    tabIndex={-1}
    aria-selected={isChosen}
    aria-disabled={obstacle !== null}
    title={obstacle ?? target.sublabel}
    onPointerMove={obstacle === null ? onHighlight : undefined}
    onClick={obstacle === null ? onChoose : undefined}
    className={cn(
      'flex min-h-8 items-center gap-2 rounded-md px-2 select-none',
      isHighlighted && 'bg-hover',
      obstacle !== null && 'opacity-45',
    )}
  >
    <ForwardTargetAvatar target={target} />
    <span className="truncate">{target.label}</span>
    {target.kind === 'person' && target.sublabel !== target.label && (
      <span className="min-w-0 flex-1 truncate text-sm text-muted-foreground">{target.sublabel}</span>
    )}
    {isChosen && <Check className="ml-auto text-primary" />}
  </div>
)
