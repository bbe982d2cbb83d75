/*
 * Shows the members that match the search as table rows, each with a role select and a menu of
 * actions as far as the viewer's permissions go. MembersTable filters the users and hands them to
 * MemberRow, which passes `changes` on to Role and MemberMenu. A new role or a repeated invitation
 * is sent straight from the row through `changes.attempt`, with the busy state kept in that row.
 * Editing and the transfer of ownership are merely reported through `onOpen`, for the parent to
 * show the dialog.
 */
import { Check, Crown, Ellipsis, Pencil, Send } from 'lucide-react'
import { memo, useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { trackEvent } from '@/core/analytics'
import { useTimeout } from '@/core/clock'
import { usersApi } from '@/core/endpoints/users'
import { usePermissions } from '@/core/permissions'
import type { OrgGroup, OrgUser } from '@/core/records'
import { isAdminRole, isOwnerRole, roleLabel } from '@/core/roles'
import { formatDate } from '@/core/time-text'
import { UserAvatar } from '@/ui/avatar'
import { Badge } from '@/ui/badge'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { orgUserDisplayName } from '@/ui/members'
import { Menu, MenuItem } from '@/ui/menu'
import { Select, SelectItems } from '@/ui/select'
import { SettingsChip, SettingsTable } from '@/ui/settings-rows'
import { Spinner } from '@/ui/spinner'
import { Tooltip } from '@/ui/tooltip'
import type { DirectoryChanges } from './directory-changes'
import { GrowingRows } from '../growing-rows'
import type { DirectoryDialog } from './members-tab'

/**
 * How long the check mark stands in for the ellipsis after an invitation was sent again.
 */
const REINVITED_SHOWN_MS = 2000

/** Gives way first where the table is narrow. */
const joinedClass = '@max-[40rem]:hidden'

/**
 * The props that the tab spreads into either table. MembersTable leaves `groups` unread, because
 * its Groups column takes the names from each user's own `groups`.
 */
export interface DirectoryListProps {
  users: readonly OrgUser[]
  groups: readonly OrgGroup[]
  /** Trimmed, in lower case. */
  query: string
  changes: DirectoryChanges
  onOpen: (dialog: DirectoryDialog) => void
}

export const MembersTable = memo(function MembersTable({
  users,
  query,
  changes,
  onOpen,
}: DirectoryListProps) {
  // Name and email form one text, so "lee" finds "Ann Lee" by name and others by email. A null
  // name adds nothing, which means that the "N/A" shown in its place can't be searched for. An
  // empty query matches everybody.
  const found = users.filter(({ name, email }) => `${name ?? ''} ${email}`.toLowerCase().includes(query))
  return (
    <SettingsTable
      className="min-w-124"
      nothing={found.length === 0 && 'No members match your search'}
      columns={{
        Name: '',
        Role: 'w-30',
        Groups: 'w-40',
        Joined: cn(joinedClass, 'w-26'),
        Actions: 'w-14 *:sr-only',
      }}
    >
      <GrowingRows rows={found}>
        {(user) => <MemberRow key={user.id} user={user} changes={changes} onOpen={onOpen} />}
      </GrowingRows>
    </SettingsTable>
  )
})

type MemberProps = Pick<DirectoryListProps, 'changes' | 'onOpen'> & { user: OrgUser }

/**
 * Memoised so that a new query doesn't render the rows that stay: it takes another `user`,
 * `changes` or `onOpen` to do so.
 */
const MemberRow = memo(function MemberRow({ user, changes, onOpen }: MemberProps) {
  // Also goes into the labels of the select and the menu, which would otherwise read the same in
  // every row.
  const label = orgUserDisplayName(user)
  return (
    <tr>
      <td>
        <div className="flex items-center gap-3">
          <UserAvatar label={label} userId={user.id} imageKey={user.profile_image_url} />
          <div className="min-w-0 py-1">
            <p className="flex flex-wrap items-center gap-x-1.5">
              <span title={user.name ?? undefined} className="line-clamp-2 font-medium wrap-anywhere">
                {user.name?.trim() || 'N/A'}
              </span>
              {user.is_org_creator && <Badge>Creator</Badge>}
              {user.deactivated && <Badge tone="danger">Deactivated</Badge>}
            </p>
            <p title={user.email} className="truncate text-sm text-muted-foreground">
              {user.email}
            </p>
          </div>
        </div>
      </td>
      <td>
        <Role user={user} label={label} changes={changes} />
      </td>
      <td>
        {user.groups.length === 0 ? (
          <span className="text-muted-foreground">None</span>
        ) : (
          <div className="flex flex-wrap gap-1 py-1">
            {user.groups.map(({ id, name }) => (
              <SettingsChip key={id} title={name}>
                {name}
              </SettingsChip>
            ))}
          </div>
        )}
      </td>
      <td className={cn(joinedClass, 'text-muted-foreground')}>{formatDate(user.created_at)}</td>
      <td className="text-right">
        <MemberMenu user={user} label={label} changes={changes} onOpen={onOpen} />
      </td>
    </tr>
  )
})

/**
 * The roles that can be assigned here, in the order of the options. Ownership isn't among them, as
 * it moves through the transfer dialog.
 */
const ROLES = ['admin', 'member']

/**
 * Read-only in three cases, checked in this order: a viewer who may not manage users, the owner's
 * row, and the viewer's own row. Owners who look at themselves therefore get the badge and the
 * hint about transfer, not the one about their own role.
 */
function Role({ user, label, changes }: { user: OrgUser; label: string; changes: DirectoryChanges }) {
  const { dbUser } = useAuth()
  const mayManage = usePermissions().can('canManageUsers')
  const [isBusy, setIsBusy] = useState(false)
  // Whatever isn't an admin role counts as 'member', so the select's value matches one of its two
  // options.
  const role = isAdminRole(user.role) ? 'admin' : 'member'

  if (!mayManage) return roleLabel(user.role)
  if (isOwnerRole(user.role))
    return (
      <Tooltip label="Ownership can only be transferred by the owner">
        <span>
          <Badge tone="primary">Owner</Badge>
        </span>
      </Tooltip>
    )
  if (user.id === dbUser?.id)
    return (
      <Tooltip label="You cannot change your own role">
        <span>{roleLabel(user.role)}</span>
      </Tooltip>
    )

  // The chosen role isn't kept locally. The select goes on showing the role in `user` until the
  // refresh brings a new one, so after a failure it still has the old role.
  const assign = async (next: string) => {
    // Choosing the present role sends no request and tracks no event.
    if (next === role) return
    setIsBusy(true)
    // The event is tracked once the service has accepted the role. The refresh is awaited too,
    // which keeps the select disabled until the new list has been asked for and dealt with.
    await changes.attempt(async () => {
      await usersApi.assignRole(user.id, next)
      trackEvent('member_role_changed', { to_role: next })
      await changes.refresh()
    }, 'Failed to update role')
    // Relies on `attempt` to resolve after a failure as well; if it rejected, the select would
    // stay disabled.
    setIsBusy(false)
  }
  return (
    <div className="flex items-center gap-2">
      <Select
        label={`Role for ${label}`}
        value={role}
        disabled={isBusy}
        onValueChange={(next) => void assign(next)}
        className="h-7 w-24 text-sm"
      >
        <SelectItems of={ROLES.map((value) => [value, roleLabel(value)])} />
      </Select>
      {isBusy && <Spinner className="size-3.5" />}
    </div>
  )
}

function MemberMenu({ user, label, changes, onOpen }: MemberProps & { label: string }) {
  const { dbUser } = useAuth()
  const { can } = usePermissions()
  const [isBusy, setIsBusy] = useState(false)
  const [isReinvited, setIsReinvited] = useState(false)
  useTimeout(() => setIsReinvited(false), REINVITED_SHOWN_MS, isReinvited)

  const mayEdit = can('canManageUsers')
  const isOther = user.id !== dbUser?.id
  const mayInvite = isOther && can('canInviteUsers')
  // Ownership can go to another active person whose role is exactly 'admin'. A plain member has to
  // be made an admin first, which the role select can do.
  const mayTransfer = isOther && user.role === 'admin' && !user.deactivated && can('isOrgOwner')
  // Without either right there is no button at all. Someone who may invite but not edit gets none
  // in their own row, for example, since `mayInvite` is false there. The hooks stand above this
  // return because React needs them in the same order on each render.
  if (!mayEdit && !mayInvite) return null

  const reinvite = async () => {
    setIsBusy(true)
    const failure = await changes.attempt(() => usersApi.reinvite(user.id), 'Failed to resend invite')
    // A failed second try also clears a check mark that is still showing from the first.
    setIsReinvited(!failure)
    setIsBusy(false)
  }
  return (
    <Menu
      align="end"
      trigger={
        <IconButton label={`More actions for ${label}`} tooltip="Actions" disabled={isBusy}>
          {isBusy ? <Spinner /> : isReinvited ? <Check className="text-success" /> : <Ellipsis />}
        </IconButton>
      }
    >
      {mayEdit && (
        <MenuItem icon={<Pencil />} onSelect={() => onOpen({ kind: 'edit member', user })}>
          Edit member
        </MenuItem>
      )}
      {mayInvite && (
        <MenuItem icon={<Send />} onSelect={() => void reinvite()}>
          Invite again
        </MenuItem>
      )}
      {mayTransfer && (
        <MenuItem icon={<Crown />} onSelect={() => onOpen({ kind: 'transfer ownership', user })}>
          Transfer ownership…
        </MenuItem>
      )}
    </Menu>
  )
}
