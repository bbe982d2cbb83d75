/** How the messages of a conversation stand on its page: which of them, in which order, under which days and senders. */
import { formatDate } from '@/core/time-text'
import type { ChatMessage } from '../engine/message/chat-message'
import { isEmptyAssistantMessage } from '../engine/rows/row-changes'
import { isProgressPayload } from '../engine/rows/stream-events'
import type { SizedRow } from './use-drawn-rows'

/** Messages that follow one another under one avatar and one name. */
export interface MessageGroup {
  key: string
  /** They are people's, not an agent's. */
  isUser: boolean
  senderName: string
  senderUserId: string | undefined
  messages: readonly ChatMessage[]
}

type TimelineRow = SizedRow &
  (
    | { day: Date; message?: undefined; group?: undefined }
    | { message: ChatMessage; group: MessageGroup; isFirst: boolean }
  )

type TimelineItem = { key: string; rows: readonly TimelineRow[] } & (
  | { kind: 'date'; day: Date }
  | { kind: 'group'; group: MessageGroup }
)

const SENDER_GROUP_GAP_MS = 300_000

/** People may write what looks like an agent's event: it stays what they wrote. */
export const isListedMessage = (message: ChatMessage): boolean =>
  !isEmptyAssistantMessage(message) && (message.isUser || !isProgressPayload(message.message))

const isBegun = ({ isUser, status }: ChatMessage) => isUser && status === 'processing'

/** Puts each message after the one that it has to follow. */
function placeFollowers(
  sorted: readonly ChatMessage[],
  leaderOf: (message: ChatMessage) => ChatMessage | undefined,
): ChatMessage[] {
  const placed = new Set<ChatMessage>()
  const waiting = new Map<ChatMessage, ChatMessage[]>()
  const place = (message: ChatMessage) => {
    const leader = leaderOf(message)
    if (leader && !placed.has(leader)) {
      waiting.set(leader, [...(waiting.get(leader) ?? []), message])
      return
    }
    placed.add(message)
    const followers = waiting.get(message)
    waiting.delete(message)
    followers?.forEach(place)
  }
  sorted.forEach(place)
  // Answers to one another would wait for ever.
  return [...placed, ...sorted.filter((message) => !placed.has(message))]
}

/**
 * By time, people before agents. An answer stands after what it answers, and one that is being written after every
 * message that an agent has begun with, whatever the clocks of the machines said.
 */
export function orderTimelineMessages(messages: readonly ChatMessage[]): ChatMessage[] {
  const sorted = messages.toSorted(
    (a, b) => a.timestamp.getTime() - b.timestamp.getTime() || Number(b.isUser) - Number(a.isUser),
  )
  if (!sorted.some(({ isUser, in_reply_to, isStreaming }) => !isUser && (in_reply_to || isStreaming)))
    return sorted
  const lastBegun = sorted.findLastIndex(isBegun)
  const places = new Map(sorted.map(({ id }, place) => [id, place]))
  const leaderPlace = ({ isUser, in_reply_to, isStreaming }: ChatMessage): number =>
    isUser ? -1 : Math.max(places.get(in_reply_to ?? '') ?? -1, isStreaming ? lastBegun : -1)
  return sorted.some((message, place) => leaderPlace(message) > place)
    ? placeFollowers(sorted, (message) => sorted[leaderPlace(message)])
    : sorted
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

/** Names the days of moments. What lies between two moments of a day needs no calendar, which takes long to ask. */
function calendar(timeZone: string): (time: Date) => string {
  let day = ''
  let first = 0
  let last = -1
  let after = Infinity
  return (time) => {
    const moment = time.getTime()
    if (moment >= first && moment <= last) return day
    const name = formatDate(moment, timeZone)
    if (name === day && moment > last) {
      last = moment
      // Looks ahead twice as far each time, then ever nearer to the day's end.
      const ahead = Math.min(last + (last - first), (last + after) / 2)
      if (formatDate(ahead, timeZone) === day) last = ahead
      else after = ahead
    } else {
      day = name
      first = moment
      last = moment
      after = Infinity
    }
    return day
  }
}

const defaultName = (isUser: boolean) => (isUser ? 'User' : 'Orvel')
const senderNameOf = ({ workerName, isUser }: ChatMessage): string => workerName || defaultName(isUser)

const standsAlone = ({ isToolCall, isError, jamRecord }: ChatMessage): boolean =>
  Boolean(isToolCall || isError || jamRecord)

function continues(last: ChatMessage, message: ChatMessage, first: ChatMessage): boolean {
  if (message.isUser !== first.isUser || standsAlone(first) || standsAlone(message)) return false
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

type GroupItem = Extract<TimelineItem, { kind: 'group' }>

const LINE = 24
const CHARACTERS_OF_LINE = 90

const estimatedHeight = ({ message, media }: ChatMessage): number => {
  let lines = 1
  for (let at = message.indexOf('\n'); at >= 0 && lines < 200; at = message.indexOf('\n', at + 1)) lines += 1
  return (lines + Math.floor(message.length / CHARACTERS_OF_LINE)) * LINE + (media?.length ?? 0) * 160 + 6
}

const keyOfGroup = (first: ChatMessage): string =>
  standsAlone(first) ? first.id : (first.clientId ?? first.id)

function groupItem(messages: readonly ChatMessage[]): GroupItem {
  const first = messages[0]!
  const key = keyOfGroup(first)
  const { isUser, senderUserId } = first
  const group = { key, isUser, senderName: senderNameOf(first), senderUserId, messages }
  const rows = messages.map((message, place) => ({
    key: message.clientId ?? message.id,
    messageId: message.id,
    estimatedHeight: estimatedHeight(message) + (place === 0 ? 40 : 0),
    message,
    group,
    isFirst: place === 0,
  }))
  return { kind: 'group', key, group, rows }
}

const holdsThese = (item: TimelineItem | undefined, messages: readonly ChatMessage[]): item is GroupItem =>
  item?.kind === 'group' &&
  item.group.messages.length === messages.length &&
  item.group.messages.every((one, at) => one === messages[at])

const dateItem = ({ id, clientId, timestamp: day }: ChatMessage): TimelineItem => {
  const key = `day before ${clientId ?? id}`
  return { kind: 'date', key, day, rows: [{ key, messageId: undefined, estimatedHeight: 44, day }] }
}

/** An item stays the same one as long as its messages are the same records. */
export function groupMessages(
  timeline: readonly ChatMessage[],
  timeZone: string,
  before: readonly TimelineItem[] = [],
): TimelineItem[] {
  const known = new Map(before.map((item) => [item.key, item]))
  const items: TimelineItem[] = []
  const dayOf = calendar(timeZone)
  let day = ''
  for (let start = 0, end = 0; start < timeline.length; start = end) {
    const first = timeline[start]!
    const itsDay = dayOf(first.timestamp)
    if (itsDay !== day) items.push(dateItem(first))
    day = itsDay
    for (end = start + 1; end < timeline.length; end++) {
      const message = timeline[end]!
      if (!continues(timeline[end - 1]!, message, first) || dayOf(message.timestamp) !== day) break
    }
    const messages = timeline.slice(start, end)
    const item = known.get(keyOfGroup(first))
    items.push(holdsThese(item, messages) ? item : groupItem(messages))
  }
  return items
}

/** Tells which messages are news for somebody who has read up to that time. */
export function newsSince(
  lastReadAt: string | null | undefined,
  currentUserId: string | null | undefined,
): (message: ChatMessage) => boolean {
  const readUntil = lastReadAt ? new Date(lastReadAt).getTime() : Infinity
  return (message) =>
    message.timestamp.getTime() > readUntil &&
    !message.isStreaming &&
    !(message.isToolCall && !message.message.trim()) &&
    !(message.isUser && Boolean(currentUserId) && message.senderUserId === currentUserId)
}

/** The message with which the news begins. What was news once stays so, also when its agent writes on in it. */
export function firstNews(
  items: readonly TimelineItem[],
  lastReadAt: string | null | undefined,
  currentUserId: string | undefined,
  known?: ChatMessage,
): ChatMessage | undefined {
  const isNews = newsSince(lastReadAt, currentUserId)
  const isKnown = ({ id, clientId }: ChatMessage) =>
    known !== undefined && (id === known.id || (clientId !== undefined && clientId === known.clientId))
  for (const { group } of items.filter((item) => item.kind === 'group')) {
    const news = group.messages.find((message) => isNews(message) || isKnown(message))
    if (news) return news
  }
  return undefined
}

interface Timeline {
  /** The messages that show. */
  listed: readonly ChatMessage[]
  items: readonly TimelineItem[]
}

/** What decides whether a message shows, where it stands and under whom. */
const standsAs = (one: ChatMessage, other: ChatMessage): boolean =>
  one.id === other.id &&
  one.clientId === other.clientId &&
  one.isUser === other.isUser &&
  one.timestamp === other.timestamp &&
  one.status === other.status &&
  one.isStreaming === other.isStreaming &&
  one.in_reply_to === other.in_reply_to &&
  one.workerName === other.workerName &&
  one.senderUserId === other.senderUserId &&
  one.isToolCall === other.isToolCall &&
  one.isError === other.isError &&
  one.jamRecord === other.jamRecord &&
  isListedMessage(one) === isListedMessage(other)

/** The place of the one message that differs, as long as all stand where they stood. */
function onlyChange(before: readonly ChatMessage[], after: readonly ChatMessage[]): number | undefined {
  if (before.length !== after.length) return undefined
  const place = after.findLastIndex((message, at) => message !== before[at])
  const isOnly = after.every((message, at) => message === before[at] || at === place)
  return place >= 0 && isOnly && standsAs(before[place]!, after[place]!) ? place : undefined
}

/** Lays out one conversation again and again: a text that grows changes its own group alone. */
export function timelineBuilder(): (messages: readonly ChatMessage[], timeZone: string) => Timeline {
  let last: (Timeline & { messages: readonly ChatMessage[]; timeZone: string }) | undefined
  return (messages, timeZone) => {
    const place = last?.timeZone === timeZone ? onlyChange(last.messages, messages) : undefined
    const timeline =
      place === undefined
        ? layOut(messages, timeZone, last?.items)
        : replaced(last!, last!.messages[place]!, messages[place]!)
    last = { ...timeline, messages, timeZone }
    return timeline
  }
}

function layOut(
  messages: readonly ChatMessage[],
  timeZone: string,
  before: readonly TimelineItem[] | undefined,
): Timeline {
  const listed = messages.filter(isListedMessage)
  return { listed, items: groupMessages(splitTimeline(orderTimelineMessages(listed)), timeZone, before) }
}

function replaced({ listed, items }: Timeline, message: ChatMessage, next: ChatMessage): Timeline {
  const place = listed.lastIndexOf(message)
  if (place < 0) return { listed, items }
  const itemPlace = items.findLastIndex(
    (item) => item.kind === 'group' && item.group.messages.includes(message),
  )
  const item = items[itemPlace]
  return {
    listed: listed.with(place, next),
    items:
      item?.kind === 'group'
        ? items.with(itemPlace, groupItem(item.group.messages.map((one) => (one === message ? next : one))))
        : items,
  }
}
