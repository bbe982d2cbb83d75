import { useEffect } from 'react'
import { Link, Navigate, useSearchParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { useAsyncValue } from '@/core/use-async-value'
import { desktopSignInLink } from '@/core/accounts/desktop-sign-in'
import { authApi } from '@/core/endpoints/account'
import { ROUTES } from '@/core/paths'
import { buttonClass } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Spinner } from '@/ui/spinner'
import { AuthCard, authLinkClass, AuthPage, FormError } from './auth-layout'
import { ServiceAwaited } from './service-awaited'
import { loginUrlWithNext } from './sign-in-links'

/** Hands the browser's sign-in over to the desktop application that sent the user here. */
export function DesktopAuth() {
  const { isAuthenticated, isAwaitingAccount } = useAuth()
  const [query] = useSearchParams()
  const state = query.get('state')
  const challenge = query.get('challenge')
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
  const ownPath = `${ROUTES.DESKTOP_AUTH}?${new URLSearchParams({ state, challenge })}`
  if (isAwaitingAccount) return <ServiceAwaited />
  if (!isAuthenticated) {
    const email = query.get('email')
    const to = loginUrlWithNext(ownPath) + (email ? `&email=${encodeURIComponent(email)}` : '')
    return <Navigate replace to={to} />
  }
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
  useEffect(() => {
    if (link) location.assign(link)
  }, [link])

  const another = new URLSearchParams({ mode: 'add-account', next: ownPath })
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
        <Link to={`${ROUTES.LOGIN}?${another}`} className={cn('self-center text-sm', authLinkClass)}>
          Not you? Use another account
        </Link>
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
