/*
 * Shows the people in a call as a short row of overlapping avatars, with a count for those who
 * don't fit and a tooltip that names them all. Each participant is matched with the workspace's
 * users, who fill in what the call's own record leaves out. With nobody to show it renders
 * nothing.
 */
import type { Jam, OrgUser } from '@/core/records'
import { UserAvatar } from '@/ui/avatar'
import { cn } from '@/ui/cn'
import { findOrgUser, joinNamesWithAnd, orgUserDisplayName, orgUserImageUrl } from '@/ui/members'
import { profileImageUrl } from '@/ui/profile-image'
import { Tooltip } from '@/ui/tooltip'

interface JamParticipantAvatarsProps {
  participants: Jam['participants']
  orgUsers: readonly OrgUser[]
  maxVisible?: number
  label?: string
  className?: string
}

/** Who takes part in a call that goes on. */
export function JamParticipantAvatars({
  participants,
  orgUsers,
  maxVisible = 5,
  label,
  className,
}: JamParticipantAvatarsProps) {
  const people = participants.map((participant) => {
    const user = findOrgUser(orgUsers, participant.user_id)
    // The name and picture from the call come first, those of the workspace's user second. A
    // participant who isn't found there keeps the id from the call, and the name may end up empty.
    return {
      id: user?.id ?? participant.user_id,
      name: participant.name?.trim() || orgUserDisplayName(user, ''),
      imageUrl: profileImageUrl(participant.profile_image_url) ?? orgUserImageUrl(user),
    }
  })
  // Seven people with room for five give '+2'; with five or fewer the number is zero or negative
  // and the badge stays away.
  const extra = people.length - maxVisible
  if (people.length === 0 || maxVisible <= 0) return null
  // The tooltip names everyone, also those behind the count. Somebody without a name is 'Someone'
  // here and '?' on the avatar.
  const names = people.map(({ name }) => name || 'Someone')
  return (
    <Tooltip label={`${joinNamesWithAnd(names)} ${names.length === 1 ? 'is' : 'are'} in the jam`}>
      <span className={cn('flex shrink-0 items-center gap-1.5', className)}>
        <span className="flex -space-x-1">
          {people.slice(0, maxVisible).map(({ id, name, imageUrl }) => (
            <UserAvatar key={id} label={name || '?'} userId={id} imageUrl={imageUrl} size="xs" stacked />
          ))}
          {extra > 0 && (
            <span className="grid h-5 min-w-5 place-items-center rounded-md bg-muted px-1 text-2xs font-medium">
              +{extra}
            </span>
          )}
        </span>
        {label && <span className="text-sm font-medium text-success">{label}</span>}
      </span>
    </Tooltip>
  )
}
