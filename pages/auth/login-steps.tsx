/** What follows the address on the sign-in page: a passkey or a password. */
import { KeyRound, Lock, Mail } from 'lucide-react'
import { Link } from 'react-router'
import { ROUTES } from '@/core/paths'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { PasswordInput } from '@/ui/password-input'
import { AuthForm, authLinkClass, AuthNote, FormError, Onward } from './auth-layout'
import { authPageUrl } from './sign-in-links'

/**
 * What both steps need. They keep no state of their own: `LoginForm` owns the values, so a typed
 * password survives a change between passkey and password.
 */
interface StepProps {
  email: string
  /**
   * Leads back to the address step and clears the password.
   */
  onChangeEmail: () => void
  /**
   * Undefined when there is no failure to show.
   */
  error: string | undefined
  isBusy: boolean
  /**
   * Receives the form element, which `useSubmission` takes along with the action.
   */
  onSubmit: (form: HTMLFormElement) => Promise<void>
}

/**
 * Has no field to fill in: the form exists so that its button can start the passkey attempt again.
 * The first attempt is already running when this step appears. Changing the address or choosing
 * the password is disabled while busy, so neither can pull the step away under a running attempt.
 */
export function PasskeyStep({
  email,
  onChangeEmail,
  error,
  isBusy,
  onSubmit,
  onUsePassword,
}: StepProps & { onUsePassword: () => void }) {
  return (
    <>
      <Identity email={email} onChange={onChangeEmail} disabled={isBusy} />
      <AuthNote icon={<KeyRound />} title={isBusy ? 'Waiting for your passkey…' : 'Use your passkey'}>
        Your device will ask for Touch ID, Face ID, your screen lock, or a key saved to iCloud Keychain or
        your Chrome profile.
      </AuthNote>
      <FormError>{error}</FormError>
      <AuthForm onSubmit={onSubmit}>
        <Button type="submit" variant="primary" size="lg" busy={isBusy}>
          {isBusy ? 'Waiting for passkey...' : <Onward>Try again</Onward>}
        </Button>
        <Button variant="ghost" size="lg" disabled={isBusy} onClick={onUsePassword}>
          Use password instead
        </Button>
      </AuthForm>
    </>
  )
}

interface PasswordStepProps extends StepProps {
  password: string
  /**
   * Gets the whole text at each change, since the input is controlled by the parent.
   */
  onPassword: (password: string) => void
  /** None when a passkey is out of the question. */
  onTryPasskey: (() => void) | undefined
}

/**
 * Shows the failure at the password field, whereas the passkey step, having no field, shows it
 * above the form. The reset link takes the address along. The passkey button stands outside the
 * form, so a press doesn't submit the password or trip over the empty required field.
 */
export function PasswordStep({
  email,
  onChangeEmail,
  password,
  onPassword,
  error,
  isBusy,
  onSubmit,
  onTryPasskey,
}: PasswordStepProps) {
  return (
    <>
      <Identity email={email} onChange={onChangeEmail} disabled={isBusy} />
      <AuthForm onSubmit={onSubmit}>
        {/* Tells password managers whose password this is. */}
        <input type="email" name="email" autoComplete="username" value={email} readOnly hidden />
        <Field
          label="Password"
          aside={
            <Link to={authPageUrl(ROUTES.RESET_PASSWORD, { email })} className={authLinkClass}>
              Forgot password?
            </Link>
          }
          error={error}
        >
          <PasswordInput
            icon={<Lock />}
            name="password"
            autoComplete="current-password"
            placeholder="Enter your password"
            required
            value={password}
            onChange={(event) => onPassword(event.target.value)}
          />
        </Field>
        <Button type="submit" variant="primary" size="lg" busy={isBusy}>
          {isBusy ? 'Signing in...' : <Onward>Sign in</Onward>}
        </Button>
      </AuthForm>
      {onTryPasskey && (
        <Button variant="ghost" size="lg" disabled={isBusy} onClick={onTryPasskey}>
          Try passkey again
        </Button>
      )}
    </>
  )
}

/** Whose account it is; a press goes back to the address. */
const Identity = ({
  email,
  onChange,
  disabled,
}: {
  /**
   * Only shown, and cut off when too long; editing happens in the address step.
   */
  email: string
  onChange: () => void
  /**
   * Set while a sign-in runs, because a press would drop the address that it is using.
   */
  disabled: boolean
}) => (
  <button
    type="button"
    disabled={disabled}
    onClick={onChange}
    className="flex h-9 items-center gap-2 rounded-lg border border-border-strong px-3 text-left transition-colors hover:bg-hover"
  >
    <Mail className="text-muted-foreground" />
    <span className="min-w-0 flex-1 truncate">{email}</span>
    <span className="text-sm text-muted-foreground">Not you?</span>
  </button>
)
