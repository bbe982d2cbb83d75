/** A person's decision on a held tool call: shown at once, then sent, then replaced by what the backend says. */
import { createContext, useContext } from 'react'
import { isAbortError } from '@/core/api/errors'
import { outdateToolsProfiles } from '@/core/data/mcp'
import { messagesApi } from '@/core/endpoints/messages'
import { isFilledText } from '@/core/json-record'
import { messageOf } from '@/core/message-of'
import type { ToolCallPolicy } from '../engine/message/chat-message'
import { toolCallPoliciesOf } from '../engine/message/policy'

export interface PolicyCallbacks {
  /** Takes a record into the conversation now. */
  onToolCallUpdated?: ((policy: ToolCallPolicy) => void) | undefined
  /** The decision has reached the backend: the agent goes on. */
  onDecisionSubmitted?: (() => void) | undefined
}

/** Stands around the conversation or the notification that shows the cards. */
export const PolicyCallbacksContext = createContext<PolicyCallbacks>({})

export const usePolicyCallbacks = (): PolicyCallbacks => useContext(PolicyCallbacksContext)

/** A backend may take a decision without a word: what came of the call is then told by the next event. */
export const handOverRecord = (
  decided: ToolCallPolicy | null | undefined,
  { onToolCallUpdated }: PolicyCallbacks,
): void => {
  const [record] = toolCallPoliciesOf([decided])
  if (record) onToolCallUpdated?.(record)
}

/** What the call will be once it is allowed, for the time until the backend tells. */
const executingCopy = (policy: ToolCallPolicy): ToolCallPolicy => ({
  ...policy,
  status: 'executing',
  revision: policy.revision + 1,
})

export interface DecisionFailure {
  isTimeout: boolean
  error: unknown
}

/** Nothing when the decision went through. The copy that runs already stays in place after a failure. */
export const submitDecision = async (
  policy: ToolCallPolicy,
  send: (signal: AbortSignal) => Promise<ToolCallPolicy>,
  timeoutMs: number,
  callbacks: PolicyCallbacks,
): Promise<DecisionFailure | null> => {
  callbacks.onToolCallUpdated?.(executingCopy(policy))
  const limit = new AbortController()
  const timer = setTimeout(() => limit.abort(), timeoutMs)
  try {
    handOverRecord(await send(limit.signal), callbacks)
  } catch (error) {
    return { isTimeout: limit.signal.aborted || isAbortError(error), error }
  } finally {
    clearTimeout(timer)
  }
  callbacks.onDecisionSubmitted?.()
  return null
}

const APPROVAL_REQUEST_TIMEOUT_MS = 70_000

export type ApprovalAction = 'approve' | 'allow_always' | 'deny'

const CALLS = {
  approve: messagesApi.approveToolCall,
  allow_always: messagesApi.allowAlwaysToolCall,
  deny: messagesApi.denyToolCall,
}

const reasonOf = (error: unknown): string | undefined => {
  const body = typeof error === 'object' && error !== null && 'body' in error ? error.body : null
  const reason = typeof body === 'object' && body !== null && 'error_message' in body && body.error_message
  return isFilledText(reason) ? reason : undefined
}

/** Answers what to tell the user; nothing when the decision went through. */
export const decideToolCall = async (
  policy: ToolCallPolicy,
  action: ApprovalAction,
  callbacks: PolicyCallbacks,
): Promise<string | null> => {
  const send = (signal: AbortSignal) => CALLS[action](policy.tool_call_id, { signal })
  const failure = await submitDecision(policy, send, APPROVAL_REQUEST_TIMEOUT_MS, callbacks)
  if (action === 'allow_always') outdateToolsProfiles()
  if (!failure) return null
  if (failure.isTimeout)
    return `Approval request timed out after ${APPROVAL_REQUEST_TIMEOUT_MS / 1000}s — the local agent didn't respond. Check the agent status panel and try again.`
  const reason = reasonOf(failure.error)
  if (reason) {
    callbacks.onToolCallUpdated?.({ ...executingCopy(policy), status: 'failed', error_message: reason })
    return reason
  }
  return messageOf(failure.error, `Failed to ${action} tool call`)
}
