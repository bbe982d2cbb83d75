/** The people of the workspace, and the groups that they form. */
import { Plus } from 'lucide-react'
import { useCallback, useDeferredValue, useState } from 'react'
import { useOrgDirectory } from '@/core/data/shared-lists'
import { usePermissions } from '@/core/permissions'
import { outdate } from '@/core/query/other-windows'
import { queryKeys } from '@/core/query/query-keys'
import type { OrgGroup, OrgUser } from '@/core/records'
import { Button } from '@/ui/button'
import { LoadedList } from '@/ui/loaded-list'
import { SearchInput } from '@/ui/search-input'
import { TableSkeleton } from '@/ui/skeleton'
import { FailureNote } from '@/ui/states'
import { useDirectoryChanges } from './directory-changes'
import { CreateGroupDialog, DeleteGroupDialog, EditGroupDialog } from './group-dialogs'
import { GroupsTable, NoGroups } from './groups-table'
import { SettingsHeaderActions } from '../header-actions'
import { InvitePeopleDialog } from './invite-people-dialog'
import { EditMemberDialog, TransferOwnershipDialog } from './member-dialogs'
import { MembersTable } from './members-table'
import { PendingInvitationsList } from './pending-invitations'

/**
 * One dialog is open at a time, and each kind carries the record that it works on, so a check of
 * `dialog.kind` also narrows the type to the user or the group. MembersTab holds it in state, and
 * the tables set it through `onOpen`.
 */
export type DirectoryDialog =
  | { kind: 'invite people' | 'create group' }
  | { kind: 'edit member' | 'transfer ownership'; user: OrgUser }
  | { kind: 'edit group' | 'delete group'; group: OrgGroup }

/** As the list has it now, and as it was when the dialog was opened for one that has left the list. */
const current = <Item extends { id: string }>(list: readonly Item[], opened: Item): Item =>
  list.find(({ id }) => id === opened.id) ?? opened

/**
 * Both views run through the same code: `view` picks the query to wait for, the list, the noun,
 * the header button and its permission.
 */
export function MembersTab({ view = 'users' }: { view?: 'users' | 'groups' }) {
  const { can } = usePermissions()
  // What is left in `directory` describes the read itself. Its `companyId` builds the invites key
  // that is outdated after somebody was invited, so that the list of pending invitations takes in
  // the new one.
  const { users, groups, ...directory } = useOrgDirectory()
  // `changes` goes down to tables and dialogs, while `failure` takes the place of the lists until
  // it is dismissed. The tables unmount meanwhile, so state kept inside a row is lost then.
  // `search` and `dialog` live up here and survive.
  const { failure, dismiss, changes } = useDirectoryChanges()
  // The raw text, blanks included. Trimming happens on the copy in `query`, since a trimmed input
  // would swallow the blank between two words as it is typed.
  const [search, setSearch] = useState('')
  // Keeps the record as it was when the dialog opened. The two edit dialogs look up its newest
  // form through `current`, whereas transfer and delete work with the opened one.
  const [dialog, setDialog] = useState<DirectoryDialog>()
  const close = useCallback(() => setDialog(undefined), [])

  const isGroups = view === 'groups'
  /** A group tells how many members it has. */
  const read = isGroups ? directory : directory.usersQuery
  // Empty until the read of this view has succeeded. The users view goes by `usersQuery` alone and
  // needn't wait for the groups.
  const items = read.status !== 'success' ? [] : isGroups ? groups : users
  const noun = isGroups ? 'group' : 'member'
  // The text follows the keys at once, and the list as soon as it can.
  const query = useDeferredValue(search.trim().toLowerCase())
  // Right after a key is pressed, `query` still has its former value. The memoised MembersTable
  // can then skip that render, provided that the other values here keep their identity.
  const list = { users, groups, query, changes, onOpen: setDialog }

  // The dialogs stand outside the branch on `failure`, so an open one stays mounted when the
  // failure note replaces the lists.
  return (
    <>
      <SettingsHeaderActions>
        {can(isGroups ? 'canManageGroups' : 'canInviteUsers') && (
          <Button
            variant="primary"
            icon={<Plus />}
            onClick={() => setDialog({ kind: isGroups ? 'create group' : 'invite people' })}
          >
            {isGroups ? 'New group' : 'Invite people'}
          </Button>
        )}
      </SettingsHeaderActions>
      {failure ? (
        <FailureNote action={{ label: 'Dismiss', onClick: dismiss }}>{failure}</FailureNote>
      ) : (
        <div className="flex flex-col gap-3">
          <LoadedList
            query={read}
            name={`${noun}s`}
            failure="Failed to load users"
            items={items}
            loading={<TableSkeleton hasSearch label={`Loading ${noun}s`} />}
            empty={isGroups ? <NoGroups /> : 'No users found in your organization'}
          >
            <div className="flex flex-wrap items-center justify-between gap-3">
              <p className="text-muted-foreground tabular-nums">
                {items.length.toLocaleString()} {items.length === 1 ? noun : `${noun}s`}
              </p>
              <SearchInput
                className="w-full sm:w-64"
                label={`Search ${noun}s`}
                value={search}
                onValueChange={setSearch}
              />
            </div>
            {isGroups ? <GroupsTable {...list} /> : <MembersTable {...list} />}
          </LoadedList>
          {!isGroups && can('canManageInvites') && <PendingInvitationsList />}
        </div>
      )}

      {dialog?.kind === 'invite people' && (
        <InvitePeopleDialog
          onInvited={() => outdate(queryKeys.org.invites(directory.companyId))}
          onClose={close}
        />
      )}
      {dialog?.kind === 'edit member' && (
        <EditMemberDialog user={current(users, dialog.user)} changes={changes} onClose={close} />
      )}
      {dialog?.kind === 'transfer ownership' && (
        <TransferOwnershipDialog user={dialog.user} changes={changes} onClose={close} />
      )}
      {dialog?.kind === 'create group' && (
        <CreateGroupDialog users={users} changes={changes} onClose={close} />
      )}
      {dialog?.kind === 'edit group' && (
        <EditGroupDialog
          group={current(groups, dialog.group)}
          users={users}
          changes={changes}
          onClose={close}
        />
      )}
      {dialog?.kind === 'delete group' && (
        <DeleteGroupDialog group={dialog.group} users={users} changes={changes} onClose={close} />
      )}
    </>
  )
}
