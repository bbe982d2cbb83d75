/** Where a notification leads. */
import { textValue } from '@/core/json-record'
import { type MessageLinkTarget, messageLinkPath, projectThreadPath } from '@/core/paths'
import { type InboxNotification, type NotificationBody, parseNotificationBody } from './notification-body'

const TARGETS: Readonly<Record<string, { path: string; target: (id: string) => MessageLinkTarget }>> = {
  topic: { path: '/topics/', target: (topicId) => ({ kind: 'topic', topicId }) },
  dm: { path: '/dms/', target: (dmId) => ({ kind: 'dm', dmId }) },
  thread: { path: '/threads/', target: (threadId) => ({ kind: 'thread', threadId }) },
}

/** What would lead elsewhere in this application is no id. */
const idOf = (value: unknown): string | undefined => {
  const id = textValue(value)
  return id && !/[/\\?#%]|^\.+$/.test(id) ? id : undefined
}

/** The conversation of this kind and id. */
export function conversationPath(type?: string | null, id?: string | null): string | null {
  const known = idOf(id)
  const target = known && Object.hasOwn(TARGETS, type ?? '') ? TARGETS[type ?? ''] : undefined
  return target ? target.path + known : null
}

/** An agent's thread, in its project where it has one. */
export function threadPath(projectId?: string | null, threadId?: string | null): string | null {
  const thread = idOf(threadId)
  return thread ? projectThreadPath(idOf(projectId) ?? 'personal', thread) : null
}

function bodyPath({ target_type, target_id, message_id }: NotificationBody): string | null {
  const type = textValue(target_type)
  const path = conversationPath(type, target_id)
  const messageId = idOf(message_id)
  return path && type && messageId
    ? messageLinkPath(TARGETS[type]!.target(idOf(target_id)!), messageId)
    : path
}

const pathOfKinds =
  (...kinds: string[]) =>
  (notification: InboxNotification): string | null => {
    const body = parseNotificationBody(notification)
    return body && kinds.includes(body.kind) ? bodyPath(body) : null
  }

export const notificationMessagePath = pathOfKinds('thread_message', 'topic_mention')
export const notificationRunPath = pathOfKinds('run_completed', 'run_failed')
