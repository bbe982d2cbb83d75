/*
 * Draws one scrollable list of checkboxes for groups and people, and reports each tick to its
 * parent. It keeps no selection of its own: what is ticked follows from the id lists passed in, so
 * a tick shows only once the parent hands back the changed lists.
 */
import type { OrgGroup, OrgUser } from '@/core/records'
import { Checkbox } from '@/ui/choice'
import { orgUserDisplayName } from '@/ui/members'

interface AccessChoiceProps {
  users: readonly OrgUser[]
  groups: readonly OrgGroup[]
  userIds: readonly string[]
  groupIds: readonly string[]
  /**
   * Gets both complete lists on every tick, the untouched one as a copy, so the parent can replace
   * its selection outright instead of merging.
   */
  onChange: (userIds: string[], groupIds: string[]) => void
}

/**
 * Returns a new array and leaves the given one alone: with ['a', 'b'], toggling 'a' gives ['b'],
 * and toggling 'c' gives ['a', 'b', 'c'].
 */
const toggled = (ids: readonly string[], id: string): string[] =>
  ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id]

/** Groups and people to tick, the groups first. */
export function AccessChoice({ users, groups, userIds, groupIds, onChange }: AccessChoiceProps) {
  if (users.length + groups.length === 0)
    return <p className="text-muted-foreground">No people or groups found</p>
  return (
    <div className="flex max-h-60 flex-col gap-2 overflow-y-auto">
      {groups.map(({ id, name, description }) => (
        <Checkbox
          key={id}
          hint={description}
          checked={groupIds.includes(id)}
          onCheckedChange={() => onChange([...userIds], toggled(groupIds, id))}
        >
          {name}
        </Checkbox>
      ))}
      {users.map((user) => (
        <Checkbox
          key={user.id}
          hint={user.email}
          checked={userIds.includes(user.id)}
          onCheckedChange={() => onChange(toggled(userIds, user.id), [...groupIds])}
        >
          {orgUserDisplayName(user)}
        </Checkbox>
      ))}
    </div>
  )
}
