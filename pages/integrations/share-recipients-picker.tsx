/** With whom something is shared, and with whom it may be. The host keeps the list and makes the changes. */
import { defaultFilter } from 'cmdk'
import { Check, Plus, UsersRound, X } from 'lucide-react'
import { useState } from 'react'
import { useOrgDirectory } from '@/core/data/shared-lists'
import type { ReadState } from '@/core/query/read-state'
import type { OrgGroup, OrgUser, ShareRecord } from '@/core/records'
import { MemberAvatar } from '@/ui/avatar'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Command, CommandGroup, CommandInput, CommandItem, CommandList, LoadedEntries } from '@/ui/command'
import { IconButton } from '@/ui/icon-button'
import { LoadedList } from '@/ui/loaded-list'
import { findOrgUser, orgUserDisplayName } from '@/ui/members'
import { Popover } from '@/ui/popover'
import { skipSecondPress } from '@/ui/second-press'
import { useGrowingList } from '@/ui/use-growing-list'
import { shareDisplayName } from './connection-helpers'

/**
 * Shows who has access and lets the user add or remove recipients, while the host keeps the shares
 * and makes the changes. One read of the directory serves both halves: the popover offers its
 * people and groups, and the rows use it to put names to ids. The shares come with a read state of
 * their own. Choosing an entry reports a type and an id through `onShare`; removing a row reports
 * the id of the share through `onRevoke`. The list changes when the host passes new shares.
 */
type SubjectType = ShareRecord['subject_type']
/**
 * Looser than the record: a share without a name is accepted, and its row looks for one elsewhere.
 */
type Share = Omit<ShareRecord, 'subject_name'> & { subject_name?: string | null | undefined }

const GroupGlyph = ({ large = false }: { large?: boolean }) => (
  <span
    aria-hidden
    className={cn(
      'grid shrink-0 place-items-center rounded-full bg-muted text-muted-foreground',
      large ? 'size-8' : 'size-6',
    )}
  >
    <UsersRound className={large ? 'size-4' : 'size-3.5'} />
  </span>
)

interface ShareRecipientsPickerProps {
  /** The read that gives the shares. */
  query: ReadState
  /**
   * Null and undefined are treated as an empty list; `query` carries the state of the read.
   */
  shares: readonly Share[] | null | undefined
  onShare: (subjectType: SubjectType, subjectId: string) => void
  /**
   * Takes the id of the share, not that of the person or group.
   */
  onRevoke: (shareId: string) => void
  emptyText?: string
  /** In place of "Couldn't load people with access". */
  failure?: string
}

export function ShareRecipientsPicker({
  query,
  shares: known,
  onShare,
  onRevoke,
  emptyText = 'Not shared with anyone yet.',
  failure,
}: ShareRecipientsPickerProps) {
  // What remains after taking out the two lists is passed on as the directory's read state.
  const { users, groups, ...directory } = useOrgDirectory()
  const shares = known ?? []
  // Type and id must both match, so a group doesn't count as shared because a user has the same
  // id.
  const isShared = (type: SubjectType, id: string) =>
    shares.some(({ subject_type, subject_id }) => subject_type === type && subject_id === id)
  // `skipSecondPress` sits on the list in the capture phase, ahead of the buttons. After a removal
  // the next row may move under the pointer, and the second press of a double click would remove
  // that one too.
  return (
    <div className="flex flex-col gap-2">
      <AddRecipient {...{ users, groups, directory, isShared, onShare }} />
      <LoadedList
        inline
        query={query}
        name="people with access"
        failure={failure}
        items={shares}
        empty={emptyText}
        className="px-0 py-2 text-base text-muted-foreground"
      >
        <ul onClickCapture={skipSecondPress} className="divide-y divide-border">
          {shares.map((share) => (
            <ShareRow key={share.id} share={share} {...{ users, groups, onRevoke }} />
          ))}
        </ul>
      </LoadedList>
    </div>
  )
}

/**
 * Handed down from the picker, so the popover and the rows look things up in the same lists.
 */
interface DirectoryProps {
  users: readonly OrgUser[]
  groups: readonly OrgGroup[]
}

interface AddRecipientProps extends DirectoryProps {
  /** The read that gives both. */
  directory: ReadState
  /**
   * Marks entries that have access already; they stay in the list but can't be chosen.
   */
  isShared: (type: SubjectType, id: string) => boolean
  onShare: ShareRecipientsPickerProps['onShare']
}

const wordsOf = ({ id, name, email }: OrgUser): string => ['user', name, email, id].filter(Boolean).join(' ')

/** The best matches first, as the command list orders them among those that it has. */
const matching = (users: readonly OrgUser[], search: string): readonly OrgUser[] =>
  search
    ? users
        .map((user) => ({ user, score: defaultFilter(wordsOf(user), search) }))
        .filter(({ score }) => score > 0)
        .sort((a, b) => b.score - a.score)
        .map(({ user }) => user)
    : users

function AddRecipient({ users, groups, directory, isShared, onShare }: AddRecipientProps) {
  const [open, setOpen] = useState(false)
  const [search, setSearch] = useState('')
  // Nothing is scored while the popover is closed. The whole directory is ranked before the list
  // is cut to `drawn`, so a good match that stands far down in the directory is still among the
  // first ones drawn.
  const people = open ? matching(users, search) : []
  // Counts the matches, not the whole directory, and lets more of them be drawn as the list is
  // scrolled.
  const { drawn, onScroll } = useGrowingList(people.length)
  // Clears the search on opening as well as on closing, so the popover starts with the full list.
  const changeOpen = (isOpen: boolean) => {
    setOpen(isOpen)
    setSearch('')
  }
  /** What every entry has in common, whoever it stands for. */
  const entry = (type: SubjectType, id: string, value: string) => {
    // Worked out for each entry on each render, so new shares from the host show up here at once.
    const shared = isShared(type, id)
    return {
      value,
      disabled: shared,
      trailing: shared && <Check aria-label="Shared already" />,
      // Closes first, then reports. `shared` is checked here too, so a share that exists isn't
      // reported again even if a disabled entry were chosen.
      onSelect: () => {
        changeOpen(false)
        if (!shared) onShare(type, id)
      },
    }
  }
  // Groups are drawn in full and left to the command list's own filter; just the people are ranked
  // and cut beforehand. Their values begin with "group" or "user", so those words find them as
  // well. The e-mail gets a line of its own only beneath a name that isn't blank.
  return (
    <Popover
      modal
      label="People and groups"
      open={open}
      onOpenChange={changeOpen}
      className="flex w-(--radix-popover-trigger-width) flex-col overflow-hidden p-0"
      trigger={
        <Button icon={<Plus />} className="h-8 w-full justify-start font-normal text-muted-foreground">
          Add people or groups
        </Button>
      }
    >
      <Command label="People and groups" filter>
        <CommandInput value={search} onValueChange={setSearch} placeholder="Search people and groups" />
        <CommandList className="max-h-64" onScroll={onScroll}>
          <LoadedEntries
            query={directory}
            name="people"
            items={[...groups, ...users]}
            empty="No one matches."
          >
            {groups.length > 0 && (
              <CommandGroup label="Groups">
                {groups.map(({ id, name }) => (
                  <CommandItem
                    key={id}
                    icon={<GroupGlyph />}
                    {...entry('org_group', id, `group ${name} ${id}`)}
                  >
                    {name}
                  </CommandItem>
                ))}
              </CommandGroup>
            )}
            <CommandGroup label="People">
              {people.slice(0, drawn).map((user) => (
                <CommandItem
                  key={user.id}
                  icon={<MemberAvatar size="xs" member={user} />}
                  {...entry('user', user.id, wordsOf(user))}
                >
                  {orgUserDisplayName(user)}
                  {user.name?.trim() && (
                    <span className="block truncate text-sm text-muted-foreground">{user.email}</span>
                  )}
                </CommandItem>
              ))}
            </CommandGroup>
          </LoadedEntries>
        </CommandList>
      </Command>
    </Popover>
  )
}

interface ShareRowProps extends DirectoryProps {
  share: Share
  onRevoke: ShareRecipientsPickerProps['onRevoke']
}

function ShareRow({ share, users, groups, onRevoke }: ShareRowProps) {
  const { id, subject_type, subject_id } = share
  const isGroup = subject_type === 'org_group'
  // Looked up for groups too, but the result is used for people only.
  const user = findOrgUser(users, subject_id)
  const group = groups.find((one) => one.id === subject_id)
  // Empty or undefined when the directory hasn't loaded or doesn't know the id.
  const known = isGroup ? group?.name : orgUserDisplayName(user, '')
  // The name that came with the share wins, then the one from the directory. `||` lets a blank one
  // fall through: " " is trimmed to "", and with no match in the directory `shareDisplayName` has
  // just the id to go by. For `gone-0123456789` the row then reads "gone-012".
  const name = shareDisplayName({ subject_id, subject_name: share.subject_name?.trim() || known || '' })
  // The second line falls back to the plain kind, "Group" or "Person", when there is no
  // description or e-mail to show.
  return (
    <li className="group/share flex items-center gap-3 py-2">
      {isGroup ? (
        <GroupGlyph large />
      ) : (
        <MemberAvatar className="size-8" userId={subject_id} label={name} member={user} />
      )}
      <span className="min-w-0 flex-1">
        <span className="block truncate">{name}</span>
        <span className="block truncate text-sm text-muted-foreground">
          {isGroup ? group?.description || 'Group' : user?.email || 'Person'}
        </span>
      </span>
      <IconButton
        size="sm"
        label={`Remove ${name}`}
        tooltip="Remove"
        onClick={() => onRevoke(id)}
        className="opacity-60 group-hover/share:opacity-100 focus-visible:opacity-100"
      >
        <X />
      </IconButton>
    </li>
  )
}
