/** Lets somebody say that a Slack user is theirs. */
import { Check } from 'lucide-react'
import type { ReactNode } from 'react'
import { Link, useParams } from 'react-router'
import { messageOf } from '@/core/message-of'
import { ROUTES } from '@/core/paths'
import { Button, buttonClass } from '@/ui/button'
import { Spinner } from '@/ui/spinner'
import { FailureLine } from '@/ui/states'
import { NoticeCard } from '../notice-card'
import { useSlackLink } from './use-slack'

/**
 * Opening the page only reads the link. Nothing is confirmed until Connect is pressed, so that a
 * person can first compare the Slack user with the account shown.
 */
export function SlackLink() {
  // Without a token this is '', for which useSlackLink asks the backend nothing.
  const { token = '' } = useParams()
  const { data: link, error, isLoading, confirm } = useSlackLink(token)
  // These tell of the confirmation, while `error` and `isLoading` above tell of reading the link.
  const { isPending, isSuccess: isDone, failure, mutate } = confirm
  const body = (): ReactNode => {
    if (isLoading) return <Spinner className="text-muted-foreground" />
    // Asked before `error`, so that a confirmed link still reads as done if reading it again
    // fails.
    if (isDone) {
      return (
        <output className="flex items-center gap-2 text-primary">
          <Check aria-hidden />
          Connected. You can go back to Slack.
        </output>
      )
    }
    // Just a failed read ends up here. A failed confirmation leaves the question standing and
    // shows in the line below it, with Connect still there to press again.
    if (error) {
      return (
        <p role="alert" className="text-danger">
          {messageOf(error, 'This link could not be read.')}
        </p>
      )
    }
    return (
      link && (
        <p>
          Link Slack user <strong>{link.slack_user_name}</strong>
          {link.slack_team_name && (
            <>
              {' in '}
              <strong>{link.slack_team_name}</strong>
            </>
          )}
          {' to your Orvel account '}
          <strong>{link.user_email}</strong>
          {' in '}
          <strong>{link.company_name}</strong>? Only continue if that Slack account is yours.
        </p>
      )
    )
  }
  // Success changes three things at once: the description, Cancel into Close, and Connect, which
  // goes away so that the link isn't confirmed twice.
  return (
    <NoticeCard
      title="Connect your Slack account"
      description={
        isDone
          ? 'Done. Orvel in Slack now acts as you, with your integrations.'
          : 'Orvel will use your account when you message it from Slack.'
      }
      footer={
        <>
          <Link to={ROUTES.INTEGRATIONS} className={buttonClass({ variant: 'quiet' })}>
            {isDone ? 'Close' : 'Cancel'}
          </Link>
          {link && !isDone && (
            <Button variant="primary" busy={isPending} onClick={() => mutate()}>
              Connect
            </Button>
          )}
        </>
      }
    >
      {body()}
      <FailureLine>{failure}</FailureLine>
    </NoticeCard>
  )
}
