/*
 * Lists the direct messages and offers a button that starts another. The section reads the shared
 * lists and gives each `DmRow` its conversation, whether that is open, and the count of its call.
 * The row asks for its unread count and its draft by itself. With `memo` around it, a new message
 * can thus redraw the one row it belongs to and leave the others as they are.
 */
import { memo, type ReactElement, useState } from 'react'
import { useLocation } from 'react-router'
import { NewMessagePopover } from '@/conversations/new-message-popover'
import { useAuth } from '@/core/accounts/auth-provider'
import { userKeyOf } from '@/core/accounts/user-key'
import { useDMs, useOrgUsers } from '@/core/data/shared-lists'
import type { DmConversation, OrgUser } from '@/core/records'
import { openConversation } from '@/workspace/open-conversation'
import { useDraftKey } from '@/workspace/draft-key'
import { useUnreadOf } from '@/workspace/lists/unread'
import { useShell } from '../actions/use-shell-actions'
import { ThreadRow } from '../thread-row'
import { useActiveDmJams } from './active-jams'
import { DmAvatar } from './dm-avatar'
import { isSelfDm } from './dm-people'
import { JamLiveBadge } from './jam-live-badge'
import { ListSection } from './list-section'

/** The user's conversations with other people, the latest first. */
export function DirectMessagesSection() {
  const [isPicking, setPicking] = useState(false)
  // Nothing is sorted here: the rows stand in the order of the shared list.
  const { dms, ...query } = useDMs()
  const { users } = useOrgUsers()
  const currentUserKey = userKeyOf(useAuth().dbUser)
  const activeJams = useActiveDmJams()
  const { dmId } = openConversation(useLocation().pathname)
  // The action has no `onClick`, unlike that of the channels. Its button is handed to this
  // function instead and comes back as the child of the popover, which opens and closes through
  // `isPicking`.
  const inPopover = (button: ReactElement) => (
    <NewMessagePopover open={isPicking} onOpenChange={setPicking}>
      {button}
    </NewMessagePopover>
  )
  return (
    <ListSection
      title="Direct messages"
      action={{ label: 'New direct message', wrap: inPopover }}
      items={dms}
      query={query}
      name="messages"
      empty="No direct messages yet"
      activeId={dmId}
    >
      {(dm) => (
        <DmRow
          dm={dm}
          isActive={dm.id === dmId}
          currentUserKey={currentUserKey}
          members={users}
          participantCount={activeJams.get(dm.id)}
        />
      )}
    </ListSection>
  )
}

/**
 * `memo` compares these one by one and by identity. `dm` and `members` must therefore stay the
 * same objects while nothing in them changes, or the rows are drawn again for nothing.
 */
interface DmRowProps {
  dm: DmConversation
  isActive: boolean
  currentUserKey: string | null
  members: readonly OrgUser[]
  /** Of the conversation's call; none without one. */
  participantCount: number | undefined
}

const DmRow = memo(function DmRow({ dm, isActive, currentUserKey, members, participantCount }: DmRowProps) {
  const { openPath } = useShell()
  // The badge hangs on whether there is a count, not on its size: a call with 0 known participants
  // still shows one, and only undefined shows none.
  return (
    <ThreadRow
      title={dm.display_name}
      titleSuffix={isSelfDm(dm, currentUserKey) ? 'me' : undefined}
      leadingIcon={<DmAvatar dm={dm} currentUserKey={currentUserKey} members={members} />}
      trailing={participantCount !== undefined && <JamLiveBadge count={participantCount} />}
      isActive={isActive}
      unreadCount={useUnreadOf(dm.id)}
      draftKey={useDraftKey(`dm:${dm.id}`)}
      onClick={() => openPath(`/dms/${dm.id}`)}
    />
  )
})
