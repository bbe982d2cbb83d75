import { authState } from '@/core/accounts/auth-state'
import { integrationsApi } from '@/core/endpoints/integrations'
import { messagesApi } from '@/core/endpoints/messages'
import type { InboxItemDetails } from '@/core/endpoints/notifications'
import { outdate } from '@/core/query/other-windows'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import { markNotificationRead, useInvalidateNotifications } from './inbox'

export type InboxDecision = 'approve' | 'deny'

/** The page of the integrations lists the request too. Also after a failure: somebody else may have decided. */
export async function decideAccess(...request: Parameters<typeof integrationsApi.decideAccessRequest>) {
  try {
    return await integrationsApi.decideAccessRequest(...request)
  } finally {
    const { activeWorkspaceId } = authState.getState()
    void outdate(queryKeys.integrations.accessRequests(activeWorkspaceId))
  }
}

async function decide(details: InboxItemDetails | undefined, decision: InboxDecision): Promise<void> {
  const { kind, access_request: request, snapshot } = details ?? {}
  if (kind === 'integration_access' && request?.id && request.integration_id)
    await decideAccess(request.integration_id, request.id, decision)
  else if (snapshot?.tool_call_id)
    await (decision === 'approve' ? messagesApi.approveToolCall : messagesApi.denyToolCall)(
      snapshot.tool_call_id,
    )
  else throw new Error('Nobody knows what this notification asks for.')
}

/** Decides in place what a notification asks for. It goes on until the inbox knows what has become of it. */
export function useInboxDecision(notificationId: string, details: InboxItemDetails | undefined) {
  const invalidate = useInvalidateNotifications()
  return useCachedMutation({
    mutationFn: (decision: InboxDecision) => decide(details, decision),
    onSuccess: () => void markNotificationRead(notificationId),
    // Also after a failure: somebody else may have decided.
    onSettled: invalidate,
  })
}
