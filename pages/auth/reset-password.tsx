/*
 * Covers both halves of a password reset, chosen by whether the query holds a token. Without one,
 * a form takes an email address, asks for a link and then shows a notice that leaves open whether
 * the address is registered. With one, a form takes the new password twice, sends it along with
 * the token, and moves on to the login page after a short notice. In both halves useSubmission
 * supplies the busy state and the failure, and the success card appears only when the request has
 * resolved.
 */
import { CircleCheck, Lock, Mail } from 'lucide-react'
import { useState } from 'react'
import { Link, useNavigate, useSearchParams } from 'react-router'
import { confirmPasswordReset, requestPasswordReset } from '@/core/accounts/sign-in'
import { useTimeout } from '@/core/clock'
import { deployment } from '@/core/config'
import { ROUTES } from '@/core/paths'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { PasswordInput } from '@/ui/password-input'
import { AuthCard, AuthForm, authLinkClass, AuthPage, FormError } from './auth-layout'
import { NewPasswordField } from './new-password-field'
import { authPageUrl } from './sign-in-links'
import { useSubmission, withFault } from './use-submission'

/** Sends a link to whoever forgot the password; the link opens this page again, for a new one. */
export function ResetPassword() {
  // An empty token counts as none and leads to the request form.
  const token = useSearchParams()[0].get('token')
  return (
    <AuthPage title="Reset password" home={ROUTES.LOGIN}>
      {token ? <ResetConfirmForm token={token} /> : <ResetRequestForm />}
    </AuthPage>
  )
}

function ResetRequestForm() {
  const { isBusy, failure, submit } = useSubmission()
  // The query's address only seeds the field; later changes of the query don't overwrite what was
  // typed.
  const [email, setEmail] = useState(useSearchParams()[0].get('email')?.trim() ?? '')
  const [isSent, setSent] = useState(false)

  const request = async () => {
    await requestPasswordReset(email.trim().toLowerCase())
    // Not reached when the request rejects, so the form stays, with the message at its field.
    setSent(true)
  }

  // The key of this card makes React mount it anew instead of reusing the form's card, which
  // stands in the same place. The address is kept outside both cards, so 'try again' returns to a
  // form that is still filled in.
  if (isSent) {
    return (
      <AuthCard
        key="done"
        icon={<CircleCheck className="text-success" />}
        heading="Check your inbox"
        intro={
          <>
            If <strong className="font-semibold break-words text-foreground">{email}</strong> is registered,
            you'll receive a reset link shortly. It expires in 1 hour.
          </>
        }
      >
        <p className="text-muted-foreground">
          Didn't get it? Check your spam folder or{' '}
          <span className="whitespace-nowrap">
            <button type="button" className={authLinkClass} onClick={() => setSent(false)}>
              try again
            </button>
            .
          </span>
        </p>
        <BackToSignIn email={email} className="self-start" />
      </AuthCard>
    )
  }
  return (
    <AuthCard
      caption="Account recovery"
      heading="Reset your password"
      intro="Enter your email and we'll send you a reset link."
    >
      <AuthForm onSubmit={(form) => submit(form, request)}>
        <Field label="Email address" error={failure?.message}>
          <Input
            icon={<Mail />}
            type="email"
            name="email"
            autoComplete="email"
            placeholder={deployment.exampleEmail}
            required
            readOnly={isBusy}
            value={email}
            onChange={(event) => setEmail(event.target.value)}
          />
        </Field>
        <Button type="submit" variant="primary" size="lg" busy={isBusy}>
          {isBusy ? 'Sending…' : 'Send reset link'}
        </Button>
      </AuthForm>
      <BackToSignIn email={email} className="self-center" />
    </AuthCard>
  )
}

/**
 * Takes the address along as it stands in the field, so it needn't be typed again; authPageUrl
 * leaves an empty one out of the link.
 */
const BackToSignIn = ({ email, className }: { email: string; className: string }) => (
  <Link to={authPageUrl(ROUTES.LOGIN, { email })} className={cn(authLinkClass, className)}>
    Back to sign in
  </Link>
)

/** Long enough to read that it worked. */
const NOTICE = 2500

/**
 * Sets the new password for the token's account. Both entries are held here because they have to
 * be compared on each render, but only the first one is sent.
 */
function ResetConfirmForm({ token }: { token: string }) {
  const navigate = useNavigate()
  const { isBusy, failure, submit } = useSubmission()
  const [password, setPassword] = useState('')
  const [repeated, setRepeated] = useState('')
  const [isDone, setDone] = useState(false)
  // The message if the failure belongs to this field, otherwise a falsy value that shows nothing.
  const errorOf = (field: string) => failure?.field === field && failure.message

  // The timer is off until isDone is set, and then waits 2.5 seconds. Replacing the history entry
  // keeps Back from returning to this form with its used token.
  useTimeout(() => void navigate(ROUTES.LOGIN, { replace: true }), NOTICE, isDone)

  const confirm = async () => {
    // A rejection skips the success card and goes to submit, whose failure then shows at a field
    // or above the button.
    await confirmPasswordReset(token, password)
    setDone(true)
  }

  // From here on the form is gone, so the same token can't be submitted a second time while the
  // notice is up.
  if (isDone) {
    return (
      <AuthCard
        key="done"
        icon={<CircleCheck className="text-success" />}
        heading="Password updated!"
        intro={<output>Redirecting you to sign in…</output>}
      />
    )
  }
  // A failure without a field can't be cured by typing something else into one, so it comes with a
  // link to request a new email. One with a field shows only at that field, without the link.
  return (
    <AuthCard
      caption="Account recovery"
      heading="Choose a new password"
      intro="Pick a strong password — at least 8 characters with uppercase, lowercase, a number, and a symbol."
    >
      <AuthForm onSubmit={(form) => submit(form, confirm, 'Password reset failed')}>
        <NewPasswordField
          label="New password"
          error={errorOf('password')}
          name="password"
          placeholder="New password"
          readOnly={isBusy}
          value={password}
          onChange={(event) => setPassword(event.target.value)}
        />
        <Field label="Confirm password" error={errorOf('repeated')}>
          <PasswordInput
            ref={withFault(password !== repeated && 'Passwords do not match')}
            icon={<Lock />}
            name="repeated"
            autoComplete="new-password"
            placeholder="Confirm new password"
            required
            readOnly={isBusy}
            value={repeated}
            onChange={(event) => setRepeated(event.target.value)}
          />
        </Field>
        {failure && !failure.field && (
          <FormError>
            {failure.message}{' '}
            <Link to={ROUTES.RESET_PASSWORD} className="rounded-sm font-medium underline underline-offset-2">
              Request a new link
            </Link>
          </FormError>
        )}
        <Button type="submit" variant="primary" size="lg" busy={isBusy}>
          {isBusy ? 'Updating…' : 'Set new password'}
        </Button>
      </AuthForm>
    </AuthCard>
  )
}
