/** What a notification says, read from its body: a JSON record, or lines of text from older services. */
import { isRecord, parseJsonRecord, textValue } from '@/core/json-record'
import { remember } from '@/core/remember'

export interface InboxNotification {
  id: string
  /** By it the workspace knows what the notification is about. */
  transactionId?: string | undefined
  subject?: string | null | undefined
  body?: string | null | undefined
  isRead: boolean
  createdAt?: string | undefined
  data?: unknown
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

/** Only those that say something. */
export type NotificationFields = { readonly [Field in (typeof BODY_FIELDS)[number]]?: string | undefined }

export interface NotificationBody extends NotificationFields {
  v: number
  kind: string
}

/** They would turn round the sentences in which the names stand. */
const DIRECTION_MARKS = /[\u202A-\u202E\u2066-\u2069]/g

function readBody(text: string): NotificationBody | null {
  const record = text.startsWith('{') ? parseJsonRecord(text) : null
  if (typeof record?.v !== 'number' || typeof record.kind !== 'string') return null
  const fields = BODY_FIELDS.map((name) => [name, textValue(record[name])?.replace(DIRECTION_MARKS, '')])
  return { v: record.v, kind: record.kind, ...Object.fromEntries(fields) }
}

/** Lines that carry an id, and say nothing to people. */
export const MARKER_LINE = /^(?:(?:Session|ToolCall|Project|ActorUser):\s*[\da-f-]{36}|Provider:\s*\S+)$/i

const idMark = (name: string) => new RegExp(String.raw`\b${name}:\s*([\da-f-]{36})(?![\w-])`, 'i')
const MARKS = {
  session_id: idMark('Session'),
  tool_call_id: idMark('ToolCall'),
  actor_user_id: idMark('ActorUser'),
  provider: /\bProvider:\s*(\S+)/i,
}

/** The first line says what it is about: of a tool call its name, or the connection and what it is to do. */
function readText(text: string): NotificationFields {
  const marks: NotificationFields = Object.fromEntries(
    Object.entries(MARKS).map(([field, mark]) => [field, mark.exec(text)?.[1]]),
  )
  const line = text
    .split('\n')
    .map((one) => one.trim())
    .find((one) => one && !MARKER_LINE.test(one))
  const fields = { ...marks, content_preview: line }
  if (!line || !marks.tool_call_id) return fields
  if (!marks.provider && isAskTool(line)) return { ...fields, tool_name: line }
  const [, label, action = line] = /^(?:(.*?) )?· (.*)$/.exec(line) ?? []
  return { ...fields, connection_label: textValue(label), action_name: action.trim() }
}

/** Lists, toasts and watchers ask for the same notification's fields again and again. */
const contentsOf = remember((notification: InboxNotification) => {
  const text = notification.body?.trim() ?? ''
  const body = readBody(text)
  return { body, fields: body ?? readText(text) }
})

/** The record in the body; nothing when the body is mere text. */
export const parseNotificationBody = (notification: InboxNotification): NotificationBody | null =>
  contentsOf(notification).body

/** What it tells, whatever form its body has. */
export const notificationFields = (notification: InboxNotification): NotificationFields =>
  contentsOf(notification).fields

export const notificationActorUserId = (notification: InboxNotification): string | undefined =>
  notificationFields(notification).actor_user_id ??
  (isRecord(notification.data) ? textValue(notification.data.actor_user_id) : undefined)

/** Each once, in its order. */
export function dedupeNotifications(list: readonly InboxNotification[]): InboxNotification[] {
  const ids = new Set<string>()
  return list.filter(({ id }) => id && !ids.has(id) && ids.add(id))
}

/** Tools by which an agent asks a person something. */
const ASK_TOOL_NAMES: ReadonlySet<string> = new Set(['single_select', 'multi_select', 'text'])

export const isAskTool = (name?: string | null): boolean => ASK_TOOL_NAMES.has(name?.trim() ?? '')

/** Whether it tells of a conversation that is on screen. */
export function concernsSession(notification: InboxNotification, sessionIds: readonly string[]): boolean {
  const { session_id, viewing_session_id } = notificationFields(notification)
  return [session_id, viewing_session_id].some((id) => id && sessionIds.includes(id))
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
