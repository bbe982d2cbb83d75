/**
 * How far each message of a conversation with an agent has come: waiting, worked on, answered, stopped. Live events,
 * stored pages and the page's own echoes tell it at once and in any order, so every change goes through these rules.
 * What a rule doesn't change stays the same object.
 */
import { lookUp } from '@/core/look-up'
import { mapChanged } from '@/core/map-changed'
import type { ChatMessage, MessageStatus, ToolDetail } from './chat-message'
import { openConflictsOf } from './file-conflicts'
import { isPolicyAwaitingApproval, isPolicyWaiting } from './policy'

type Messages = readonly ChatMessage[]

const STATUS_RANK: Readonly<Record<string, number>> = {
  queued: 1,
  processing: 2,
  paused: 2,
  done: 3,
  stopped: 4,
}

const statusRank = (status: string | null | undefined): number => lookUp(STATUS_RANK, status ?? '') ?? 0

/** A status never moves back. */
export const mergeMessageStatus = (
  current: MessageStatus | undefined,
  incoming: MessageStatus | undefined,
): MessageStatus | undefined => {
  if (!incoming || !current) return incoming ?? current
  return statusRank(incoming) >= statusRank(current) ? incoming : current
}

/** Nothing more comes of it. */
export const isFinished = (status: string | null | undefined): boolean =>
  status === 'done' || status === 'stopped'

/** A message that the agent begins with takes its place in time anew, and the answer stands after its question. */
export const raiseMessageStatus = (
  message: ChatMessage,
  incoming: MessageStatus | undefined,
  serverTime?: number | null,
  now = Date.now(),
): ChatMessage => {
  const status = mergeMessageStatus(message.status, incoming)
  const begunAt = typeof serverTime === 'number' ? serverTime : now
  const time = status === 'processing' ? begunAt + (message.isUser ? 0 : 1) : message.timestamp.getTime()
  if (status === message.status && time === message.timestamp.getTime()) return message
  return { ...message, status, timestamp: new Date(time) }
}

export const LOCAL_ECHO_PREFIX = 'user-local-'

/** A message of the user's that the backend hasn't named yet. */
export const isLocalEcho = ({ id, isUser }: ChatMessage): boolean =>
  isUser && id.startsWith(LOCAL_ECHO_PREFIX)

export const isUnconfirmedLocalEcho = (message: ChatMessage): boolean =>
  isLocalEcho(message) && !isFinished(message.status)

export const hasUnconfirmedLocalEcho = (messages: Messages): boolean => messages.some(isUnconfirmedLocalEcho)

/** Answers follow a question whose id has changed. */
export const repointReplies = (
  messages: ChatMessage[],
  oldId: string | null | undefined,
  newId: string | null | undefined,
): ChatMessage[] => {
  if (!oldId || !newId || oldId === newId) return messages
  return mapChanged(messages, (message) =>
    !message.isUser && message.in_reply_to === oldId ? { ...message, in_reply_to: newId } : message,
  )
}

/** The text of an answer that isn't written yet. */
export const PENDING_REPLY_MARKER = '[pending]'

export const isPendingReply = (text: unknown): boolean =>
  typeof text === 'string' && text.trim() === PENDING_REPLY_MARKER

const settled = (message: ChatMessage): ChatMessage => {
  const status = mergeMessageStatus(message.status, 'done')
  return status && status !== message.status ? { ...message, status } : message
}

export const settleAnsweredUserMessages = (messages: ChatMessage[]): ChatMessage[] => {
  const answered = new Set<string>()
  for (const { isUser, in_reply_to, status, message } of messages)
    if (!isUser && in_reply_to && isFinished(status) && !isPendingReply(message)) answered.add(in_reply_to)
  if (answered.size === 0) return messages
  return mapChanged(messages, (message) => {
    const isOpen = message.status === 'queued' || message.status === 'processing'
    return message.isUser && isOpen && answered.has(message.id) ? settled(message) : message
  })
}

/** An answer that names no question answers the newest open one. */
export const markReplyTargetDone = (messages: ChatMessage[], assistantId: string): ChatMessage[] => {
  const answer = messages.find(({ id, isUser }) => id === assistantId && !isUser)
  const targetId =
    answer?.in_reply_to || messages.findLast(({ isUser, status }) => isUser && !isFinished(status))?.id
  return mapChanged(messages, (message) =>
    message.isUser && message.id === targetId ? settled(message) : message,
  )
}

const isQueuedQuestion = ({ isUser, status }: ChatMessage): boolean => isUser && status === 'queued'

export const hasQueuedUserMessage = (messages: Messages): boolean => messages.some(isQueuedQuestion)

/** Only the agent's latest message counts. */
export const hasUnresolvedFileConflicts = (
  messages: Messages,
  resolvedKeys: readonly string[] = [],
): boolean => {
  const { id, fileConflicts = [] } = messages.findLast(({ isUser }) => !isUser) ?? {}
  return openConflictsOf(id, fileConflicts, resolvedKeys).length > 0
}

/** A message waits while the agent works, behind others that wait, and until a conflict is reviewed. */
export const statusForNewUserMessage = (
  messages: Messages,
  {
    isProcessing = false,
    resolvedConflictKeys = [],
  }: { isProcessing?: boolean; resolvedConflictKeys?: readonly string[] } = {},
): 'queued' | 'processing' =>
  isProcessing || hasQueuedUserMessage(messages) || hasUnresolvedFileConflicts(messages, resolvedConflictKeys)
    ? 'queued'
    : 'processing'

export const isToolCallWaiting = ({ policy }: ToolDetail): boolean => isPolicyWaiting(policy)

export const isToolCallAwaitingApproval = ({ policy }: ToolDetail): boolean =>
  isPolicyAwaitingApproval(policy)

export const hasWaitingToolCall = (messages: Messages): boolean =>
  messages.some(({ toolDetails }) => toolDetails?.some(isToolCallWaiting))

export const hasToolCallAwaitingApproval = (messages: Messages): boolean =>
  messages.some(({ toolDetails }) => toolDetails?.some(isToolCallAwaitingApproval))

/** Nothing goes on by itself: the agent waits for a person, or nobody waits for the agent. */
export const isRunIdle = (messages: Messages): boolean =>
  hasToolCallAwaitingApproval(messages) || !hasQueuedUserMessage(messages)
