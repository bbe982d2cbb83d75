import { ChevronRight, CircleUserRound } from 'lucide-react'
import { useNavigate, useSearchParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { ROUTES } from '@/core/paths'
import { ChoiceRow } from './choice-row'
import { safeNextPath } from './sign-in-links'

/**
 * The others who are signed in on this device, for somebody who needs another account here. No window takes one by
 * itself.
 */
export function SignedInAccounts({ companyId }: { companyId?: string | null }) {
  const { accountSessions, activeAccountSessionId, isAuthenticated, switchAccountSession } = useAuth()
  const navigate = useNavigate()
  const next = safeNextPath(useSearchParams()[0].get('next'))
  const others = accountSessions.filter(
    ({ sessionId, needsReauth, workspaces }) =>
      !needsReauth &&
      !(isAuthenticated && sessionId === activeAccountSessionId) &&
      (!companyId || workspaces.some((one) => one.company_id === companyId && !one.deactivated)),
  )
  // Whoever adds an account has no use for those that are there.
  const isOffered = !isAuthenticated || next || companyId
  if (!isOffered || others.length === 0) return null
  const choose = (sessionId: string) => {
    void switchAccountSession(sessionId, companyId ?? undefined)
    // At once: what is asked for must not show to the account before.
    if (!isAuthenticated || next) void navigate(next ?? ROUTES.DASHBOARD, { replace: true })
  }
  return (
    <section className="flex flex-col gap-2 border-t pt-4" aria-labelledby="signed-in-accounts">
      <p id="signed-in-accounts" className="text-sm text-muted-foreground">
        Signed in on this device
      </p>
      {others.map(({ sessionId, name, email }) => (
        <ChoiceRow
          key={sessionId}
          icon={<CircleUserRound />}
          hint={name === email ? undefined : email}
          mark={<ChevronRight />}
          onClick={() => choose(sessionId)}
        >
          Go on as {name || email}
        </ChoiceRow>
      ))}
    </section>
  )
}
