import { Check, X } from 'lucide-react'
import { type KeyboardEvent, type ReactElement, useRef, useState } from 'react'
import { useNavigate } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { trackEvent } from '@/core/analytics'
import { useCreateDM, useOrgUsers } from '@/core/data/shared-lists'
import { messageOf } from '@/core/message-of'
import { useOnlineUserIds } from '@/core/realtime/presence'
import type { OrgUser } from '@/core/records'
import { UserAvatar } from '@/ui/avatar'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Command, CommandEmpty, CommandInput, CommandItem, CommandList } from '@/ui/command'
import { orgUserDisplayName, orgUserImageUrl } from '@/ui/members'
import { Popover } from '@/ui/popover'
import { Spinner } from '@/ui/spinner'
import { findRecipients } from './recipients'

interface NewMessagePopoverProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  align?: 'start' | 'center' | 'end'
  side?: 'top' | 'right' | 'bottom' | 'left'
  /** The button that opens it. */
  children: ReactElement
}

/** Picks people and opens the conversation with exactly them. */
export function NewMessagePopover({ children, onOpenChange, ...popover }: NewMessagePopoverProps) {
  return (
    <Popover
      {...popover}
      onOpenChange={onOpenChange}
      trigger={children}
      label="New direct message"
      className="flex w-80 flex-col overflow-hidden p-0"
    >
      <NewMessagePicker onDone={() => onOpenChange(false)} />
    </Popover>
  )
}

function NewMessagePicker({ onDone }: { onDone: () => void }) {
  const navigate = useNavigate()
  const { dbUser } = useAuth()
  const { users, isLoading } = useOrgUsers()
  const onlineIds = useOnlineUserIds()
  const [search, setSearch] = useState('')
  const [picked, setPicked] = useState<readonly OrgUser[]>([])
  const { mutate, isPending, error } = useCreateDM()
  const field = useRef<HTMLInputElement>(null)

  const toggle = (user: OrgUser) => {
    const others = picked.filter(({ id }) => id !== user.id)
    setPicked(others.length < picked.length ? others : [...picked, user])
    setSearch('')
    field.current?.focus()
  }

  const start = () => {
    if (picked.length === 0 || isPending) return
    mutate(
      picked.map(({ id }) => id),
      {
        onSuccess: (dm) => {
          trackEvent('dm_started', { participant_count: picked.length })
          onDone()
          void navigate(`/dms/${dm.id}`)
        },
      },
    )
  }

  const press = (event: KeyboardEvent) => {
    const isReady = search.trim() === '' && picked.length > 0
    if (event.key === 'Enter' && (event.metaKey || event.ctrlKey || isReady)) {
      event.preventDefault()
      start()
    } else if (event.key === 'Backspace' && search === '') setPicked(picked.slice(0, -1))
  }

  return (
    <Command label="Search people" loop={false}>
      <CommandInput
        ref={field}
        value={search}
        onValueChange={setSearch}
        onKeyDown={press}
        placeholder={picked.length === 0 ? 'Name or email' : undefined}
        leading={
          <>
            <span className="text-muted-foreground">To:</span>
            {picked.map((user) => (
              <PickedPerson key={user.id} name={orgUserDisplayName(user)} onRemove={() => toggle(user)} />
            ))}
          </>
        }
      />
      <CommandList className="max-h-72">
        {isLoading ? (
          <Spinner label="Loading people" className="mx-auto my-6 text-muted-foreground" />
        ) : (
          <CommandEmpty>No one matches that</CommandEmpty>
        )}
        {findRecipients(users, search, { currentUserId: dbUser?.id, onlineIds }).map((user) => {
          const name = orgUserDisplayName(user)
          return (
            <CommandItem
              key={user.id}
              value={user.id}
              onSelect={() => toggle(user)}
              icon={
                <UserAvatar
                  size="sm"
                  label={name}
                  userId={user.id}
                  imageUrl={orgUserImageUrl(user)}
                  online={onlineIds.has(user.id)}
                />
              }
              trailing={<PickMark isPicked={picked.some(({ id }) => id === user.id)} />}
            >
              <span className="block truncate">
                {name}
                {user.id === dbUser?.id && ' (me)'}
              </span>
              {user.name?.trim() && (
                <span className="block truncate text-xs text-muted-foreground">{user.email}</span>
              )}
            </CommandItem>
          )
        })}
      </CommandList>
      {(picked.length > 0 || error) && (
        <div className="flex flex-col gap-2 border-t border-border p-2">
          {error && (
            <p role="alert" className="px-1 text-sm text-danger">
              {messageOf(error, "Couldn't start the conversation")}
            </p>
          )}
          {picked.length > 0 && (
            <Button variant="primary" busy={isPending} onClick={start}>
              {picked.length === 1
                ? `Message ${orgUserDisplayName(picked[0])}`
                : `Message ${picked.length} people`}
            </Button>
          )}
        </div>
      )}
    </Command>
  )
}

function PickedPerson({ name, onRemove }: { name: string; onRemove: () => void }) {
  return (
    <span className="flex min-w-0 items-center gap-0.5 rounded-md bg-selected pl-1.5">
      <span className="truncate">{name}</span>
      <button
        type="button"
        aria-label={`Remove ${name}`}
        onClick={onRemove}
        className="grid size-5 shrink-0 place-items-center rounded-md text-muted-foreground hover:text-foreground"
      >
        <X className="size-3" />
      </button>
    </span>
  )
}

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
