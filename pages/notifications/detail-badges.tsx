/** How a thing stands that a notification tells of, in a word or two. */
import type { ComponentProps } from 'react'
import type { InboxItemDetails } from '@/core/endpoints/notifications'
import { lookUp } from '@/core/look-up'
import type { ToolCallPolicy } from '@/core/records'
import { Badge } from '@/ui/badge'
import { Spinner } from '@/ui/spinner'
import { accessStatus, isMention, runStatus } from './detail-texts'
import { isJamItem } from './inbox-item'

type Look = [text: string, tone: ComponentProps<typeof Badge>['tone']]
type Looks = Readonly<Record<string, Look>>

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

const lookOf = (looks: Looks, status: string): Look => lookUp(looks, status) ?? [status, 'neutral']

const LookBadge = ({ look: [text, tone] }: { look: Look }) => <Badge tone={tone}>{text}</Badge>

const ApprovalStatusBadge = ({ snapshot }: { snapshot: ToolCallPolicy }) => {
  const [text, tone] = lookOf(approvalLooks, snapshot.status)
  return (
    <>
      <Badge tone={tone} icon={snapshot.status === 'executing' && <Spinner className="size-3" />}>
        {text}
      </Badge>
      {snapshot.status === 'failed' && snapshot.error_message && (
        <span className="min-w-0 truncate text-sm text-danger" title={snapshot.error_message}>
          {snapshot.error_message}
        </span>
      )}
    </>
  )
}

const AskStatusBadge = ({ snapshot }: { snapshot: ToolCallPolicy }) => (
  <LookBadge look={lookOf(askLooks, snapshot.status)} />
)

const runLooks: Looks = {
  stopped: ['Run failed', 'danger'],
  done: ['Run completed', 'success'],
  '': ['Run', 'neutral'],
}

const RunStatusBadge = ({ status }: { status: string }) => <LookBadge look={lookOf(runLooks, status)} />

const accessLooks: Looks = { approved: ['Access granted', 'success'], denied: ['Denied', 'neutral'] }

export const AccessStatusBadge = ({ status }: { status: string }) => (
  <LookBadge look={accessLooks[status] ?? ['Access request', 'warning']} />
)

export function DetailBadge({ details }: { details: InboxItemDetails }) {
  const { kind, snapshot, jam } = details
  if (kind === 'approval') return snapshot && <ApprovalStatusBadge snapshot={snapshot} />
  if (kind === 'ask') return snapshot && <AskStatusBadge snapshot={snapshot} />
  if (kind === 'message')
    return <Badge tone="primary">{isMention(details) ? 'Mention' : 'New message'}</Badge>
  if (isJamItem(details))
    return <LookBadge look={jam?.status === 'active' ? ['Jam live', 'success'] : ['Jam ended', 'neutral']} />
  if (kind === 'run') return <RunStatusBadge status={runStatus(details) ?? ''} />
  return kind === 'integration_access' && <AccessStatusBadge status={accessStatus(details)} />
}
