/** Where Slack sends people back to: it ends the installation. */
import { Link, Navigate, useSearchParams } from 'react-router'
import { messageOf } from '@/core/message-of'
import { pathInCompany, ROUTES } from '@/core/paths'
import { buttonClass } from '@/ui/button'
import { Spinner } from '@/ui/spinner'
import { NoticeCard } from '../notice-card'
import { useSlackInstallCompletion } from './use-slack'

export function SlackCallback() {
  const [parameters] = useSearchParams()
  // A missing parameter becomes '', and useSlackInstallCompletion sends nothing unless both are
  // filled. An address with only `?error=invalid_team` therefore posts no request.
  const [code, state] = ['code', 'state'].map((name) => parameters.get(name) ?? '') as [string, string]
  const refusal = parameters.get('error')
  const { data: installed, error } = useSlackInstallCompletion(code, state)
  // Replacing the entry keeps the callback address, whose code and state are spent, out of the way
  // of the Back button.
  if (installed)
    return (
      <Navigate replace to={pathInCompany(`${ROUTES.INTEGRATIONS}?slack=connected`, installed.companyId)} />
    )

  const message = () => {
    // The refusal comes first because it may arrive without a code, and would otherwise read as a
    // missing one.
    if (refusal !== null) {
      const reason = refusal === 'access_denied' ? 'the install was cancelled' : refusal
      return `Slack didn't connect: ${reason}.`
    }
    if (!code || !state) return 'This page needs the code Slack sends back. Start again from Integrations.'
    return error && messageOf(error, "Slack didn't connect. Start again from Integrations.")
  }
  // Empty while the completion is still under way: the card then shows the spinner and holds back
  // the link.
  const text = message()
  return (
    <NoticeCard
      title="Connecting Slack"
      footer={
        text && (
          <Link to={ROUTES.INTEGRATIONS} className={buttonClass({ variant: 'primary' })}>
            Back to Integrations
          </Link>
        )
      }
    >
      <output className="flex items-center gap-2 text-muted-foreground">
        {text || (
          <>
            <Spinner /> Finishing the install…
          </>
        )}
      </output>
    </NoticeCard>
  )
}
