/*
 * Leads a new person through sign-up: address, code, personal details, and then into the account.
 * The step isn't stored but derived: no pending sign-up in the history state means the address, a
 * pending one means the code, and a pending one with the verified flag means the details. The id
 * that the first step receives is what the later two send back to the server. An invitation and
 * the add-account mode come from the query and go along into the links to the login page.
 */
import { useEffect, useState } from 'react'
import { Link, useLocation, useNavigate, useSearchParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { completeSignupWithCredentials } from '@/core/accounts/sign-in'
import { trackEvent } from '@/core/analytics'
import { trackSignUp } from '@/core/conversion-tag'
import { messageOf } from '@/core/message-of'
import { ROUTES } from '@/core/paths'
import { useCachedQuery } from '@/core/query/use-cached-query'
import { useLatest } from '@/core/use-latest'
import { AuthCard, authLinkClass, AuthPage, BackToWorkspace, legalClass, LegalNote } from './auth-layout'
import { InvitationNote, invitationQuery } from './invitation'
import { CodeStep, DetailsStep, EmailStep, type PersonDetails } from './register-steps'
import { authPageUrl } from './sign-in-links'
import { SignedInAlready } from './signed-in-already'
import { useEnterAccount } from './use-enter-account'

/** Creates an account with a password: the address, the code that was sent there, the person. */
export function Register() {
  const { isAuthenticated } = useAuth()
  const [query] = useSearchParams()
  // Lets somebody who is signed in reach the form all the same, to add a second account.
  const isAdding = query.get('mode') === 'add-account'
  return isAuthenticated && !isAdding ? <SignedInAlready /> : <SignUpForm isAdding={isAdding} />
}

/** Lies in the page's place in the history while the code is awaited: a reload finds it again. */
interface PendingSignUp {
  id: string
  email: string
}

function SignUpForm({ isAdding }: { isAdding: boolean }) {
  const { isAuthenticated } = useAuth()
  const enterAccount = useEnterAccount()
  const navigate = useNavigate()
  const [query] = useSearchParams()
  const invite = query.get('invite')
  const givenEmail = query.get('email')?.trim() ?? ''
  // The address is fixed only when the link names both an invitation and an address; an invitation
  // alone leaves the field open.
  const isLocked = Boolean(invite && givenEmail)

  const { search, state } = useLocation()
  const pending = state as PendingSignUp | null
  // The search has to be repeated, because a navigation without it would drop the invitation and
  // the mode from the address. Replacing the entry keeps Back from stepping through stale
  // sign-ups.
  const setPending = (state: PendingSignUp | null) => void navigate({ search }, { replace: true, state })
  // Kept in memory only, unlike the pending sign-up: a reload after the check shows the code step
  // again.
  const [isVerified, setVerified] = useState(false)
  const step = !pending ? 'email' : isVerified ? 'details' : 'otp'
  // After a reload the address that the code went to wins over the one in the link.
  const [email, setEmail] = useState(pending?.email ?? givenEmail)
  const [isKnown, setKnown] = useState(false)

  const loginUrl = (address: string) =>
    authPageUrl(ROUTES.LOGIN, { ...(isAdding && { mode: 'add-account' }), invite, email: address })

  // Asks nothing when the answer would be of no use: somebody is signed in, or the link already
  // holds an address. Otherwise an invited person with an account is sent to the login page, and
  // anyone else gets the address filled in, unless they typed one before the answer came.
  useInvitedAddress(isAuthenticated || givenEmail ? null : invite, (address, hasAccount) => {
    if (hasAccount) void navigate(loginUrl(address), { replace: true })
    else setEmail((typed) => typed || address)
  })

  const changeEmail = (address: string) => {
    setEmail(address)
    // The note about an existing account was for the old address.
    setKnown(false)
  }

  const createAccount = async ({ firstName, lastName, password }: PersonDetails) => {
    const about = { method: 'password', has_invite: Boolean(invite) } as const
    // The details step is shown only while a sign-up is pending, so the id is there.
    const result = await completeSignupWithCredentials(
      pending!.id,
      firstName,
      lastName,
      password,
      email,
    ).catch((error: unknown) => {
      trackEvent('signup_failed', { ...about, error: messageOf(error, 'unknown') })
      // Thrown on after tracking, so that the form can show the failure and nothing below counts
      // it as a success.
      throw error
    })
    trackEvent('signup_succeeded', about)
    trackSignUp({ method: 'password' })
    await enterAccount(result, 'password', email)
  }

  const home = invite ? `${ROUTES.DASHBOARD}?${new URLSearchParams({ invite })}` : ROUTES.DASHBOARD
  return (
    <AuthPage
      title="Create account"
      description="Create your Orvel account and start a workspace where your team and agents share context."
      start={isAdding && <BackToWorkspace onClick={() => void navigate(home, { replace: true })} />}
      end={
        <>
          <span className="max-sm:sr-only">Already have an account?</span>
          <Link to={loginUrl(email || givenEmail)} className={authLinkClass}>
            Log in
          </Link>
        </>
      }
    >
      <AuthCard
        caption="Welcome to the future"
        heading="Create your Orvel workspace"
        intro="Set up your team and workspace in under 5 minutes."
      >
        {step === 'email' && invite && <InvitationNote token={invite} />}
        {step === 'email' && (
          <EmailStep
            email={email}
            onEmail={changeEmail}
            isLocked={isLocked}
            inviteToken={invite}
            isKnown={isKnown}
            onLogIn={() => void navigate(loginUrl(email), { replace: true })}
            onKnown={setKnown}
            onSent={(id) => setPending({ id, email })}
          />
        )}
        {pending && !isVerified && (
          <CodeStep
            email={email}
            pendingId={pending.id}
            onKnown={() => {
              // This flag lives here and not in the step, so it outlasts the code step, and the
              // address step opens with the note about the existing account.
              setKnown(true)
              setPending(null)
            }}
            onVerified={() => setVerified(true)}
            onChangeEmail={isLocked ? undefined : () => setPending(null)}
          />
        )}
        {step === 'details' && <DetailsStep email={email} onCreate={createAccount} />}
      </AuthCard>
      {step === 'email' && <LegalNote act="creating an account" />}
      {step === 'details' && (
        <p className={legalClass}>By creating an account you agree to Orvel's Terms and Privacy Policy.</p>
      )}
    </AuthPage>
  )
}

/** Tells once whom an invitation is for, unless it is for anyone. */
function useInvitedAddress(
  token: string | null,
  onAddress: (address: string, hasAccount: boolean) => void,
): void {
  // Lets the effect call the newest callback without depending on it. The callback is a new
  // function at each render, and as a dependency it would report the same address again and again.
  const latest = useLatest(onAddress)
  const { data } = useCachedQuery({ ...invitationQuery(token ?? ''), enabled: Boolean(token) })
  useEffect(() => {
    const address = data?.email?.trim()
    // An invitation without an address, or with a blank one, reports nothing.
    if (address) latest()(address, data!.account_exists)
  }, [data, latest])
}
