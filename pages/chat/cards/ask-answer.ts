/** How the cards answer an agent that asks. */
import { messagesApi } from '@/core/endpoints/messages'
import { type DecisionFailure, type PolicyCallbacks, submitDecision } from './policy-decisions'
import type { ToolCallPolicy } from '../engine/message/chat-message'

export const ASK_RESPONSE_TIMEOUT_MS = 15_000

/** Nothing when the answer has arrived. */
export const respondToAsk = (
  policy: ToolCallPolicy,
  response: { answer?: unknown; answers: unknown[] },
  callbacks: PolicyCallbacks,
): Promise<DecisionFailure | null> =>
  submitDecision(
    policy,
    (signal) => messagesApi.respondToolCall(policy.tool_call_id, response, { signal }),
    ASK_RESPONSE_TIMEOUT_MS,
    callbacks,
  )

/** One word or sentence, as the special cards give it. */
export const answerAsk = (
  policy: ToolCallPolicy,
  answer: string,
  callbacks: PolicyCallbacks,
): Promise<DecisionFailure | null> => respondToAsk(policy, { answer, answers: [answer] }, callbacks)

/** What the cards of special requests take. */
export interface SpecialCardProps extends PolicyCallbacks {
  policy: ToolCallPolicy
}
