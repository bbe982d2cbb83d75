/*
 * Finishes a sign-in that comes back in the URL: the query goes to the completion, whose outcome
 * either leads on to a destination or is kept and shown. Until then a waiting page stands. The
 * outer component gives each arrival an inner one of its own, which holds the outcome.
 */
import { CircleAlert } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { ROUTES } from '@/core/paths'
import { Button } from '@/ui/button'
import { AuthCard, AuthPage } from './auth-layout'
import { completeReturn, type ReturnOutcome } from './sign-in-return'
import { SigningInPage } from './signing-in-status'

/** Where a sign-in comes back that went through an identity provider or the system browser. */
export function AuthCallbackPage() {
  const { key } = useLocation()
  // Each navigation has a new location key, so a second return mounts afresh and doesn't show the
  // failure of the one before.
  return <Arrival key={key} />
}

function Arrival() {
  const { completeMfaSignIn } = useAuth()
  const { search } = useLocation()
  const navigate = useNavigate()
  const [outcome, setOutcome] = useState<ReturnOutcome>()

  useEffect(() => {
    void completeReturn(search, completeMfaSignIn).then((ended) => {
      // Replacing the history entry keeps the Back button from returning here and running the
      // completion again.
      if ('destination' in ended) void navigate(ended.destination, { replace: true })
      else setOutcome(ended)
    })
  }, [search, completeMfaSignIn, navigate])

  // An outcome with a destination is never stored; testing for it here narrows the type for the
  // branches below.
  if (!outcome || 'destination' in outcome) return <SigningInPage />
  if (outcome.isInviteOnly) {
    return (
      <AuthPage title="Sign-up requires an invitation">
        <AuthCard
          heading="Sign-up requires an invitation"
          intro="Orvel sign-up is invite-only for this email. Ask your workspace admin to send you an invitation, then sign in with Google or Microsoft again."
        >
          <Button size="lg" onClick={() => void navigate(ROUTES.LOGIN, { replace: true })}>
            Back to login
          </Button>
        </AuthCard>
      </AuthPage>
    )
  }
  return (
    <AuthPage title="Authentication error">
      <AuthCard
        icon={<CircleAlert className="text-danger" />}
        heading="Authentication Error"
        intro={<span role="alert">{outcome.failure}</span>}
      >
        <Button variant="primary" size="lg" onClick={() => void navigate(ROUTES.LOGIN)}>
          Try Again
        </Button>
      </AuthCard>
    </AuthPage>
  )
}
