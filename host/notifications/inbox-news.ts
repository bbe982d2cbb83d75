/** What the notification inbox tells the host, read from whatever form it comes in. */
import type { NotificationKind } from '../bridge-records'
import { APP_NAME } from '../settings'

export interface LiveNotification {
  id: string
  subject: string | null
  body: string | null
  isRead: boolean
}

type Fields = Record<string, unknown>

const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

const textOrNull = (value: unknown): string | null => (typeof value === 'string' ? value : null)

/** The notification in an event; null when there is none. */
export function asNotification(payload: unknown): LiveNotification | null {
  if (!isRecord(payload)) return null
  const { result, notification } = payload
  const told = [result, notification].find(isRecord) ?? payload
  const id = textOrNull(told.id)
  return id
    ? { id, subject: textOrNull(told.subject), body: textOrNull(told.body), isRead: told.isRead === true }
    : null
}

/** How much is unread, from an answer or an event: services and clients differ in where they say it. */
export function extractUnreadCount(payload: unknown): number | null {
  const fields = isRecord(payload) ? payload : {}
  const [data, result] = [fields.data, fields.result].map((inner) => (isRecord(inner) ? inner : {})) as [
    Fields,
    Fields,
  ]
  const count = [
    payload,
    fields.result,
    fields.total,
    data.total,
    data.unreadCount,
    fields.unreadCount,
    data.count,
    fields.count,
    result.total,
  ].find((value) => Number.isFinite(value))
  return count === undefined ? null : Math.max(0, Math.floor(count as number))
}

const summaries: Readonly<Record<NotificationKind, string>> = {
  approval: 'Needs your approval',
  run_completed: 'Agent run complete',
  run_failed: 'Agent run failed',
  topic_mention: 'Someone mentioned you',
  thread_message: 'New message',
  jam_started: 'Jam started',
  integration_access_requested: 'Access requested',
  integration_access_approved: 'Access granted',
}

const kindToSummary = (kind: string): string =>
  Object.hasOwn(summaries, kind) ? summaries[kind as NotificationKind] : 'New notification'

const LONGEST_BODY = 200
const LONGEST_PREVIEW = 1000

/** Without its tags, on one line. */
function plainText(markup: string): string {
  // Behind the last ">" no tag ends: looking for one from every "<" there would take ever longer.
  const end = markup.lastIndexOf('>') + 1
  const text = markup.slice(0, end).replace(/<[^>]*>/g, ' ') + markup.slice(end)
  return text.replace(/\s+/g, ' ').trim().slice(0, LONGEST_BODY)
}

/** A line of a message, without the marks at its start and those of a table. */
function plainLine(line: string): string {
  const text = line.trim()
  if (text.startsWith('```')) return ''
  if (!text.startsWith('|')) return text.replace(/^(?:#{1,6}|>)\s+/, '')
  const cells = text.split('|').map((cell) => cell.trim())
  return cells.filter((cell) => /[^-:]/.test(cell)).join(' · ')
}

/**
 * The beginning of a message, as the system can show it. Mentions name people and things by ids, which say nothing
 * without the workspace's lists.
 */
const previewText = (text: unknown): string =>
  typeof text === 'string'
    ? text
        .slice(0, LONGEST_PREVIEW)
        // Services may escape what they store.
        .replaceAll('&lt;', '<')
        .replaceAll('&gt;', '>')
        .replaceAll('&amp;', '&')
        .replace(/<<[^<>]*>>/g, '')
        .split('\n')
        .map(plainLine)
        .filter(Boolean)
        .join('\n')
        .replace(/\*\*(.+?)\*\*|`([^`\n]+)`|\[([^[\]\n]+)\]\([^()\s]+\)/g, '$1$2$3')
    : ''

function bodyText(body: string, subtitle: string): string {
  if (!body.trim()) return 'New notification'
  let record: unknown
  try {
    record = JSON.parse(body)
  } catch {
    // It is text for people.
    return plainText(body) || subtitle
  }
  const { content_preview, kind } = isRecord(record) ? record : {}
  return previewText(content_preview) || (typeof kind === 'string' ? kindToSummary(kind) : subtitle)
}

/** What the system shows of it. */
export function formatOsNotification(
  { subject, body }: Pick<LiveNotification, 'subject' | 'body'>,
  workspaceName: string | undefined,
): { title: string; subtitle: string; body: string } {
  const subtitle = subject?.trim() || 'Notification'
  return { title: workspaceName?.trim() || APP_NAME, subtitle, body: bodyText(body ?? '', subtitle) }
}
