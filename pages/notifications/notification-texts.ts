/** What notifications say to people: in the inbox, in toasts and as notifications of the system. */
import { textValue } from '@/core/json-record'
import type { MentionLookups } from '@/core/markup/mention-labels'
import { markupToPlainText } from '@/core/markup/plain-text'
import type { OrgUser } from '@/core/records'
import { findOrgUser, orgUserDisplayName } from '@/ui/members'
import { previewText } from '@/ui/preview-text'
import {
  firstContentLine,
  type InboxNotification,
  isAskNotification,
  isAskTool,
  isMentionNotification,
  isMessageNotification,
  isRunCompletedNotification,
  isRunFailedNotification,
  type NotificationBody,
  notificationActorUserId,
  notificationIntegrationProvider,
  notificationToolCallId,
  parseNotificationBody,
} from './notification-body'

export interface Names extends MentionLookups {
  users?: readonly OrgUser[] | undefined
}

/** What a toast and a notification of the system show. */
export interface NativeNotificationContent {
  workspaceName: string
  threadTitle: string
  summaryLine: string
}

const integrationName = ({ connection_label, provider }: Partial<NotificationBody>) =>
  connection_label || provider || 'an integration'

const accessText = (actor: string, body: Partial<NotificationBody>) =>
  `${actor} requested access to ${integrationName(body)}${body.artifact_name ? ` to use ${body.artifact_name}` : ''}`

const jamText = (actor: string, { thread_title, topic_title }: Partial<NotificationBody>) =>
  `${actor} started a jam in ${thread_title || topic_title || 'a conversation'}`

/** The second line of the inbox. */
function notificationKindSummary(body: NotificationBody): string {
  const { content_preview: preview, connection_label, action_name, tool_name } = body
  const actor = body.actor_display_name || 'Someone'
  switch (body.kind) {
    case 'thread_message':
      return `${actor}: ${preview || 'New message'}`
    case 'topic_mention':
      return preview ? `${actor}: ${preview}` : `${actor} mentioned you`
    case 'jam_started':
      return jamText(actor, body)
    case 'integration_access_requested':
      return accessText(actor, body)
    case 'integration_access_approved':
      return `You now have access to ${integrationName(body)}`
    case 'approval':
      return connection_label && action_name
        ? `${connection_label} · ${action_name}`
        : action_name || tool_name || 'Needs your approval'
    case 'run_completed':
      return 'Your agent run finished.'
    case 'run_failed':
      return 'Your agent run failed.'
    default:
      return preview || ''
  }
}

export function notificationDescription(notification: InboxNotification, names: Names = {}): string {
  const body = parseNotificationBody(notification)
  const text = body ? notificationKindSummary(body) : (firstContentLine(notification)?.trim() ?? '')
  return markupToPlainText(text, names)
}

/** What people call whoever caused the notification; nothing when nobody knows. */
function resolveActorLabel(notification: InboxNotification, users: readonly OrgUser[] = []): string | null {
  const actorId = notificationActorUserId(notification)
  const body = parseNotificationBody(notification)
  const name =
    orgUserDisplayName(findOrgUser(users, actorId), '') || textValue(body?.actor_display_name) || null
  if (name) return name
  if (actorId)
    console.warn('[notifications] resolveActorLabel: actorId not in orgUsers and no JSON display name', {
      id: notification.id,
      users: users.length,
      userIds: users.slice(0, 5).map(({ id }) => id),
    })
  else
    console.warn('[notifications] resolveActorLabel: no actorId found', {
      id: notification.id,
      isStructured: body !== null,
      kind: body?.kind,
      dataKeys: Object.keys(notification.data ?? {}).slice(0, 8),
      body: notification.body?.slice(0, 200),
    })
  return null
}

// An agent that waits for the user

export const askNotificationTitle = ({ subject }: InboxNotification): string =>
  subject?.trim() || 'Agent has a question'
export const askNotificationSummary = (): string => 'Needs your answer'

interface ApprovalAction {
  provider: string | null
  connectionLabel: string | null
  actionName: string
}

/** What an agent wants to do, and with which connection. */
export function approvalActionFromNotification(notification: InboxNotification): ApprovalAction | null {
  if (!notificationToolCallId(notification) || isAskNotification(notification)) return null
  const provider = notificationIntegrationProvider(notification)
  const body = parseNotificationBody(notification)
  if (body) {
    const actionName = textValue(body.action_name)
    if (body.kind !== 'approval' || !actionName || (!provider && isAskTool(body.tool_name))) return null
    return { provider, connectionLabel: textValue(body.connection_label) ?? null, actionName }
  }
  const line = firstContentLine(notification)
  if (line === null) return null
  const [, label = '', action = line] = /^(.*?) · (.*)$/.exec(line) ?? []
  return { provider, connectionLabel: label.trim() || null, actionName: action.trim() }
}

// Toasts and notifications of the system

/** Of a record: its fields count only where they say something. */
function structuredSummaryLine(notification: InboxNotification, body: NotificationBody, names: Names) {
  const said = Object.fromEntries(
    Object.entries(body).map(([name, value]) => [name, textValue(value)]),
  ) as Partial<NotificationBody>
  const { connection_label, action_name } = said
  const preview = textValue(previewText(markupToPlainText(said.content_preview ?? '', names)))
  const actor = () => resolveActorLabel(notification, names.users) ?? 'Someone'
  switch (body.kind) {
    case 'approval':
      return connection_label && action_name
        ? `${connection_label} · ${action_name} needs your approval`
        : `${action_name ?? 'Action'} needs your approval`
    case 'jam_started':
      return jamText(actor(), said)
    case 'integration_access_requested':
      return accessText(actor(), said)
    case 'integration_access_approved':
      return `You now have access to ${integrationName(said)}`
    case 'topic_mention':
      return preview ? `${actor()}: ${preview}` : `${actor()} mentioned you`
    case 'thread_message':
      return `${actor()}: ${preview ?? 'New message'}`
    default:
      return preview ?? 'New notification'
  }
}

/** Of a message that came as text, whose sender may only be known by an id. */
function textMessageLine(notification: InboxNotification, names: Names): string {
  const description = notificationDescription(notification, names)
  const actor = resolveActorLabel(notification, names.users)
  const warn = (what: string) =>
    console.warn(what, {
      id: notification.id,
      description,
      actorId: notificationActorUserId(notification),
      users: names.users?.length ?? 0,
    })
  if (/^[^:]+: ./s.test(description)) {
    const [, rest] = /^Someone:\s*(.+)$/s.exec(description) ?? []
    if (rest && actor) return `${actor}: ${rest.trim()}`
    if (description.startsWith('Someone'))
      warn('[notifications] nativeNotificationSummaryLine: falling back to Someone (actor label unresolved)')
    return description
  }
  if (description.includes('mentioned you'))
    return description === 'Someone mentioned you' && actor ? `${actor} mentioned you` : description
  if (isMentionNotification(notification)) return `${actor ?? 'Someone'} mentioned you`
  if (!actor) warn('[notifications] nativeNotificationSummaryLine: no actor label, using Someone fallback')
  return `${actor ?? 'Someone'}: ${description || 'New message'}`
}

function nativeNotificationSummaryLine(notification: InboxNotification, names: Names = {}): string {
  const plain = (text: string) => markupToPlainText(text, names)
  if (isAskNotification(notification)) return askNotificationSummary()
  if (isRunCompletedNotification(notification)) return 'Agent run complete'
  if (isRunFailedNotification(notification)) return 'Agent run failed'
  const body = parseNotificationBody(notification)
  if (body) return plain(structuredSummaryLine(notification, body, names))
  const approval = approvalActionFromNotification(notification)
  if (approval) {
    const { connectionLabel, actionName } = approval
    return plain(`${connectionLabel ? `${connectionLabel} · ` : ''}${actionName} needs your approval`)
  }
  if (isMessageNotification(notification)) return textMessageLine(notification, names)
  return notificationDescription(notification, names) || 'New notification'
}

function notificationThreadTitle(notification: InboxNotification): string {
  const subject = notification.subject?.trim()
  if (subject) return subject
  if (isAskNotification(notification)) return 'Agent has a question'
  if (isRunCompletedNotification(notification)) return 'Run completed'
  if (isRunFailedNotification(notification)) return 'Run failed'
  if (isMentionNotification(notification)) return 'Mention'
  return isMessageNotification(notification) ? 'New message' : 'Notification'
}

interface Surroundings extends Omit<Names, 'users'> {
  workspaceName?: string | null | undefined
  orgUsers?: readonly OrgUser[] | undefined
}

export const buildNativeNotificationContent = (
  notification: InboxNotification,
  { workspaceName, orgUsers, ...names }: Surroundings,
): NativeNotificationContent => ({
  workspaceName: workspaceName?.trim() || 'Workspace',
  threadTitle: notificationThreadTitle(notification),
  summaryLine: nativeNotificationSummaryLine(notification, { ...names, users: orgUsers }),
})
