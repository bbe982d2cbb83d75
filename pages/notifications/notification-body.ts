/** What a notification says, read from its body: a JSON record, or lines of text from older services. */
import { isRecord, parseJsonRecord, textValue } from '@/core/json-record'

export interface InboxNotification {
  id: string
  /** By it the workspace knows what the notification is about. */
  transactionId?: string | undefined
  subject?: string | null | undefined
  body?: string | null | undefined
  isRead: boolean
  createdAt?: string | undefined
  data?: unknown
  payload?: unknown
}

const BODY_FIELDS = [
  'actor_user_id',
  'actor_display_name',
  'content_preview',
  'thread_title',
  'topic_title',
  'connection_label',
  'provider',
  'artifact_name',
  'action_name',
  'tool_name',
  'tool_call_id',
  'session_id',
  'viewing_session_id',
  'target_type',
  'target_id',
  'message_id',
] as const

type BodyField = (typeof BODY_FIELDS)[number]

export type NotificationBody = { v: number; kind: string } & { [Field in BodyField]?: string }

function readBody(text: string): NotificationBody | null {
  const record = text.startsWith('{') ? parseJsonRecord(text) : null
  if (typeof record?.v !== 'number' || typeof record.kind !== 'string') return null
  const fields = BODY_FIELDS.filter((field) => typeof record[field] === 'string')
  return { v: record.v, kind: record.kind, ...Object.fromEntries(fields.map((name) => [name, record[name]])) }
}

/** Lists, toasts and watchers ask for the same notification's fields again and again. */
const read = new WeakMap<InboxNotification, NotificationBody | null>()

/** The record in the body; nothing when the body is mere text. */
export function parseNotificationBody(notification: InboxNotification): NotificationBody | null {
  const known = read.get(notification)
  if (known !== undefined) return known
  const body = readBody(notification.body?.trim() ?? '')
  read.set(notification, body)
  return body
}

/** Lines that carry an id, and say nothing to people. */
export const MARKER_LINE = /^(?:(?:Session|ToolCall|Project|ActorUser):\s*[\da-f-]{36}|Provider:\s*\S+)$/i

/** The first line of a text body that says something. */
export const firstContentLine = ({ body }: InboxNotification): string | null =>
  body?.split('\n').find((line) => line.trim() && !MARKER_LINE.test(line.trim())) ?? null

const idMark = (name: string) => new RegExp(String.raw`\b${name}:\s*([\da-f-]{36})(?![\w-])`, 'i')
const MARKS = {
  session_id: idMark('Session'),
  tool_call_id: idMark('ToolCall'),
  actor_user_id: idMark('ActorUser'),
  provider: /\bProvider:\s*(\S+)/i,
}

/** Marks count in a body of text alone: in a record, people's own words may look like one. */
function fieldOrMark(notification: InboxNotification, field: keyof typeof MARKS): string | null {
  const body = parseNotificationBody(notification)
  return (body ? textValue(body[field]) : MARKS[field].exec(notification.body ?? '')?.[1]) ?? null
}

const notificationSessionId = (notification: InboxNotification) => fieldOrMark(notification, 'session_id')
export const notificationToolCallId = (notification: InboxNotification) =>
  fieldOrMark(notification, 'tool_call_id')
export const notificationIntegrationProvider = (notification: InboxNotification) =>
  fieldOrMark(notification, 'provider')

export function notificationActorUserId(notification: InboxNotification): string | null {
  const extra = notification.payload ?? notification.data
  return (
    fieldOrMark(notification, 'actor_user_id') ??
    (isRecord(extra) ? (textValue(extra.actor_user_id) ?? null) : null)
  )
}

/** Each once, in its order. */
export function dedupeNotifications<Item extends { id: string }>(list?: readonly Item[] | null): Item[] {
  const ids = new Set<string>()
  return (list ?? []).filter(({ id }) => id && !ids.has(id) && ids.add(id))
}

// What kind of notification it is

/** Tools by which an agent asks a person something. */
const ASK_TOOL_NAMES: ReadonlySet<string> = new Set(['single_select', 'multi_select', 'text'])

export const isAskTool = (name?: string | null): boolean => ASK_TOOL_NAMES.has(name?.trim() ?? '')

const tellsKind = (kind: string, words: RegExp) => (notification: InboxNotification) => {
  const body = parseNotificationBody(notification)
  return body ? body.kind === kind : words.test(notification.body ?? '')
}

export const isRunCompletedNotification = tellsKind('run_completed', /\bYour agent run finished\b/i)
export const isRunFailedNotification = tellsKind('run_failed', /\bYour agent run failed\b/i)
export const isRunNotification = (notification: InboxNotification): boolean =>
  isRunCompletedNotification(notification) || isRunFailedNotification(notification)

export function isAskNotification(notification: InboxNotification): boolean {
  if (!notificationToolCallId(notification) || notificationIntegrationProvider(notification)) return false
  const body = parseNotificationBody(notification)
  return body
    ? body.kind === 'approval' && isAskTool(body.tool_name)
    : isAskTool(firstContentLine(notification))
}

export function isMessageNotification(notification: InboxNotification): boolean {
  const body = parseNotificationBody(notification)
  if (body) return body.kind === 'thread_message' || body.kind === 'topic_mention'
  if (notificationToolCallId(notification) || isRunNotification(notification)) return false
  return notificationSessionId(notification) !== null || firstContentLine(notification) !== null
}

export function isMentionNotification(notification: InboxNotification): boolean {
  const body = parseNotificationBody(notification)
  if (body) return body.kind === 'topic_mention'
  if (!isMessageNotification(notification)) return false
  return (
    notification.subject?.trim().toLowerCase() === 'mention' ||
    /\b(?:mentioned you|You were mentioned)\b/i.test(firstContentLine(notification) ?? '')
  )
}

/** Whether it may still wait for the user; its details tell. */
export function isActionCandidate(notification: InboxNotification): boolean {
  const kind = parseNotificationBody(notification)?.kind
  if (kind === 'integration_access_requested' || kind === 'jam_started') return true
  return !isRunNotification(notification) && notificationToolCallId(notification) !== null
}

/** It can only name who wrote once the people of the workspace are known. */
export const needsActorResolution = (notification: InboxNotification): boolean =>
  !parseNotificationBody(notification) &&
  isMessageNotification(notification) &&
  /^\s*Someone/i.test(firstContentLine(notification) ?? '')

/** Whether it tells of a conversation that is on screen. */
export function concernsSession(notification: InboxNotification, sessionIds: readonly string[]): boolean {
  const viewed = textValue(parseNotificationBody(notification)?.viewing_session_id)
  return [notificationSessionId(notification), viewed].some((id) => id && sessionIds.includes(id))
}

/** What the user has read by looking at its conversation. An approval still waits for them there. */
export const notificationsForOpenSessions = (
  list: readonly InboxNotification[],
  sessionIds: readonly string[],
): InboxNotification[] =>
  sessionIds.length === 0
    ? []
    : list.filter(
        (notification) =>
          !notification.isRead &&
          parseNotificationBody(notification)?.kind !== 'approval' &&
          concernsSession(notification, sessionIds),
      )
