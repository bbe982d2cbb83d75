/**
 * What an agent was seen doing, kept while it works: a stored page knows nothing of it yet, and whoever leaves the
 * conversation and comes back finds it again.
 */
import { ByteBoundedLruCache } from '@/core/stores/byte-bounded-lru'
import { hasContent, hasWork, withContentOf } from '../message/row-members'
import { preferMoreCompletedPlan } from '../message/plan'
import { hasSubagentSession } from '../message/subagents'
import { toolStepLabel } from '../steps/tool-labels'
import { longerOf, withStreaming } from './assistant-rows'
import type { AgentTraceStep, ChatMessage, ToolDetail } from '../message/chat-message'
import { isEndedStep, toolStepId, withTrace } from './trace-steps'

/** By the id of the agent's message. */
const snapshots = new ByteBoundedLruCache<string, ChatMessage>({ maxEntries: 50 })

export function rememberStreamingSnapshots(messages: readonly ChatMessage[]): void {
  const streaming = messages.filter(
    (row) => row.isStreaming && !row.isUser && (hasContent(row) || hasWork(row)),
  )
  const ids = new Set(streaming.map(({ id }) => id))
  for (const id of snapshots.keys()) {
    const row = ids.has(id) ? undefined : messages.findLast((message) => message.id === id)
    if (row && !row.isStreaming && row.status !== 'paused') snapshots.delete(id)
  }
  for (const row of streaming) snapshots.set(row.id, row)
}

const weight = ({ content = '', arguments: argumentsText = '' }: AgentTraceStep): number =>
  content.length + argumentsText.length

/** Lets the steps that are held stand where they tell more than those that arrive. */
function mergeTraces(
  incoming: readonly AgentTraceStep[] | undefined,
  held: readonly AgentTraceStep[] | undefined,
): AgentTraceStep[] {
  if (!held?.length) return [...(incoming ?? [])]
  const heldById = new Map(held.map((step) => [step.id, step]))
  const steps = (incoming ?? []).map((step) => {
    const other = heldById.get(step.id)
    heldById.delete(step.id)
    return other && !isEndedStep(step) && (isEndedStep(other) || weight(other) > weight(step)) ? other : step
  })
  return [...steps, ...heldById.values()]
}

/** The step of a stored tool call. */
export function stepOfToolDetail(detail: ToolDetail): AgentTraceStep {
  const { id, name, isError, policy, runTool } = detail
  const result = detail.result?.trim()
  const argumentsText =
    detail.arguments ??
    (runTool &&
      JSON.stringify({
        provider: runTool.provider,
        name: runTool.actionName,
        input: runTool.input,
        connection_id: runTool.connectionId,
      }))
  const label = name ? toolStepLabel(name, argumentsText) || `Using ${name}` : 'Working…'
  return {
    id: toolStepId(id, name, argumentsText),
    type: 'tool_call',
    name: name || 'tool',
    content: result || label,
    status: isError ? 'failed' : detail.result === undefined ? 'running' : 'completed',
    toolCallId: id,
    arguments: argumentsText,
    policy,
    seeded: true,
  }
}

/** A turn that goes on, with what the page has seen of it: stored copies and snapshots lag behind each other. */
export const withSeenWork = (
  row: ChatMessage,
  seen: ChatMessage,
  listed: readonly ChatMessage[],
): ChatMessage => ({
  ...withContentOf(withTrace(row, mergeTraces(row.agentTrace, seen.agentTrace)), seen, listed),
  message: longerOf(seen.message, row.message) ?? '',
  streamStatus: longerOf(seen.streamStatus, row.streamStatus),
  // By its calls alone it names them as they were before they began.
  subagents: row.subagents?.every(hasSubagentSession)
    ? longerOf(row.subagents, seen.subagents)
    : (seen.subagents ?? row.subagents),
  plan: preferMoreCompletedPlan(seen.plan, row.plan),
  thinkingStartTime: seen.thinkingStartTime ?? row.thinkingStartTime,
})

export function restoreStreamingSnapshots(messages: ChatMessage[]): ChatMessage[] {
  if (!messages.some(({ isStreaming }) => isStreaming)) return messages
  return messages.map((message) => {
    if (!message.isStreaming || message.isUser) return message
    const row =
      message.agentTrace?.length || !message.toolDetails?.length
        ? message
        : withTrace(message, message.toolDetails.map(stepOfToolDetail))
    const snapshot = snapshots.get(row.id)
    return snapshot ? withStreaming(withSeenWork(row, snapshot, messages), true) : row
  })
}
