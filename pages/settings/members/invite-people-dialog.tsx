/*
 * Invites people by email or by an open link, then lists the links that came out of it for
 * copying. One dialog switches between the form and the result, depending on whether any created
 * invites are held. Both ways of inviting run through one mutation, so they share a pending state
 * and an error.
 */
import { Link } from 'lucide-react'
import { useState } from 'react'
import { EmailRows } from '@/auth/email-rows'
import { addressesIn, useInviting } from '@/auth/use-inviting'
import { trackEvent } from '@/core/analytics'
import { type CreatedInvite, orgsApi } from '@/core/endpoints/organisation'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import { Button } from '@/ui/button'
import { CopyButton } from '@/ui/copy-snippet'
import { Dialog } from '@/ui/dialog'
import { SettingsNotice } from '@/ui/settings-rows'
import { FormDialog } from '@/ui/form-dialog'

interface InvitePeopleDialogProps {
  onInvited: () => Promise<unknown>
  onClose: () => void
}

export function InvitePeopleDialog({ onInvited, onClose }: InvitePeopleDialogProps) {
  // Doubles as the switch between the two views: empty shows the form. Emptying it again for more
  // invites mounts a new form with blank rows.
  const [created, setCreated] = useState<readonly CreatedInvite[]>([])
  // The links appear at once; `onInvited` is started but not waited for.
  const show = (invites: readonly CreatedInvite[]) => {
    setCreated(invites)
    trackEvent('invite_sent')
    void onInvited()
  }
  return created.length > 0 ? (
    <CreatedInvites created={created} onMore={() => setCreated([])} onClose={onClose} />
  ) : (
    <InviteForm onCreated={show} onFailed={() => void onInvited()} onClose={onClose} />
  )
}

interface InviteFormProps {
  onCreated: (invites: readonly CreatedInvite[]) => void
  /** Some may have been invited before. */
  onFailed: () => void
  onClose: () => void
}

function InviteForm({ onCreated, onFailed, onClose }: InviteFormProps) {
  const [emails, setEmails] = useState([''])
  const invite = useInviting()
  // The variable of the mutation is the function to run. While either the emails or the link are
  // under way, both buttons are held back by the same `isPending`.
  const { isPending, failure, mutate } = useCachedMutation({
    mutationFn: (create: () => Promise<readonly CreatedInvite[]>) => create(),
    onSuccess: onCreated,
    unexplained: 'Failed to create invite link',
  })
  const send = async () => {
    const addresses = [...new Set(emails.flatMap(addressesIn))].filter((address) => address.includes('@'))
    // Thrown so that the mutation shows it as its failure. It stands before the try, as nothing
    // has been sent and `onFailed` has nothing to report.
    if (addresses.length === 0) throw new Error('Please enter at least one valid email address')
    try {
      // The `await` is needed: without it a rejected promise would leave the function past the
      // catch.
      return await invite(addresses)
    } catch (cause) {
      onFailed()
      throw new Error('Failed to create invites. Please try again.', { cause })
    }
  }
  // Wrapped in an array to give the same shape as invites by email.
  const createLink = async () => [await orgsApi.createInvite()]

  return (
    <FormDialog
      size="sm"
      title="Invite your team"
      description="Enter email addresses to invite people to your workspace."
      submitLabel="Send invites"
      busyLabel="Sending..."
      isBusy={isPending}
      error={failure}
      onSubmit={() => mutate(send)}
      onClose={onClose}
    >
      <div className="flex flex-col gap-2">
        <EmailRows emails={emails} onChange={setEmails} />
      </div>
      <SettingsNotice
        icon={<Link />}
        title="Invite with a link"
        text="Share it anywhere, no email needed."
        action={
          <Button disabled={isPending} onClick={() => mutate(createLink)}>
            Create link
          </Button>
        }
      />
    </FormDialog>
  )
}

interface CreatedInvitesProps {
  created: readonly CreatedInvite[]
  onMore: () => void
  onClose: () => void
}

/**
 * The title goes by whether any invite carries an email; a link made for anyone has none.
 */
const CreatedInvites = ({ created, onMore, onClose }: CreatedInvitesProps) => (
  <Dialog
    open
    onOpenChange={onClose}
    size="sm"
    title={created.some(({ invite }) => invite.email) ? 'Invites sent!' : 'Invite link ready'}
    description="Share these links with your teammates."
    footer={
      <>
        <Button onClick={onMore}>Invite more</Button>
        <Button variant="primary" onClick={onClose}>
          Done
        </Button>
      </>
    }
  >
    <ul className="max-h-[50vh] divide-y overflow-y-auto rounded-lg border">
      {created.map(({ invite, invite_url }) => (
        <li key={invite.id} className="flex items-center gap-3 px-3 py-2">
          <div className="min-w-0 flex-1">
            <p className="truncate font-medium">{invite.email || 'Anyone with link'}</p>
            <p className="truncate text-sm text-muted-foreground select-all">{invite_url}</p>
          </div>
          <CopyButton label="link" value={invite_url} />
        </li>
      ))}
    </ul>
    <p className="mt-3 text-sm text-muted-foreground">Each link works once and expires in 7 days.</p>
  </Dialog>
)
