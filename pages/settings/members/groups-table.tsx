/*
 * Shows the groups that match the search in a table, with a member count and, for viewers who may
 * manage groups, a menu on each row. The counts are gathered from the groups listed on the users,
 * not read from the group records. The menu changes nothing itself: it passes the chosen action
 * and its group to `onOpen`.
 */
import { Pencil, Trash2, UsersRound } from 'lucide-react'
import { useMemo } from 'react'
import { usePermissions } from '@/core/permissions'
import type { OrgGroup, OrgUser } from '@/core/records'
import { cn } from '@/ui/cn'
import { ActionsMenu, MenuItem } from '@/ui/menu'
import { SettingsTable } from '@/ui/settings-rows'
import { EmptyList } from '@/ui/states'
import { GrowingRows } from '../growing-rows'
import type { DirectoryListProps } from './members-table'

/** Holds every member by itself. */
export const isEveryone = ({ name }: OrgGroup): boolean => name === 'Everyone'

/** In one pass over the members, of whom there may be thousands. */
function countMembers(users: readonly OrgUser[]): ReadonlyMap<string, number> {
  // Groups without members get no entry, so readers fall back to 0. The set of ids makes a group
  // that is listed twice on one user count once.
  const counts = new Map<string, number>()
  for (const { groups } of users)
    for (const id of new Set(groups.map((group) => group.id))) counts.set(id, (counts.get(id) ?? 0) + 1)
  return counts
}

/** Gives way to the names where the table is narrow. */
const descriptionClass = '@max-[26rem]:hidden'

export const NoGroups = () => (
  <EmptyList
    icon={<UsersRound />}
    title="No groups yet"
    description="Create groups for departments, squads, or project teams."
  />
)

/**
 * `query` has to arrive in lower case, since only the names are lowered here: 'sh' finds 'Shop',
 * 'SH' would not.
 */
export function GroupsTable({ users, groups, query, onOpen }: Omit<DirectoryListProps, 'changes'>) {
  const mayManage = usePermissions().can('canManageGroups')
  // Typing in the search renders again but leaves `users` the same, so nothing is recounted.
  const counts = useMemo(() => countMembers(users), [users])
  const found = groups.filter(({ name }) => name.toLowerCase().includes(query))
  return (
    <SettingsTable
      className="min-w-0"
      nothing={found.length === 0 && 'No groups match your search'}
      columns={{
        Group: '@min-[26rem]:w-2/5',
        Members: 'w-24',
        Description: descriptionClass,
        Actions: 'w-14 *:sr-only',
      }}
    >
      <GrowingRows rows={found}>
        {(group) => (
          <tr key={group.id}>
            <td className="truncate font-medium" title={group.name}>
              {group.name}
            </td>
            <td className="tabular-nums">{(counts.get(group.id) ?? 0).toLocaleString()}</td>
            <td
              className={cn(descriptionClass, 'truncate text-muted-foreground')}
              title={group.description || undefined}
            >
              {group.description || 'No description'}
            </td>
            <td className="text-right">{mayManage && <GroupMenu group={group} onOpen={onOpen} />}</td>
          </tr>
        )}
      </GrowingRows>
    </SettingsTable>
  )
}

/**
 * Everyone can be opened for editing, where its name and members are locked, but not deleted. The
 * explanation sits on the wrapper around the disabled item.
 */
const GroupMenu = ({ group, onOpen }: { group: OrgGroup; onOpen: DirectoryListProps['onOpen'] }) => (
  <ActionsMenu label={`More actions for ${group.name}`}>
    <MenuItem icon={<Pencil />} onSelect={() => onOpen({ kind: 'edit group', group })}>
      Edit group
    </MenuItem>
    <div title={isEveryone(group) ? 'The default Everyone group cannot be deleted' : undefined}>
      <MenuItem
        danger
        icon={<Trash2 />}
        disabled={isEveryone(group)}
        onSelect={() => onOpen({ kind: 'delete group', group })}
      >
        Delete group
      </MenuItem>
    </div>
  </ActionsMenu>
)
