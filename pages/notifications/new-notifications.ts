/** Tells what is new in an inbox, the newest last: each notification once, and never what was there before somebody looked. */
import type { InboxNotification } from './notification-body'
import { unseenNotifications } from './native-notification'

const timeOf = ({ createdAt }: InboxNotification): number => Date.parse(createdAt ?? '') || Infinity

export function createNewNotifications(): (list: readonly InboxNotification[]) => InboxNotification[] {
  const seen = new Set<string>()
  /** What is older than the first list began was history already, whenever it comes into view. */
  let beginning: number | null = null
  return (list) => {
    const isFirst = beginning === null
    if (isFirst) {
      console.info('[native-notification-watcher] baseline set —', list.length, 'existing notifications')
      beginning = Math.min(...list.map(timeOf))
      if (beginning === Infinity) beginning = 0
    }
    const fresh = isFirst
      ? []
      : unseenNotifications(seen, list)
          .filter((notification) => timeOf(notification) >= beginning!)
          .toReversed()
    for (const { id } of list) seen.add(id)
    if (fresh.length > 0) console.info('[native-notification-watcher]', fresh.length, 'new notification(s)')
    return fresh
  }
}
