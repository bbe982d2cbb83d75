/** How the thing that a notification is about stands, by its details. */
import { isPolicyAwaitingApproval, policyStatusRank } from '@/chat/engine/message/policy'
import type { InboxItemDetails } from '@/core/endpoints/notifications'
import { hideSecret, hideSecretsInText, printWithoutSecrets } from '@/core/hidden-secrets'
import { isRecord } from '@/core/json-record'

export const isJamItem = ({ kind, workflow_key }: InboxItemDetails): boolean =>
  kind === 'jam' || workflow_key === 'jam-started'

/** Whether it still waits for the viewer. */
export function isInboxItemActionable(details?: InboxItemDetails | null): boolean {
  if (!details) return false
  const { kind, workflow_key, jam, access_request, snapshot } = details
  if (isJamItem(details)) return jam?.status === 'active'
  if (kind === 'integration_access')
    return workflow_key !== 'integration-access-approved' && access_request?.status === 'pending'
  if (kind !== 'approval' && kind !== 'ask') return false
  return isPolicyAwaitingApproval(snapshot) && (snapshot?.viewer_actions?.length ?? 0) > 0
}

/** People have decided what it asked for, wherever they did. */
export function isInboxItemDecided({ kind, snapshot, access_request }: InboxItemDetails): boolean {
  // What only newer services know may be another way of waiting.
  if (kind === 'approval' || kind === 'ask')
    return policyStatusRank(snapshot?.status) >= policyStatusRank('executing')
  return (
    kind === 'integration_access' && Boolean(access_request?.status) && access_request?.status !== 'pending'
  )
}

/** What has become of it. */
export function inboxItemResolutionLabel(details?: InboxItemDetails | null): string | null {
  if (!details || isInboxItemActionable(details)) return null
  const { kind, access_request, snapshot } = details
  if (kind === 'jam') return 'Ended'
  if (kind === 'integration_access')
    return { approved: 'Approved', denied: 'Denied' }[access_request?.status ?? ''] ?? null
  const isAsk = kind === 'ask'
  switch (snapshot?.status) {
    case 'completed':
    case 'succeeded':
      return isAsk ? 'Answered' : 'Approved'
    case 'denied':
      return isAsk ? 'Dismissed' : 'Denied'
    case 'failed':
      return 'Failed'
    default:
      return null
  }
}

/** The first of a tool call's arguments, without secrets. They may come as a record or as its JSON text. */
export function firstArgumentLabel(given: unknown): string | null {
  let value = given
  if (typeof given === 'string')
    try {
      value = JSON.parse(given)
    } catch {
      // It is no JSON, so it speaks for itself.
      return hideSecretsInText(given.trim()) || null
    }
  const [entry] = isRecord(value) ? Object.entries(value) : []
  if (!entry) return null
  const [name] = entry
  const argument = hideSecret(...entry)
  return `${name}: ${typeof argument === 'string' ? argument : (printWithoutSecrets(argument) ?? '…')}`
}
