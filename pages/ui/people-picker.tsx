/*
 * Lets somebody search a list of users, pick several and hand them all to the owner at once. The
 * search text and the picks are kept here, while the users, the busy state and the error come from
 * outside. The list, the chips before the field and the keyboard all change the same picks, and
 * both the button and the Enter key end in `submit`.
 */
import { Check } from 'lucide-react'
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { useOnlineUserIds } from '@/core/realtime/presence'
import type { ReadState } from '@/core/query/read-state'
import type { OrgUser } from '@/core/records'
import { mayTakeFocus } from '@/core/writing-place'
import { MemberAvatar } from './avatar'
import { Button } from './button'
import { ChosenChip } from './chosen-chip'
import { cn } from './cn'
import { Command, CommandInput, CommandItem, CommandList, LoadedEntries } from './command'
import { orgUserDisplayName } from './members'
import { findRecipients } from './recipients'
import { FailureLine } from './states'

interface PeoplePickerProps {
  users: readonly OrgUser[]
  /** The read that gives the users. */
  query: ReadState
  /** Marked as such, where they can be picked too. */
  currentUserId?: string | undefined
  /** What the button does with those who are picked, as in "Message". */
  verb: string
  /** Stands in the list when nobody is left to pick. */
  nobodyLeft?: string
  busy: boolean
  error?: string | undefined
  /**
   * The picks are not cleared afterwards, so after a failure the same people can be sent again.
   */
  onSubmit: (users: readonly OrgUser[]) => void
}

/** Picks people by name or address, from the keyboard alone if one likes. */
export function PeoplePicker({
  users,
  query,
  currentUserId,
  verb,
  nobodyLeft,
  busy,
  error,
  onSubmit,
}: PeoplePickerProps) {
  const onlineIds = useOnlineUserIds()
  const [search, setSearch] = useState('')
  // Whole records and not ids, in the order of picking: a chip stays and can be submitted even if
  // `users` no longer has that person.
  const [picked, setPicked] = useState<readonly OrgUser[]>([])
  const field = useRef<HTMLInputElement>(null)

  // A popover that opened before this was there to be drawn has kept the focus itself.
  useEffect(() => {
    // When the body has the focus, no popover is holding it, and the field leaves things as they
    // are.
    if (document.activeElement !== document.body && mayTakeFocus(field.current!)) field.current!.focus()
  }, [])

  // Adds or removes by comparing lengths: with a and b picked, toggling b leaves one, which is
  // shorter and is taken as it is; toggling c leaves both, so c is appended. The search is emptied
  // and the field focused again, so that the next name can be typed at once.
  const toggle = (user: OrgUser) => {
    const others = picked.filter(({ id }) => id !== user.id)
    setPicked(others.length < picked.length ? others : [...picked, user])
    setSearch('')
    field.current?.focus()
  }

  // The keyboard gets here without passing the button, so the check for `busy` has to stand here
  // too.
  const submit = () => {
    if (picked.length > 0 && !busy) onSubmit(picked)
  }

  const press = (event: KeyboardEvent) => {
    // Plain Enter submits only with an empty search and somebody picked; otherwise it is left to
    // the list, where it picks an entry. With Cmd or Ctrl it submits in the middle of a search as
    // well. Backspace looks at the untrimmed text, so a typed space is deleted before a person is.
    const isReady = search.trim() === '' && picked.length > 0
    if (event.key === 'Enter' && (event.metaKey || event.ctrlKey || isReady)) {
      event.preventDefault()
      submit()
    } else if (event.key === 'Backspace' && search === '') setPicked(picked.slice(0, -1))
  }

  return (
    <Command label="Search people" loop={false}>
      <CommandInput
        ref={field}
        value={search}
        onValueChange={setSearch}
        readOnly={busy}
        onKeyDown={press}
        placeholder={picked.length === 0 ? 'Name or email' : undefined}
        leading={
          <>
            <span className="text-muted-foreground">To:</span>
            {picked.map((user) => (
              <ChosenChip key={user.id} name={orgUserDisplayName(user)} onRemove={() => toggle(user)} />
            ))}
          </>
        }
      />
      <CommandList className="max-h-80">
        <LoadedEntries
          query={query}
          name="people"
          items={users}
          empty={(search.trim() === '' && nobodyLeft) || 'No one matches that'}
        >
          {findRecipients(users, search, { currentUserId, onlineIds }).map((user) => {
            const name = orgUserDisplayName(user)
            return (
              <CommandItem
                key={user.id}
                value={user.id}
                onSelect={() => toggle(user)}
                icon={<MemberAvatar size="sm" label={name} member={user} online={onlineIds.has(user.id)} />}
                trailing={<PickMark isPicked={picked.some(({ id }) => id === user.id)} />}
              >
                <span className="block truncate">
                  {name}
                  {user.id === currentUserId && ' (me)'}
                </span>
                {user.name?.trim() && (
                  <span className="block truncate text-xs text-muted-foreground">{user.email}</span>
                )}
              </CommandItem>
            )
          })}
        </LoadedEntries>
      </CommandList>
      {(picked.length > 0 || error) && (
        <div className="flex flex-col gap-2 border-t border-border p-2">
          <FailureLine className="px-1">{error}</FailureLine>
          {picked.length > 0 && (
            <Button variant="primary" busy={busy} onClick={submit}>
              {picked.length === 1
                ? `${verb} ${orgUserDisplayName(picked[0])}`
                : `${verb} ${picked.length} people`}
            </Button>
          )}
        </div>
      )}
    </Command>
  )
}

/**
 * The circle is drawn either way, so that entries don't shift when they are picked.
 */
function PickMark({ isPicked }: { isPicked: boolean }) {
  return (
    <span
      className={cn(
        'grid size-4 place-items-center rounded-full border',
        isPicked ? 'border-primary bg-primary text-primary-foreground' : 'border-border-control',
      )}
    >
      {isPicked && <Check className="size-3" aria-label="Picked" />}
    </span>
  )
}
