/** What notifications say to people: in the inbox, in toasts and as notifications of the system. */
import type { InboxItemDetails } from '@/core/endpoints/notifications'
import { textValue } from '@/core/json-record'
import type { MentionLookups } from '@/core/markup/mention-labels'
import { markupToPlainText } from '@/core/markup/plain-text'
import type { OrgUser } from '@/core/records'
import { findOrgUser, orgUserDisplayName } from '@/ui/members'
import { previewText } from '@/ui/preview-text'
import { isInboxItemActionable } from './inbox-item'
import {
  type InboxNotification,
  notificationActorUserId,
  notificationFields,
  parseNotificationBody,
} from './notification-body'
import { isTextMention, isTextMessage, kindOf, type Told } from './notification-kinds'

export interface Names extends MentionLookups {
  /**
   * Left out, it counts as an empty list when the actor is looked up.
   */
  users?: readonly OrgUser[] | undefined
}

/** What a toast and a notification of the system show. */
export interface NativeNotificationContent {
  workspaceName: string
  threadTitle: string
  summaryLine: string
}

/**
 * Null, undefined and empty text all come out as an empty string. The markup is resolved first, so
 * that `previewText` works on the words people read and not on markup.
 */
const plainForm = (text: string | null | undefined, names: Names): string =>
  text ? previewText(markupToPlainText(text, names)).trim() : ''

/** Whoever caused it, as the people of the workspace call them; nothing when nobody knows. */
const actorName = (notification: InboxNotification, users: readonly OrgUser[] = []): string | undefined =>
  textValue(orgUserDisplayName(findOrgUser(users, notificationActorUserId(notification)), '')) ??
  notificationFields(notification).actor_display_name

export const notificationActor = (notification: InboxNotification, { users }: Names): string =>
  actorName(notification, users) ?? 'Someone'

/**
 * Collects what the texts of a kind are made from. `subject`, `actor` and `preview` stand after
 * the spread, so they win over fields of the same name.
 */
const tell = (notification: InboxNotification, names: Names): Told => ({
  ...notificationFields(notification),
  subject: textValue(notification.subject) ?? null,
  // A function, so the name is looked up when a text asks for it. `nativeNotificationSummaryLine`
  // puts in a version that logs a missing name, and kinds that name nobody then log nothing.
  actor: () => notificationActor(notification, names),
  preview: plainForm(notificationFields(notification).content_preview, names),
})

/** Its row in the inbox. */
export function inboxRowText(
  notification: InboxNotification,
  details: InboxItemDetails | undefined,
  names: Names,
): { title: string; line: string } {
  const { heading, summary, row } = kindOf(notification)
  const told = tell(notification, names)
  const isWaiting = isInboxItemActionable(details)
  const result = plainForm(details?.run?.content_preview, names)
  // A kind without a `row`, or whose `row` gives nothing, falls back to the subject, or else its
  // heading, above its summary.
  return row?.({ ...told, isWaiting, result }) ?? { title: told.subject ?? heading, line: summary(told) }
}

// Toasts and notifications of the system

/** Says why a name is missing that the user would expect. */
function resolveActorLabel(notification: InboxNotification, users: readonly OrgUser[] = []): string | null {
  const name = actorName(notification, users)
  if (name) return name
  const actorId = notificationActorUserId(notification)
  // Both branches log and then return null; the fallback is up to the caller. The two messages
  // tell an id that led to no name from a notification that carries no id. Lists and the body are
  // cut to keep the log short.
  if (actorId)
    console.warn('[notifications] resolveActorLabel: actorId not in orgUsers and no JSON display name', {
      id: notification.id,
      users: users.length,
      userIds: users.slice(0, 5).map(({ id }) => id),
    })
  else
    console.warn('[notifications] resolveActorLabel: no actorId found', {
      id: notification.id,
      isStructured: parseNotificationBody(notification) !== null,
      kind: parseNotificationBody(notification)?.kind,
      dataKeys: Object.keys(notification.data ?? {}).slice(0, 8),
      body: notification.body?.slice(0, 200),
    })
  return null
}

/** Of a message that came as text, whose sender may only be known by an id. */
function textMessageLine(notification: InboxNotification, names: Names): string {
  // Not shortened by `previewText`, unlike the `preview` that `tell` makes.
  const description = markupToPlainText(notificationFields(notification).content_preview ?? '', names)
  const actor = resolveActorLabel(notification, names.users)
  const warn = (what: string) =>
    console.warn(what, {
      id: notification.id,
      description,
      actorId: notificationActorUserId(notification),
      users: names.users?.length ?? 0,
    })
  // Matches text that already has the form "name: text", such as "Ann: hi". The `s` flag lets the
  // text after the colon begin with a line break.
  if (/^[^:]+: ./s.test(description)) {
    // Without a match the empty array leaves `rest` undefined. With the actor Ann, "Someone: hi"
    // becomes "Ann: hi".
    const [, rest] = /^Someone:\s*(.+)$/s.exec(description) ?? []
    if (rest && actor) return `${actor}: ${rest.trim()}`
    if (description.startsWith('Someone'))
      warn('[notifications] nativeNotificationSummaryLine: falling back to Someone (actor label unresolved)')
    return description
  }
  // Just the exact sentence gets the name put in; a longer one that contains these words stays as
  // it came.
  if (description.includes('mentioned you'))
    return description === 'Someone mentioned you' && actor ? `${actor} mentioned you` : description
  if (isTextMention(notification)) return `${actor ?? 'Someone'} mentioned you`
  if (!actor) warn('[notifications] nativeNotificationSummaryLine: no actor label, using Someone fallback')
  // With an empty description this reads "Ann: New message".
  return `${actor ?? 'Someone'}: ${description || 'New message'}`
}

function nativeNotificationSummaryLine(notification: InboxNotification, names: Names): string {
  if (isTextMessage(notification)) return textMessageLine(notification, names)
  const actor = () => resolveActorLabel(notification, names.users) ?? 'Someone'
  // The preview is plain by now, but the subject that `tell` passes on is not, so the finished
  // line goes through the conversion as a whole.
  return markupToPlainText(kindOf(notification).summary({ ...tell(notification, names), actor }), names)
}

export function buildNativeNotificationContent(
  notification: InboxNotification,
  workspaceName: string | undefined,
  names: Names,
): NativeNotificationContent {
  const threadTitle = textValue(notification.subject) ?? kindOf(notification).heading
  const summaryLine = nativeNotificationSummaryLine(notification, names)
  // A direct message is called after whoever writes it.
  const sender = `${threadTitle}: `
  // In a thread titled "Ann" the line "Ann: hi" is cut to "hi", as the title names her already. A
  // blank workspace name counts as missing, hence `||` after the trim.
  return {
    workspaceName: workspaceName?.trim() || 'Workspace',
    threadTitle,
    summaryLine: summaryLine.startsWith(sender) ? summaryLine.slice(sender.length) : summaryLine,
  }
}
