/** How a thing stands that a notification tells of, in a word or two. */
import type { ComponentProps } from 'react'
import type { InboxItemDetails } from '@/core/endpoints/notifications'
import { lookUp } from '@/core/look-up'
import { Badge } from '@/ui/badge'
import { Spinner } from '@/ui/spinner'
import { accessStatus, isMention, runStatus } from './detail-texts'

/**
 * A badge's text with its tone. The tone's type comes from Badge itself, so a tone that Badge
 * doesn't know fails the type check here.
 */
type Look = [text: string, tone: ComponentProps<typeof Badge>['tone']]
type Looks = Readonly<Record<string, Look>>

/**
 * Builds the table for one kind of tool call from its five wordings. Statuses that mean the same
 * to people share a look: 'paused' and 'waiting_approval' both take the first wording, 'completed'
 * and 'succeeded' the third. All five parameters are strings, so the compiler won't notice two
 * that are swapped.
 */
const statuses = (
  waiting: string,
  executing: string,
  done: string,
  denied: string,
  failed: string,
): Looks => ({
  paused: [waiting, 'warning'],
  waiting_approval: [waiting, 'warning'],
  executing: [executing, 'info'],
  completed: [done, 'success'],
  succeeded: [done, 'success'],
  denied: [denied, 'neutral'],
  failed: [failed, 'danger'],
})

const approvalLooks = statuses('Awaiting review', 'Executing', 'Approved', 'Denied', 'Execution failed')
const askLooks = statuses('Awaiting answer', 'Submitting', 'Answered', 'Dismissed', 'Failed')

/**
 * A status that the table lacks is shown as it came: lookOf(askLooks, 'expired') gives the text
 * 'expired' in the neutral tone.
 */
const lookOf = (looks: Looks, status: string): Look => lookUp(looks, status) ?? [status, 'neutral']

interface BadgeProps {
  details: InboxItemDetails
}

const LookBadge = ({ look: [text, tone] }: { look: Look }) => <Badge tone={tone}>{text}</Badge>

export function ApprovalStatusBadge({ details: { snapshot } }: BadgeProps) {
  if (!snapshot) return null
  const { status, error_message: error } = snapshot
  const [text, tone] = lookOf(approvalLooks, status)
  return (
    <>
      <Badge tone={tone} icon={status === 'executing' && <Spinner className="size-3" />}>
        {text}
      </Badge>
      {status === 'failed' && error && (
        <span className="min-w-0 truncate text-sm text-danger" title={error}>
          {error}
        </span>
      )}
    </>
  )
}

export const AskStatusBadge = ({ details: { snapshot } }: BadgeProps) =>
  snapshot && <LookBadge look={lookOf(askLooks, snapshot.status)} />

export const MessageBadge = ({ details }: BadgeProps) => (
  <LookBadge look={[isMention(details) ? 'Mention' : 'New message', 'primary']} />
)

/**
 * Only 'active' counts as live; details that carry no jam read as ended too.
 */
export const JamBadge = ({ details: { jam } }: BadgeProps) => (
  <LookBadge look={jam?.status === 'active' ? ['Jam live', 'success'] : ['Jam ended', 'neutral']} />
)

const runLooks: Looks = {
  stopped: ['Run failed', 'danger'],
  done: ['Run completed', 'success'],
  '': ['Run', 'neutral'],
}

export const RunStatusBadge = ({ details }: BadgeProps) => (
  <LookBadge look={lookOf(runLooks, runStatus(details) ?? '')} />
)

const accessLooks: Looks = { approved: ['Access granted', 'success'], denied: ['Denied', 'neutral'] }

/**
 * This doesn't go through lookOf, which would print the raw status: 'pending', like every status
 * other than the two in the table, reads 'Access request' in the warning tone.
 */
export const AccessStatusBadge = ({ details }: BadgeProps) => (
  <LookBadge look={lookUp(accessLooks, accessStatus(details)) ?? ['Access request', 'warning']} />
)
