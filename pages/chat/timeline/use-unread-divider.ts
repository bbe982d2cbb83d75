import { useEffect, useState, useSyncExternalStore } from 'react'
import { lastReadAtOf, markThreadRead } from '@/workspace/lists/unread'
import { followAttention, hasAttention } from '@/core/attention'
import type { ChatEngine } from '../engine/chat-engine'
import type { ChatMessage } from '../engine/message/chat-message'
import { useChatEngineState } from '../engine/use-engine'
import { newsSince } from './timeline'

/** Where the line above the news stands. */
interface DividerRecord {
  threadKey: string | null
  isOpened: boolean
  /** An ISO time; null for no line. */
  boundary: string | null
  /** The line stays where it is until the conversation is left. */
  isFrozen: boolean
}

export const NO_DIVIDER: DividerRecord = {
  threadKey: null,
  isOpened: false,
  boundary: null,
  isFrozen: false,
}

interface Seen {
  threadKey: string | null
  messages: readonly ChatMessage[]
  /** What the user had read before the conversation was opened. */
  lastReadAt: string | null
  hasFocus: boolean
  currentUserId?: string | undefined
}

function newestTime(messages: readonly ChatMessage[]): string {
  let newest = 0
  for (const { timestamp } of messages) if (timestamp.getTime() > newest) newest = timestamp.getTime()
  return new Date(newest).toISOString()
}

/** The same record as long as the line stays. */
export function followDivider(record: DividerRecord, seen: Seen): DividerRecord {
  const { threadKey, messages, lastReadAt, hasFocus, currentUserId } = seen
  if (!threadKey) return record.threadKey === null ? record : NO_DIVIDER
  const current = record.threadKey === threadKey ? record : { ...NO_DIVIDER, threadKey }
  if (messages.length === 0 || current.isFrozen) return current
  const hasNews = (since: string | null) => messages.some(newsSince(since, currentUserId))
  if (!current.isOpened)
    return { threadKey, isOpened: true, boundary: lastReadAt, isFrozen: hasNews(lastReadAt) }
  if (!hasFocus) return hasNews(current.boundary) ? { ...current, isFrozen: true } : current
  const boundary = newestTime(messages)
  return boundary === current.boundary ? current : { ...current, boundary }
}

const LOCAL_ID = /^(?:user-local|assistant-local|assistant|error|tool-group)-/

const NO_MESSAGES: ChatMessage[] = []

/** The time that the line above the news stands at. Also tells the workspace how far the user has read. */
export function useUnreadDivider(
  engine: ChatEngine,
  threadKey: string | null,
  currentUserId: string | undefined,
): string | null {
  // Until the stored messages have come, the screen may show old ones, which tell nothing about news.
  const messages = useChatEngineState(engine, ({ isHistoryCurrent, historyError, messages }) =>
    isHistoryCurrent && historyError === null ? messages : NO_MESSAGES,
  )
  const hasFocus = useSyncExternalStore(followAttention, hasAttention)
  const [record, setRecord] = useState(NO_DIVIDER)
  const lastReadAt = threadKey ? lastReadAtOf(threadKey) : null
  const followed = followDivider(record, { threadKey, messages, lastReadAt, hasFocus, currentUserId })
  if (followed !== record) setRecord(followed)

  const { id: lastId, status } = messages.findLast(({ id }) => id && !LOCAL_ID.test(id)) ?? {}
  // With the end of an answer too: the workspace takes that for news.
  useEffect(() => {
    if (!threadKey || !lastId) return undefined
    const markCurrentRead = () => markThreadRead(threadKey, lastId)
    if (status !== 'queued') markCurrentRead()
    window.addEventListener('focus', markCurrentRead)
    return () => window.removeEventListener('focus', markCurrentRead)
  }, [threadKey, lastId, status])
  return followed.boundary
}
