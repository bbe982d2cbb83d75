/** How the cards answer an agent that asks. */
import { useState } from 'react'
import { messagesApi } from '@/core/endpoints/messages'
import { messageOf } from '@/core/message-of'
import type { ToolCallPolicy } from '../engine/message/chat-message'
import {
  type DecisionFailure,
  type PolicyCallbacks,
  reopenToolCall,
  submitDecision,
  usePolicyCallbacks,
} from './policy-decisions'
import { useFailure } from './use-failure'

export const ASK_RESPONSE_TIMEOUT_MS = 15_000

/** Nothing when the answer has arrived. */
export async function respondToAsk(
  policy: ToolCallPolicy,
  response: { answer?: unknown; answers: unknown[] },
  callbacks: PolicyCallbacks,
): Promise<DecisionFailure | null> {
  const send = (signal: AbortSignal) => messagesApi.respondToolCall(policy.tool_call_id, response, { signal })
  const failure = await submitDecision(policy, send, ASK_RESPONSE_TIMEOUT_MS, callbacks)
  if (failure) reopenToolCall(policy, callbacks)
  return failure
}

/** What the cards of special requests do, one step at a time, until they answer with a word. Each step may fail. */
export function useAskSteps<Step extends string>(policy: ToolCallPolicy) {
  const callbacks = usePolicyCallbacks()
  const [running, setRunning] = useState<Step>()
  const [error, setError] = useFailure()
  const run = async (step: Step, work: () => Promise<void>, otherwise = 'Could not continue.') => {
    setRunning(step)
    setError(null)
    try {
      await work()
    } catch (failure) {
      setError(messageOf(failure, otherwise))
    }
    setRunning(undefined)
  }
  const answer = async (word: string) => {
    const failure = await respondToAsk(policy, { answer: word, answers: [word] }, callbacks)
    if (failure) throw failure.isTimeout ? new Error('Request timed out. Try again.') : failure.error
  }
  return { running, error, run, answer }
}
