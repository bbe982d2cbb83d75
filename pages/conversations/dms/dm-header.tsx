/*
 * Draws the top bar of a direct message: a picture, the name with a button to change it, and the
 * controls of its call. It keeps no state; renaming is only requested through `onRename`, and the
 * call comes in as `jam`.
 */
import { MessageCircle, Pencil } from 'lucide-react'
import { useOnlineUserIds } from '@/core/realtime/presence'
import type { DmConversation, OrgUser } from '@/core/records'
import type { ConversationJam } from '@/jam/use-jam'
import { MemberAvatar } from '@/ui/avatar'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { findOrgUser } from '@/ui/members'
import { headerTitleClass } from '@/ui/text-styles'
import { TopBar } from '@/workspace/layout-slots'
import { CallControls } from '../parts/call-controls'

interface DmHeaderProps {
  dm: DmConversation
  currentUserId: string
  orgUsers: readonly OrgUser[]
  jam: ConversationJam
  onRename: () => void
}

/**
 * The rename button is transparent until the row is hovered or the button gets keyboard focus. It
 * stays in the layout, so nothing shifts when it appears.
 */
export const DmHeader = ({ dm, currentUserId, orgUsers, jam, onRename }: DmHeaderProps) => (
  <TopBar>
    <div className="group flex min-w-0 items-center gap-2">
      <DmAvatar dm={dm} currentUserId={currentUserId} orgUsers={orgUsers} />
      <h1 className={cn('truncate', headerTitleClass)}>{dm.display_name}</h1>
      <IconButton
        size="sm"
        label="Name this conversation"
        onClick={onRename}
        className="opacity-0 group-hover:opacity-100 focus-visible:opacity-100"
      >
        <Pencil />
      </IconButton>
    </div>
    <div className="ml-auto flex shrink-0 items-center gap-2">
      <CallControls jam={jam} orgUsers={orgUsers} />
    </div>
  </TopBar>
)

/** The one whom the user talks to, or the user alone. */
function DmAvatar({ dm, currentUserId, orgUsers }: Pick<DmHeaderProps, 'dm' | 'currentUserId' | 'orgUsers'>) {
  const onlineIds = useOnlineUserIds()
  const others = dm.participant_user_ids.filter((id) => id !== currentUserId)
  // With u1 as the user, [u1, u2] shows u2 and [u1] shows u1 itself. [u1, u2, u3] leaves two
  // others, so the icon stands for the group, as it does where the member isn't found in
  // `orgUsers`.
  const user = others.length > 1 ? undefined : findOrgUser(orgUsers, others[0] ?? currentUserId)
  return user ? (
    <MemberAvatar size="sm" member={user} online={onlineIds.has(user.id)} />
  ) : (
    <MessageCircle className="text-muted-foreground" />
  )
}
