/*
 * Collects email addresses, creates an invite for each and then shows the links to share. The page
 * has two faces, and the list of created invites decides which one is drawn. Sending checks all
 * rows first and contacts the server only if none is wrong. Skipping and continuing end the same
 * way, through `useFinish`, which reloads the onboarding status before opening the dashboard.
 */
import { Info, Link2 } from 'lucide-react'
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { trackEvent } from '@/core/analytics'
import type { CreatedInvite } from '@/core/endpoints/organisation'
import { messageOf } from '@/core/message-of'
import { ROUTES } from '@/core/paths'
import { Button } from '@/ui/button'
import { CopyButton } from '@/ui/copy-snippet'
import { FormIsSent } from '@/ui/field'
import { AuthForm, AuthNote, FormError } from '../auth-layout'
import { EmailRows } from '../email-rows'
import { FramedRow } from '../framed-row'
import { addressesIn, useInviting } from '../use-inviting'
import { useSubmission } from '../use-submission'
import { OnboardingLayout } from './onboarding-layout'

/** The last step, for whoever made the workspace. */
export function InviteTeam() {
  // Undefined means nothing has been sent yet. Setting the list replaces the form, and what was
  // typed in it is dropped.
  const [created, setCreated] = useState<CreatedInvite[]>()
  return created ? <InvitesSent created={created} /> : <InviteForm onSent={setCreated} />
}

const isAddress = (text: string): boolean => /^[^@<>"]+@[^@<>"]+\.[^@<>".]+$/.test(text)

function InviteForm({ onSent }: { onSent: (created: CreatedInvite[]) => void }) {
  const { isBusy, failure, submit } = useSubmission()
  // Kept apart from sending, so that each button shows its own progress. The form displays the
  // failure of sending first, if both have one.
  const skipping = useSubmission()
  const finish = useFinish()
  const invite = useInviting()
  const [emails, setEmails] = useState([''])
  const [faulty, setFaulty] = useState<readonly string[]>([])

  // Any edit removes all marks, as they belong to the rows of the last attempt.
  const change = (emails: string[]) => {
    setFaulty([])
    setEmails(emails)
  }

  /** Sends nothing until every row is right. */
  const send = async () => {
    const addresses = [...new Set(emails.flatMap(addressesIn))]
    // Thrown before the rows are rewritten, so an entry without any valid address stays as it was
    // typed.
    if (!addresses.some(isAddress)) throw new Error('Please enter at least one valid email address')
    // Puts one address in each row, so that the marks set below have matching rows to point at.
    setEmails(addresses)
    const wrong = addresses.filter((address) => !isAddress(address))
    setFaulty(wrong)
    // Returns without throwing: the marked rows tell the user what is wrong, so no general message
    // is needed.
    if (wrong.length > 0) return
    // If this fails midway, the rows stay and Send can be pressed again. The test of this form
    // expects addresses that were already invited to be left out then.
    const created = await invite(addresses).catch(explain)
    trackEvent('onboarding_invites_sent', { count: created.length })
    onSent(created)
  }

  const skip = () => {
    trackEvent('onboarding_invites_skipped')
    // Uses `run`, since no form is involved here. A failure appears in the form's error line.
    void skipping.run(finish)
  }

  return (
    <OnboardingLayout
      currentStep="invite"
      title="Invite your team"
      subtitle="Collaboration is better together"
    >
      <AuthForm onSubmit={(form) => submit(form, send)}>
        <FormIsSent value={isBusy}>
          <EmailRows emails={emails} onChange={change} faulty={faulty} />
        </FormIsSent>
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

/**
 * Logs and tracks the real error, then throws the message meant for the user with the original as
 * `cause`.
 */
function explain(error: unknown): never {
  console.error('Failed to create invites:', error)
  trackEvent('onboarding_invites_failed', { error: messageOf(error, 'unknown') })
  throw new Error('Failed to create invites. Please try again.', { cause: error })
}

function InvitesSent({ created }: { created: readonly CreatedInvite[] }) {
  const { isBusy, failure, run } = useSubmission()
  const finish = useFinish()
  // The invites already exist at this point; a failure here concerns only the status reload and
  // can be repeated without inviting anyone again.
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
        {created.map(({ invite, invite_url }) => (
          <FramedRow
            key={invite.id}
            icon={<Link2 />}
            title={invite.email || 'Anyone with link'}
            hint={invite_url}
            action={<CopyButton label="link" value={invite_url} />}
          />
        ))}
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
    // A rejected reload is turned into null, so it ends in the same message as an empty status,
    // and the user stays on the page.
    if (!(await refreshOnboardingStatus().catch(() => null)))
      throw new Error('Failed to complete onboarding. Please try again.')
    // Replaces the history entry, so Back does not return to the finished step.
    await navigate(ROUTES.DASHBOARD, { replace: true })
  }
}
