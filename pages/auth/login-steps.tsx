/** What the sign-in page shows in its card, one step after the other. */
import { ArrowRight, KeyRound, Lock, Mail } from 'lucide-react'
import type { ReactNode, Ref } from 'react'
import { Link } from 'react-router'
import { deployment } from '@/core/config'
import { ROUTES } from '@/core/paths'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { PasswordInput } from '@/ui/password-input'
import { AuthForm, authLinkClass, AuthNote, FormError } from './auth-layout'

interface IdentifierStepProps {
  email: string
  onEmail: (email: string) => void
  /** An invitation names the address that it is for. */
  isLocked: boolean
  error: string | null
  busy: boolean
  onSubmit: (form: HTMLFormElement) => void
}

export function IdentifierStep({ email, onEmail, isLocked, error, busy, onSubmit }: IdentifierStepProps) {
  return (
    <AuthForm onSubmit={onSubmit}>
      <Field label="Email" error={error}>
        <Input
          icon={<Mail />}
          type="email"
          name="email"
          autoComplete="username webauthn"
          placeholder={deployment.exampleEmail}
          required
          readOnly={isLocked || busy}
          value={email}
          onChange={(event) => onEmail(event.target.value)}
          className="h-9"
        />
      </Field>
      <Button type="submit" variant="primary" size="lg" busy={busy}>
        {busy ? 'Checking for a passkey...' : <Onward>Continue</Onward>}
      </Button>
    </AuthForm>
  )
}

interface PasskeyStepProps {
  email: string
  onChangeEmail: () => void
  error: string | null
  busy: boolean
  onRetry: () => void
  onUsePassword: () => void
}

export function PasskeyStep({ email, onChangeEmail, error, busy, onRetry, onUsePassword }: PasskeyStepProps) {
  return (
    <>
      <Identity email={email} onChange={onChangeEmail} disabled={busy} />
      <AuthNote icon={<KeyRound />} title={busy ? 'Waiting for your passkey…' : 'Use your passkey'}>
        Your device will ask for Touch ID, Face ID, your screen lock, or a key saved to iCloud Keychain or
        your Chrome profile.
      </AuthNote>
      <FormError>{error}</FormError>
      <AuthForm onSubmit={onRetry}>
        <Button type="submit" variant="primary" size="lg" busy={busy}>
          {busy ? 'Waiting for passkey...' : <Onward>Try again</Onward>}
        </Button>
        <Button variant="ghost" size="lg" disabled={busy} onClick={onUsePassword}>
          Use password instead
        </Button>
      </AuthForm>
    </>
  )
}

interface PasswordStepProps {
  email: string
  onChangeEmail: () => void
  password: string
  onPassword: (password: string) => void
  passwordRef: Ref<HTMLInputElement>
  error: string | null
  busy: boolean
  onSubmit: () => void
  /** None when a passkey is out of the question. */
  onTryPasskey: (() => void) | undefined
  isPasskeyBusy: boolean
}

export function PasswordStep({
  email,
  onChangeEmail,
  password,
  onPassword,
  passwordRef,
  error,
  busy,
  onSubmit,
  onTryPasskey,
  isPasskeyBusy,
}: PasswordStepProps) {
  return (
    <>
      <Identity email={email} onChange={onChangeEmail} disabled={busy} />
      <AuthForm onSubmit={onSubmit}>
        {/* Tells password managers whose password this is. */}
        <input type="email" name="email" autoComplete="username" value={email} readOnly hidden />
        <Field
          label="Password"
          aside={
            <Link to={ROUTES.RESET_PASSWORD} className={authLinkClass}>
              Forgot password?
            </Link>
          }
          error={error}
        >
          <PasswordInput
            ref={passwordRef}
            icon={<Lock />}
            name="password"
            autoComplete="current-password"
            placeholder="Enter your password"
            required
            value={password}
            onChange={(event) => onPassword(event.target.value)}
            className="h-9"
          />
        </Field>
        <Button type="submit" variant="primary" size="lg" busy={busy}>
          {busy ? 'Signing in...' : <Onward>Sign in</Onward>}
        </Button>
      </AuthForm>
      {onTryPasskey && (
        <Button variant="ghost" size="lg" busy={isPasskeyBusy} disabled={busy} onClick={onTryPasskey}>
          {isPasskeyBusy ? 'Waiting for passkey...' : 'Try passkey again'}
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
  email: string
  onChange: () => void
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

const Onward = ({ children }: { children: ReactNode }) => (
  <>
    {children}
    <ArrowRight />
  </>
)
