/*
 * Shows what one channel may notify the user about and lets them change it. Each save sends the
 * level and the pause together, so a new level keeps the running pause and Resume keeps the level.
 * The choice is disabled until the preferences are loaded.
 */
import { Bell, BellOff } from 'lucide-react'
import { useState } from 'react'
import { useNow } from '@/core/clock'
import { Select, SelectItems } from '@/ui/select'
import { FailureLine } from '@/ui/states'
import { formatSnoozeEnd, NOTIFICATION_LEVEL_OPTIONS, type NotificationLevel } from '../topic-notifications'
import { useTopicNotificationPrefs } from '../use-topic-notification-prefs'

/** What the channel may notify the user about. */
export function ChannelNotificationRow({ topicId }: { topicId: string }) {
  const { loaded, prefFor, save } = useTopicNotificationPrefs()
  const { level, pausedUntil, silenced } = prefFor(topicId)
  // The time is needed only while a pause is in force, for the words of its end: one that ends at
  // 9:00 the next day reads "tomorrow 9:00 AM" until midnight and "9:00 AM" after it.
  const now = useNow(30_000, pausedUntil !== null)
  const [hasFailed, setHasFailed] = useState(false)
  const change = async (level: NotificationLevel, pausedUntil: Date | null) => {
    // Takes the old failure away before the new attempt, which also brings the line about the
    // pause back.
    setHasFailed(false)
    try {
      await save(topicId, level, pausedUntil)
    } catch {
      // The handlers don't wait for this function, so a failure has to end here and become a line
      // in the row.
      setHasFailed(true)
    }
  }
  return (
    <div className="flex flex-col gap-1">
      <div className="flex items-center gap-2">
        {silenced ? (
          <BellOff className="text-muted-foreground" />
        ) : (
          <Bell className="text-muted-foreground" />
        )}
        <span className="min-w-0 flex-1 truncate">Notify me about</span>
        <Select
          variant="ghost"
          label="Notify me about"
          disabled={!loaded}
          value={loaded ? level : undefined}
          placeholder="Not known yet"
          onValueChange={(level) => void change(level, pausedUntil)}
        >
          <SelectItems of={NOTIFICATION_LEVEL_OPTIONS.map(({ level, label }) => [level, label])} />
        </Select>
      </div>
      {hasFailed && <FailureLine>Couldn't update notifications. Try again.</FailureLine>}
      {!hasFailed && pausedUntil && (
        <p className="text-sm text-muted-foreground">
          Paused until {formatSnoozeEnd(pausedUntil, new Date(now))}.{' '}
          <button
            type="button"
            onClick={() => void change(level, null)}
            className="font-medium text-primary hover:underline"
          >
            Resume
          </button>
        </p>
      )}
    </div>
  )
}
