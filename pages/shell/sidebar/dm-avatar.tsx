import { presenceStore } from '@/core/realtime/presence'
import type { DmConversation, OrgUser } from '@/core/records'
import { UserAvatar } from '@/ui/avatar'
import { cn } from '@/ui/cn'
import { orgUserImageUrl } from '@/ui/members'
import { Tooltip } from '@/ui/tooltip'
import { dmPeople, type Person } from './dm-people'

interface DmAvatarProps {
  dm: DmConversation
  currentUserKey: string | null
  members: readonly OrgUser[]
}

/** Whom the conversation is with: one or two faces, or one and how many more. */
export function DmAvatar({ dm, currentUserKey, members }: DmAvatarProps) {
  const { others, shown, names, presenceId } = dmPeople(dm, currentUserKey, members)
  const isOnline = presenceStore(({ onlineUserIds }) => onlineUserIds.has(presenceId ?? ''))
  const [first, second] = others
  return (
    <Tooltip label={names} side="right">
      {/* The empty title keeps that of the row from showing as well. */}
      <span title="" className={cn('flex items-center -space-x-1', others.length > 1 && '-ml-1')}>
        {others.length === 2 ? (
          <>
            <Face stacked person={first!} />
            <Face stacked person={second!} className="ring-1 ring-background" />
          </>
        ) : (
          <Face stacked={others.length > 1} person={shown} online={isOnline} />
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

const Face = ({
  person: { member, label },
  online,
  stacked = false,
  className,
}: {
  person: Person
  online?: boolean
  stacked?: boolean
  className?: string
}) => (
  <UserAvatar
    size="2xs"
    label={label}
    userId={member?.id}
    imageUrl={orgUserImageUrl(member)}
    online={online}
    stacked={stacked}
    className={className}
  />
)
