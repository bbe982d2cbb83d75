import { Link, Mail, Plus, X } from 'lucide-react'
import { useState } from 'react'
import { addressesIn, useInviting } from '@/auth/use-inviting'
import { trackEvent } from '@/core/analytics'
import { deployment } from '@/core/config'
import { type CreatedInvite, orgsApi } from '@/core/endpoints/organisation'
import { messageOf } from '@/core/message-of'
import { Button } from '@/ui/button'
import { CopyButton } from '@/ui/copy-snippet'
import { Dialog } from '@/ui/dialog'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { SettingsNotice } from '@/ui/settings-rows'
import { FormDialog } from '@/ui/form-dialog'

const emailsIn = (text: string): string[] => addressesIn(text).filter((address) => address.includes('@'))

interface InvitePeopleDialogProps {
  onInvited: () => Promise<unknown>
  onClose: () => void
}

export function InvitePeopleDialog({ onInvited, onClose }: InvitePeopleDialogProps) {
  const [created, setCreated] = useState<readonly CreatedInvite[]>([])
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

interface Row {
  key: number
  email: string
}

interface InviteFormProps {
  onCreated: (invites: readonly CreatedInvite[]) => void
  /** Some may have been invited before. */
  onFailed: () => void
  onClose: () => void
}

function InviteForm({ onCreated, onFailed, onClose }: InviteFormProps) {
  const [rows, setRows] = useState<readonly Row[]>([{ key: 0, email: '' }])
  const [isBusy, setIsBusy] = useState(false)
  const [error, setError] = useState<string>()
  const invite = useInviting()

  const send = async () => {
    const emails = [...new Set(rows.flatMap(({ email }) => emailsIn(email)))]
    if (emails.length === 0) {
      setError('Please enter at least one valid email address')
      return
    }
    setIsBusy(true)
    setError(undefined)
    try {
      onCreated(await invite(emails))
    } catch {
      setError('Failed to create invites. Please try again.')
      onFailed()
      setIsBusy(false)
    }
  }
  const createLink = async () => {
    setIsBusy(true)
    setError(undefined)
    try {
      onCreated([await orgsApi.createInvite()])
    } catch (failure) {
      setError(messageOf(failure, 'Failed to create invite link'))
      setIsBusy(false)
    }
  }

  return (
    <FormDialog
      size="sm"
      title="Invite your team"
      description="Enter email addresses to invite people to your workspace."
      submitLabel="Send invites"
      busyLabel="Sending..."
      isBusy={isBusy}
      error={error}
      onSubmit={() => void send()}
      onClose={onClose}
    >
      <div className="flex flex-col gap-2">
        {rows.map(({ key, email }, place) => (
          <div key={key} className="flex items-center gap-1">
            <div className="min-w-0 flex-1">
              <Input
                type="email"
                icon={<Mail />}
                aria-label="Email address"
                placeholder={deployment.exampleEmail}
                // oxlint-disable-next-line jsx-a11y/no-autofocus -- the user has just asked for this field
                autoFocus={key > 0}
                value={email}
                onChange={({ target }) => setRows(rows.with(place, { key, email: target.value }))}
                onPaste={(event) => {
                  // The field would put all lines into one.
                  const [first = '', ...others] = emailsIn(event.clipboardData.getData('text'))
                  if (email || others.length === 0) return
                  event.preventDefault()
                  const next = rows.at(-1)!.key + 1
                  const added = others.map((email, at) => ({ key: next + at, email }))
                  setRows([...rows.with(place, { key, email: first }), ...added])
                }}
              />
            </div>
            {rows.length > 1 && (
              <IconButton
                label={`Remove ${email || 'this address'}`}
                tooltip="Remove"
                onClick={() => setRows(rows.toSpliced(place, 1))}
              >
                <X />
              </IconButton>
            )}
          </div>
        ))}
        <Button
          variant="ghost"
          icon={<Plus />}
          className="self-start"
          onClick={() => setRows([...rows, { key: rows.at(-1)!.key + 1, email: '' }])}
        >
          Add another email
        </Button>
      </div>
      <SettingsNotice
        icon={<Link />}
        title="Invite with a link"
        text="Share it anywhere, no email needed."
        action={
          <Button disabled={isBusy} onClick={() => void createLink()}>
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
