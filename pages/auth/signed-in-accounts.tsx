import { ChevronRight, CircleUserRound } from 'lucide-react'
import { useAuth } from '@/core/accounts/auth-provider'
import { ChoiceRow } from './choice-row'

/** For somebody who has to sign in here, while others are signed in on this device. No window takes them by itself. */
export function SignedInAccounts() {
  const { accountSessions, isAuthenticated, switchAccountSession } = useAuth()
  const signedIn = isAuthenticated ? [] : accountSessions.filter(({ needsReauth }) => !needsReauth)
  if (signedIn.length === 0) return null
  return (
    <section className="flex flex-col gap-2 border-t pt-4" aria-labelledby="signed-in-accounts">
      <p id="signed-in-accounts" className="text-sm text-muted-foreground">
        Signed in on this device
      </p>
      {signedIn.map(({ sessionId, name, email }) => (
        <ChoiceRow
          key={sessionId}
          icon={<CircleUserRound />}
          hint={name === email ? undefined : email}
          mark={<ChevronRight />}
          onClick={() => void switchAccountSession(sessionId)}
        >
          Go on as {name || email}
        </ChoiceRow>
      ))}
    </section>
  )
}
