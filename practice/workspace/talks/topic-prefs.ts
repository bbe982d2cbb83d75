/** What people want to hear of channels. */
import type { TopicNotificationPref } from '@/core/records'

import { worldPart } from '../world'
import type { World } from '../world'

/** By person, then by channel. */
export const topicPrefs = worldPart(() => new Map<string, Map<string, TopicNotificationPref>>())

/** Whoever has chosen nothing hears of mentions, so that the sample data doesn't drown the inbox. */
export function wantsToHear(world: World, userId: string, topicId: string, isMention: boolean): boolean {
  const { level = 'mentions', paused_until } = topicPrefs(world).get(userId)?.get(topicId) ?? {}
  const isPaused = Date.parse(paused_until ?? '') > Date.now()
  return !isPaused && (level === 'all' || (level === 'mentions' && isMention))
}
