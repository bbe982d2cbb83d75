/*
 * Shows a member in a side panel, with ways to write to them or start a jam and the recent direct
 * messages with them. The userId in the profile popover's store drives it all: without one,
 * nothing is drawn. Profile finds the member among the organisation's users and passes the id on
 * to the actions and the recent messages, which both lead to a page under /dms/. Opening a
 * conversation closes the panel first, while starting a jam leaves it open.
 */
import { Clock, Headphones, Mail, MessageSquare, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { useNavigate } from 'react-router'
import { useProfilePopover } from '@/chat/place/profile-popover'
import { useAuth } from '@/core/accounts/auth-provider'
import { userKeyOf } from '@/core/accounts/user-key'
import { useNow } from '@/core/clock'
import { openDm, useDMs, useOrgUsers } from '@/core/data/shared-lists'
import { useOnlineUserIds } from '@/core/realtime/presence'
import type { OrgUser } from '@/core/records'
import { useWindowEvent } from '@/core/use-window-event'
import { awaitPage } from '@/core/waiting-keys'
import { openJamPopup } from '@/jam/call-windows'
import { MemberAvatar } from '@/ui/avatar'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { LoadedList } from '@/ui/loaded-list'
import { ListRow } from '@/ui/list-row'
import { findOrgUser, orgUserDisplayName } from '@/ui/members'
import { FailureNote } from '@/ui/states'
import { headerTitleClass } from '@/ui/text-styles'
import { useWork } from '@/ui/use-work'
import { SidePanelPortal } from '@/workspace/layout-slots'
import { usePanelPlace } from '@/workspace/panel-place'
import { formatLocalTime, memberSummary, recentDmsWith } from './member-profile'
import { dmPeople } from './sidebar/dm-people'

/**
 * The width in pixels that the panel asks for. What usePanelPlace returns is what the panel and
 * its header both use, so the two stay aligned.
 */
const PROFILE_PANEL_WIDTH = 360

/** A member of the workspace, beside the page. */
export function UserProfilePanel() {
  const { userId, close } = useProfilePopover()
  useWindowEvent('keydown', (event) => {
    // An open menu or dialog takes the key for itself.
    if (event.key !== 'Escape' || event.defaultPrevented) return
    // Marks the key as taken, so that other listeners with the same check leave it alone.
    event.preventDefault()
    close()
  })
  const { width, className } = usePanelPlace(PROFILE_PANEL_WIDTH)
  // Stands below the hooks, because React needs them to run in the same order on every render,
  // with or without a user.
  if (!userId) return null
  return (
    <aside
      aria-label="Profile"
      style={{ width }}
      className={cn('flex flex-col overflow-y-auto border-l bg-background', className)}
    >
      <SidePanelPortal width={width}>
        <div className="flex flex-1 items-center justify-between pr-2 pl-4">
          <h2 className={headerTitleClass}>Profile</h2>
          <IconButton label="Close profile" onClick={close}>
            <X />
          </IconButton>
        </div>
      </SidePanelPortal>
      <Profile key={userId} userId={userId} />
    </aside>
  )
}

/**
 * The panel keys this by userId, so another member gets a fresh instance, and a failure or work in
 * progress from the last one isn't carried over.
 */
function Profile({ userId }: { userId: string }) {
  const { dbUser } = useAuth()
  // What is left after taking out users describes the query itself, and LoadedList gets it to tell
  // loading and failure from a member who isn't there.
  const { users, ...query } = useOrgUsers()
  // There is no member while the users load or when none matches. The name and the ids below then
  // fall back on userId, so the panel can be drawn at once.
  const member = findOrgUser(users, userId)
  const name = orgUserDisplayName(member, userId)
  // Prefers the id of the record that was found, and uses the one passed in only without a record.
  // For oneself the actions are left out.
  const isSelf = dbUser?.id === (member?.id ?? userId)
  const isOnline = useOnlineUserIds().has(member?.id ?? '')
  // Asks for a new time every 30 seconds, and only for a member with a timezone, since nothing
  // else here depends on the clock.
  const now = useNow(30_000, Boolean(member?.timezone))
  const localTime = formatLocalTime(member?.timezone, now)
  return (
    <>
      <div className="flex flex-col items-start px-5 pt-5">
        <MemberAvatar
          size="xl"
          label={name}
          userId={member?.id ?? userId}
          member={member}
          className="size-28"
        />
        <h3 className="mt-4 max-w-full text-xl font-semibold wrap-anywhere">{name}</h3>
        {member?.deactivated ? (
          <p className="text-danger">Deactivated</p>
        ) : (
          member && <p className="text-muted-foreground">{memberSummary(member)}</p>
        )}
        <div className="mt-3 flex flex-col gap-1.5 empty:hidden">
          {isOnline && <Fact icon={<span className="m-1 size-2 rounded-full bg-success" />}>Online</Fact>}
          {localTime && <Fact icon={<Clock />}>{localTime} local time</Fact>}
        </div>
        {member && !member.deactivated && !isSelf && <Actions userId={userId} />}
      </div>
      <Section title="Contact information">
        <LoadedList
          inline
          query={query}
          name="people"
          items={member ? [member] : []}
          empty="User not found in this workspace"
          className={nothingClass}
        >
          {member?.email ? (
            <a
              href={`mailto:${member.email}`}
              className="flex items-center gap-3 rounded-md px-2 py-1.5 hover:bg-hover"
            >
              <Mail className="text-muted-foreground" />
              <span className="min-w-0">
                <span className="block text-xs text-muted-foreground">Email Address</span>
                <span className="block truncate text-primary">{member.email}</span>
              </span>
            </a>
          ) : (
            <p className={nothingClass}>No email available</p>
          )}
        </LoadedList>
      </Section>
      <Section title="Recent DMs">
        <RecentDms userId={member?.id ?? userId} name={name} users={users} />
      </Section>
    </>
  )
}

const Fact = ({ icon, children }: { icon: ReactNode; children: ReactNode }) => (
  <p className="flex items-center gap-2 text-muted-foreground">
    {icon}
    <span>{children}</span>
  </p>
)

const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <section aria-label={title} className="mt-5 border-t px-3 pt-4 last:pb-5">
    <h4 className="mb-1.5 px-2 text-sm font-semibold">{title}</h4>
    {children}
  </section>
)

/**
 * Shared by the texts for no member, no address and no conversations, so that they look alike.
 */
const nothingClass = 'px-2 py-0 text-base text-muted-foreground'

/**
 * Both actions go through one useWork, so a single failure is shown at a time, and whichever runs
 * disables the other button.
 */
function Actions({ userId }: { userId: string }) {
  const navigate = useNavigate()
  const { close } = useProfilePopover()
  const { running, failure, run } = useWork<'message' | 'jam'>()
  // Hands awaitPage the promise of a path, not the path itself: a conversation with the id 7
  // becomes /dms/7 once it is open. By then the user may have gone elsewhere, so isStillHere is
  // asked before anything is closed or navigated.
  const message = (isStillHere: () => boolean) => {
    const path = openDm([userId]).then(({ id }) => `/dms/${id}`)
    return awaitPage(path, (path) => {
      if (!isStillHere()) return
      close()
      void navigate(path)
    })
  }
  // The conversation comes first because the pop-up needs its id. When no pop-up opens, the error
  // ends the run before the navigation and reaches the user as a failure. Having left the panel
  // only stops the navigation, not the jam.
  const jam = async (isStillHere: () => boolean) => {
    const { id } = await openDm([userId])
    if (!openJamPopup('dm', id)) throw new Error('Allow pop-ups to start a jam.')
    if (isStillHere()) void navigate(`/dms/${id}`)
  }
  return (
    <>
      <div className="mt-4 grid w-full grid-cols-2 gap-2">
        <Button
          icon={<MessageSquare />}
          busy={running === 'message'}
          disabled={running === 'jam'}
          onClick={() => void run('message', message, 'Could not open conversation')}
        >
          Message
        </Button>
        <Button
          icon={<Headphones />}
          busy={running === 'jam'}
          disabled={running === 'message'}
          onClick={() => void run('jam', jam, 'Could not start jam')}
        >
          Jam
        </Button>
      </div>
      {failure && <FailureNote className="mt-2">{failure}</FailureNote>}
    </>
  )
}

interface RecentDmsProps {
  userId: string
  name: string
  users: readonly OrgUser[]
}

/**
 * A conversation without a display name, or with an empty one, is listed under the name of the
 * member whose profile is open.
 */
function RecentDms({ userId, name, users }: RecentDmsProps) {
  const navigate = useNavigate()
  const { close } = useProfilePopover()
  const currentUserKey = userKeyOf(useAuth().dbUser)
  const { dms, ...query } = useDMs({ poll: false })
  const onlineIds = useOnlineUserIds()
  const recent = recentDmsWith(userId, dms)

  return (
    <LoadedList
      inline
      query={query}
      name="conversations"
      items={recent}
      empty="No recent conversations"
      className={nothingClass}
    >
      {recent.map((dm) => {
        const { shown } = dmPeople(dm, currentUserKey, users)
        return (
          <ListRow
            key={dm.id}
            icon={<MemberAvatar size="xs" {...shown} online={onlineIds.has(shown.member?.id ?? '')} />}
            onClick={() => {
              // Closes the panel before the navigation, so that the profile doesn't stay beside
              // the conversation.
              close()
              void navigate(`/dms/${dm.id}`)
            }}
          >
            {dm.display_name || name}
          </ListRow>
        )
      })}
    </LoadedList>
  )
}
