import { useCallback, useEffect, useState, useSyncExternalStore } from 'react'
import { lastReadAtOf, markThreadRead } from '@/workspace/lists/unread'
import type { ChatEngine } from '../engine/chat-engine'
import type { ChatEngineOptions } from '../engine/engine-contract'
import type { ChatMessage } from '../engine/message/chat-message'
import { useChatEngineState } from '../engine/use-engine'
import { newsSince } from './unread-messages'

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

const subscribeToFocus = (onChange: () => void) => {
  const listening = new AbortController()
  window.addEventListener('focus', onChange, listening)
  window.addEventListener('blur', onChange, listening)
  return () => listening.abort()
}

const LOCAL_ID = /^(?:user-local|assistant-local|assistant|error|tool-group)-/

interface DividerOptions {
  threadKey: string | null
  projectId?: string | null | undefined
  /** None before the stored messages have come: what is old on the screen tells nothing about news. */
  messages: readonly ChatMessage[]
  enabled?: boolean | undefined
  currentUserId?: string | undefined
}

/** Shows where the news begins, and tells the workspace how far the user has read. */
function useUnreadDivider({ threadKey, messages, enabled = true, currentUserId }: DividerOptions) {
  const key = enabled ? threadKey : null
  const hasFocus = useSyncExternalStore(subscribeToFocus, () => document.hasFocus())
  const [record, setRecord] = useState(NO_DIVIDER)
  const lastReadAt = key ? lastReadAtOf(key) : null
  const followed = followDivider(record, { threadKey: key, messages, lastReadAt, hasFocus, currentUserId })
  if (followed !== record) setRecord(followed)

  const markCurrentRead = useCallback(
    (messageId: string) => {
      if (key) markThreadRead(key, messageId)
    },
    [key],
  )
  const last = messages.findLast(({ id }) => id && !LOCAL_ID.test(id))
  const lastId = last?.id
  const status = last?.status
  // With the end of an answer too: the workspace takes that for news.
  useEffect(() => {
    if (lastId && status !== 'queued') markCurrentRead(lastId)
  }, [lastId, status, markCurrentRead])
  useEffect(() => {
    if (!lastId) return undefined
    const mark = () => markCurrentRead(lastId)
    window.addEventListener('focus', mark)
    return () => window.removeEventListener('focus', mark)
  }, [lastId, markCurrentRead])

  return { dividerLastReadAt: followed.boundary, markCurrentRead }
}

const NO_MESSAGES: ChatMessage[] = []

/** For the list of messages: the time that the line above the news stands at. */
export function useEngineDivider(
  engine: ChatEngine,
  options: Pick<ChatEngineOptions, 'readState' | 'currentUserId'>,
): string | null {
  const messages = useChatEngineState(engine, (state) =>
    state.isHistoryCurrent ? state.messages : NO_MESSAGES,
  )
  const { readState, currentUserId } = options
  const { dividerLastReadAt } = useUnreadDivider({
    threadKey: readState?.threadKey ?? null,
    projectId: readState?.projectId,
    enabled: readState?.enabled,
    messages,
    currentUserId,
  })
  return dividerLastReadAt
}
