import { Check, Copy, Info, Link2, Mail, Plus, X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useNavigate } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { trackEvent } from '@/core/analytics'
import { deployment } from '@/core/config'
import { orgsApi } from '@/core/endpoints/organisation'
import { messageOf } from '@/core/message-of'
import { ROUTES } from '@/core/paths'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { AuthForm, AuthNote, FormError } from '../auth-layout'
import { FramedRow } from '../framed-row'
import { useSubmission } from '../use-submission'
import { OnboardingLayout } from './onboarding-layout'

type CreatedInvite = Awaited<ReturnType<typeof orgsApi.createInvite>>

/** The last step, for whoever made the workspace. */
export function InviteTeam() {
  const [created, setCreated] = useState<CreatedInvite[]>()
  return created ? <InvitesSent created={created} /> : <InviteForm onSent={setCreated} />
}

function InviteForm({ onSent }: { onSent: (created: CreatedInvite[]) => void }) {
  const { isBusy, failure, submit } = useSubmission()
  const skipping = useSubmission()
  const finish = useFinish()
  const [emails, setEmails] = useState([''])
  const addButton = useRef<HTMLButtonElement>(null)

  const send = async () => {
    const valid = emails.map((email) => email.trim()).filter((email) => email.includes('@'))
    if (valid.length === 0) throw new Error('Please enter at least one valid email address')
    const created: CreatedInvite[] = []
    for (const email of valid) created.push(await createInvite(email))
    trackEvent('onboarding_invites_sent', { count: created.length })
    onSent(created)
  }

  const remove = (row: number) => {
    setEmails(emails.toSpliced(row, 1))
    addButton.current?.focus()
  }

  const skip = () => {
    trackEvent('onboarding_invites_skipped')
    void skipping.run(finish)
  }

  return (
    <OnboardingLayout
      currentStep="invite"
      title="Invite your team"
      subtitle="Collaboration is better together"
    >
      <AuthForm onSubmit={(form) => submit(form, send)}>
        {emails.map((email, row) => (
          <div key={row} className="flex items-center gap-1">
            <Field label={`Email address ${row + 1}`} hideLabel className="flex-1">
              <Input
                icon={<Mail />}
                inputMode="email"
                // oxlint-disable-next-line jsx-a11y/no-autofocus -- the user has just asked for the row
                autoFocus
                placeholder={deployment.exampleEmail}
                readOnly={isBusy}
                value={email}
                onChange={(event) => setEmails(emails.with(row, event.target.value))}
                className="h-9"
              />
            </Field>
            {emails.length > 1 && (
              <IconButton
                label={`Remove email address ${row + 1}`}
                tooltip="Remove"
                disabled={isBusy}
                onClick={() => remove(row)}
              >
                <X />
              </IconButton>
            )}
          </div>
        ))}
        <Button
          ref={addButton}
          variant="ghost"
          icon={<Plus />}
          disabled={isBusy}
          className="-ml-3.5 self-start"
          onClick={() => setEmails([...emails, ''])}
        >
          Add another email
        </Button>
        <FormError>{(failure ?? skipping.failure)?.message}</FormError>
        <Button type="submit" variant="primary" size="lg" busy={isBusy}>
          {isBusy ? 'Sending invites...' : 'Send Invites'}
        </Button>
      </AuthForm>
      <Button variant="ghost" size="lg" busy={skipping.isBusy} disabled={isBusy} onClick={skip}>
        Skip for now
      </Button>
    </OnboardingLayout>
  )
}

async function createInvite(email: string): Promise<CreatedInvite> {
  try {
    return await orgsApi.createInvite(email)
  } catch (error) {
    console.error('Failed to create invites:', error)
    trackEvent('onboarding_invites_failed', { error: messageOf(error, 'unknown') })
    throw new Error('Failed to create invites. Please try again.', { cause: error })
  }
}

const COPIED_FOR = 2000

function InvitesSent({ created }: { created: readonly CreatedInvite[] }) {
  const { isBusy, failure, run } = useSubmission()
  const finish = useFinish()
  const [copiedId, setCopiedId] = useState<string>()
  useEffect(() => {
    if (!copiedId) return undefined
    const timer = setTimeout(() => setCopiedId(undefined), COPIED_FOR)
    return () => clearTimeout(timer)
  }, [copiedId])

  const copy = ({ invite, invite_url }: CreatedInvite) =>
    navigator.clipboard.writeText(invite_url).then(
      () => setCopiedId(invite.id),
      (error: unknown) => console.error('Failed to copy the invite link:', error),
    )

  const goOn = () => {
    trackEvent('onboarding_invites_done')
    void run(finish)
  }

  return (
    <OnboardingLayout
      currentStep="invite"
      title="Invites sent!"
      subtitle="Share these links with your teammates"
    >
      <div className="flex flex-col gap-2">
        {created.map((one) => {
          const isCopied = copiedId === one.invite.id
          return (
            <FramedRow
              key={one.invite.id}
              icon={<Link2 />}
              title={one.invite.email || 'Anyone with link'}
              hint={one.invite_url}
              action={
                <Button icon={isCopied ? <Check /> : <Copy />} onClick={() => void copy(one)}>
                  {isCopied ? 'Copied' : 'Copy'}
                </Button>
              }
            />
          )
        })}
      </div>
      <AuthNote icon={<Info />} title="Invites expire in 7 days">
        You can always create more invites from the dashboard.
      </AuthNote>
      <FormError>{failure?.message}</FormError>
      <Button variant="primary" size="lg" busy={isBusy} onClick={goOn}>
        {isBusy ? 'Finishing...' : 'Continue'}
      </Button>
    </OnboardingLayout>
  )
}

/** Ends the onboarding, and reloads its status first: the guard of the application reads it. */
function useFinish() {
  const { refreshOnboardingStatus } = useAuth()
  const navigate = useNavigate()
  return async () => {
    if (!(await refreshOnboardingStatus().catch(() => null)))
      throw new Error('Failed to complete onboarding. Please try again.')
    await navigate(ROUTES.DASHBOARD, { replace: true })
  }
}
