/*
 * Runs an `InboxFeed` against a played client and reads the outcome from the real inbox store. A
 * test tells the client's events by name, and answers the counts itself, while lists are answered
 * from the given pages. As a refresh needs both answers, holding back the count lets a test put
 * events in the middle of it. The store is shared by the tests, so each feed is closed at the end,
 * which resets it.
 */
import { describe, expect, it, onTestFinished, vi } from 'vitest'
import { InboxFeed } from './inbox-feed'
import { type InboxClient, useInboxStore } from './inbox-store'

type Answer = { data: { count: number } }

/** The client of a service that has told nothing yet. `count` answers its latest question. */
function play(pages: readonly object[][] = [[]]) {
  // Holds one listener for a name. The feed gets the same client at each opening, so a later
  // listener takes the place of the earlier one.
  const listeners = new Map<string, (event: object) => void>()
  const played = {
    // Replaced with each question. A test that has to answer an earlier one keeps its function
    // before anything asks again.
    count: (_answer: Answer) => {},
    connect: vi.fn(async () => {}),
    tell: (name: string, event: object = {}) => listeners.get(name)!(event),
    receive: (result: object) => played.tell('notifications.notification_received', { result }),
  }
  const client = {
    on: (name: string, listener: (event: object) => void) => {
      listeners.set(name, listener)
      return () => listeners.delete(name)
    },
    notifications: {
      list: async ({ after }: { after?: string }) => {
        // The page after the one that holds `after`: with pages [5, 4], [3, 2], [1], asking after
        // 4 finds page 0 and answers page 1, with more to come. Without `after` it is the first.
        const place = after
          ? pages.findIndex((page) => page.some((one) => 'id' in one && one.id === after)) + 1
          : 0
        return { data: { notifications: pages[place], hasMore: place < pages.length - 1 } }
      },
      count: () => new Promise<Answer>((resolve) => (played.count = resolve)),
    },
    socket: { disconnect: async () => {}, connect: played.connect },
  }
  const feed = new InboxFeed(() => client as unknown as InboxClient)
  onTestFinished(() => feed.close())
  feed.open()
  return Object.assign(played, { feed })
}

const listed = () => useInboxStore.getState().notifications.map(({ id }) => id)

it('keeps what comes between the answers to its two questions', async () => {
  const service = play()
  service.tell('session.initialize.resolved')
  // Kept here, because the notification received below makes the feed count again, which replaces
  // `service.count`.
  const countOfList = service.count
  await Promise.resolve().then(() => {}) // the list has been answered
  service.receive({ id: 'new', isRead: false })
  countOfList({ data: { count: 1 } })
  await expect.poll(() => useInboxStore.getState().status).toBe('ready')
  expect([listed(), useInboxStore.getState().unreadCount]).toEqual([['new'], 1])
})

it('has the newest first, in whatever order and however often the service tells of them, and a burst at once', async () => {
  const service = play()
  const shown = new Set<unknown>()
  // Collects the different arrays, not the updates: a change of the unread count alone leaves the
  // array as it is.
  onTestFinished(useInboxStore.subscribe(({ notifications }) => void shown.add(notifications)))
  for (const minute of [2, 4, 1, 4, 3])
    service.receive({ id: `${minute}`, isRead: false, createdAt: `2027-01-01T09:0${minute}:00Z` })
  await expect.poll(listed).toEqual(['4', '3', '2', '1'])
  // 2 shows at once, and 4, 1, 4, 3 together after the burst: two lists. The repeated 4 counts
  // once, so four are unread.
  expect([shown.size, useInboxStore.getState().unreadCount]).toEqual([2, 4])
})

it('shows at once what comes after it was closed in the middle of a burst, and nothing from before', () => {
  const service = play()
  for (const id of ['first', 'second']) service.receive({ id, isRead: false })
  service.feed.close()
  service.feed.open()
  // This one starts a burst of its own and shows without a wait, so the list is read without
  // polling. Had closing left the old timer's mark or `second` in the queue, it would fail.
  service.receive({ id: 'new', isRead: false })
  expect(listed()).toEqual(['new'])
})

it('has on top of all that came in one moment what was told last', async () => {
  const [third, second, first] = ['3', '2', '1'].map((id) => ({
    id,
    createdAt: '2027-01-01T09:00:00Z',
    isRead: true,
  }))
  const service = play([[third!, second!], [first!]])
  service.tell('socket.connect.resolved')
  const countOfList = service.count
  // Equal times leave the order to what was heard last: 1 shows at once, then 2 and 3 come as one
  // burst and go above it.
  for (const one of [first!, second!, third!]) service.receive(one)
  countOfList({ data: { count: 0 } })
  await expect.poll(listed).toEqual(['3', '2', '1'])
})

describe('leaves no gap', () => {
  const told = (...minutes: number[]) =>
    minutes.map((minute) => ({ id: `${minute}`, createdAt: `2027-01-01T09:0${minute}:00Z`, isRead: true }))
  const refresh = async (service: ReturnType<typeof play>) => {
    service.tell('socket.connect.resolved')
    await Promise.resolve()
    service.count({ data: { count: 0 } })
    // At a second refresh this may hold already from the first, so the test of the gap polls the
    // list as well.
    await expect.poll(() => useInboxStore.getState().hasMore).toBe(true)
  }
  const readAll = async () => {
    while (useInboxStore.getState().hasMore) await useInboxStore.getState().fetchMore()
    return listed()
  }

  it('where something is told late that belongs below the pages that are there', async () => {
    const service = play([told(5, 4), told(3, 2), told(1)])
    await refresh(service)
    // 1 is older than 4, the last one listed, and more is still to be read, so it is left out for
    // now. Listed, it would be where the next page begins, and 3 and 2 would be skipped.
    service.receive(told(1)[0]!)
    expect(await readAll()).toEqual(['5', '4', '3', '2', '1'])
  })

  it('where more than a page came while the socket was away', async () => {
    const pages = [told(2), told(1)]
    const service = play(pages)
    await refresh(service)
    service.receive(told(5)[0]!)
    // The latest page is now [5], without the 2 that headed the previous answer. That 5 is known
    // from a live event proves nothing, so the older ones are dropped and read again page by page.
    pages.unshift(told(5), told(4, 3))
    await refresh(service)
    await expect.poll(listed).toEqual(['5'])
    expect(await readAll()).toEqual(['5', '4', '3', '2', '1'])
  })
})

it('finds below the latest page what may still wait for the user', async () => {
  const told = (id: string, kind: string) => ({ id, body: JSON.stringify({ v: 1, kind }), isRead: false })
  const service = play([
    [told('latest', 'approval')],
    [told('answer', 'run_completed'), told('waits', 'approval')],
    [told('waits too', 'jam_started')],
  ])
  service.tell('session.initialize.resolved')
  await Promise.resolve()
  service.count({ data: { count: 4 } })
  const older = () => useInboxStore.getState().olderCandidates.map(({ id }) => id)
  await expect.poll(older).toEqual(['waits', 'waits too'])
  // What was found further down stays out of the list, so that reading on still begins after
  // `latest`.
  expect(listed()).toEqual(['latest'])
})

it('begins anew where its session is never answered, and goes on where a question is not', async () => {
  // Faked before the feed opens, so that its waits are already on the played clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const service = play([[{ id: 'one', isRead: true }]])
  await vi.advanceTimersByTimeAsync(30_000)
  expect(useInboxStore.getState().status).toBe('off')
  await vi.advanceTimersByTimeAsync(2000)
  service.tell('session.initialize.resolved')
  // The list is answered but the count never is: when its wait is over, the refresh goes on
  // without a number.
  await vi.advanceTimersByTimeAsync(30_000)
  expect([useInboxStore.getState().status, listed()]).toEqual(['ready', ['one']])
})

it.each(['socket.disconnect.resolved', 'socket.connect.resolved'])(
  'connects again where the socket stays away after a %s',
  async (event) => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    onTestFinished(() => void vi.useRealTimers())
    const service = play()
    service.tell(event, { error: new Error('Restarting') })
    service.tell('socket.connect.resolved')
    await vi.advanceTimersByTimeAsync(60_000)
    // The socket came back by itself, so a whole minute passes without a call. The one call
    // expected at the end thus belongs to the second failure, after which no connection is told.
    expect(service.connect).not.toHaveBeenCalled()
    service.tell(event, { error: new Error('Restarting') })
    await vi.advanceTimersByTimeAsync(60_000)
    expect(service.connect).toHaveBeenCalledOnce()
  },
)
