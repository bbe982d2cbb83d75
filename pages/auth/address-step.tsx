import { Mail } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { deployment } from '@/core/config'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { AuthForm, FormError } from './auth-layout'
import { SsoButtons } from './sso-buttons'
import { withFault } from './use-submission'

interface AddressStepProps {
  label: string
  /** What browsers fill in. */
  autoComplete: string
  email: string
  onEmail: (email: string) => void
  /** An invitation names the address that it is for. */
  isLocked: boolean
  hint?: ReactNode
  error: string | undefined
  isBusy: boolean
  onSubmit: (form: HTMLFormElement) => Promise<void>
  /** What the button says. */
  children: ReactNode
  inviteToken: string | null
  /** The page to come back to from an identity provider. */
  next?: string | null
}

/** How every way in begins: with an e-mail address, or at an identity provider. */
export function AddressStep({
  label,
  autoComplete,
  email,
  onEmail,
  isLocked,
  hint,
  error,
  isBusy,
  onSubmit,
  children,
  inviteToken,
  next,
}: AddressStepProps) {
  const [ssoFailure, setSsoFailure] = useState<string | null>(null)
  const submit = (form: HTMLFormElement) => {
    setSsoFailure(null)
    return onSubmit(form)
  }
  return (
    <>
      <AuthForm onSubmit={submit}>
        <Field label={label} hint={hint} error={error}>
          <Input
            ref={withFault(!email && 'Enter your email')}
            icon={<Mail />}
            type="email"
            name="email"
            autoComplete={autoComplete}
            placeholder={deployment.exampleEmail}
            required
            readOnly={isLocked || isBusy}
            value={email}
            onChange={(event) => onEmail(event.target.value)}
          />
        </Field>
        <Button type="submit" variant="primary" size="lg" busy={isBusy}>
          {children}
        </Button>
      </AuthForm>
      <SsoButtons inviteToken={inviteToken} next={next} onError={setSsoFailure} disabled={isBusy} />
      <FormError>{ssoFailure}</FormError>
    </>
  )
}
