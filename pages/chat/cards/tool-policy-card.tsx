import type { OrgUser } from '@/core/records'
import { isAskPolicy, isClientToolPolicy } from '../engine/message/policy'
import type { PolicyCallbacks } from './policy-decisions'
import type { ToolDetail } from '../engine/message/chat-message'
import { AskCard } from './ask-card'
import { ClientToolWaitingNote } from './client-tool-waiting-note'
import { ToolApprovalCard } from './tool-approval-card'

interface ToolPolicyCardProps extends PolicyCallbacks {
  toolDetail: ToolDetail
  orgUsers?: readonly OrgUser[] | undefined
}

/** The card of a tool call that is, or was, held for somebody. */
export function ToolPolicyCard({ toolDetail: { policy }, ...props }: ToolPolicyCardProps) {
  if (!policy) return null
  if (isClientToolPolicy(policy)) return <ClientToolWaitingNote policy={policy} />
  return isAskPolicy(policy) ? (
    <AskCard policy={policy} {...props} />
  ) : (
    <ToolApprovalCard policy={policy} {...props} />
  )
}
