/*
 * Lets the user pick people in a popover, has the server create or open their conversation, and
 * then goes to it. The popover's open state belongs to the caller; the picker asks for it to be
 * closed through `onDone`, just before the page changes.
 */
import { type ReactElement, Suspense } from 'react'
import { useNavigate } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { trackEvent } from '@/core/analytics'
import { useCreateDM, useOrgUsers } from '@/core/data/shared-lists'
import { later } from '@/ui/later'
import { messageOf } from '@/core/message-of'
import type { OrgUser } from '@/core/records'
import { useStillHere } from '@/core/use-still-here'
import { AwaitedField, awaitPage } from '@/core/waiting-keys'
import { Popover } from '@/ui/popover'

/**
 * Brought in by a dynamic import, so the `Suspense` around it is needed to bridge the loading.
 */
const PeoplePicker = later(() => import('@/ui/people-picker'), 'PeoplePicker', { hasField: true })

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
      <Suspense fallback={<AwaitedField />}>
        <NewMessagePicker onDone={() => onOpenChange(false)} />
      </Suspense>
    </Popover>
  )
}

function NewMessagePicker({ onDone }: { onDone: () => void }) {
  const navigate = useNavigate()
  const { dbUser } = useAuth()
  const { users, ...query } = useOrgUsers()
  const { mutateAsync, isPending, error } = useCreateDM()
  const stillHere = useStillHere()

  const start = async (picked: readonly OrgUser[]) => {
    // Has to be taken before the request, so that the check afterwards can tell whether the picker
    // went away meanwhile.
    const isStillHere = stillHere()
    // The event is counted only once the server has answered, with the picked people and without
    // the user. An id of "d" leads to "/dms/d".
    const path = mutateAsync(picked.map(({ id }) => id)).then((dm) => {
      trackEvent('dm_started', { participant_count: picked.length })
      return `/dms/${dm.id}`
    })
    await awaitPage(path, (path) => {
      // Whoever closed the popover while waiting isn't moved to another page, though the
      // conversation now exists.
      if (!isStillHere()) return
      onDone()
      void navigate(path)
    })
  }
  return (
    <PeoplePicker
      users={users}
      query={query}
      currentUserId={dbUser?.id}
      verb="Message"
      busy={isPending}
      error={error ? messageOf(error, "Couldn't start the conversation") : undefined}
      onSubmit={(picked) => {
        // The mutation keeps the failure in `error`, which goes to the picker. Without this
        // `catch` it would also end as an unhandled rejection.
        start(picked).catch(() => {
          // The picker tells of it.
        })
      }}
    />
  )
}
