import { memo, type ReactElement, useState } from 'react'
import { useLocation } from 'react-router'
import { NewMessagePopover } from '@/conversations/new-message-popover'
import { useAuth } from '@/core/accounts/auth-provider'
import { userKeyOf } from '@/core/accounts/user-key'
import { useDMs, useOrgUsers } from '@/core/data/shared-lists'
import type { DmConversation, OrgUser } from '@/core/records'
import { openConversation } from '@/workspace/open-conversation'
import { useUnreadOf } from '@/workspace/lists/unread'
import { ThreadRow } from '../thread-row'
import { useActiveDmJams } from './active-jams'
import { DmAvatar } from './dm-avatar'
import { isSelfDm } from './dm-people'
import { useDraftKey } from './draft-key'
import { JamLiveBadge } from './jam-live-badge'
import type { RowNavigation } from './row-navigation'
import { SectionRows } from './section-rows'
import { SidebarSection } from './sidebar-section'

/** The user's conversations with other people, the latest first. */
export function DirectMessagesSection({ openPath }: Pick<RowNavigation, 'openPath'>) {
  const [open, setOpen] = useState(true)
  const [showAll, setShowAll] = useState(false)
  const [isPicking, setPicking] = useState(false)
  const { dms, ...query } = useDMs()
  const { users } = useOrgUsers()
  const currentUserKey = userKeyOf(useAuth().dbUser)
  const activeJams = useActiveDmJams()
  const { dmId } = openConversation(useLocation().pathname)
  const inPopover = (button: ReactElement) => (
    <NewMessagePopover open={isPicking} onOpenChange={setPicking}>
      {button}
    </NewMessagePopover>
  )
  return (
    <SidebarSection
      title="Direct messages"
      open={open}
      onToggle={() => setOpen(!open)}
      action={{ label: 'New direct message', wrap: inPopover }}
      isLoading={query.isPending}
      showsAll={showAll}
    >
      <SectionRows
        items={dms}
        query={query}
        name="messages"
        none="No direct messages yet"
        activeId={dmId}
        showAll={showAll}
        onToggleAll={() => setShowAll(!showAll)}
      >
        {(dm) => (
          <DmRow
            dm={dm}
            isActive={dm.id === dmId}
            currentUserKey={currentUserKey}
            members={users}
            participantCount={activeJams.get(dm.id)}
            openPath={openPath}
          />
        )}
      </SectionRows>
    </SidebarSection>
  )
}

interface DmRowProps extends Pick<RowNavigation, 'openPath'> {
  dm: DmConversation
  isActive: boolean
  currentUserKey: string | null
  members: readonly OrgUser[]
  /** Of the conversation's call; none without one. */
  participantCount: number | undefined
}

const DmRow = memo(function DmRow({
  dm,
  isActive,
  currentUserKey,
  members,
  participantCount,
  openPath,
}: DmRowProps) {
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
