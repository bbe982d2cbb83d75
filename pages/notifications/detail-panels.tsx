/** What notifications tell of: each kind with what its details say and show. */
import { Plug } from 'lucide-react'
import { type ComponentType, type ReactNode, useEffect, useRef } from 'react'
import type { InboxItemDetails } from '@/core/endpoints/notifications'
import { lookUp } from '@/core/look-up'
import type { ToolCallPolicy } from '@/core/records'
import { formatDateTime } from '@/core/time-text'
import { AskCard } from '@/chat/cards/ask-card'
import { PolicyCallbacksContext } from '@/chat/cards/policy-decisions'
import { isPolicyAwaitingApproval } from '@/chat/engine/message/policy'
import { IntegrationLogo } from '@/integrations/integration-logo'
import { useIntegrationLogos } from '@/integrations/use-integration-logos'
import { UserAvatar } from '@/ui/avatar'
import { Badge } from '@/ui/badge'
import { cn } from '@/ui/cn'
import {
  AccessStatusBadge,
  ApprovalStatusBadge,
  AskStatusBadge,
  JamBadge,
  MessageBadge,
  RunStatusBadge,
} from './detail-badges'
import {
  boxClass,
  Panel,
  PersonLine,
  PreviewText,
  scrollingBoxClass,
  usePerson,
  UserChip,
} from './detail-parts'
import {
  accessStatus,
  buildStatusText,
  formatArguments,
  GRANTED,
  isMention,
  resolveConnectionName,
  runStatus,
  showConnectionId,
  stripParserMarkers,
  targetOf,
} from './detail-texts'
import { isJamItem } from './inbox-item'
import { type InboxNotification, parseNotificationBody } from './notification-body'

/**
 * Every panel gets the same props and takes what it needs, so whoever renders one needn't know its
 * kind. A panel that shows `error` hands it to Panel, which puts it below the contents. Only
 * AskPanel reports back through `onToolCallUpdated`.
 */
interface PanelProps {
  notification: InboxNotification
  details: InboxItemDetails
  error: string | null
  onToolCallUpdated: (snapshot: ToolCallPolicy) => void
}

/**
 * One term of the surrounding dl with its description. Without min-w-0 a grid cell wouldn't shrink
 * below its content, and the truncated names inside would widen the row instead.
 */
const Cell = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className="min-w-0 px-3 py-2.5">
    <dt className="text-xs text-muted-foreground">{label}</dt>
    <dd className="mt-0.5 min-w-0 wrap-anywhere">{children}</dd>
  </div>
)

/**
 * The snapshot goes first and the payload fills its gaps, field by field, so a label may come from
 * one and the provider from the other. Who requested the call is read from the snapshot alone;
 * without one that cell shows a dash.
 */
function ToolCallSummary({ snapshot, payload }: Pick<InboxItemDetails, 'snapshot' | 'payload'>) {
  const { getLogo } = useIntegrationLogos()
  const provider = snapshot?.integration_provider || payload?.provider
  const action = snapshot?.integration_action_name || payload?.action_name
  // Put together under the field names that resolveConnectionName and showConnectionId read, so
  // both judge by the merged values. With the label 'Sales' and an id, the cell shows 'Sales' and
  // the id beneath it; with no label it shows the provider's name and no id.
  const record = {
    connection_label: snapshot?.connection_label || payload?.connection_label,
    connection_id: snapshot?.connection_id || payload?.connection_id,
    integration_provider: provider,
  }
  return (
    <dl className="grid divide-y rounded-lg border bg-surface-raised sm:grid-cols-3 sm:divide-x sm:divide-y-0">
      <Cell label="Connection">
        <span className="flex min-w-0 items-center gap-2">
          <IntegrationLogo src={getLogo(provider, record.connection_id)} fallback={<Plug />} size="xs" />
          <span className="truncate">{resolveConnectionName(record) || '—'}</span>
        </span>
        {showConnectionId(record) && (
          <span className="mt-1 block truncate font-mono text-xs text-muted-foreground">
            {record.connection_id}
          </span>
        )}
      </Cell>
      <Cell label="Action">
        <span className="font-mono text-sm">
          {provider && action ? (
            <>
              {provider}.<wbr />
              {action}
            </>
          ) : (
            provider || action || '—'
          )}
        </span>
      </Cell>
      <Cell label="Requested by">
        {snapshot?.requested_by_user_id ? <UserChip userId={snapshot.requested_by_user_id} /> : '—'}
      </Cell>
    </dl>
  )
}

/**
 * The arguments are printed only by way of formatArguments, which hides secrets in records and in
 * plain text alike; `raw` must not be rendered directly. It answers null for missing or blank
 * arguments, and then the heading is left out too.
 */
const ArgumentsBlock = ({ raw }: { raw: unknown }) => {
  const text = formatArguments(raw)
  return (
    text && (
      <div className="flex flex-col gap-1.5">
        <h4 className="text-xs text-muted-foreground">Arguments</h4>
        <pre className={cn(scrollingBoxClass, 'font-mono text-xs wrap-anywhere whitespace-pre-wrap')}>
          {text}
        </pre>
      </div>
    )
  )
}

function ToolCallApprovalPanel({ details: { snapshot, payload }, error }: PanelProps) {
  // Either source is enough for a summary, so the apology appears only when both are missing.
  if (!snapshot && !payload)
    return <Panel title="Tool call details" description="This tool call's details couldn't be loaded." />
  // Only a snapshot can tell that a call is past approval; with the payload alone no outcome is
  // stated. For a failed call the sentence is its own error message, or a general one where it has
  // none.
  const isDecided = snapshot && !isPolicyAwaitingApproval(snapshot)
  return (
    <Panel title="Tool call details" error={error}>
      <ToolCallSummary snapshot={snapshot} payload={payload} />
      <ArgumentsBlock raw={snapshot?.arguments_canonical || payload?.arguments} />
      {isDecided && (
        <p className="text-sm wrap-anywhere text-muted-foreground">
          {buildStatusText(snapshot.status || 'unknown', snapshot.error_message)}
        </p>
      )}
    </Panel>
  )
}

function AskPanel({ details: { snapshot }, onToolCallUpdated }: PanelProps) {
  // Points at the wrapper of the card and not at a field, as the card may have none. The wrapper's
  // tabIndex of -1 lets a script focus it without adding a stop for the Tab key.
  const answer = useRef<HTMLDivElement>(null)
  // The dialog has given the focus to what it held before this was there: the button that closes it.
  useEffect(() => {
    // Runs once, after the first render. The focus moves only if the panel sits in a dialog that
    // already holds it; shown elsewhere, the panel leaves the focus where the user has it. Without
    // a snapshot the wrapper isn't rendered, `card` is null and nothing happens.
    const card = answer.current
    // Where nothing is to be typed, its buttons come next: none is pressed by a key that is still down.
    if (card?.closest('[role=dialog]')?.contains(document.activeElement))
      (card.querySelector<HTMLElement>('input, textarea') ?? card).focus()
  }, [])
  // This must stay below the hooks: React needs the same hooks in the same order on every render,
  // whether or not there is a snapshot.
  if (!snapshot) return <p className="text-muted-foreground">This ask's details couldn't be loaded.</p>
  return (
    <Panel title="Agent needs your input" description="Answer below to continue the run">
      <PolicyCallbacksContext value={{ onToolCallUpdated }}>
        <div ref={answer} tabIndex={-1} className="outline-none">
          <AskCard policy={snapshot} showStatusBadge={false} embedded />
        </div>
      </PolicyCallbacksContext>
    </Panel>
  )
}

/**
 * A direct message is named as such even if it has a title. Otherwise the title wins over the
 * general word: a topic titled 'Launch' gives 'in Launch', an untitled one 'in a channel'. For
 * null, PersonLine leaves its second line out.
 */
function placeText({ payload }: InboxItemDetails): string | null {
  const title = payload?.thread_title
  if (payload?.target_type === 'dm') return 'in a direct message'
  if (title) return `in ${title}`
  return payload?.target_type === 'topic' ? 'in a channel' : null
}

function MessageNotificationPanel({ details }: PanelProps) {
  const { payload } = details
  // The name in the payload is passed as `otherwise`, so the workspace's current name for the
  // person comes before it. Failing both, usePerson falls back to the beginning of the id, then to
  // 'Someone'.
  const person = usePerson(payload?.actor_user_id, payload?.actor_display_name)
  const isMentioned = isMention(details)
  return (
    <Panel title={isMentioned ? 'Mention' : 'Message'}>
      <div className="flex items-center justify-between gap-3">
        <PersonLine person={person}>{placeText(details)}</PersonLine>
        {isMentioned && <Badge tone="primary">@mentioned you</Badge>}
      </div>
      {payload?.content_preview ? (
        <PreviewText text={payload.content_preview} className={scrollingBoxClass} />
      ) : (
        <p className="text-muted-foreground">
          No preview available — open the conversation to read the full message.
        </p>
      )}
    </Panel>
  )
}

const RUN_TEXTS = {
  done: 'The agent finished this run successfully.',
  stopped: 'The agent run stopped with an error.',
}

function RunResultPanel({ details }: PanelProps) {
  const { run, payload } = details
  // A run that carries no status counts as done, here and in the subject that DETAIL_KINDS gives
  // it.
  const status = runStatus(details) || 'done'
  const started = formatDateTime(run?.started_at || payload?.started_at)
  const preview = run?.content_preview || payload?.content_preview
  // The line is joined from the parts that exist. A stopped run with a known start reads 'The
  // agent run stopped with an error. Started …'; a status outside RUN_TEXTS yields no sentence,
  // and only the start remains.
  return (
    <>
      <p className={status === 'stopped' ? 'text-danger' : undefined}>
        {[lookUp(RUN_TEXTS, status), started && `Started ${started}.`].filter(Boolean).join(' ')}
      </p>
      {preview && (
        <Panel title="Result">
          <PreviewText text={preview} className={scrollingBoxClass} />
        </Panel>
      )}
    </>
  )
}

/**
 * 'pending' has no entry because the panel says nothing more while a request is open. Any other
 * status is quoted as it is.
 */
const ACCESS_TEXTS: Readonly<Record<string, string>> = {
  approved: 'Access has been granted. The requester can use this connection.',
  denied: 'This request was denied.',
}

function AccessRequestPanel({ details, error }: PanelProps) {
  const { access_request: request, payload } = details
  const { getLogo } = useIntegrationLogos()
  const label = request?.connection_label || payload?.connection_label
  const provider = request?.provider || payload?.provider
  const status = accessStatus(details)
  const requesterId = request?.requester_id || payload?.actor_user_id
  // Unlike in the message panel, the recorded names are passed as `names`, which usePerson tries
  // before the workspace's own: first the request's, then the payload's. Nothing is left to give
  // as `otherwise`, hence the undefined.
  const person = usePerson(requesterId, undefined, request?.requester_name, payload?.actor_display_name)
  return (
    <Panel title="Access request" error={error}>
      <div className={cn(boxClass, 'flex items-center gap-3')}>
        <IntegrationLogo src={getLogo(provider)} fallback={<Plug />} size="sm" />
        <div className="min-w-0 flex-1">
          <p className="truncate font-medium">{label || provider || 'Integration'}</p>
          {label && provider && <p className="truncate text-sm text-muted-foreground">{provider}</p>}
        </div>
        <AccessStatusBadge details={details} />
      </div>
      <PersonLine person={person}>Requester</PersonLine>
      {status !== 'pending' && (
        <p className="text-sm text-muted-foreground">{ACCESS_TEXTS[status] ?? `Request status: ${status}`}</p>
      )}
    </Panel>
  )
}

function JamStartedPanel({ details, error }: PanelProps) {
  const { payload, jam } = details
  const { name: host, userId, imageUrl } = usePerson(payload?.actor_user_id, payload?.actor_display_name)
  // The thread's title says most and goes first. Without one, targetOf tells a direct message from
  // everything else, preferring the run's target to the payload's.
  const place =
    payload?.thread_title || (targetOf(details).type === 'dm' ? 'a direct message' : 'a conversation')
  // The same test as in JamBadge, so that the title, the text and the badge agree; change them
  // together.
  const isLive = jam?.status === 'active'
  return (
    <Panel title={isLive ? 'Live jam' : 'Jam ended'} error={error}>
      <div className={boxClass}>
        <p className="font-medium">{host} started a jam</p>
        <p className="text-muted-foreground">
          {isLive
            ? `Join the live session in ${place}.`
            : `This jam has ended. Open ${place} to start a new one if needed.`}
        </p>
      </div>
      <p className="flex items-center gap-2 text-sm text-muted-foreground">
        <UserAvatar size="2xs" label={host} userId={userId} imageUrl={imageUrl} />
        Hosted by {host}
      </p>
    </Panel>
  )
}

/** Of what only newer services know. */
function NotificationBodyDetails({ notification }: PanelProps) {
  // stripParserMarkers answers nothing for a body that is a versioned record, such as one with
  // "v": 1, so raw JSON doesn't reach the reader; the preview parsed out of that record is shown
  // instead. With neither, the panel is left out.
  const text =
    stripParserMarkers(notification.body ?? '') || parseNotificationBody(notification)?.content_preview
  return (
    text && (
      <Panel title="Details">
        <PreviewText text={text} />
      </Panel>
    )
  )
}

/**
 * What the inbox needs to present one kind of notification. detailKindOf picks the entry, so a new
 * kind takes an entry in DETAIL_KINDS rather than further conditions where it is shown.
 */
interface DetailKind {
  /** The title, where neither the notification nor its thread has one. */
  subject: (details: InboxItemDetails) => string
  /**
   * Missing for UNKNOWN, so whoever renders it must check first.
   */
  Badge?: ComponentType<{ details: InboxItemDetails }>
  Panel: ComponentType<PanelProps>
  /** People hear whom it comes from; of the others, who had the agent do it. */
  isFromSomebody?: boolean
}

/**
 * Both parts are needed to name the call: provider 'mail' with action 'send' gives 'Approval
 * required: mail.send', either one alone gives 'Notification'. UNKNOWN uses it too.
 */
const callSubject = ({ payload }: InboxItemDetails): string =>
  payload?.provider && payload.action_name
    ? `Approval required: ${payload.provider}.${payload.action_name}`
    : 'Notification'

const RUN_SUBJECTS = { done: 'Run completed', stopped: 'Run failed' }

function accessSubject({ workflow_key, access_request: request, payload }: InboxItemDetails): string {
  // Goes by the notification's workflow and not by the request's status. An earlier notification
  // of a request that has since been approved keeps its 'Access request' title, while
  // AccessStatusBadge shows the new status.
  if (workflow_key === GRANTED) return 'Access granted'
  // A label says more than a provider, but the request's own fields both come before the
  // payload's.
  const name =
    request?.connection_label || request?.provider || payload?.connection_label || payload?.provider
  return name ? `Access request: ${name}` : 'Integration access request'
}

/**
 * The keys are the values of `details.kind` and must match them exactly. `satisfies` checks each
 * entry against DetailKind yet keeps the exact keys, so the compiler knows that DETAIL_KINDS.jam
 * exists.
 */
const DETAIL_KINDS = {
  approval: { subject: callSubject, Badge: ApprovalStatusBadge, Panel: ToolCallApprovalPanel },
  ask: { subject: () => 'Agent has a question', Badge: AskStatusBadge, Panel: AskPanel },
  message: {
    // isMention holds only for the topic mention workflow, so a direct message reads 'New
    // message'.
    subject: (details) => (isMention(details) ? 'You were mentioned' : 'New message'),
    Badge: MessageBadge,
    Panel: MessageNotificationPanel,
    isFromSomebody: true,
  },
  run: {
    // A status other than the two in RUN_SUBJECTS gives the neutral 'Agent run' rather than
    // claiming an outcome.
    subject: (details) => lookUp(RUN_SUBJECTS, runStatus(details) || 'done') ?? 'Agent run',
    Badge: RunStatusBadge,
    Panel: RunResultPanel,
  },
  jam: { subject: () => 'Jam started', Badge: JamBadge, Panel: JamStartedPanel, isFromSomebody: true },
  integration_access: {
    subject: accessSubject,
    Badge: AccessStatusBadge,
    Panel: AccessRequestPanel,
    isFromSomebody: true,
  },
} satisfies Record<string, DetailKind>

const UNKNOWN: DetailKind = { subject: callSubject, Panel: NotificationBodyDetails }

/**
 * Jams are tested first, so whatever isJamItem recognises gets the jam panel whatever its kind
 * says. A kind that is missing or not in the table ends at UNKNOWN, so callers get an entry for
 * any details.
 */
export const detailKindOf = (details: InboxItemDetails): DetailKind =>
  isJamItem(details) ? DETAIL_KINDS.jam : (lookUp(DETAIL_KINDS, details.kind ?? '') ?? UNKNOWN)
