/**
 * Keeps the inbox store true over every kind of connection. The service's client tells live events; what happened while
 * its socket was away is asked for.
 */
import { InboxLink, isRefused, LONGEST_SILENCE_MS } from '@host/notifications/inbox-link'
import type { Notification } from '@novu/js'
import { wait } from '@/core/wait'
import { type InboxClient, knownNotifications, useInboxStore } from './inbox-store'
import { dedupeNotifications, type InboxNotification } from './notification-body'
import { isActionCandidate } from './notification-kinds'

const PAGE = 50
/** How far below the latest page something is looked for that still waits for the user. */
const MOST_OLDER_PAGES = 10
/** What comes in such quick succession shows together: each time, the whole page looks what it means to it. */
const BURST_MS = 200

type List = readonly InboxNotification[]
/** `hasMore`: older ones than those of the list are still to be read. */
type Change = (list: List, hasMore: boolean) => List

const toRecord = (notification: Notification): InboxNotification => {
  const { id, transactionId, subject, body, isRead, createdAt, data } = notification
  return { id, transactionId, subject, body, isRead, createdAt, data }
}

/** What is unchanged stays the same object: its body is read once, and its row isn't drawn again. */
function keepKnown(list: List, known: List): List {
  const before = new Map(known.map((one) => [one.id, one]))
  return list.map((one) => {
    const old = before.get(one.id)
    return old && old.isRead === one.isRead && old.body === one.body ? old : one
  })
}

const isNewer = (one: InboxNotification, other: InboxNotification): boolean =>
  Date.parse(one.createdAt ?? '') > Date.parse(other.createdAt ?? '')

/**
 * Newest first, also where the service tells of them in another order; of those of one moment, what was heard last.
 * What belongs below the list comes with its page: put there now, it would have the next page begin behind it.
 */
function withNew(list: List, received: List, hasMore: boolean): List {
  const known = new Map(list.map((one) => [one.id, one]))
  const last = hasMore ? list.at(-1) : undefined
  const heard = received.toReversed().map((one) => known.get(one.id) ?? one)
  return dedupeNotifications([...heard, ...list])
    .filter((one) => !last || !isNewer(last, one))
    .toSorted((one, other) => Number(isNewer(other, one)) - Number(isNewer(one, other)))
}

/** Nothing, where the answer is lost. */
const answered = <Answer extends object>(request: Promise<Answer>): Promise<Partial<Answer>> =>
  Promise.race([request, wait(LONGEST_SILENCE_MS).then(() => ({}))])

/** Runs one at a time. Asked again meanwhile, it runs once more. */
function oneAtATime(work: () => Promise<void>): () => Promise<void> {
  let running: Promise<void> | null = null
  let isWanted = false
  const run = async () => {
    try {
      while (isWanted) {
        isWanted = false
        await work()
      }
    } finally {
      running = null
    }
  }
  return () => {
    isWanted = true
    return (running ??= run())
  }
}

export class InboxFeed {
  readonly #link = new InboxLink<InboxClient>(() => this.open())
  #hasLookedFurther = false
  /** Of the latest answer. What came live above it may have left a gap. */
  #newestRead: string | undefined
  #received: InboxNotification[] = []
  #burst: ReturnType<typeof setTimeout> | undefined
  /** What changes while a list is on its way: the answer may not know it yet. */
  readonly #awaited = new Set<Change[]>()

  constructor(
    private readonly openClient: () => InboxClient,
    /** The service doesn't know the user any longer: the workspace has to introduce them again. */
    private readonly onRefused: () => void = () => {},
  ) {}

  open(): void {
    const client = this.openClient()
    const refresh = oneAtATime(() => this.#refresh(client))
    const recount = oneAtATime(async () => {
      const { data } = await answered(client.notifications.count({ read: false }))
      if (!data || this.#link.client !== client || data.count === useInboxStore.getState().unreadCount) return
      // Something was read or came elsewhere.
      useInboxStore.setState({ unreadCount: data.count })
      void refresh()
    })
    const onSession = (error: unknown) => {
      if (!error) {
        void refresh()
        return
      }
      console.error('[novu] the inbox could not be opened', error)
      if (useInboxStore.getState().status === 'loading') useInboxStore.setState({ status: 'off' })
      if (isRefused(error)) this.onRefused()
    }
    // A failure doesn't say whether the session has ended; a count does.
    const onSocket = (error: unknown) => void (error ? recount() : refresh())
    this.#link.follow(client, { onSession, onSocket }, [
      client.on('notifications.notification_received', ({ result }) => {
        this.#received.push(toRecord(result))
        if (this.#burst === undefined) this.#takeReceived(recount)
      }),
      client.on('notifications.unread_count_changed', () => void recount()),
    ])
    useInboxStore.setState({
      client,
      refresh: () => void refresh(),
      fetchMore: oneAtATime(() => this.#fetchMore(client)),
      read: (id) => this.#read(client, id),
      readAll: () => this.#readAll(client),
    })
  }

  /** Leaves nothing of this user behind. */
  close(): void {
    this.#link.close()
    clearTimeout(this.#burst)
    this.#burst = undefined
    this.#received = []
    useInboxStore.setState(useInboxStore.getInitialState(), true)
  }

  #apply(change: Change) {
    for (const changes of this.#awaited) changes.push(change)
    useInboxStore.setState(({ notifications, hasMore }) => ({
      notifications: change(notifications, hasMore),
    }))
  }

  #markRead(isMeant: (id: string) => boolean) {
    const change: Change = (list) =>
      list.map((one) => (one.isRead || !isMeant(one.id) ? one : { ...one, isRead: true }))
    this.#apply(change)
    useInboxStore.setState(({ olderCandidates }) => ({ olderCandidates: change(olderCandidates, true) }))
  }

  /** The first of a burst at once, the others soon. */
  #takeReceived(recount: () => Promise<void>) {
    this.#burst = undefined
    const received = dedupeNotifications(this.#received.splice(0))
    if (received.length === 0) return
    this.#burst = setTimeout(() => this.#takeReceived(recount), BURST_MS)
    const known = new Set(useInboxStore.getState().notifications.map(({ id }) => id))
    const unread = received.filter(({ id, isRead }) => !isRead && !known.has(id)).length
    this.#apply((list, hasMore) => withNew(list, received, hasMore))
    useInboxStore.setState(({ unreadCount }) => ({ unreadCount: unreadCount + unread }))
    void recount()
  }

  /**
   * Asks for a page; answers nothing when it failed, or when this client has been given up. `settle` makes up a list
   * for what has changed until then.
   */
  async #list(client: InboxClient, after?: string) {
    const changes: Change[] = []
    this.#awaited.add(changes)
    const settle = (list: List, hasMore: boolean) => {
      this.#awaited.delete(changes)
      return changes.reduce((now, change) => change(now, hasMore), list)
    }
    const { data } = await answered(client.notifications.list({ limit: PAGE, ...(after && { after }) }))
    if (data && this.#link.client === client)
      return { hasMore: data.hasMore, page: data.notifications.map(toRecord), settle }
    this.#awaited.delete(changes)
    return null
  }

  async #refresh(client: InboxClient) {
    const [answer, { data }] = await Promise.all([
      this.#list(client),
      answered(client.notifications.count({ read: false })),
    ])
    if (this.#link.client !== client) return
    if (!answer) {
      const { status, refresh } = useInboxStore.getState()
      if (status === 'loading') useInboxStore.setState({ status: 'off' })
      // The session and the socket may be well all the time, and would ask for nothing.
      this.#link.tryLater(refresh)
      return
    }
    this.#link.failures = 0
    const { notifications: known, hasMore: hadMore, unreadCount } = useInboxStore.getState()
    const { page } = answer
    const last = page.at(-1)
    // Older pages stay, where they still follow on the latest one.
    const isJoined = page.some(({ id }) => id === this.#newestRead)
    const older = answer.hasMore && last && isJoined ? known.filter((one) => !isNewer(one, last)) : []
    const all = dedupeNotifications([...page, ...older])
    const hasMore = all.length > page.length ? hadMore : answer.hasMore
    this.#newestRead = page[0]?.id
    useInboxStore.setState({
      status: 'ready',
      notifications: keepKnown(answer.settle(all, hasMore), known),
      hasMore,
      unreadCount: data?.count ?? unreadCount,
    })
    // The page doesn't join on to what was known: anything may stand below it.
    if (!isJoined) this.#hasLookedFurther = false
    if (answer.hasMore && !this.#hasLookedFurther) void this.#lookFurther(client, last?.id)
  }

  /** Whoever comes back after a while may have been waited for all the time. */
  async #lookFurther(client: InboxClient, last: string | undefined) {
    this.#hasLookedFurther = true
    const found: InboxNotification[] = []
    for (let pages = 0, after = last; after && pages < MOST_OLDER_PAGES; pages++) {
      const answer = await this.#list(client, after)
      if (!answer) {
        this.#hasLookedFurther = false
        return
      }
      found.push(...answer.settle(answer.page, true).filter(isActionCandidate))
      after = answer.hasMore ? answer.page.at(-1)?.id : undefined
    }
    useInboxStore.setState({ olderCandidates: dedupeNotifications(found) })
  }

  async #fetchMore(client: InboxClient) {
    const last = useInboxStore.getState().notifications.at(-1)
    const answer = last && (await this.#list(client, last.id))
    const { notifications } = useInboxStore.getState()
    if (answer === null && this.#link.client === client) throw new Error("Their service didn't answer.")
    if (!answer) return
    const older = answer.settle(answer.page, answer.hasMore)
    if (notifications.at(-1)?.id !== last.id) return
    useInboxStore.setState({
      notifications: dedupeNotifications([...notifications, ...older]),
      hasMore: answer.hasMore,
    })
  }

  async #read(client: InboxClient, id: string) {
    const { error } = await client.notifications.read({ notificationId: id })
    if (error) throw error
    if (this.#link.client !== client) return
    const isUnread = knownNotifications(useInboxStore.getState()).some((one) => one.id === id && !one.isRead)
    this.#markRead((one) => one === id)
    if (isUnread) useInboxStore.setState(({ unreadCount }) => ({ unreadCount: Math.max(0, unreadCount - 1) }))
  }

  async #readAll(client: InboxClient) {
    const known = new Set(knownNotifications(useInboxStore.getState()).map(({ id }) => id))
    const { error } = await client.notifications.readAll()
    if (error) throw error
    if (this.#link.client !== client) return
    this.#markRead((id) => known.has(id))
    useInboxStore.getState().refresh()
  }
}
