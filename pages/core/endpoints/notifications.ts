import { at, form, free, get } from './request'

export const notificationsApi = {
  /** What the page signs in to the notification inbox with. */
  getSession: () =>
    get<{ subscriber_id: string; subscriber_hash: string; [member: string]: unknown }>(
      at`/notifications/session`,
    ),
  getApprovalDetails: (notificationId: string, { toolCallId }: { toolCallId?: string } = {}) =>
    get<Record<string, unknown>>(
      at`/notifications/${free(notificationId)}`,
      form({ tool_call_id: toolCallId }),
    ),
}
