/** Where a notification leads. */
import { textValue } from '@/core/json-record'
import {
  conversationPath as pathOfConversation,
  type MessageLinkTarget,
  messageLinkPath,
  projectThreadPath,
} from '@/core/paths'
import { type InboxNotification, type NotificationBody, parseNotificationBody } from './notification-body'

/** What would lead elsewhere in this application is no id. */
const idOf = (value: unknown): string | undefined => {
  const id = textValue(value)
  // Refuses the characters that would split or end a path, and ids made of dots alone:
  // "../settings" gives undefined, while "v1.2" passes.
  return id && !/[/\\?#%]|^\.+$/.test(id) ? id : undefined
}

const isConversation = (type: unknown): type is MessageLinkTarget['kind'] =>
  type === 'topic' || type === 'dm' || type === 'thread'

/**
 * Both halves must hold; an unknown type or a refused id gives null, so callers need only one
 * check.
 */
function targetOf(type: unknown, value: unknown): MessageLinkTarget | null {
  const id = idOf(value)
  return id && isConversation(type) ? { kind: type, id } : null
}

/** The conversation of this kind and id. */
export function conversationPath(type?: string | null, id?: string | null): string | null {
  const target = targetOf(type, id)
  return target && pathOfConversation(target)
}

/** An agent's thread, in its project where it has one. */
export function threadPath(projectId?: string | null, threadId?: string | null): string | null {
  const thread = idOf(threadId)
  // A missing or refused project id falls back to "personal", but without a valid thread id there
  // is no path at all.
  return thread ? projectThreadPath(idOf(projectId) ?? 'personal', thread) : null
}

function bodyPath({ target_type, target_id, message_id }: NotificationBody): string | null {
  const target = targetOf(target_type, target_id)
  const messageId = idOf(message_id)
  if (!target) return null
  // A refused message id costs only the jump to the message; the conversation still opens.
  return messageId ? messageLinkPath(target, messageId) : pathOfConversation(target)
}

const pathOfKinds =
  (...kinds: string[]) =>
  (notification: InboxNotification): string | null => {
    // Mere text has no parsed body and so leads nowhere, as does a record of a kind that isn't
    // listed.
    const body = parseNotificationBody(notification)
    return body && kinds.includes(body.kind) ? bodyPath(body) : null
  }

export const notificationMessagePath = pathOfKinds('thread_message', 'topic_mention')
export const notificationRunPath = pathOfKinds('run_completed', 'run_failed')
