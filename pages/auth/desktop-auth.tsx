/*
 * Checks a hand-over request from the desktop app, finds the right account and passes a one-time
 * sign-in on to the app. `DesktopAuth` runs a chain of guards whose order matters: request
 * complete, account settled, signed in, right address. Passing them mounts `HandOver`, which
 * trades the challenge for a code, builds a link from code and state, and navigates to it.
 * Redirects carry this page's own path, so that signing in leads back here.
 */
import { useEffect } from 'react'
import { Navigate, useSearchParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { useAsyncValue } from '@/core/use-async-value'
import { desktopSignInLink } from '@/core/accounts/desktop-sign-in'
import { authApi } from '@/core/endpoints/account'
import { ROUTES } from '@/core/paths'
import { buttonClass } from '@/ui/button'
import { Spinner } from '@/ui/spinner'
import { AnotherAccountLink } from './another-account-link'
import { AuthCard, AuthPage, FormError } from './auth-layout'
import { ServiceAwaited } from './service-awaited'
import { anotherAccountUrl, authPageUrl } from './sign-in-links'

/** Hands the browser's sign-in over to the desktop application that sent the user here. */
export function DesktopAuth() {
  const { isAuthenticated, isAwaitingAccount, dbUser } = useAuth()
  const [query] = useSearchParams()
  const state = query.get('state')
  const challenge = query.get('challenge')
  // An empty parameter counts as missing, like one that isn't there.
  if (!state || !challenge) {
    return (
      <AuthPage title="Open Orvel">
        <AuthCard
          heading="Open the Orvel app"
          intro="This page opens from the Orvel desktop app. Start signing in there."
        />
      </AuthPage>
    )
  }
  // Rebuilt from `state` and `challenge` alone. The email is dropped, so whoever comes back
  // through this path isn't compared with it again.
  const ownPath = `${ROUTES.DESKTOP_AUTH}?${new URLSearchParams({ state, challenge })}`
  // Must precede the check below, or a user whose account is still loading would be sent to the
  // login page.
  if (isAwaitingAccount) return <ServiceAwaited />
  const email = query.get('email') ?? ''
  if (!isAuthenticated) return <Navigate replace to={authPageUrl(ROUTES.LOGIN, { email, next: ownPath })} />
  // Case is ignored on both sides. Without an email in the query the active account is accepted;
  // an account that has no email counts as a mismatch.
  if (email && email.toLowerCase() !== dbUser?.email?.toLowerCase())
    return <Navigate replace to={anotherAccountUrl(ownPath, email)} />
  // The key remounts the component when state or challenge changes, so nothing of an earlier
  // request lingers.
  return <HandOver key={ownPath} state={state} challenge={challenge} ownPath={ownPath} />
}

const createCode = async (challenge: string) => (await authApi.createDesktopCode(challenge)).code

function HandOver({ state, challenge, ownPath }: { state: string; challenge: string; ownPath: string }) {
  const { value: code, error: failure } = useAsyncValue(
    challenge,
    createCode,
    'Could not sign in to the app.',
  )
  const link = code && desktopSignInLink(code, state)
  // Runs when the link first exists and again only if it changes; other renders don't navigate.
  // The button stays as the manual way for a browser that blocks or ignores this.
  useEffect(() => {
    if (link) location.assign(link)
  }, [link])

  return (
    <AuthPage title="Open Orvel">
      <AuthCard
        heading="Open the Orvel app"
        intro={failure ? undefined : <HandOverStatus isReady={Boolean(link)} />}
      >
        <FormError>{failure}</FormError>
        {link && (
          <a href={link} className={buttonClass({ variant: 'primary', size: 'lg' })}>
            Open Orvel
          </a>
        )}
        <AnotherAccountLink next={ownPath} />
      </AuthCard>
    </AuthPage>
  )
}

function HandOverStatus({ isReady }: { isReady: boolean }) {
  const email = useAuth().dbUser?.email || 'you'
  return (
    <output className="flex items-center gap-2">
      {isReady ? (
        `Signed in as ${email}. If the app didn't open, use the button below. You can close this tab afterwards.`
      ) : (
        <>
          <Spinner /> Opening Orvel…
        </>
      )}
    </output>
  )
}
