/** What a conversation's screen wants to know of the whole list, found in one pass. */
import { isToolCallWaiting } from '../message/message-status'
import { isUuid } from '@/core/uuid'
import { isSettledRow } from './assistant-rows'
import type { ChatMessage } from '../message/chat-message'

export interface ListView {
  isStreaming: boolean
  queuedMessageCount: number
  /**
   * Keeps its identity as long as the same message objects are queued in the same order, so it can
   * be compared by reference.
   */
  queuedTurns: { userMessage: ChatMessage }[]
  hasPendingToolInteraction: boolean
  /** Changes whenever the view has new content to follow. */
  chatScrollKey: string
  canStopAgentRun: boolean
}

/**
 * The first test is needed because clientId may be missing as well: two undefined values would
 * otherwise count as a match.
 */
const answers = ({ id, clientId }: ChatMessage, { in_reply_to }: ChatMessage): boolean =>
  in_reply_to !== undefined && (in_reply_to === id || in_reply_to === clientId)

const isFinishedReply = (row: ChatMessage): boolean => isSettledRow(row) && !row.isError

/** The question that the agent is working on. */
function findActiveTurnMessage(messages: readonly ChatMessage[]): ChatMessage | undefined {
  const question = messages.findLast((message, index) => {
    if (!message.isUser || message.status !== 'processing') return false
    const later = messages.slice(index + 1)
    const nextQuestion = later.findIndex(({ isUser }) => isUser)
    // A finished reply closes the question if it names it, or if it names none and stands before
    // the next question. With q1, a, q2 and no reference in a, later is [a, q2], nextQuestion is 1
    // and a is at 0, so q1 is answered.
    return !later.some(
      (row, at) =>
        isFinishedReply(row) &&
        (answers(message, row) || (!row.in_reply_to && (nextQuestion < 0 || at < nextQuestion))),
    )
  })
  if (question) return question
  // No question is open by its own status, so the last reply still at work leads back to the one
  // it names.
  const reply = messages.findLast((row) => !row.isUser && (row.isStreaming || row.status === 'paused'))
  return reply && messages.find((message) => message.isUser && answers(message, reply))
}

/** None while the backend doesn't know the question by an id of its own. */
export function stopTargetOf(messages: readonly ChatMessage[]): ChatMessage | undefined {
  const question = findActiveTurnMessage(messages)
  return question && isUuid(question.id) ? question : undefined
}

function buildChatScrollKey(
  messages: readonly ChatMessage[],
  isProcessing: boolean,
  isStreaming: boolean,
  waiting: readonly string[],
): string {
  const last = messages.at(-1)
  const trace = (last?.isStreaming && last.agentTrace) || []
  // Lengths stand in for the content, and only those of a last message that streams. With the id
  // m1, 5 characters of text, two steps of 3 and 4 characters without a status, and nothing
  // waiting, the key is processing-m1-stream-5-2-7--none.
  return [
    isProcessing ? 'processing' : 'idle',
    last?.id ?? 'empty',
    isStreaming ? 'stream' : 'idle-stream',
    last?.isStreaming ? last.message.length : 0,
    trace.length,
    trace.reduce((length, { content = '' }) => length + content.length, 0),
    trace.at(-1)?.status ?? '',
    waiting.join(',') || 'none',
  ].join('-')
}

interface Listed {
  messages: ChatMessage[]
  isProcessing: boolean
}

/** What is the same as before stays the same object. */
export function viewOfList(
  { messages, isProcessing }: Listed,
  currentUserId: string | undefined,
  previous?: Listed & ListView,
): ListView {
  const queued: ChatMessage[] = []
  const waiting: string[] = []
  let isStreaming = false
  let isAtWork = false
  for (const message of messages) {
    if (message.isUser) {
      if (message.status === 'queued') queued.push(message)
      else if (message.status === 'processing') isAtWork = true
      continue
    }
    if (message.isStreaming) isStreaming = true
    if (message.status === 'paused') isAtWork = true
    // The status is part of the entry, so the scroll key changes when a waiting call moves from
    // one waiting status to another.
    for (const detail of message.toolDetails ?? [])
      if (isToolCallWaiting(detail)) waiting.push(`${detail.id ?? detail.name}:${detail.policy?.status}`)
  }
  const held = previous?.queuedTurns ?? []
  // Messages are compared as objects: an edited one is a new object and renews the list.
  const isSameQueue =
    held.length === queued.length && held.every(({ userMessage }, index) => userMessage === queued[index])
  // The search walks the list again, so it runs only if the pass has met a processing question or
  // a reply that streams or is paused. Those are the states it starts from, so nothing is missed.
  const target = isAtWork || isStreaming ? stopTargetOf(messages) : undefined
  // Only the sender of the question may stop the run. An unknown current user is ruled out first,
  // or it would equal a question without a sender.
  return {
    isStreaming,
    queuedMessageCount: queued.length,
    queuedTurns: isSameQueue ? held : queued.map((userMessage) => ({ userMessage })),
    hasPendingToolInteraction: waiting.length > 0,
    chatScrollKey: buildChatScrollKey(messages, isProcessing, isStreaming, waiting),
    canStopAgentRun:
      target !== undefined && currentUserId !== undefined && target.senderUserId === currentUserId,
  }
}
