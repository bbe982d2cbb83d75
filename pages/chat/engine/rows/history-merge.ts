/**
 * Puts a page of stored messages and the rows on the screen together. The page knows what was missed; the screen knows
 * what the agent is doing right now and what was just typed. Neither loses anything to the other.
 */
import { mapChanged } from '@/core/map-changed'
import { isFinished, isLocalEcho, mergeMessageStatus } from '../message/message-status'
import { isUuid } from '@/core/uuid'
import { betterAgentText, isTruncated } from './agent-text'
import { answersLast, isSettledRow, withStreaming } from './assistant-rows'
import type { AgentTraceStep, ChatMessage } from '../message/chat-message'
import { deepEqual } from '@/core/deep-equal'
import { insertByTimestamp, isLastTurnSettled } from './row-changes'
import { withSeenWork } from './streaming-snapshots'
import { heldPolicies, mergeToolCallSnapshots } from './policy-merge'
import { isStandIn } from './tool-call-rows'
import { withTrace } from './trace-steps'

type Rows = readonly ChatMessage[]

const byId = (messages: Rows): Map<string, ChatMessage> => new Map(messages.map((row) => [row.id, row]))

/** A stored answer and what the page saw of it. */
function mergeAgentRow(loaded: ChatMessage, local: ChatMessage, page: Rows): ChatMessage {
  const status = mergeMessageStatus(local.status, loaded.status)
  const { thinkingStartTime = loaded.thinkingStartTime, thinkingDuration } = local
  const kept = { status, thinkingStartTime, thinkingDuration }
  if (!loaded.isStreaming) {
    // What the backend holds of a finished answer is the answer: pieces on the page may have come twice.
    const isWhole =
      loaded.status === 'stopped' ||
      (loaded.status === 'done' && loaded.message.trim() !== '' && !isTruncated(loaded.message))
    // One that was read before the answer had ended knows only its beginning.
    const isOld = isFinished(local.status) && !isFinished(loaded.status) && local.message.trim() !== ''
    if (isWhole || isOld) return { ...loaded, ...kept, message: (isOld ? local : loaded).message }
    return { ...loaded, ...kept, message: betterAgentText(local.message, loaded.message) }
  }

  const merged: ChatMessage = {
    ...withSeenWork(loaded, local, page),
    ...kept,
    activityLabel: local.activityLabel,
    toolDetails: loaded.toolDetails ?? local.toolDetails,
  }
  return withStreaming(merged, !isFinished(status) && Boolean(merged.isStreaming))
}

function mergeRow(loaded: ChatMessage, local: ChatMessage | undefined, page: Rows): ChatMessage {
  if (!local || local.isUser !== loaded.isUser) return loaded
  if (!loaded.isUser) return mergeAgentRow(loaded, local, page)
  const status = mergeMessageStatus(local.status, loaded.status)
  return { ...loaded, status, piiValues: local.message === loaded.message ? local.piiValues : undefined }
}

/** Where the question of an answer stands. An echo that has got its id meanwhile may still be named as before. */
const questionIndex = (rows: Rows, { in_reply_to: name }: ChatMessage): number =>
  name === undefined
    ? -1
    : rows.findIndex(({ id, clientId, isUser }) => isUser && [id, clientId].includes(name))

/** Answers on the screen that the page doesn't hold yet. */
function unstoredAnswers(rows: Rows, local: Rows): ChatMessage[] {
  const ids = new Set(rows.map(({ id }) => id))
  const answers = rows.filter(({ isUser }) => !isUser)
  return local.filter((row) => {
    if (row.isUser || row.isError || ids.has(row.id)) return false
    const question = rows[questionIndex(rows, row)]
    const stored = answers.filter(({ in_reply_to: id }) => id && id === (question?.id ?? row.in_reply_to))
    if (!row.isStreaming) return row.message.trim() !== '' && question !== undefined && stored.length === 0
    return row.in_reply_to ? !stored.some(isSettledRow) : !isLastTurnSettled(rows)
  })
}

/** An agent may end its turn without a word. Nothing more comes once the question is done. */
function endedWith({ id, status }: ChatMessage, answer: ChatMessage): ChatMessage {
  const named = { ...answer, in_reply_to: id }
  const isSilent = answer.isStreaming && !answer.message.trim() && isFinished(status)
  return isSilent
    ? { ...named, isStreaming: false, status: answer.status === 'stopped' ? 'stopped' : 'done' }
    : named
}

function keepUnstoredAnswers(rows: ChatMessage[], local: Rows): ChatMessage[] {
  let all = rows
  for (const answer of unstoredAnswers(rows, local).toReversed()) {
    const question = questionIndex(all, answer)
    const named = question < 0 ? answer : endedWith(all[question]!, answer)
    all = all.toSpliced(question < 0 ? all.length : question + 1, 0, named)
  }
  return answersLast(all)
}

/** The drawn rows stay the same ones. */
const keepClientIds = (rows: ChatMessage[], localById: Map<string, ChatMessage>): ChatMessage[] =>
  rows.map((row) => {
    const clientId = row.clientId ?? localById.get(row.id)?.clientId
    return clientId === row.clientId ? row : { ...row, clientId }
  })

/** What was typed on the page stays until the backend has it, and what has failed there stays, too. */
export function mergeReconciledHistory(loaded: Rows, local: Rows): ChatMessage[] {
  const localById = byId(local)
  const merged = loaded.map((row) => mergeRow(row, localById.get(row.id), loaded))
  const begun = new Set(
    [...merged, ...local]
      .filter(({ isUser, isStreaming }) => !isUser && isStreaming)
      .map((row) => row.in_reply_to),
  )
  const rows = merged.map((row): ChatMessage =>
    row.isUser && row.status === 'queued' && begun.has(row.id) ? { ...row, status: 'processing' } : row,
  )
  const all = keepUnstoredAnswers([...rows, ...local.filter(isLocalEcho)], local)
  return keepClientIds(local.filter(({ isError }) => isError).reduce(insertByTimestamp, all), localById)
}

// Traces

const traceWeight = (trace: readonly AgentTraceStep[] | undefined): number =>
  (trace ?? []).reduce(
    (sum, { type, content = '', arguments: argumentsText = '' }) =>
      sum +
      1000 +
      content.length +
      argumentsText.length +
      (type === 'thought' || type === 'message' ? 500 : 0),
    0,
  )

export function keepRicherAgentTraces(merged: ChatMessage[], previous: Rows): ChatMessage[] {
  const previousById = byId(previous)
  return mapChanged(merged, (row) => {
    const held = row.isUser ? undefined : previousById.get(row.id)?.agentTrace
    return held?.length && traceWeight(held) > traceWeight(row.agentTrace) ? withTrace(row, held) : row
  })
}

// Pages

/** The backend knows it by its id. */
export const isStoredRow = ({ id }: ChatMessage): boolean => isUuid(id.replace(/:media$/, ''))

/** Whether the page continues what is listed, so that older pages on the screen still fit before it. */
export const overlapsList = (page: Rows, listed: Rows): boolean => {
  const ids = new Set(listed.map(({ id }) => id))
  return page.some((row) => isStoredRow(row) && ids.has(row.id))
}

export function keepLoadedOlderRows(merged: ChatMessage[], page: Rows, listed: Rows): ChatMessage[] {
  const start = page[0]?.timestamp
  if (!start) return merged
  const ids = new Set(merged.map(({ id }) => id))
  const older = listed.filter((row) => isStoredRow(row) && !ids.has(row.id) && row.timestamp <= start)
  return older.length > 0 ? [...older, ...merged] : merged
}

/** What stands in for a message gives way to it, and leaves it its tool calls. */
export function prependOlderPage(messages: ChatMessage[], older: Rows): ChatMessage[] {
  const olderIds = new Set(older.map(({ id }) => id))
  const standIns = messages.filter((row) => olderIds.has(row.id) && isStandIn(row))
  const listed = standIns.length > 0 ? messages.filter((row) => !standIns.includes(row)) : messages
  const ids = new Set(listed.map(({ id }) => id))
  const missing = older.filter(({ id }) => !ids.has(id))
  if (missing.length === 0) return messages
  return mergeToolCallSnapshots([...missing, ...listed], heldPolicies(standIns))
}

/** Rows that say the same as before are the same objects, so that nothing is drawn again for them. */
export function reuseUnchangedMessages(next: ChatMessage[], previous: ChatMessage[]): ChatMessage[] {
  const previousById = byId(previous)
  const rows = next.map((row) => {
    const held = previousById.get(row.id)
    return held && !row.isStreaming && deepEqual(row, held) ? held : row
  })
  const isSame = rows.length === previous.length && rows.every((row, index) => row === previous[index])
  return isSame ? previous : rows
}
