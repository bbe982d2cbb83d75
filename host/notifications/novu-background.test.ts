/*
 * Plays the background inbox against a scripted service, to check which notifications reach the
 * system and which count reaches the badge. start() builds the background with an openClient that
 * hands out a new PlayedInbox for every connection. Tests send events with tell or receive, and
 * release held answers with answer(), so they decide what arrives first. Most of the cases turn on
 * that order: events before the baseline, answers after a stop, counts overtaken by events.
 */
import { expect, onTestFinished, test, vi } from 'vitest'

import type { BackgroundInboxSession } from '../bridge'
import { createNovuBackground } from './novu-background'
import { testHost } from '../testing'

interface Item {
  id: string
  subject?: string
  body?: string
  isRead?: boolean
  createdAt: string
}

/**
 * Only the order of the minutes matters: an item at minute 1 is older than a baseline that begins
 * at minute 10.
 */
const item = (id: string, minute: number): Item => ({
  id,
  subject: id,
  createdAt: new Date(2027, 0, 1, 9, minute).toISOString(),
})

/** An inbox service whose answers come when the test says so. */
class PlayedInbox {
  readonly waiting: (() => void)[] = []
  /**
   * One listener for each name. Unsubscribing removes it, so tell() does nothing once the link has
   * been closed.
   */
  readonly listeners = new Map<string, (event: object) => void>()
  isOpen = true
  list: Item[] = []
  unread = 0
  isFailing = false

  readonly client = {
    on: (name: string, listener: (event: object) => void) => {
      this.listeners.set(name, listener)
      return () => this.listeners.delete(name)
    },
    notifications: {
      list: () => this.later(() => ({ data: { notifications: [...this.list] } })),
      count: () => this.later(() => ({ data: { count: this.unread } })),
      readAll: async () => ({ error: this.isOpen ? undefined : new Error('offline') }),
    },
    socket: {
      disconnect: async () => (this.isOpen = false),
      connect: async () => (this.isOpen = true),
    },
  }

  private later = <Answer>(answer: () => Answer) => {
    // The answer is fixed when the question is asked, not when it is released. A test must
    // therefore change list, unread or isFailing before the event that causes the question.
    const answered = this.isFailing ? ({ error: new Error('Out of order') } as Answer) : answer()
    return new Promise<Answer>((resolve) => this.waiting.push(() => resolve(answered)))
  }

  tell = (name: string, event: object) => this.listeners.get(name)?.(event)
  receive = (notification: Item) => this.tell('notifications.notification_received', { result: notification })
  /** The answers that the host waits for arrive. */
  async answer() {
    // Takes out what is waiting now; questions that these answers lead to wait for the next call.
    // The timer after it lets the promise continuations run before the test looks.
    for (const resolve of this.waiting.splice(0)) resolve()
    await new Promise((done) => setTimeout(done))
  }
}

const session: BackgroundInboxSession = {
  applicationIdentifier: 'app',
  subscriberId: 'ann',
  subscriberHash: 'hash',
  apiUrl: 'http://inbox.example',
  socketUrl: 'http://inbox.example',
  workspaceName: 'Northwind',
}

async function start(platform: 'linux' | 'darwin' = 'linux') {
  const { runtime } = await testHost({ facts: { platform } })
  const opened: PlayedInbox[] = []
  const counts: number[] = []
  const clicked: string[] = []
  const facts = { isWindowVisible: false, isDesktopEnabled: true }
  const background = createNovuBackground({
    runtime,
    onUnreadCount: (count) => counts.push(count),
    onNotificationClick: (id) => clicked.push(id),
    getIcon: () => runtime.createImage('icon.png'),
    isWindowVisible: () => facts.isWindowVisible,
    isDesktopEnabled: () => facts.isDesktopEnabled,
    openClient: async () => {
      const inbox = new PlayedInbox()
      inbox.list = [item('old', 10)]
      inbox.unread = 1
      opened.push(inbox)
      return inbox.client as never
    },
  })
  const begin = async () => {
    background.start(session)
    // The client is opened asynchronously, so this waits until the host has asked its first
    // question; by then the listeners are in place too.
    await vi.waitFor(() => expect(opened.at(-1)?.waiting.length).toBeGreaterThan(0))
    return opened.at(-1)!
  }
  // Outside macOS the subject is the first line of the body, and item() uses the id as subject, so
  // this yields ids.
  const shown = () => runtime.notifications.map(({ options }) => options.body.split('\n')[0])
  return { runtime, background, begin, opened, counts, clicked, facts, shown }
}

test('what was there before is never shown, and each thing that comes is shown once', async () => {
  const { runtime, begin, clicked, shown } = await start()
  const inbox = await begin()
  // Both events come before the baseline and are queued. The first list then marks "old" as seen,
  // so of the two only "early" is shown when the queue is worked off.
  inbox.receive(item('early', 11))
  inbox.receive(item('old', 10))
  expect(shown()).toEqual([])
  await inbox.answer()
  expect(shown()).toEqual(['early'])

  // The socket was away. What came meanwhile isn't sent again, and a deleted item lets an ancient one into the list.
  inbox.list = [item('missed', 13), item('', 12), item('early', 11), item('ancient', 1)]
  // A connected socket makes the host ask again. "missed" at minute 13 is new, whereas "ancient"
  // at minute 1 lies before the baseline's beginning at minute 10 and is dropped although its id
  // was never seen.
  inbox.tell('socket.connect.resolved', {})
  await inbox.answer()
  expect(shown()).toEqual(['early', 'missed'])
  inbox.receive(item('missed', 13))
  expect(shown()).toEqual(['early', 'missed'])
  expect(runtime.notifications[0]?.options).toMatchObject({
    title: 'Northwind',
    body: 'early\nNew notification',
  })
  runtime.notifications[0]?.emit('click')
  expect(clicked).toEqual(['early'])
})

test('the pages show what comes while they are on screen, and the switch holds for what came while it was off', async () => {
  const { begin, facts, shown } = await start()
  const inbox = await begin()
  await inbox.answer()
  facts.isWindowVisible = true
  inbox.receive(item('seen', 11))
  facts.isWindowVisible = false
  facts.isDesktopEnabled = false
  inbox.receive(item('muted', 12))
  facts.isDesktopEnabled = true
  // "seen" and "muted" were noted as seen when they first came, before visibility and the switch
  // were looked at, so sending them again shows nothing.
  for (const id of ['seen', 'muted', 'new']) inbox.receive(item(id, 13))
  expect(shown()).toEqual(['new'])
})

test('after a sign-out or a switch, nothing of the former inbox comes through', async () => {
  const { background, begin, runtime, counts, shown } = await start()
  const former = await begin()
  await former.answer()
  former.receive(item('one', 11))
  expect(background.getUnreadCount()).toBe(1)
  // Leaves a list and a count unanswered when stop() comes. Their answers arrive below, but the
  // link no longer holds that client, so they are dropped.
  former.tell('socket.connect.resolved', {})
  background.stop()
  expect([former.isOpen, runtime.notifications[0]?.closed, counts.at(-1)]).toEqual([false, true, 0])
  await former.answer()
  former.receive(item('two', 12))
  expect([counts.at(-1), shown()]).toEqual([0, ['one']])

  const next = await begin()
  // The next baseline has not been read yet, whatever the former one answers.
  next.receive(item('old', 10))
  await next.answer()
  expect([counts.at(-1), shown()]).toEqual([1, ['one']])
})

test('the badge follows the latest word', async () => {
  const { begin, counts } = await start()
  const inbox = await begin()
  // The first count is still waiting and would answer 1. The event raises the number of countings,
  // which makes that answer outdated, and 5 stays.
  inbox.tell('notifications.unread_count_changed', { result: { total: 5 } })
  await inbox.answer()
  expect(counts.at(-1)).toBe(5)
})

test('an ended session goes on with a new client, and keeps in mind what was shown', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const { background, opened, shown } = await start()
  background.start(session)
  await vi.waitFor(() => expect(opened).toHaveLength(1))
  // answer() would hang here, as its setTimeout is faked; setImmediate is still real.
  const settle = async (inbox: PlayedInbox) => {
    for (const resolve of inbox.waiting.splice(0)) resolve()
    await new Promise((done) => setImmediate(done))
  }
  await settle(opened[0]!)
  opened[0]!.receive(item('shown', 11))
  // A 401 closes the link and plans a new client. The baseline has set failures back to 0, so the
  // wait is the shortest one, 2000 ms.
  opened[0]!.tell('notifications.count.resolved', { error: { status: 401 } })
  await vi.advanceTimersByTimeAsync(2000)
  vi.useRealTimers()
  await vi.waitFor(() => expect(opened).toHaveLength(2))
  // The seen ids and the baseline belong to the session, not to the client. The second client's
  // list therefore brings only "meanwhile" as news.
  opened[1]!.list = [item('meanwhile', 12), item('shown', 11), item('old', 10)]
  opened[1]!.tell('socket.connect.resolved', {})
  await settle(opened[1]!)
  expect([opened[0]!.isOpen, shown()]).toEqual([false, ['shown', 'meanwhile']])
})

test('what the service could not answer is asked again', async () => {
  const { begin, counts } = await start()
  const inbox = await begin()
  await inbox.answer()
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const settle = async () => {
    for (const resolve of inbox.waiting.splice(0)) resolve()
    await new Promise((done) => setImmediate(done))
  }
  inbox.isFailing = true
  inbox.tell('socket.connect.resolved', {})
  await settle()
  Object.assign(inbox, { isFailing: false, unread: 3 })
  // The failed list and the failed count plan retries after 2 and 4 seconds, well within this
  // minute. Once they are answered, no timer may be left.
  await vi.advanceTimersByTimeAsync(60_000)
  await settle()
  expect([counts.at(-1), vi.getTimerCount()]).toEqual([3, 0])
})

test('a socket that stays away after a goodbye is opened again, and what was read meanwhile is no news', async () => {
  const { begin, shown } = await start()
  const inbox = await begin()
  await inbox.answer()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  inbox.isOpen = false
  inbox.tell('socket.disconnect.resolved', {})
  // The connection comes back before the 5 seconds are over and cancels the reopening, so isOpen
  // keeps the false that the test gave it. The second goodbye has no such answer, and the socket
  // is opened again.
  inbox.tell('socket.connect.resolved', {})
  await vi.advanceTimersByTimeAsync(60_000)
  expect(inbox.isOpen).toBe(false)
  inbox.tell('socket.disconnect.resolved', {})
  await vi.advanceTimersByTimeAsync(60_000)
  expect(inbox.isOpen).toBe(true)
  vi.useRealTimers()
  inbox.list = [item('missed', 13), { ...item('read', 12), isRead: true }, item('old', 10)]
  inbox.tell('socket.connect.resolved', {})
  await inbox.answer()
  expect(shown()).toEqual(['missed'])
})

test('without a whole session, no client is opened', async () => {
  const { background, opened, counts } = await start()
  for (const name of ['applicationIdentifier', 'subscriberId', 'subscriberHash', 'apiUrl', 'socketUrl'])
    background.start({ ...session, [name]: '' })
  await new Promise((done) => setTimeout(done))
  // The 0 comes from start() itself, which stops the former session before it checks the new one.
  expect([opened, counts.at(-1)]).toEqual([[], 0])
})

test('macOS has a line of its own for the thread', async () => {
  const { runtime, begin } = await start('darwin')
  const inbox = await begin()
  await inbox.answer()
  inbox.receive(item('Thread title', 11))
  expect(runtime.notifications[0]?.options).toMatchObject({
    subtitle: 'Thread title',
    body: 'New notification',
  })
})
