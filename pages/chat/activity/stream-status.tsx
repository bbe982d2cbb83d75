/*
 * Picks the one line that tells what a running answer is doing. Waiting for the user's approval
 * comes first, then waiting on the client, then a given label, and a changing verb when nothing
 * else is known.
 */
import type { AgentTraceStep, ToolDetail } from '../engine/message/chat-message'
import { isToolCallAwaitingApproval } from '../engine/message/message-status'
import { ThinkingText, ThinkingVerb } from './thinking-text'

interface AgentStreamStatusProps {
  trace?: readonly AgentTraceStep[] | undefined
  toolDetails?: readonly ToolDetail[] | undefined
  activityLabel?: string | undefined
}

/**
 * One shared array, so that a missing trace doesn't create a new default on each render.
 */
const NO_STEPS: readonly AgentTraceStep[] = []

/** One line in the header of an answer that is being written: what the agent waits for, or does. */
export function AgentStreamStatus({ trace = NO_STEPS, toolDetails, activityLabel }: AgentStreamStatusProps) {
  // The waiting status may be on a tool detail or on a trace step, so both lists are searched.
  const waitsOnClient = [...(toolDetails ?? []), ...trace].some(
    ({ policy }) => policy?.status === 'waiting_client',
  )
  return (
    <span data-testid="agent-stream-status" className="inline-flex max-w-full min-w-0 text-sm">
      {toolDetails?.some(isToolCallAwaitingApproval) ? (
        <span className="truncate font-medium text-foreground">Waiting for your response</span>
      ) : waitsOnClient ? (
        <span className="truncate font-medium text-foreground">Waiting on Chrome</span>
      ) : activityLabel ? (
        <ThinkingText>{activityLabel}</ThinkingText>
      ) : (
        <ThinkingVerb />
      )}
    </span>
  )
}
