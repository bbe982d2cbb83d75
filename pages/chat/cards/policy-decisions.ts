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

/** A backend may count no revisions. Without a number, nothing would take the place of a call that is at work. */
const revisionOf = ({ revision }: ToolCallPolicy): number => revision ?? 0

/**
 * The call as it was, for a decision that has not arrived: newer than what this page expected of it, and older than
 * whatever the backend says next.
 */
export const reopenToolCall = (policy: ToolCallPolicy, { onToolCallUpdated }: PolicyCallbacks): void => {
  const revision = revisionOf(policy)
  onToolCallUpdated?.({ ...policy, revision: (revision + Math.floor(revision) + 1) / 2 })
}

export interface DecisionFailure {
  isTimeout: boolean
  error: unknown
}

/** Shows the call at work until the backend tells. Nothing when the decision went through. */
export const submitDecision = async (
  policy: ToolCallPolicy,
  send: (signal: AbortSignal) => Promise<ToolCallPolicy>,
  timeoutMs: number,
  callbacks: PolicyCallbacks,
): Promise<DecisionFailure | null> => {
  callbacks.onToolCallUpdated?.({ ...policy, revision: revisionOf(policy), status: 'executing' })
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

export const TOOL_CALL_DECISIONS = {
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
  const send = (signal: AbortSignal) => TOOL_CALL_DECISIONS[action](policy.tool_call_id, { signal })
  const failure = await submitDecision(policy, send, APPROVAL_REQUEST_TIMEOUT_MS, callbacks)
  if (action === 'allow_always') outdateToolsProfiles()
  if (!failure) return null
  const reason = reasonOf(failure.error)
  if (reason) {
    callbacks.onToolCallUpdated?.({ ...policy, status: 'failed', error_message: reason })
    return reason
  }
  reopenToolCall(policy, callbacks)
  if (failure.isTimeout)
    return `Approval request timed out after ${APPROVAL_REQUEST_TIMEOUT_MS / 1000}s — the local agent didn't respond. Check the agent status panel and try again.`
  return messageOf(failure.error, `Failed to ${action} tool call`)
}
