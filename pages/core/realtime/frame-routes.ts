import { isRecord, textOf } from '../json-record'

/** One JSON object of the realtime socket. */
export interface RealtimeFrame {
  type?: unknown
  channel?: unknown
  [field: string]: unknown
}

export const channelKey = (channel: string, key: string): string => `${channel}:${key}`

/** Frames about the whole workspace that may come without a channel. */
const COMPANY_TYPES = new Set<unknown>([
  'thread_activity',
  'thread_created',
  'thread_renamed',
  'thread_read',
  'thread_pending_approval',
  'jam_update',
  'jam_transcript',
])

const wordOf = (value: unknown): string => textOf(value) ?? ''

/**
 * The registry keys whose listeners a frame is for, the frame's own key first. What happens in a subagent's
 * session also reaches those who listen to the session that started it.
 */
export function routeFrameKeys(frame: RealtimeFrame): string[] {
  const channel = wordOf(frame.channel) || (COMPANY_TYPES.has(frame.type) ? 'company' : 'chat')
  if (channel === 'company') return [channelKey('company', wordOf(frame.project_id))]
  if (channel === 'user') return ['user:global']

  const data = isRecord(frame.data) ? frame.data : {}
  const child = wordOf(data.session_id)
  const parent = wordOf(data.parent_session_id)
  const own = wordOf(frame.chat_session_id) || wordOf(frame.session_id)
  const primary = channelKey(channel, own || parent || child)
  if (channel !== 'chat' || parent === '' || child === '' || parent === child) return [primary]
  return [...new Set([primary, channelKey('chat', parent), channelKey('chat', child)])]
}

export const primaryFrameKey = (frame: RealtimeFrame): string => routeFrameKeys(frame)[0]!
