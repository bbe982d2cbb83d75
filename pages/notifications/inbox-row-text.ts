/** What a row of the inbox says. */
import type { InboxItemDetails } from '@/core/endpoints/notifications'
import { textValue } from '@/core/json-record'
import { cutPartialMention } from '@/core/markup/mentions'
import { markupToPlainText } from '@/core/markup/plain-text'
import { findOrgUser, orgUserDisplayName } from '@/ui/members'
import { previewText } from '@/ui/preview-text'
import { isInboxItemActionable } from './inbox-item'
import {
  type InboxNotification,
  isAskNotification,
  isMessageNotification,
  isRunCompletedNotification,
  isRunFailedNotification,
  notificationActorUserId,
  parseNotificationBody,
} from './notification-body'
import {
  approvalActionFromNotification,
  askNotificationSummary,
  askNotificationTitle,
  type Names,
  notificationDescription,
} from './notification-texts'

interface InboxRowText {
  title: string
  line: string
}

/**
 * A preview may end in the middle of a mention, so the broken piece goes before the markup is
 * read. Empty or absent text gives an empty string, which lets callers put their own words after
 * `||`.
 */
const plainForm = (text: string | null | undefined, names: Names): string =>
  text ? previewText(markupToPlainText(cutPartialMention(text), names)).trim() : ''

/** Who wrote, as the people of the workspace call them. */
export function messageSender(notification: InboxNotification, { users = [] }: Names): string {
  const user = findOrgUser(users, notificationActorUserId(notification))
  return orgUserDisplayName(
    user,
    textValue(parseNotificationBody(notification)?.actor_display_name) ?? 'Someone',
  )
}

export function inboxRowText(
  notification: InboxNotification,
  details: InboxItemDetails | undefined,
  names: Names,
): InboxRowText {
  const { subject } = notification
  const body = parseNotificationBody(notification)
  // The first check that matches decides, so a question gets its own title before anything tries
  // to read it as an approval.
  if (isAskNotification(notification))
    return { title: askNotificationTitle(notification), line: askNotificationSummary() }

  const approval = approvalActionFromNotification(notification)
  if (approval) {
    // While "Publish" with the connection "Shop" waits for the user, the title is "Run Publish in
    // Shop?"; afterwards, or before the details are known, it is "Publish in Shop".
    const connection = approval.connectionLabel ?? approval.provider
    const action = connection ? `${approval.actionName} in ${connection}` : approval.actionName
    return {
      title: isInboxItemActionable(details) ? `Run ${action}?` : action,
      line: textValue(body?.thread_title) ?? subject ?? '',
    }
  }
  if (body?.kind === 'jam_started') {
    const place = textValue(body.thread_title) ?? textValue(body.topic_title) ?? 'a conversation'
    return {
      title: `${textValue(body.actor_display_name) ?? 'Someone'} started a jam`,
      line: isInboxItemActionable(details) ? `Live now in ${place}` : `In ${place}`,
    }
  }
  // The preview of a run comes with its details, not with the notification. Until they are there
  // it is empty, and the line says only how the run ended.
  const preview = plainForm(details?.run?.content_preview, names)
  if (isRunFailedNotification(notification))
    return { title: subject || 'Agent run', line: preview || 'Run failed' }
  if (isRunCompletedNotification(notification))
    return { title: subject || 'Agent run', line: preview || 'Run finished' }
  if (body && isMessageNotification(notification)) {
    const sender = messageSender(notification, names)
    const words = plainForm(body.content_preview, names)
    // A mention may leave its line empty, because its title already says what happened. A plain
    // message has only the sender as its title, so it needs some words below.
    return body.kind === 'topic_mention'
      ? { title: `${sender} mentioned you`, line: words }
      : { title: sender, line: words || 'New message' }
  }
  const description = notificationDescription(notification, names)
  if (body?.kind === 'integration_access_requested' || body?.kind === 'integration_access_approved')
    return { title: description, line: textValue(body.connection_label) ?? textValue(body.provider) ?? '' }
  // An empty subject counts as none here, hence `||` and not `??`.
  return { title: subject || 'Notification', line: previewText(description) }
}
