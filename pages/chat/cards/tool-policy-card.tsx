import type { ToolCallPolicy } from '../engine/message/chat-message'
import { isAskPolicy, isClientToolPolicy } from '../engine/message/policy'
import { AskCard } from './ask-card'
import { ClientToolWaitingNote } from './client-tool-waiting-note'
import { ToolApprovalCard } from './tool-approval-card'

interface ToolPolicyCardProps {
  policy: ToolCallPolicy
  /** Among the steps of an agent. */
  embedded?: boolean
}

/** The card of a tool call that is, or was, held for somebody. */
export function ToolPolicyCard({ policy, embedded }: ToolPolicyCardProps) {
  if (isClientToolPolicy(policy)) return <ClientToolWaitingNote policy={policy} embedded={embedded} />
  return isAskPolicy(policy) ? (
    <AskCard policy={policy} embedded={embedded} compact={embedded} />
  ) : (
    <ToolApprovalCard policy={policy} embedded={embedded} />
  )
}
