/**
 * The record that the backend keeps of a tool call which it holds for a person or a client, and what its status
 * means. The pages never decide it themselves: they keep the newest record of each call.
 */
import { isFilledText, isRecord } from '@/core/json-record'
import { lookUp } from '@/core/look-up'
import type { ToolCallPolicy, ToolDetail } from './chat-message'

type Policy = ToolCallPolicy | null | undefined

const isOfItsKind = ([name, value]: [string, unknown]): boolean => {
  if (name === 'revision') return typeof value === 'number'
  return name === 'viewer_actions' ? Array.isArray(value) : typeof value === 'string'
}

/** The records in a backend's answer. One that names no call says nothing, and must not cost the others. */
export const toolCallPoliciesOf = (answer: unknown): ToolCallPolicy[] =>
  (Array.isArray(answer) ? answer : [])
    .filter((record) => isRecord(record) && isFilledText(record.tool_call_id))
    .map(
      (record) => Object.fromEntries(Object.entries(record).filter(isOfItsKind)) as unknown as ToolCallPolicy,
    )

const POLICY_STATUS_RANK: Readonly<Record<string, number>> = {
  waiting_approval: 1,
  waiting_client: 1,
  paused: 1,
  executing: 2,
  succeeded: 3,
  completed: 3,
  denied: 3,
  failed: 3,
}

export const policyStatusRank = (status: string | null | undefined): number =>
  lookUp(POLICY_STATUS_RANK, status ?? '') ?? 0

/** Whether a record that arrives takes the place of the one that is held: a late one never does. */
export const isNewerPolicy = (held: Policy, incoming: ToolCallPolicy): boolean => {
  if (!held) return true
  // No number where one of them has no revision.
  const ahead = incoming.revision - held.revision
  if (ahead) return ahead > 0
  return policyStatusRank(incoming.status) >= policyStatusRank(held.status)
}

/** Held for a person's decision or answer. */
export const isPolicyAwaitingApproval = (policy: Policy): boolean =>
  policy?.status === 'paused' || policy?.status === 'waiting_approval'

/** Held for a person, or for a client such as Chrome. */
export const isPolicyWaiting = (policy: Policy): boolean =>
  isPolicyAwaitingApproval(policy) || policy?.status === 'waiting_client'

export const isOpenPolicyStatus = (status: string | null | undefined): boolean =>
  status === 'paused' ||
  status === 'waiting_approval' ||
  status === 'waiting_client' ||
  status === 'executing'

/** A call that runs in the user's own Chrome. */
export const isClientToolPolicy = (policy: Policy): boolean =>
  policy?.kind === 'client_tool' || policy?.status === 'waiting_client'

/** What the viewer may do now: "allow", "allow_always", "reject" or "respond". */
export const mayDecide = (policy: Policy, action: string): boolean =>
  isPolicyAwaitingApproval(policy) && (policy?.viewer_actions ?? []).includes(action)

export const isAskPolicy = (policy: Policy): boolean => policy?.kind === 'ask'

export const isPolicyLive = (policy: Policy): boolean =>
  isOpenPolicyStatus(policy?.status) || (isClientToolPolicy(policy) && policyStatusRank(policy?.status) < 3)

export const policyStepStatus = (policy: Policy): 'running' | 'completed' | 'failed' => {
  if (policy?.status === 'completed' || policy?.status === 'succeeded') return 'completed'
  return policy?.status === 'failed' || policy?.status === 'denied' ? 'failed' : 'running'
}

/** The result that a finished call leaves on its tool detail; none while it isn't finished. */
export const policyResult = ({
  status,
  result_summary,
  error_message,
}: ToolCallPolicy): Required<Pick<ToolDetail, 'result' | 'isError'>> | null => {
  switch (status) {
    case 'completed':
    case 'succeeded':
      return { result: result_summary || 'Executed successfully', isError: false }
    case 'failed':
      return { result: error_message || 'Execution failed', isError: true }
    case 'denied':
      return { result: 'Tool execution request was denied.', isError: true }
    default:
      return null
  }
}
