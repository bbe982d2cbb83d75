/*
 * Menu entries for one channel's notification level and for pausing or resuming them. Level and
 * pause are saved together through choose, whichever of the two the user changes. Until the
 * preferences have loaded, the levels and the pause submenu are disabled.
 */
import { Bell, BellOff } from 'lucide-react'
import {
  formatSnoozeEnd,
  NOTIFICATION_LEVEL_OPTIONS,
  type NotificationLevel,
  SNOOZE_OPTIONS,
  snoozeUntil,
} from '@/conversations/topic-notifications'
import { useTopicNotificationPrefs } from '@/conversations/use-topic-notification-prefs'
import { useNow } from '@/core/clock'
import { tellFailure } from '@/ui/tell-failure'
import { MenuChoice, MenuChoices, MenuItem, MenuLabel, MenuSub } from '@/ui/menu'

/** In a channel's menu: what it may notify about, and a pause. */
export function TopicNotificationMenu({ topicId }: { topicId: string }) {
  const { loaded, prefFor, save } = useTopicNotificationPrefs()
  const { level, pausedUntil } = prefFor(topicId)
  // Serves only to word the end of a pause. A new pause is reckoned from a fresh Date at the
  // moment of the choice, so it doesn't start from an older tick.
  const now = new Date(useNow(30_000))
  // Each save writes both values, so a caller has to pass along the one it doesn't change: a new
  // level keeps pausedUntil, and resuming sends the current level with null.
  const choose = (level: NotificationLevel, pausedUntil: Date | null) => {
    // The menu doesn't wait for the save; a failure is logged and also told to the user.
    save(topicId, level, pausedUntil).catch((error: unknown) => {
      console.warn('[Dashboard] Failed to save notification preferences:', error)
      tellFailure("Couldn't change the notifications", error)
    })
  }
  return (
    <>
      <MenuLabel>Notify me about</MenuLabel>
      <MenuChoices
        value={loaded ? level : ''}
        onValueChange={(level) => choose(level as NotificationLevel, pausedUntil)}
      >
        {NOTIFICATION_LEVEL_OPTIONS.map(({ level, label }) => (
          <MenuChoice key={level} value={level} disabled={!loaded}>
            {label}
          </MenuChoice>
        ))}
      </MenuChoices>
      {pausedUntil ? (
        <MenuItem icon={<Bell />} onSelect={() => choose(level, null)}>
          Resume notifications
          <span className="block text-xs text-muted-foreground">
            Paused until {formatSnoozeEnd(pausedUntil, now)}
          </span>
        </MenuItem>
      ) : (
        <MenuSub label="Pause notifications" icon={<BellOff />} disabled={!loaded}>
          {SNOOZE_OPTIONS.map(({ id, label }) => (
            <MenuItem key={id} onSelect={() => choose(level, snoozeUntil(id, new Date()))}>
              {label}
            </MenuItem>
          ))}
        </MenuSub>
      )}
    </>
  )
}
