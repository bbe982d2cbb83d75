/*
 * Leads a user from an email address to a signed-in account, by passkey where there is one and by
 * password otherwise. `LoginPage` decides whether a form is due at all; `LoginForm` holds the
 * address, password, step and passkey answer, and the step components only display them and report
 * back. Submitting the address calls `tryPasskey`, which moves on to the passkey or the password
 * step. Both methods end in `enter`, which opens the account and records the outcome.
 * `useSubmission` supplies the busy state and the failure that the steps show.
 */
import { useEffect, useState } from 'react'
import { Link, useLocation, useSearchParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import {
  completePasskeySignIn,
  signInWithCredentials,
  type SignInResult,
  startPasskeySignIn,
} from '@/core/accounts/sign-in'
import { clearSigningInMarker } from '@/core/accounts/signing-in-marker'
import { isWebAuthnSupported } from '@/core/accounts/web-authn'
import { trackEvent } from '@/core/analytics'
import { messageOf } from '@/core/message-of'
import { ROUTES } from '@/core/paths'
import { AddressStep } from './address-step'
import { AuthCard, authLinkClass, AuthPage, BackToWorkspace, LegalNote, Onward } from './auth-layout'
import { InvitationNote } from './invitation'
import { PasskeyStep, PasswordStep } from './login-steps'
import { setPendingPasskeyOffer, shouldOfferPasskey } from './passkey-offer'
import { getPasskeyAssertion } from './passkeys'
import { authPageUrl, reasonToSignIn } from './sign-in-links'
import { ServiceAwaited } from './service-awaited'
import { SignedInAccounts } from './signed-in-accounts'
import { SignedInAlready } from './signed-in-already'
import { type Interruption, useEnterAccount } from './use-enter-account'
import { useSubmission } from './use-submission'

const PASSKEY_FAILED = 'Passkey sign-in failed. Please try again.'

/** Signs in a first account, a further one, or one again whose session has ended. */
export function LoginPage() {
  const { isAuthenticated, isAwaitingAccount } = useAuth()
  const [query] = useSearchParams()
  // The form tells of the sign-in that has just failed, until its account can be loaded.
  const isInterrupted = useLocation().state !== null
  // These modes show the form even to somebody signed in, and don't wait for an account that is
  // still loading.
  const isAdding = ['add-account', 'reauth'].includes(query.get('mode') ?? '')
  if (isAwaitingAccount && !isAdding && !isInterrupted) return <ServiceAwaited />
  return isAuthenticated && !isAdding ? <SignedInAlready /> : <LoginForm isAdding={isAdding} />
}

/**
 * Heading and intro for each situation, in that order.
 */
const TEXTS = {
  first: ['Log in to Orvel', 'Pick up where you left off — your team, threads, and flows.'],
  adding: ['Add another workspace', 'Use a different email to add another signed-in workspace.'],
  another: ['Use another account', 'You come back to where you were.'],
} as const

/**
 * An interruption in the location state restores step, address and failure after a sign-in that
 * broke off. The password isn't part of what is restored and has to be typed again.
 */
function LoginForm({ isAdding }: { isAdding: boolean }) {
  const enterAccount = useEnterAccount()
  const interruption = useLocation().state as Interruption | null
  const [query] = useSearchParams()
  const invite = query.get('invite')
  const givenEmail = query.get('email')?.trim() ?? ''

  const [step, setStep] = useState<'identifier' | 'passkey' | 'password'>(interruption?.step ?? 'identifier')
  const [email, setEmail] = useState(interruption?.email ?? givenEmail)
  const [password, setPassword] = useState('')
  /** The backend's last answer; none while it has not answered. */
  const [hasPasskey, setHasPasskey] = useState<boolean>()
  const { isBusy, failure, setFailure, run, submit } = useSubmission(interruption?.failure)
  // An earlier sign-in may have led to a page that asks for this one.
  useEffect(clearSigningInMarker, [])

  // For moves that the user makes: a failure of the step left behind must not show on the next
  // one.
  const goTo = (nextStep: typeof step) => {
    setFailure(null)
    setStep(nextStep)
  }

  // The password and the passkey answer belong to the old address, so both go before another is
  // entered.
  const changeEmail = () => {
    setPassword('')
    setHasPasskey(undefined)
    goTo('identifier')
  }

  // Success is recorded only once the account has been entered; a failure there counts as a failed
  // login even if the credentials were accepted. The error is thrown on so that `useSubmission`
  // can show it.
  const enter = async (method: Interruption['step'], signIn: () => Promise<SignInResult>) => {
    try {
      await enterAccount(await signIn(), method, email)
      trackEvent('login_succeeded', { method })
    } catch (error) {
      trackEvent('login_failed', { method, error: messageOf(error, 'unknown') })
      throw error
    }
  }

  /** Signs in with the account's passkey; without one the password is next. */
  const tryPasskey = async () => {
    // Is false where the browser lacks WebAuthn, null when the request failed, and otherwise the
    // backend's answer. A failed request thus leads to the password instead of an error.
    const challenge = isWebAuthnSupported() && (await startPasskeySignIn(email).catch(() => null))
    // Stored only when there was an answer. After a failed request `hasPasskey` stays undefined,
    // which still lets the password step offer a retry; false takes that offer away.
    if (challenge) setHasPasskey(challenge.hasPasskey)
    if (!challenge || !challenge.hasPasskey) {
      setStep('password')
      return
    }
    // Set before the assertion is requested, so that the waiting note stands on the page while the
    // device asks.
    setStep('passkey')
    await enter('passkey', async () => {
      const assertion = await getPasskeyAssertion(challenge.publicKeyCredentialRequestOptions)
      return completePasskeySignIn(challenge.sessionId, assertion, email)
    })
  }

  // The sign-in callback finishes before `enter` opens the account, so a pending passkey offer is
  // already stored when the user moves on.
  const signInWithPassword = () =>
    enter('password', async () => {
      const result = await signInWithCredentials(email, password)
      const accountId = result.user?.id || result.user?.zitadel_user_id || ''
      // An unknown passkey state is passed as false, the same as having none.
      if (shouldOfferPasskey(accountId, hasPasskey === true, isWebAuthnSupported())) {
        setPendingPasskeyOffer(accountId)
      }
      return result
    })

  // Called from a button outside the form, hence `run` without a form element. The step changes at
  // once; if no passkey turns up, `tryPasskey` returns to the password.
  const retryPasskey = () => {
    setStep('passkey')
    void run(tryPasskey, PASSKEY_FAILED)
  }
  // Serves the address step and "Try again" on the passkey step; each time a new challenge is
  // fetched.
  const submitPasskey = (form: HTMLFormElement) => submit(form, tryPasskey, PASSKEY_FAILED)

  // Carries the invitation and address over to registration. The typed address wins; if the field
  // was emptied, the one from the link is used.
  const signUpUrl = authPageUrl(ROUTES.REGISTER, {
    ...(isAdding && { mode: 'add-account' }),
    invite,
    email: email || givenEmail,
  })
  const shared = { email, isBusy, error: failure?.message }
  // Outside the adding modes it is 'first', even with a `next`. In them, `next` in the query
  // selects 'another' and its absence 'adding'. A reason from `reasonToSignIn` replaces the intro
  // but not the heading.
  const [heading, intro] = TEXTS[!isAdding ? 'first' : query.has('next') ? 'another' : 'adding']
  return (
    <AuthPage
      title="Log in"
      description="Log in to Orvel."
      start={isAdding && <BackToWorkspace />}
      end={
        <>
          <span className="max-sm:sr-only">New to Orvel?</span>
          <Link to={signUpUrl} className={authLinkClass}>
            Create account
          </Link>
        </>
      }
    >
      <AuthCard caption="Welcome back" heading={heading} intro={reasonToSignIn(query) ?? intro}>
        {step === 'identifier' && invite && <InvitationNote token={invite} />}
        {step === 'identifier' && (
          <AddressStep
            label="Email"
            autoComplete="username webauthn"
            {...shared}
            onEmail={setEmail}
            isLocked={Boolean(invite && givenEmail)}
            onSubmit={submitPasskey}
            inviteToken={invite}
            next={query.get('next')}
          >
            {isBusy ? 'Checking for a passkey...' : <Onward>Continue</Onward>}
          </AddressStep>
        )}
        {step === 'passkey' && (
          <PasskeyStep
            {...shared}
            onChangeEmail={changeEmail}
            onSubmit={submitPasskey}
            onUsePassword={() => goTo('password')}
          />
        )}
        {step === 'password' && (
          <PasswordStep
            {...shared}
            onChangeEmail={changeEmail}
            password={password}
            onPassword={setPassword}
            onSubmit={(form) => submit(form, signInWithPassword, 'Sign in failed')}
            onTryPasskey={isWebAuthnSupported() && hasPasskey !== false ? retryPasskey : undefined}
          />
        )}
        {step === 'identifier' && <SignedInAccounts />}
      </AuthCard>
      <LegalNote act="continuing" />
    </AuthPage>
  )
}
