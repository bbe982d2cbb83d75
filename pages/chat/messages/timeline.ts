/** How the messages of a conversation stand on its page: which of them, in which order, under which days and senders. */
import { formatDate, formatDayLabel } from '@/core/time-text'
import type { ChatMessage } from '../engine/chat-message'
import { isEmptyAssistantMessage } from '../engine/message-list'
import { isProgressPayload } from '../engine/stream-events'
import { countsAsUnread } from './unread-messages'

/** Messages that follow one another under one avatar and one name. */
export interface MessageGroup {
  key: string
  /** They are people's, not an agent's. */
  isUser: boolean
  senderName: string
  senderUserId: string | undefined
  messages: readonly ChatMessage[]
}

export type TimelineItem =
  | { kind: 'date'; key: string; label: string }
  | { kind: 'group'; key: string; group: MessageGroup }

export const SENDER_GROUP_GAP_MS = 300_000

/** What is worked out once for a record, which never changes: a long conversation is gone through with each new text. */
export function rememberByMessage<Value>(
  workOut: (message: ChatMessage) => Value,
): (message: ChatMessage) => Value {
  const known = new WeakMap<ChatMessage, Value>()
  return (message) => {
    if (known.has(message)) return known.get(message)!
    const value = workOut(message)
    known.set(message, value)
    return value
  }
}

/** People may write what looks like an agent's event: it stays what they wrote. */
export const isListedMessage = rememberByMessage(
  (message) => !isEmptyAssistantMessage(message) && (message.isUser || !isProgressPayload(message.message)),
)

const isBegun = ({ isUser, status }: ChatMessage) => isUser && status === 'processing'

/**
 * By time, people before agents. An answer stands after what it answers, and one that is being written after every
 * message that an agent has begun with, whatever the clocks of the machines said.
 */
export function orderTimelineMessages(messages: readonly ChatMessage[]): ChatMessage[] {
  const sorted = messages.toSorted(
    (a, b) => a.timestamp.getTime() - b.timestamp.getTime() || Number(b.isUser) - Number(a.isUser),
  )
  const byId = new Map(sorted.map((message) => [message.id, message]))
  const lastBegun = sorted.findLast(isBegun)
  const placed = new Set<ChatMessage>()
  const waiting = new Map<ChatMessage, ChatMessage[]>()

  const place = (message: ChatMessage) => {
    const question = message.isUser || !message.in_reply_to ? undefined : byId.get(message.in_reply_to)
    const first = [question, message.isUser || !message.isStreaming ? undefined : lastBegun].find(
      (other) => other && other !== message && !placed.has(other),
    )
    if (first) {
      waiting.set(first, [...(waiting.get(first) ?? []), message])
      return
    }
    placed.add(message)
    const followers = waiting.get(message)
    if (!followers) return
    waiting.delete(message)
    followers.forEach(place)
  }
  sorted.forEach(place)
  // Answers to one another wait for ever.
  return placed.size === sorted.length
    ? [...placed]
    : [...placed, ...sorted.filter((message) => !placed.has(message))]
}

/** The answer to a message that still waits in the queue is not shown before its turn. */
export function splitTimeline(ordered: readonly ChatMessage[]): readonly ChatMessage[] {
  const queued = new Set(
    ordered.filter(({ isUser, status }) => isUser && status === 'queued').map(({ id }) => id),
  )
  if (queued.size === 0) return ordered
  return ordered.filter(
    ({ isUser, status, in_reply_to }) =>
      isUser || status !== 'queued' || !in_reply_to || !queued.has(in_reply_to),
  )
}

const dayOf = (() => {
  let zone = ''
  let remembered = rememberByMessage(() => '')
  return (message: ChatMessage, timeZone: string): string => {
    if (timeZone !== zone) {
      zone = timeZone
      remembered = rememberByMessage(({ timestamp }) => formatDate(timestamp, timeZone))
    }
    return remembered(message)
  }
})()

const defaultName = (isUser: boolean) => (isUser ? 'User' : 'Orvel')
const senderNameOf = ({ workerName, isUser }: ChatMessage): string => workerName || defaultName(isUser)

export const standsAlone = ({ isToolCall, isError, jamRecord }: ChatMessage): boolean =>
  Boolean(isToolCall || isError || jamRecord)

function continues(last: ChatMessage, message: ChatMessage, first: ChatMessage): boolean {
  if (message.isUser !== first.isUser) return false
  const isSameSender =
    message.isUser && (message.senderUserId || first.senderUserId)
      ? message.senderUserId === first.senderUserId
      : senderNameOf(message) === senderNameOf(first)
  return (
    isSameSender &&
    message.timestamp.getTime() - last.timestamp.getTime() < SENDER_GROUP_GAP_MS &&
    (!message.in_reply_to || !last.in_reply_to || message.in_reply_to === last.in_reply_to)
  )
}

const groupsByFirst = new WeakMap<ChatMessage, MessageGroup>()

/** The same group as long as its messages are the same records. */
function groupOf(messages: readonly ChatMessage[]): MessageGroup {
  const first = messages[0]!
  const known = groupsByFirst.get(first)
  if (known?.messages.length === messages.length && known.messages.every((one, at) => one === messages[at]))
    return known
  const group = {
    key: standsAlone(first) ? first.id : (first.clientId ?? first.id),
    isUser: first.isUser,
    senderName: senderNameOf(first),
    senderUserId: first.senderUserId,
    messages,
  }
  groupsByFirst.set(first, group)
  return group
}

export function groupMessages(timeline: readonly ChatMessage[], timeZone: string): TimelineItem[] {
  const items: TimelineItem[] = []
  let open: ChatMessage[] = []
  let day = ''
  const close = () => {
    if (open.length === 0) return
    const group = groupOf(open)
    items.push({ kind: 'group', key: group.key, group })
    open = []
  }
  for (const message of timeline) {
    const itsDay = dayOf(message, timeZone)
    if (itsDay !== day) {
      close()
      day = itsDay
      items.push({
        kind: 'date',
        key: `day before ${message.clientId ?? message.id}`,
        label: formatDayLabel(message.timestamp, timeZone),
      })
    }
    if (standsAlone(message) || (open.length > 0 && !continues(open.at(-1)!, message, open[0]!))) close()
    open.push(message)
    if (standsAlone(message)) close()
  }
  close()
  return items
}

/** The group above which the news begins. */
export const firstUnreadGroup = (
  items: readonly TimelineItem[],
  lastReadAt: string | null | undefined,
  currentUserId: string | undefined,
): MessageGroup | undefined => {
  if (!lastReadAt) return undefined
  for (const item of items)
    if (
      item.kind === 'group' &&
      item.group.messages.some((message) => countsAsUnread(message, lastReadAt, currentUserId))
    )
      return item.group
  return undefined
}
