import { useRef, useState } from 'react'
import { Link, useLocation, useNavigate, useSearchParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { completePasskeySignIn, signInWithCredentials, startPasskeySignIn } from '@/core/accounts/sign-in'
import { isWebAuthnSupported } from '@/core/accounts/web-authn'
import { trackEvent } from '@/core/analytics'
import { messageOf } from '@/core/message-of'
import { ROUTES } from '@/core/paths'
import { AuthCard, authLinkClass, AuthPage, BackToWorkspace, FormError, LegalNote } from './auth-layout'
import { IdentifierStep, PasskeyStep, PasswordStep } from './login-steps'
import { setPendingPasskeyOffer, shouldOfferPasskey } from './passkey-offer'
import { getPasskeyAssertion } from './passkeys'
import { authPageUrl, safeNextPath } from './sign-in-links'
import { SignedInAlready } from './signed-in-already'
import { SsoButtons } from './sso-buttons'
import { type Interruption, useEnterAccount } from './use-enter-account'

/** Signs in a first account, a further one, or one again whose session has ended. */
export function LoginPage() {
  const { isAuthenticated } = useAuth()
  const [query] = useSearchParams()
  const isAdding = ['add-account', 'reauth'].includes(query.get('mode') ?? '')
  return isAuthenticated && !isAdding ? <SignedInAlready /> : <LoginForm isAdding={isAdding} />
}

function LoginForm({ isAdding }: { isAdding: boolean }) {
  const enterAccount = useEnterAccount()
  const navigate = useNavigate()
  const interruption = useLocation().state as Interruption | null
  const [query] = useSearchParams()
  const invite = query.get('invite')
  const givenEmail = query.get('email')?.trim() ?? ''

  const [step, setStep] = useState<'identifier' | 'passkey' | 'password'>(interruption?.step ?? 'identifier')
  const [email, setEmail] = useState(interruption?.email ?? givenEmail)
  const [password, setPassword] = useState('')
  const [failure, setFailure] = useState<string | null>(interruption?.failure ?? null)
  const [ssoFailure, setSsoFailure] = useState<string | null>(null)
  const [isSigningIn, setSigningIn] = useState(false)
  const [isPasskeyBusy, setPasskeyBusy] = useState(false)
  /** The backend's last answer; none while it has not answered. */
  const [hasPasskey, setHasPasskey] = useState<boolean>()
  const passwordField = useRef<HTMLInputElement>(null)

  const goTo = (nextStep: typeof step) => {
    setFailure(null)
    setSsoFailure(null)
    setStep(nextStep)
  }

  const fail = (method: Interruption['step'], error: unknown, otherwise: string) => {
    trackEvent('login_failed', { method, error: messageOf(error, 'unknown') })
    setFailure(messageOf(error, otherwise))
  }

  /** Signs in with the account's passkey; without one the password is next. */
  const tryPasskey = async () => {
    setFailure(null)
    setPasskeyBusy(true)
    const challenge = await startPasskeySignIn(email).catch(() => null)
    if (challenge) setHasPasskey(challenge.hasPasskey)
    if (challenge?.hasPasskey) {
      goTo('passkey')
      try {
        const assertion = await getPasskeyAssertion(challenge.publicKeyCredentialRequestOptions)
        const result = await completePasskeySignIn(challenge.sessionId, assertion, email)
        await enterAccount(result, 'passkey', email)
        trackEvent('login_succeeded', { method: 'passkey' })
      } catch (error) {
        fail('passkey', error, 'Passkey sign-in failed. Please try again.')
      }
    } else {
      goTo('password')
    }
    setPasskeyBusy(false)
  }

  const submitEmail = async (form: HTMLFormElement) => {
    const field = form.elements.namedItem('email') as HTMLInputElement
    if (!email.trim() || !field.checkValidity()) {
      setFailure(email.trim() ? field.validationMessage : 'Enter your email')
      field.focus()
    } else if (isWebAuthnSupported()) {
      await tryPasskey()
    } else {
      goTo('password')
    }
  }

  const submitPassword = async () => {
    setFailure(null)
    setSigningIn(true)
    try {
      const result = await signInWithCredentials(email, password)
      const accountId = result.user?.id || result.user?.zitadel_user_id || ''
      if (shouldOfferPasskey(accountId, hasPasskey === true, isWebAuthnSupported())) {
        setPendingPasskeyOffer(accountId)
      }
      await enterAccount(result, 'password', email)
      trackEvent('login_succeeded', { method: 'password' })
    } catch (error) {
      fail('password', error, 'Sign in failed')
      setSigningIn(false)
      passwordField.current?.focus()
      passwordField.current?.select()
    }
  }

  const changeEmail = () => {
    setPassword('')
    setHasPasskey(undefined)
    goTo('identifier')
  }

  const signUpUrl = authPageUrl(ROUTES.REGISTER, {
    ...(isAdding && { mode: 'add-account' }),
    invite,
    email: email || givenEmail,
  })
  return (
    <AuthPage
      title="Log in"
      description="Log in to Orvel."
      start={
        isAdding && <BackToWorkspace onClick={() => void navigate(ROUTES.DASHBOARD, { replace: true })} />
      }
      end={
        <>
          <span className="max-sm:sr-only">New to Orvel?</span>
          <Link to={signUpUrl} className={authLinkClass}>
            Create account
          </Link>
        </>
      }
    >
      <AuthCard
        caption="Welcome back"
        heading={isAdding ? 'Add another workspace' : 'Log in to Orvel'}
        intro={
          isAdding
            ? 'Use a different email to add another signed-in workspace.'
            : 'Pick up where you left off — your team, threads, and flows.'
        }
      >
        {step === 'identifier' && (
          <>
            <IdentifierStep
              email={email}
              onEmail={setEmail}
              isLocked={Boolean(invite && givenEmail)}
              error={failure}
              busy={isPasskeyBusy}
              onSubmit={(form) => void submitEmail(form)}
            />
            <SsoButtons
              inviteToken={invite}
              next={safeNextPath(query.get('next'))}
              onError={setSsoFailure}
              disabled={isPasskeyBusy}
            />
            <FormError>{ssoFailure}</FormError>
          </>
        )}
        {step === 'passkey' && (
          <PasskeyStep
            email={email}
            onChangeEmail={changeEmail}
            error={failure}
            busy={isPasskeyBusy}
            onRetry={() => void tryPasskey()}
            onUsePassword={() => goTo('password')}
          />
        )}
        {step === 'password' && (
          <PasswordStep
            email={email}
            onChangeEmail={changeEmail}
            password={password}
            onPassword={setPassword}
            passwordRef={passwordField}
            error={failure}
            busy={isSigningIn}
            onSubmit={() => void submitPassword()}
            onTryPasskey={isWebAuthnSupported() && hasPasskey !== false ? () => void tryPasskey() : undefined}
            isPasskeyBusy={isPasskeyBusy}
          />
        )}
      </AuthCard>
      <LegalNote act="continuing" />
    </AuthPage>
  )
}
