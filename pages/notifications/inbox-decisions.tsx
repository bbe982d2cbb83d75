/** What the user can do about a notification that waits for them: in its row, and in its details. */
import { useState } from 'react'
import { type ApprovalAction, TOOL_CALL_DECISIONS } from '@/chat/cards/policy-decisions'
import { isPolicyAwaitingApproval } from '@/chat/engine/message/policy'
import { outdateToolsProfiles } from '@/core/data/mcp'
import { integrationsApi } from '@/core/endpoints/integrations'
import type { InboxItemDetails } from '@/core/endpoints/notifications'
import { outdate } from '@/core/query/other-windows'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import { authState } from '@/core/accounts/auth-state'
import { messageOf } from '@/core/message-of'
import { openJamPopup } from '@/jam/call-windows'
import { Button } from '@/ui/button'
import { openAccessRequest, targetOf } from './detail-texts'
import { markNotificationRead } from './inbox'
import { isJamItem } from './inbox-item'
import { type Told, useTellDetails } from './use-notification-details'

interface InboxDecision {
  action: ApprovalAction
  text: string
  /** Answers how the thing stands now. */
  send: () => Promise<Told>
}

const TOOL_CALL_CHOICES = [
  { action: 'deny', right: 'reject', text: 'Deny' },
  { action: 'allow_always', right: 'allow_always', text: 'Allow always' },
  { action: 'approve', right: 'allow', text: 'Approve' },
] as const

async function decideAccess(
  details: InboxItemDetails,
  { integrationId, id }: { integrationId: string; id: string },
  decision: 'approve' | 'deny',
): Promise<Told> {
  try {
    const answer = await integrationsApi.decideAccessRequest(integrationId, id, decision)
    // Taken without a word; the details tell what came of it.
    if (!answer?.status) return {}
    const { status, requester_id, requester_name } = answer
    const { provider, connection_label } = details.access_request ?? {}
    const request = { id, status, requester_id, requester_name, provider, connection_label }
    return { access_request: { ...request, integration_id: integrationId } }
  } finally {
    // The page of the integrations lists the request too. Also after a failure: somebody else may have decided.
    void outdate(queryKeys.integrations.accessRequests(authState.getState().activeWorkspaceId))
  }
}

/** Those that are open to the viewer. The last one lets things go on. */
function decisionsOf(details: InboxItemDetails): InboxDecision[] {
  const { kind, payload, snapshot } = details
  const request = openAccessRequest(details)
  if (request) {
    return [
      { action: 'deny', text: 'Deny', send: () => decideAccess(details, request, 'deny') },
      { action: 'approve', text: 'Approve access', send: () => decideAccess(details, request, 'approve') },
    ]
  }
  const toolCallId = payload?.tool_call_id || snapshot?.tool_call_id
  if (kind !== 'approval' || !isPolicyAwaitingApproval(snapshot) || !toolCallId) return []
  return TOOL_CALL_CHOICES.filter(({ right }) => snapshot?.viewer_actions?.includes(right)).map(
    ({ action, text }) => ({
      action,
      text,
      send: async () => ({ snapshot: await TOOL_CALL_DECISIONS[action](toolCallId) }),
    }),
  )
}

/** It goes on until the inbox knows what has become of the decision. */
export function useInboxDecisions(notificationId: string, details: InboxItemDetails) {
  const tell = useTellDetails(notificationId)
  const { mutate, isPending, variables, error } = useCachedMutation({
    mutationFn: ({ send }: InboxDecision) => send(),
    onSuccess: async (told, { action }) => {
      if (action === 'allow_always') outdateToolsProfiles()
      void markNotificationRead(notificationId)
      await tell(told)
    },
    // Somebody else may have decided.
    onError: () => tell({}),
  })
  const subject = details.kind === 'integration_access' ? 'access request' : 'tool call'
  return {
    decisions: decisionsOf(details),
    pending: isPending ? variables?.action : undefined,
    decide: (decision: InboxDecision) => mutate(decision),
    error: error && messageOf(error, `Failed to ${variables?.action} ${subject}`),
  }
}

interface ApprovalActionsProps extends Omit<ReturnType<typeof useInboxDecisions>, 'error'> {
  size?: 'sm'
}

export const ApprovalActions = ({ decisions, pending, decide, size }: ApprovalActionsProps) =>
  decisions.map((decision) => (
    <Button
      key={decision.action}
      {...(size && { size })}
      variant={decision.action === 'approve' ? 'primary' : 'secondary'}
      busy={pending === decision.action}
      disabled={pending !== undefined && pending !== decision.action}
      onClick={() => decide(decision)}
    >
      {decision.text}
    </Button>
  ))

/** Joins the call of which a notification tells, while it is live. */
export function useJoinJam(details: InboxItemDetails, onJoined = () => {}) {
  const [isRefused, setRefused] = useState(false)
  const { type, id } = targetOf(details)
  const join = () => {
    if ((type !== 'topic' && type !== 'dm') || !id) return
    const isOpen = openJamPopup(type, id) !== null
    setRefused(!isOpen)
    if (isOpen) onJoined()
  }
  return {
    join: isJamItem(details) && details.jam?.status === 'active' ? join : null,
    error: isRefused ? 'Allow pop-ups to join jams.' : null,
  }
}
