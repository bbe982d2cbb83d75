/** What the sign-up page shows in its card, one step after the other. */
import { CircleCheck, ShieldCheck } from 'lucide-react'
import { type ChangeEvent, useRef, useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { useInterval } from '@/core/clock'
import { messageOf } from '@/core/message-of'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { AddressStep } from './address-step'
import { AuthForm, authLinkClass, AuthNote, FormError } from './auth-layout'
import { NewPasswordField } from './new-password-field'
import { useSubmission } from './use-submission'

/**
 * The first four belong to the address field and reach AddressStep untouched through the rest
 * parameter; the others steer what happens around the sending of the code.
 */
interface EmailStepProps {
  email: string
  onEmail: (email: string) => void
  isLocked: boolean
  inviteToken: string | null
  /** Whether the address has an account already. */
  isKnown: boolean
  onLogIn: () => void
  onKnown: (isKnown: boolean) => void
  onSent: (pendingId: string) => void
}

export function EmailStep({ isKnown, onLogIn, onKnown, onSent, ...address }: EmailStepProps) {
  const { initiateSignup } = useAuth()
  const { isBusy, failure, submit } = useSubmission()

  const sendCode = async () => {
    // Takes away the note of an earlier attempt, so that it doesn't stand beside a new request.
    onKnown(false)
    const { pending_id, account_exists } = await initiateSignup(address.email)
    // An existing account wins over a pending id. An answer with neither is thrown as an error, as
    // there would be no id to go on with.
    if (account_exists) onKnown(true)
    else if (pending_id) onSent(pending_id)
    else throw new Error('Failed to send code')
  }

  const knownNote = isKnown && (
    <span role="alert" className="flex justify-between gap-2 text-foreground">
      An account with this email already exists.
      <button type="button" className={cn('shrink-0', authLinkClass)} onClick={onLogIn}>
        Log in
      </button>
    </span>
  )
  return (
    <AddressStep
      {...address}
      label="Work email"
      autoComplete="email"
      hint={knownNote}
      error={failure?.message}
      isBusy={isBusy}
      onSubmit={(form) => submit(form, sendCode, 'Failed to send code')}
    >
      {isBusy ? 'Sending code...' : 'Send verification code'}
    </AddressStep>
  )
}

/**
 * Both the cut of the typed text and the lock on the submit button use this, so a code can be sent
 * only when it has exactly this many digits.
 */
const CODE_LENGTH = 6
/**
 * In seconds, as the countdown loses one with each tick of 1000 ms.
 */
const RESEND_AFTER = 60

/** Also those that input methods of East Asia write, as wide as other letters there. */
const digitsOf = (text: string): string => text.normalize('NFKC').replace(/\D/g, '')

interface CodeStepProps {
  email: string
  pendingId: string
  /** Meanwhile the address has got an account. */
  onKnown: () => void
  onVerified: () => void
  /** None when the address is an invitation's. */
  onChangeEmail: (() => void) | undefined
}

/**
 * Checks the code that was mailed and can ask for another. The countdown for the resend button
 * belongs to this component, so it starts at 60 whenever the step is mounted, also after a reload
 * of the page.
 */
export function CodeStep({ email, pendingId, onKnown, onVerified, onChangeEmail }: CodeStepProps) {
  const { verifySignup, resendSignupOtp } = useAuth()
  const { isBusy, failure, setFailure, submit } = useSubmission()
  const [code, setCode] = useState('')
  const codeField = useRef<HTMLInputElement>(null)
  const [secondsLeft, setSecondsLeft] = useState(RESEND_AFTER)
  const isWaiting = secondsLeft > 0
  // Runs only above zero: the tick from 1 to 0 turns isWaiting off and stops the interval, so the
  // count doesn't go below zero and the button opens.
  useInterval(() => setSecondsLeft((seconds) => seconds - 1), 1000, {
    enabled: isWaiting,
    runInBackground: true,
  })

  // The parent hears of it only when the server has accepted the code; a rejection goes to submit,
  // with 'Verification failed' as the fallback text. Meanwhile isBusy blocks the change of
  // address, so the parent can't drop the pending sign-up under a running check.
  const verify = async () => {
    await verifySignup(pendingId, code)
    onVerified()
  }

  const resend = async () => {
    setFailure(null)
    // Restarted before the request and not after it, which also keeps the button disabled while
    // the request runs, so a second click can't send twice.
    setSecondsLeft(RESEND_AFTER)
    codeField.current?.focus()
    // With the old code selected, the first digit typed or a paste replaces it whole.
    codeField.current?.select()
    try {
      const { account_exists } = await resendSignupOtp(pendingId)
      if (account_exists) onKnown()
    } catch (error) {
      // A failed request gives the person no new code to wait for, so the button opens again at
      // once instead of after the full 60 seconds.
      setSecondsLeft(0)
      setFailure({ message: messageOf(error, 'Failed to resend code') })
    }
  }

  return (
    <>
      <AuthNote icon={<ShieldCheck />} title="Check your email">
        We sent a 6-digit code to {email}
      </AuthNote>
      <AuthForm onSubmit={(form) => submit(form, verify, 'Verification failed')}>
        <Field label="Verification code" error={failure?.message}>
          <Input
            ref={codeField}
            name="code"
            inputMode="numeric"
            autoComplete="one-time-code"
            placeholder="000000"
            value={code}
            onChange={({ target }) => setCode(digitsOf(target.value).slice(0, CODE_LENGTH))}
            className="h-12! text-center indent-[0.4em] text-xl tracking-[0.4em] tabular-nums"
          />
        </Field>
        <Button type="submit" variant="primary" size="lg" busy={isBusy} disabled={code.length < CODE_LENGTH}>
          {isBusy ? 'Verifying...' : 'Verify email'}
        </Button>
      </AuthForm>
      <div className="-mx-3.5 flex justify-between">
        {onChangeEmail && (
          <Button variant="ghost" disabled={isBusy} onClick={onChangeEmail}>
            Use a different email
          </Button>
        )}
        <Button
          variant="ghost"
          disabled={isWaiting}
          className="ml-auto tabular-nums"
          onClick={() => void resend()}
        >
          {isWaiting ? `Resend in ${secondsLeft}s` : 'Resend code'}
        </Button>
      </div>
    </>
  )
}

/**
 * The last name may be empty, since its field isn't required.
 */
export interface PersonDetails {
  firstName: string
  lastName: string
  password: string
}

/**
 * Collects the person's name and a password and hands all three to onCreate in one object. A
 * failure that names a field is shown at that field, and one without a field appears above the
 * button.
 */
export function DetailsStep({
  email,
  onCreate,
}: {
  email: string
  onCreate: (details: PersonDetails) => Promise<void>
}) {
  const { isBusy, failure, submit } = useSubmission()
  const [details, setDetails] = useState<PersonDetails>({ firstName: '', lastName: '', password: '' })
  // Gives false or undefined when the failure belongs elsewhere, and the field then has no
  // message.
  const errorOf = (field: string) => failure?.field === field && failure.message
  // The input's name is also the key in details, so one handler serves all three fields: typing in
  // 'firstName' replaces that key and copies the other two. The fields are read-only during the
  // request, so what is on screen stays what was sent.
  const bind = (name: keyof PersonDetails) => ({
    name,
    value: details[name],
    readOnly: isBusy,
    onChange: (event: ChangeEvent<HTMLInputElement>) =>
      setDetails({ ...details, [name]: event.target.value }),
  })

  return (
    <>
      <AuthNote icon={<CircleCheck className="text-success" />} title="Email verified">
        {email}
      </AuthNote>
      <AuthForm onSubmit={(form) => submit(form, () => onCreate(details), 'Account creation failed')}>
        {/* Tells password managers whose password this is. */}
        <input type="email" name="email" autoComplete="username" value={email} readOnly hidden />
        <div className="grid grid-cols-2 gap-3">
          <Field label="First name" error={errorOf('firstName')}>
            <Input {...bind('firstName')} autoComplete="given-name" placeholder="Robin" required />
          </Field>
          <Field label="Last name">
            <Input {...bind('lastName')} autoComplete="family-name" placeholder="Meyer" />
          </Field>
        </div>
        <NewPasswordField
          {...bind('password')}
          label="Password"
          error={errorOf('password')}
          placeholder="Min. 8 characters"
        />
        <FormError>{!failure?.field && failure?.message}</FormError>
        <Button type="submit" variant="primary" size="lg" busy={isBusy}>
          {isBusy ? 'Creating account...' : 'Create account'}
        </Button>
      </AuthForm>
    </>
  )
}
