/** Tells what is new in an inbox, the newest last: each notification once, and never what was there before somebody looked. */
import type { InboxNotification } from './notification-body'

const timeOf = ({ createdAt }: InboxNotification): number => Date.parse(createdAt ?? '') || Infinity

export function createNewNotifications(): (list: readonly InboxNotification[]) => InboxNotification[] {
  const seen = new Set<string>()
  /** What is older than the first list began was history already, whenever it comes into view. */
  let beginning: number | null = null
  return (list) => {
    const unseenNotifications = list.filter(({ id }) => !seen.has(id))
    for (const { id } of unseenNotifications) seen.add(id)
    if (beginning === null) {
      console.info('[native-notification-watcher] baseline set —', list.length, 'existing notifications')
      beginning = Math.min(...list.map(timeOf))
      if (beginning === Infinity) beginning = 0
      return []
    }
    const since = beginning
    const fresh = unseenNotifications.filter((notification) => timeOf(notification) >= since).toReversed()
    if (fresh.length > 0) console.info('[native-notification-watcher]', fresh.length, 'new notification(s)')
    return fresh
  }
}
