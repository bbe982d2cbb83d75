/** Decisions on an agent's tool calls: the part of `messagesApi` that the approval and question cards use. */
import type { ToolCallPolicy } from '../records'
import { type Abortable, at, get, post } from './operation'

type Decision = 'approve' | 'allow_always' | 'deny' | 'respond'
type DecisionAnswer = ToolCallPolicy | { snapshot: ToolCallPolicy; warnings?: unknown[] }

/** The backend answers once the agent has taken the decision up. Callers set shorter limits by their signal. */
const LONGEST_WAIT_MS = 90_000

/**
 * Reduces both answer shapes to the bare policy. `{ snapshot: p, warnings: ['w'] }` announces the
 * warning and gives `p`; an answer without a `snapshot` key is returned as it is.
 */
const decided = (action: Decision, toolCallID: string, answer: DecisionAnswer): ToolCallPolicy => {
  // The emptiness test has to come first, because `in` throws on null or undefined.
  if (!answer || !('snapshot' in answer) || typeof answer.snapshot !== 'object')
    return answer as ToolCallPolicy
  if (Array.isArray(answer.warnings) && answer.warnings.length > 0) {
    const detail = { action, toolCallID, warnings: answer.warnings }
    // Listeners run synchronously, before the caller receives the policy. Warnings reach the page
    // only by this event, since the return value leaves them out.
    globalThis.dispatchEvent(new CustomEvent('orvel:tool-call-warnings', { detail }))
  }
  return answer.snapshot
}

/**
 * Builds the decisions that send no body. `action` labels the warnings and `verb` ends the path;
 * they are separate because `allow_always` is spelled `allow-always` in the address.
 */
const decide =
  (action: Decision, verb: string) =>
  async (toolCallId: string, { signal }: Abortable = {}): Promise<ToolCallPolicy> =>
    decided(
      action,
      toolCallId,
      await post<DecisionAnswer>(at`/tool-calls/${toolCallId}/${verb}`, undefined, {
        signal,
        timeoutMs: LONGEST_WAIT_MS,
      }),
    )

export const toolCallsTable = {
  listThreadToolCalls: (threadId: string) =>
    get<ToolCallPolicy[]>(at`/messages/threads/${threadId}/tool-calls`),
  approveToolCall: decide('approve', 'approve'),
  allowAlwaysToolCall: decide('allow_always', 'allow-always'),
  denyToolCall: decide('deny', 'deny'),
  // Written out instead of built by `decide`, because it has a body to send: the response itself.
  respondToolCall: async (
    toolCallId: string,
    response: Record<string, unknown>,
    { signal }: Abortable = {},
  ) =>
    decided(
      'respond',
      toolCallId,
      await post<DecisionAnswer>(at`/tool-calls/${toolCallId}/respond`, response, {
        signal,
        timeoutMs: LONGEST_WAIT_MS,
      }),
    ),
}
