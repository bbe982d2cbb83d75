/**
 * What happens to the rows of a conversation beside the agent's steps: statuses, the page's own echoes, placeholders
 * and the end of a streamed answer. Each operation answers the very list that it was given when nothing changes.
 */
import {
  isFinished,
  isLocalEcho,
  markReplyTargetDone,
  isPendingReply,
  raiseMessageStatus,
} from '../message/message-status'
import { changeMessage } from '../message/message-edits'
import { hasContent, hasWork } from '../message/row-members'
import { hasRunningSubagents } from '../message/subagents'
import { betterAgentText, cleanAgentText } from './agent-text'
import {
  findAssistantRowForRun,
  isAwaitingApproval,
  isPlaceholderId,
  isSettledRow,
  newPlaceholder,
  upsertAssistantRow,
  withStreaming,
  type Worker,
} from './assistant-rows'
import type { AgentTraceStep, ChatMessage, MessageStatus } from '../message/chat-message'
import type { RawHistoryMessage } from './stored-message'
import { withTrace } from './trace-steps'

export const hasLocalEcho = (messages: readonly ChatMessage[]): boolean => messages.some(isLocalEcho)

// Statuses and echoes

/** A turn that begins or goes on takes its place in time anew: what waits on stays behind it. */
function keepQueueBehind(messages: ChatMessage[], id: string): ChatMessage[] {
  const index = messages.findLastIndex((message) => message.id === id)
  const begun = messages[index]
  if (begun?.status !== 'processing') return messages
  const isAhead = ({ isUser, status, timestamp }: ChatMessage, at: number) =>
    at > index && isUser && status === 'queued' && timestamp <= begun.timestamp
  if (!messages.some(isAhead)) return messages
  return messages.map((message, at) =>
    isAhead(message, at)
      ? { ...message, timestamp: new Date(begun.timestamp.getTime() + at - index) }
      : message,
  )
}

/** Where the service doesn't say when, that was after all that has begun: the page's clock may be off. */
export function applyMessageStatus(
  messages: ChatMessage[],
  id: string,
  status: MessageStatus,
  time?: number | null,
  now = Date.now(),
): ChatMessage[] {
  const begun = messages.filter((row) => row.status !== 'queued').map(({ timestamp }) => timestamp.getTime())
  const latest = Math.max(now, ...begun)
  const change = (message: ChatMessage) => raiseMessageStatus(message, status, time, latest)
  return keepQueueBehind(changeMessage(messages, id, change), id)
}

const ACTIVE_RUN_WINDOW = 180_000

/** Whether stored rows show an agent at work, and not one that was given up long ago. */
export function historyHasActiveRun(
  rows: readonly RawHistoryMessage[],
  window = ACTIVE_RUN_WINDOW,
  now = Date.now(),
): boolean {
  const isFinishedReply = (row: RawHistoryMessage) => row.role === 'assistant' && isFinished(row.status)
  const answered = new Set(
    rows
      .filter((row) => isFinishedReply(row) && !isPendingReply(row.content))
      .map(({ in_reply_to }) => in_reply_to),
  )
  const lastFinished = rows.findLastIndex(isFinishedReply)
  return rows.some((row, index) => {
    const isAnswered = row.id !== undefined && answered.has(row.id)
    if (row.role === 'assistant' && isPendingReply(row.content) && !isFinished(row.status)) return true
    if (new Date(row.timestamp ?? NaN).getTime() < now - window) return false
    if (row.role !== 'user') return row.status === 'processing'
    return !isAnswered && (row.status === 'queued' || (row.status === 'processing' && lastFinished < index))
  })
}

// The answer of the running turn

/** Whether the agent has begun with another question than the one that the row answers. */
const answersAnother = (messages: readonly ChatMessage[], { in_reply_to }: ChatMessage): boolean => {
  const question = messages.findLast(({ isUser, status }) => isUser && status === 'processing')
  return question !== undefined && in_reply_to !== undefined && in_reply_to !== question.id
}

/** While an agent works, a row shows it. */
export function ensureStreamingPlaceholder(
  rows: ChatMessage[],
  worker: Worker,
  now = Date.now(),
): ChatMessage[] {
  if (rows.some(({ isStreaming }) => isStreaming) || isLastTurnSettled(rows)) return rows
  const lastUserIndex = rows.findLastIndex(({ isUser }) => isUser)
  const row =
    findAssistantRowForRun(rows) ??
    rows.findLast((candidate, index) => index > lastUserIndex && !candidate.isUser && !candidate.isError)
  if (row && isAwaitingApproval(row)) return rows
  if (row && isSettledRow(row)) {
    const isAskedAgain = rows[lastUserIndex]?.status === 'processing' && rows.lastIndexOf(row) < lastUserIndex
    return isAskedAgain || answersAnother(rows, row) ? [...rows, newPlaceholder(rows, worker, now)] : rows
  }
  if (!row) return [...rows, newPlaceholder(rows, worker, now)]
  const streaming: ChatMessage = {
    ...row,
    isStreaming: true,
    thinkingStartTime: row.thinkingStartTime ?? now,
    workerId: row.workerId ?? worker.workerId,
    workerName: row.workerName ?? worker.workerName,
  }
  return rows.with(rows.lastIndexOf(row), streaming)
}

export const isLastTurnSettled = (messages: readonly ChatMessage[]): boolean => {
  const lastUserIndex = messages.findLastIndex(({ isUser }) => isUser)
  const last = messages.findLast((row, index) => index > lastUserIndex && !row.isUser)
  return lastUserIndex >= 0 && last !== undefined && isSettledRow(last) && !answersAnother(messages, last)
}

/** Placeholders of the page that nobody has filled. */
export const dropEmptyLocalPlaceholders = (messages: ChatMessage[]): ChatMessage[] => {
  const isEmpty = (row: ChatMessage) =>
    Boolean(row.isStreaming) && isPlaceholderId(row.id) && !hasContent(row) && !hasWork(row)
  return messages.some(isEmpty) ? messages.filter((row) => !isEmpty(row)) : messages
}

export function settleStreamedMessage(
  messages: ChatMessage[],
  id: string,
  finalText: string,
  { forceSettle = false }: { forceSettle?: boolean } = {},
  now = Date.now(),
): ChatMessage[] {
  return changeMessage(messages, id, (row) => {
    const text = betterAgentText(cleanAgentText(row.message), finalText) || row.streamStatus?.trim() || ''
    const { streamStatus: _status, ...rest } = row
    return {
      ...rest,
      message: text,
      isStreaming: !forceSettle && !text.trim() && !isAwaitingApproval(row),
      ...(row.isStreaming &&
        row.thinkingStartTime !== undefined && {
          thinkingDuration: Math.max(0, now - row.thinkingStartTime),
        }),
    }
  })
}

/** The backend says how the agent's turn has ended, which may come before or after its last words. */
export function settleOnRunStatus(
  messages: ChatMessage[],
  id: string,
  status: string,
  text?: string,
  now = Date.now(),
): ChatMessage[] {
  const row = messages.findLast((message) => message.id === id)
  if (!row?.isStreaming || row.isUser || !['done', 'stopped', 'paused'].includes(status)) return messages
  const finalText = text ?? row.message
  const forceSettle = status === 'stopped' || finalText.trim() !== '' || isAwaitingApproval(row)
  const settled = settleStreamedMessage(messages, id, finalText, { forceSettle }, now)
  const isStillStreaming = settled.findLast((message) => message.id === id)?.isStreaming
  return status === 'paused' || isStillStreaming ? settled : markReplyTargetDone(settled, id)
}

/** What the backend has of an answer in mid-sentence. A longer text on the page stays. */
export function upsertStreamingText(
  messages: ChatMessage[],
  id: string,
  text: string,
  worker: Worker,
): ChatMessage[] {
  const cleaned = cleanAgentText(text)
  return changeMessage(upsertAssistantRow(messages, id, worker), id, (row) =>
    withStreaming(row.message.length >= cleaned.length ? row : { ...row, message: cleaned }, true),
  )
}

export const upsertStreamingTrace = (
  messages: ChatMessage[],
  id: string,
  agentTrace: AgentTraceStep[],
  worker: Worker,
): ChatMessage[] =>
  changeMessage(upsertAssistantRow(messages, id, worker), id, (row) =>
    withStreaming(withTrace(row, agentTrace), true),
  )

// Order

/** Behind every row that isn't later. */
export function insertByTimestamp(messages: readonly ChatMessage[], message: ChatMessage): ChatMessage[] {
  const before = messages.findLastIndex(({ timestamp }) => timestamp <= message.timestamp)
  return messages.toSpliced(before + 1, 0, message)
}

// What a list shows

/** Rows of agents that hold nothing to see. */
export function isEmptyAssistantMessage(row: ChatMessage): boolean {
  const shows =
    row.isUser ||
    row.isStreaming ||
    row.isError ||
    hasContent(row) ||
    row.streamStatus?.trim() ||
    isAwaitingApproval(row) ||
    hasRunningSubagents(row.subagents)
  if (shows) return false
  return row.hasTrace || row.agentTrace?.length ? !isFinished(row.status) : true
}
