/**
 * Tells what is new in an inbox, for the pages and for the host: each notification once, the newest last, and never what
 * was there before somebody looked.
 */
interface Listed {
  id: string
  createdAt?: string | undefined
}

const timeOf = ({ createdAt }: Listed): number => Date.parse(createdAt ?? '') || Infinity

export function createNewNotifications(onBaseline: (count: number) => void, seenIds = new Set<string>()) {
  /** What is older than the first list began was history already, whenever it comes into view. */
  let beginning: number | null = null
  return <Item extends Listed>(list: readonly Item[]): Item[] => {
    const unseenNotifications = list.filter(({ id }) => !seenIds.has(id))
    for (const { id } of unseenNotifications) seenIds.add(id)
    if (beginning === null) {
      beginning = Math.min(...list.map(timeOf))
      if (beginning === Infinity) beginning = 0
      onBaseline(list.length)
      return []
    }
    const since = beginning
    return unseenNotifications.filter((notification) => timeOf(notification) >= since).toReversed()
  }
}
