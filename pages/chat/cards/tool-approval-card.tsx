/** A tool call that goes on, or doesn't, as a person decides. */
import { AppWindow, Plug } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Button } from '@/ui/button'
import { Tooltip } from '@/ui/tooltip'
import { isPolicyAwaitingApproval, mayDecide } from '../engine/message/policy'
import { type ApprovalAction, decideToolCall, usePolicyCallbacks } from './policy-decisions'
import type { ToolCallPolicy } from '../engine/message/chat-message'
import { titleWords } from '../engine/steps/step-text'
import { AskCardShell, AtWork } from './ask-card-shell'
import { callFacts } from './call-facts'
import { CardPlace } from './card-place'
import { ResolvedLine, useDecider } from './resolved-line'
import { useFailure } from './use-failure'
import { usePolicyAnnouncement } from './use-policy-announcement'

/**
 * App calls go through the same statuses, rights and buttons as other calls, but are worded as
 * permissions: a 'completed' one reads "Allowed by …" where another reads "Approved by …".
 */
const isAppCall = ({ kind }: ToolCallPolicy): boolean => kind === 'computer_app'

/** None while nothing is decided. */
const policyOutcome = (policy: ToolCallPolicy, decider = 'an operator'): string | undefined => {
  // A status without a case of its own, such as 'executing', gives undefined. ToolApprovalCard
  // takes that as "still open" and keeps the asking card, so a new final status needs a case here
  // before its card can shrink to one line.
  switch (policy.status) {
    case 'completed':
    case 'succeeded':
      return `${isAppCall(policy) ? 'Allowed' : 'Approved'} by ${decider}`
    case 'denied':
      return `${isAppCall(policy) ? 'Not allowed' : 'Denied'} by ${decider}`
    case 'failed':
      // An empty error_message falls back as well as a missing one, because an empty outcome would
      // still count as decided and leave a line without words.
      return policy.error_message || 'Tool execution failed after approval.'
    default:
      return undefined
  }
}

/**
 * Holds just the ends that aren't good ones. The lookup by status falls back to 'done', so
 * 'completed' and 'succeeded' need no entry.
 */
const ENDS: Readonly<Record<string, 'refused' | 'failed'>> = { denied: 'refused', failed: 'failed' }

/**
 * The order here is the order of the buttons. `right` is what mayDecide is asked about, `action`
 * is what goes to decideToolCall, and the two differ: 'approve' needs the right 'allow', and
 * 'deny' needs 'reject'.
 */
const DECISIONS: readonly {
  action: ApprovalAction
  right: string
  label: string
  appLabel: string
  consequence: string
  variant: 'quiet' | 'secondary' | 'primary'
}[] = [
  {
    action: 'deny',
    right: 'reject',
    label: 'Deny',
    appLabel: "Don't allow",
    consequence: 'Nothing is done, and the agent goes on without it',
    variant: 'quiet',
  },
  {
    action: 'allow_always',
    right: 'allow_always',
    label: 'Always allow',
    appLabel: 'Always allow',
    consequence: 'It is done now, and from now on without asking',
    variant: 'secondary',
  },
  {
    action: 'approve',
    right: 'allow',
    label: 'Approve',
    appLabel: 'Allow',
    consequence: 'It is done this once',
    variant: 'primary',
  },
]

/** What the call was given, and what it does where no words of the agent tell. */
function CallFacts({ policy }: { policy: ToolCallPolicy }) {
  const { arguments_canonical: argumentsText, summary, integration_action_name } = policy
  // A summary already stands as the title of the card, so the name of the action is worked out
  // when there is none. One made of blanks counts as none.
  const action = summary?.trim() ? '' : titleWords(integration_action_name ?? '')
  // The arguments are parsed again when their text changes, not at each render, such as those that
  // a press of a button brings.
  const { facts, moreCount } = useMemo(() => callFacts(argumentsText), [argumentsText])
  if (facts.length === 0 && !action) return null
  return (
    <div className="mt-3 rounded-lg bg-surface-sunken px-3 py-2 text-sm">
      {action && <p className="font-medium wrap-anywhere">{action}</p>}
      <dl className="grid grid-cols-[minmax(0,auto)_minmax(0,1fr)] gap-x-4 gap-y-0.5">
        {facts.map(({ name, value }) => (
          <div key={name} className="contents">
            <dt className="truncate text-muted-foreground">{name}</dt>
            <dd className="line-clamp-2 wrap-anywhere">{value}</dd>
          </div>
        ))}
      </dl>
      {moreCount > 0 && <p className="mt-0.5 text-muted-foreground">and {moreCount} more</p>}
    </div>
  )
}

/**
 * Inside this component `mayDecide` is the boolean prop and hides the imported function of the
 * same name. mayDeny matters just for those who may decide at all.
 */
function WaitNote({ mayDecide, mayDeny }: { mayDecide: boolean; mayDeny: boolean }) {
  if (!mayDecide) return 'Waiting for a project member with access to approve.'
  return (
    <span>
      <span>Paused until you decide</span>
      {mayDeny && <span> · nothing is done if you say no</span>}
    </span>
  )
}

export function ToolApprovalCard({ policy, embedded }: { policy: ToolCallPolicy; embedded?: boolean }) {
  const callbacks = usePolicyCallbacks()
  // The decision under way, or undefined. Its own button turns busy and the others are disabled,
  // so that no second decision can be pressed meanwhile.
  const [deciding, setDeciding] = useState<ApprovalAction>()
  const [error, setError] = useFailure()
  const isApp = isAppCall(policy)
  const title = policy.summary?.trim()
  const outcome = policyOutcome(policy, useDecider(policy))
  // This and the other hooks stand above the early return, since React needs the same hooks in the
  // same order at every render.
  usePolicyAnnouncement(policy, `Needs your approval: ${title || 'a tool of the agent'}`, outcome)

  const isWaiting = isPolicyAwaitingApproval(policy)
  const isExecuting = policy.status === 'executing'
  // What is left after the rights are checked also picks the note: an empty list means no buttons
  // and a note that somebody else has to approve.
  const decisions = DECISIONS.filter(({ right }) => mayDecide(policy, right))
  // An undecided call with no title, which neither runs nor waits, has nothing to show. An error
  // alone is enough to keep the card, or the failure would vanish unread.
  if (outcome === undefined && !title && !isExecuting && !isWaiting && !error) return null

  // The old error goes before the request starts, so that a second try doesn't run beneath the
  // message of the first. What decideToolCall resolves to becomes the new error. As setError comes
  // from useFailure, an answer that arrives after the card has left the page is told as a toast.
  const decide = async (action: ApprovalAction) => {
    setDeciding(action)
    setError(null)
    setError(await decideToolCall(policy, action, callbacks))
    setDeciding(undefined)
  }
  // The outcome alone chooses between the two forms, and both stand in the same CardPlace. A
  // 'denied' call, for example, gets "Denied by …" with the end 'refused', while a 'failed' one
  // shows its error text with the end 'failed'.
  return (
    <CardPlace name={policy.tool_call_id} embedded={embedded}>
      {outcome === undefined ? (
        <AskCardShell
          tone={isApp ? 'app' : 'approval'}
          icon={isApp ? <AppWindow /> : <Plug />}
          title={title}
          subtitle={policy.connection_label || policy.integration_provider}
          waiting={isWaiting}
          error={error}
          note={
            isExecuting ? (
              <AtWork>Running tool…</AtWork>
            ) : (
              isWaiting && <WaitNote mayDecide={decisions.length > 0} mayDeny={mayDecide(policy, 'reject')} />
            )
          }
          actions={
            decisions.length > 0 &&
            decisions.map(({ action, label, appLabel, consequence, variant }) => (
              <Tooltip key={action} label={consequence}>
                <Button
                  variant={variant}
                  busy={deciding === action}
                  disabled={deciding !== undefined && deciding !== action}
                  onClick={() => void decide(action)}
                >
                  {isApp ? appLabel : label}
                </Button>
              </Tooltip>
            ))
          }
        >
          <CallFacts policy={policy} />
        </AskCardShell>
      ) : (
        <ResolvedLine
          what={title || titleWords(policy.integration_action_name ?? '') || policy.integration_provider}
          outcome={outcome}
          end={ENDS[policy.status] ?? 'done'}
        />
      )}
    </CardPlace>
  )
}
