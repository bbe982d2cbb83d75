/**
 * Each turn of an agent is one row, whoever tells of it first: the page's own placeholder, a live event, the
 * message itself or a stored page. Here the row of a turn is found, changed, and made one again when there are two.
 */
import {
  hasWaitingToolCall,
  isFinished,
  isToolCallAwaitingApproval,
  isToolCallWaiting,
} from '../message/message-status'
import { isOpenPolicyStatus } from '../message/policy'
import { mapChanged } from '@/core/map-changed'
import { isUuid } from '@/core/uuid'
import type { ChatMessage } from '../message/chat-message'
import { withContentOf } from '../message/row-members'

/** Whose rows an engine writes. */
export interface Worker {
  workerId: string
  workerName: string
}

export const localId = (kind: string, now = Date.now()): string =>
  `${kind}-${now}-${Math.random().toString(16).slice(2)}`

const PLACEHOLDER = 'assistant-local'

export const isPlaceholderId = (id: string): boolean => id.startsWith(`${PLACEHOLDER}-`)

/** An agent's row that has said what it had to say. */
export const isSettledRow = (row: ChatMessage): boolean =>
  !row.isUser &&
  !row.isStreaming &&
  row.status !== 'paused' &&
  (isFinished(row.status) || row.message.trim() !== '')

/** The backend has told of it and it is finished: a message of its own, which no other row may swallow. */
const isStoredReply = (row: ChatMessage): boolean =>
  isSettledRow(row) && row.status !== 'processing' && !isPlaceholderId(row.id)

/** Whatever still comes of its turn is late: only an open tool call can take a finished turn up again. */
export const isOver = (row: ChatMessage): boolean =>
  row.status === 'stopped' ||
  (isSettledRow(row) &&
    row.status !== 'processing' &&
    !row.toolDetails?.some(({ policy }) => isOpenPolicyStatus(policy?.status)))

/** Rows that merely stand beside an agent's turn. */
const isTurnRow = (row: ChatMessage): boolean =>
  !row.isUser &&
  !row.isError &&
  !row.isToolCall &&
  !row.jamRecord &&
  !row.forwardedFrom &&
  !(row.media?.length && !row.isStreaming && !row.message && !row.agentTrace?.length)

export const isAwaitingApproval = ({ toolDetails }: ChatMessage): boolean =>
  toolDetails?.some(isToolCallAwaitingApproval) ?? false

/** A row doesn't stream while a call of it waits for somebody's approval. */
export const withStreaming = (row: ChatMessage, isStreaming: boolean): ChatMessage => {
  const streams = isStreaming && !isAwaitingApproval(row)
  return Boolean(row.isStreaming) === streams ? row : { ...row, isStreaming: streams }
}

interface Turn {
  /** Where the last message of a person stands. */
  lastUserIndex: number
  /** Where the first question stands that the running turn may answer. */
  start: number
  questionIds: (string | undefined)[]
}

function runningTurn(messages: readonly ChatMessage[]): Turn {
  const lastUserIndex = messages.findLastIndex(({ isUser }) => isUser)
  const processing = messages.findLastIndex(({ isUser, status }) => isUser && status === 'processing')
  return {
    lastUserIndex,
    start: processing < 0 ? lastUserIndex : processing,
    questionIds: [messages[processing]?.id, messages[lastUserIndex]?.id],
  }
}

const answersTurn = ({ questionIds }: Turn, { in_reply_to }: ChatMessage): boolean =>
  in_reply_to !== undefined && questionIds.includes(in_reply_to)

const belongsToTurn = (turn: Turn, row: ChatMessage): boolean =>
  isPlaceholderId(row.id) || answersTurn(turn, row) || (!row.in_reply_to && Boolean(row.isStreaming))

const isOpenRow = (row: ChatMessage): boolean => isTurnRow(row) && !isStoredReply(row)

/** The newest fitting row that the backend may still have to say something about: at best one that streams. */
export function findAssistantRowForRun(
  messages: readonly ChatMessage[],
  excludedId?: string,
): ChatMessage | undefined {
  const turn = runningTurn(messages)
  const isCandidate = (row: ChatMessage) => row.id !== excludedId && isOpenRow(row)
  const recent = messages.slice(turn.start + 1)
  return (
    messages.findLast((row) => row.isStreaming && isCandidate(row) && belongsToTurn(turn, row)) ??
    recent.findLast((row) => isCandidate(row) && belongsToTurn(turn, row)) ??
    messages
      .slice(turn.lastUserIndex + 1)
      .findLast((row) => isCandidate(row) && (!row.in_reply_to || answersTurn(turn, row)))
  )
}

/** Where a new answer stands: behind the question that is being worked on. */
function replyAnchor(
  messages: readonly ChatMessage[],
  now = Date.now(),
): Pick<ChatMessage, 'timestamp' | 'in_reply_to'> {
  const question = messages.findLast(({ isUser, status }) => isUser && status === 'processing')
  return question
    ? {
        timestamp: new Date(Math.max(now, question.timestamp.getTime() + 1)),
        in_reply_to: question.id,
      }
    : { timestamp: new Date(now) }
}

/** No answer stands above its question, whatever the clocks of the two say. */
export function answersLast(messages: ChatMessage[]): ChatMessage[] {
  const places = new Map(messages.map(({ id }, index) => [id, index]))
  const early = messages.filter((row, index) => (places.get(row.in_reply_to ?? '') ?? -1) > index)
  return early.reduce((rows, row) => {
    const others = rows.filter((other) => other !== row)
    return others.toSpliced(others.findIndex(({ id }) => id === row.in_reply_to) + 1, 0, row)
  }, messages)
}

/** What is told of the agent's message is told of the row from now on. */
function nameRow(messages: ChatMessage[], row: ChatMessage, id: string): ChatMessage[] {
  const { in_reply_to = replyAnchor(messages).in_reply_to } = row
  if (row.id === id && row.in_reply_to === in_reply_to) return messages
  return answersLast(messages.with(messages.lastIndexOf(row), { ...row, id, in_reply_to }))
}

/** An agent writes one message after the other: with the next it has ended the one before, though nobody has told. */
const endEarlierAnswers = (messages: ChatMessage[]): ChatMessage[] =>
  mapChanged(messages, (row) => {
    const isTold = isUuid(row.id) || (row.message !== '' && !isPlaceholderId(row.id))
    return row.isStreaming && isTurnRow(row) && isTold ? { ...row, isStreaming: false, status: 'done' } : row
  })

/** Sees to it that the agent's message has a row: its own one, that of the running turn, or a new one. */
export function upsertAssistantRow(
  listed: ChatMessage[],
  id: string,
  worker: Worker,
  now = Date.now(),
): ChatMessage[] {
  const known = listed.findLast((candidate) => candidate.id === id)
  if (known?.isUser) return listed
  const messages = known ? listed : endEarlierAnswers(listed)
  const row = known ?? findAssistantRowForRun(messages, id)
  if (row) return collapseDuplicateAssistantRows(nameRow(messages, row, id))

  const { rest, waiting } = takeWaitingToolDetails(messages)
  const created: ChatMessage = {
    ...newTurn(messages, id, worker, now),
    ...(waiting && { toolDetails: waiting }),
    isStreaming: !waiting,
  }
  return collapseDuplicateAssistantRows([...rest, created])
}

/** Calls that wait for somebody belong to the turn that goes on. */
function takeWaitingToolDetails(messages: ChatMessage[]) {
  if (!hasWaitingToolCall(messages)) return { rest: messages }
  const index = messages.findIndex(
    (row) => !row.isUser && !isStoredReply(row) && row.toolDetails?.some(isToolCallWaiting),
  )
  const owner = messages[index]
  if (!owner?.toolDetails) return { rest: messages }
  const others = owner.toolDetails.filter((detail) => !isToolCallWaiting(detail))
  const toolDetails = others.length > 0 ? others : undefined
  return {
    rest: messages.with(index, { ...owner, toolDetails }),
    waiting: owner.toolDetails.filter(isToolCallWaiting),
  }
}

const newTurn = (messages: readonly ChatMessage[], id: string, worker: Worker, now: number): ChatMessage => ({
  id,
  clientId: id,
  ...worker,
  message: '',
  isUser: false,
  isStreaming: true,
  agentTrace: [],
  thinkingSteps: [],
  thinkingStartTime: now,
  ...replyAnchor(messages, now),
})

/** A placeholder for the running turn, until the backend tells of it. */
export const newPlaceholder = (
  messages: readonly ChatMessage[],
  worker: Worker,
  now = Date.now(),
): ChatMessage => newTurn(messages, localId(PLACEHOLDER, now), worker, now)

// Two rows for one turn

const score = (row: ChatMessage): number =>
  (isPlaceholderId(row.id) ? 0 : 1000) +
  (row.toolDetails?.some(isToolCallWaiting) ? 2000 : 0) +
  (row.isStreaming ? 100 : 0) +
  10 * (row.agentTrace?.length ?? 0) +
  Math.min(row.message.length, 500) +
  5 * (row.toolDetails?.length ?? 0) +
  (row.hasTrace ? 3 : 0)

/** The first of those with the highest score. */
const best = (rows: readonly ChatMessage[]): ChatMessage | undefined =>
  rows.reduce<ChatMessage | undefined>(
    (held, row) => (!held || score(row) > score(held) ? row : held),
    undefined,
  )

/** The held one where both are as long. */
export const longerOf = <Value extends { length: number }>(
  held: Value | undefined,
  other: Value | undefined,
) => ((other?.length ?? 0) > (held?.length ?? 0) ? other : held)

function absorb(keeper: ChatMessage, other: ChatMessage): ChatMessage {
  const hasLongerTrace = (other.agentTrace?.length ?? 0) > (keeper.agentTrace?.length ?? 0)
  const starts = [keeper.thinkingStartTime, other.thinkingStartTime].filter((time) => time !== undefined)
  return {
    ...withContentOf(keeper, other),
    message: longerOf(keeper.message, other.message) ?? '',
    streamStatus: longerOf(keeper.streamStatus, other.streamStatus),
    toolDetails: longerOf(keeper.toolDetails, other.toolDetails),
    subagents: longerOf(keeper.subagents, other.subagents),
    plan: keeper.plan ?? other.plan,
    in_reply_to: keeper.in_reply_to ?? other.in_reply_to,
    isStreaming: Boolean(keeper.isStreaming || other.isStreaming),
    ...(starts.length > 0 && { thinkingStartTime: Math.min(...starts) }),
    ...(hasLongerTrace && {
      agentTrace: other.agentTrace,
      thinkingSteps: other.thinkingSteps,
      hasTrace: true,
    }),
  }
}

function mergeRows(messages: ChatMessage[], group: readonly ChatMessage[]): ChatMessage[] {
  const keeper = best(group)
  if (!keeper || group.length < 2) return messages
  const merged = group.filter((row) => row !== keeper).reduce(absorb, keeper)
  const row: ChatMessage = {
    ...merged,
    id: best(group.filter(({ id }) => !isPlaceholderId(id)))?.id ?? keeper.id,
    clientId: group.find(({ clientId }) => clientId)?.clientId,
  }
  const isOver = group.some(({ status }) => isFinished(status))
  const dropped = new Set(group)
  return messages
    .map((message) =>
      message === keeper ? withStreaming(row, !isOver && Boolean(row.isStreaming)) : message,
    )
    .filter((message) => !dropped.has(message))
}

/**
 * One row for the running turn. Finished messages that the backend has named stay what they are, also when several
 * answer one question or stand behind the last one.
 */
export function collapseDuplicateAssistantRows(messages: ChatMessage[]): ChatMessage[] {
  let rows = mergeRows(
    messages,
    messages.filter((row) => row.isStreaming && isTurnRow(row)),
  )

  const turn = runningTurn(rows)
  const ofTurn = rows.filter(
    (row, index) =>
      index > turn.start &&
      !row.isUser &&
      (belongsToTurn(turn, row) || (index > turn.lastUserIndex && !row.in_reply_to)) &&
      isOpenRow(row),
  )
  rows = mergeRows(rows, ofTurn)

  const behind = rows.slice(rows.findLastIndex(({ isUser }) => isUser) + 1).filter(isOpenRow)
  return behind.some(({ isStreaming }) => isStreaming) ? mergeRows(rows, behind) : rows
}
