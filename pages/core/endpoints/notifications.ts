import type { ToolCallPolicy } from '../records'
import { at, form, free, get, type Sparse } from './operation'

interface InboxItemPayload {
  tool_call_id: string
  session_id: string
  project_id: string
  target_type: string
  target_id: string
  integration_id: string
  request_id: string
  provider: string
  connection_label: string
  connection_id: string
  action_name: string
  /** JSON text, or what it says. */
  arguments: unknown
  actor_user_id: string
  actor_display_name: string
  thread_title: string
  content_preview: string
  status: string
  started_at: string
}

interface InboxItemRun {
  session_id: string
  thread_id: string
  project_id: string
  target_type: string
  target_id: string
  /** "done", "stopped", or one that the pages show as it is. */
  status: string
  started_at: string
  content_preview: string
}

interface InboxItemAccessRequest {
  id: string
  /** "pending", "approved" or "denied". */
  status: string
  integration_id: string
  requester_id: string
  requester_name: string
  provider: string
  connection_label: string
}

/** What a notification is about, as it stands now. */
export type InboxItemDetails = Sparse<{
  notification_id: string
  /** "approval", "ask", "message", "run", "integration_access" or "jam". */
  kind: string
  workflow_key: string
  thread_id: string
  payload: Sparse<InboxItemPayload>
  snapshot: ToolCallPolicy
  run: Sparse<InboxItemRun>
  access_request: Sparse<InboxItemAccessRequest>
  jam: Sparse<{ status: string }>
}>

export const notificationsApi = {
  /** What the page signs in to the notification inbox with. */
  getSession: () =>
    get<Sparse<{ subscriber_id: string; subscriber_hash: string }> | null>(at`/notifications/session`),
  getApprovalDetails: (notificationId: string, { toolCallId }: { toolCallId?: string | null } = {}) =>
    get<InboxItemDetails>(at`/notifications/${free(notificationId)}`, form({ tool_call_id: toolCallId })),
}
