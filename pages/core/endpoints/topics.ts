/*
 * Turns calls about topics, their members, notification preferences and webhooks into requests.
 * The methods build a path with the `at` tag and hand it to a helper from `./operation` that names
 * the HTTP method. Topics that are listed, created or fetched pass through `soundTopic` before the
 * caller gets them, while other answers keep the type named at the call. Nothing is cached here,
 * so a caller that changes something has to use the answer or ask again.
 */
import type { Topic, TopicNotificationPref } from '../records'
import { soundTopic } from '../sound-records'
import { at, del, get, listBelow, listed, patch, post, put } from './operation'

interface NewTopic {
  title: string
  description?: string
  users?: string[]
}

export interface TopicMember {
  subject_type: 'user' | 'group'
  subject_id: string
}

export const topicsApi = {
  list: () => get(at`/topics`).then(soundTopic.list),
  create: (topic: NewTopic) => post(at`/topics`, topic).then(soundTopic.answered),
  get: (topicId: string) => get(at`/topics/${topicId}`).then(soundTopic.answered),
  update: (topicId: string, changes: { title?: string; description?: string }) =>
    put<Topic>(at`/topics/${topicId}`, changes),
  delete: (topicId: string) => del(at`/topics/${topicId}`),
  listMembers: (topicId: string) => listed(get<TopicMember[]>(at`/topics/${topicId}/members`)),
  // Takes user and group ids in two lists, but answers with one list whose rows tell the two apart
  // by `subject_type`.
  updateMembers: (topicId: string, members: { users: string[]; groups: string[] }) =>
    put<TopicMember[]>(at`/topics/${topicId}/members`, members),
  listNotificationPrefs: async () =>
    listBelow('prefs')(await get<TopicNotificationPref[] | null>(at`/topics/notification-prefs`)),
  // The path names the topic, so the type leaves `topic_id` out of the body.
  setNotificationPrefs: (topicId: string, pref: Omit<TopicNotificationPref, 'topic_id'>) =>
    put(at`/topics/${topicId}/notification-prefs`, pref),
}

type TopicRef = Pick<Topic, 'id'>

/** An address under which another service posts into the channel. */
export interface TopicWebhook {
  id: string
  name: string
  icon_emoji?: string | null
  icon_url?: string | null
  notify_members?: boolean
  /** False while its address takes no posts. */
  enabled?: boolean
  last_used_at?: string | null
  /** The end of its address, which shows in full only once. */
  secret_suffix?: string
  created_by_name?: string | null
  thread_id?: string | null
}

export const topicWebhooksApi = {
  list: async (topic: TopicRef) =>
    listBelow('webhooks')(await get<TopicWebhook[] | null>(at`/topics/${topic.id}/webhooks`)).webhooks,
  // Only this answer has a `url` in its type, so a caller that wants to show it must take it from
  // here.
  create: (topic: TopicRef, webhook: Record<string, unknown>) =>
    post<TopicWebhook & { url?: string }>(at`/topics/${topic.id}/webhooks`, webhook),
  // The changed webhook is wrapped under `webhook`, whereas `create` answers with the bare record.
  update: (topic: TopicRef, webhookId: string, settings: Record<string, unknown>) =>
    patch<{ webhook: TopicWebhook }>(at`/topics/${topic.id}/webhooks/${webhookId}`, settings),
  remove: (topic: TopicRef, webhookId: string) => del(at`/topics/${topic.id}/webhooks/${webhookId}`),
}
