/*
 * Draws the picture of a direct message from what `dmPeople` works out. Exactly two others get a
 * face each; any other number gets the single face that stands for them all, with a count behind
 * it from three on. The names of everybody go into the tooltip, and presence is handed only to the
 * single face.
 */
import { presenceStore } from '@/core/realtime/presence'
import type { DmConversation, OrgUser } from '@/core/records'
import { MemberAvatar } from '@/ui/avatar'
import { cn } from '@/ui/cn'
import { Tooltip } from '@/ui/tooltip'
import { dmPeople } from './dm-people'

interface DmAvatarProps {
  dm: DmConversation
  currentUserKey: string | null
  members: readonly OrgUser[]
}

/** Whom the conversation is with: one or two faces, or one and how many more. */
export function DmAvatar({ dm, currentUserKey, members }: DmAvatarProps) {
  const { others, shown, names, presenceId } = dmPeople(dm, currentUserKey, members)
  // The selector answers a boolean and not the set, so that the row depends on this one person's
  // presence alone.
  const isOnline = presenceStore(({ onlineUserIds }) => onlineUserIds.has(presenceId ?? ''))
  // Both are there when `others` has two entries, which the `!` below relies on. With four others,
  // one face and "+3" show.
  const [first, second] = others
  return (
    <Tooltip label={names} side="right">
      {/* The empty title keeps that of the row from showing as well. */}
      <span title="" className={cn('flex items-center -space-x-1', others.length > 1 && '-ml-1')}>
        {others.length === 2 ? (
          <>
            <MemberAvatar size="2xs" stacked {...first!} />
            <MemberAvatar size="2xs" stacked {...second!} className="ring-1 ring-background" />
          </>
        ) : (
          <MemberAvatar size="2xs" stacked={others.length > 1} {...shown} online={isOnline} />
        )}
        {others.length > 2 && (
          <span className="relative grid size-5 place-items-center rounded-full bg-accent text-[0.5625rem] font-semibold text-muted-foreground ring-1 ring-background">
            +{others.length - 1}
          </span>
        )}
      </span>
    </Tooltip>
  )
}
