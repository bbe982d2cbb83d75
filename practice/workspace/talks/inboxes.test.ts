/*
 * Runs the Novu client and the pages' own feed against a practice workspace in memory, over HTTP
 * and a live socket. Session data from the workspace opens a client; messages sent by one person
 * then have to show up in another's inbox, by a live event or by a new list. Each test starts its
 * own workspace, so counts and preferences don't carry over from one to the next. The feed's state
 * is read from the inbox store, and waits are polls, since events arrive in their own time.
 */
import { Novu } from '@novu/js'
import { expect, it, onTestFinished } from 'vitest'

import { InboxFeed } from '@/notifications/inbox-feed'
import { useInboxStore } from '@/notifications/inbox-store'

import { inboxes } from './inboxes'
import { startWorkspace } from '../testing'
import type { Person } from '../testing'

type Workspace = Awaited<ReturnType<typeof startWorkspace>>

interface Session {
  subscriber_id: string
  subscriber_hash: string
}

/** The inbox client as the pages open it. */
const openClient = ({ url }: Workspace, { subscriber_id, subscriber_hash }: Session) =>
  new Novu({
    applicationIdentifier: 'Qw7pLrz3NcYb',
    subscriberId: subscriber_id,
    subscriberHash: subscriber_hash,
    apiUrl: `${url}/api/inbox`,
    socketUrl: url,
    socketOptions: { socketType: 'self-hosted' },
    useCache: false,
  })

/**
 * Asks the workspace for the person's subscriber id and hash, without which the inbox opens no
 * session. As the client keeps no cache, each call of list shows what the service holds at that
 * moment, up to 50 notifications.
 */
async function openInbox(workspace: Workspace, person: Person) {
  const { body } = await workspace.call('/api/notifications/session', person)
  const client = openClient(workspace, body)
  onTestFinished(() => void client.socket.disconnect())
  const list = async () => (await client.notifications.list({ limit: 50 })).data!.notifications
  return { client, list }
}

it('tells people what happens in their workspace, in their own inbox and as it happens', async () => {
  const workspace = await startWorkspace()
  const [yara, mina] = [
    await workspace.signIn('yara@northwind.example'),
    await workspace.signIn('mina@northwind.example'),
  ]
  const { client, list } = await openInbox(workspace, yara)
  const kinds = async () => (await list()).map(({ body }) => JSON.parse(body ?? '').kind)
  // Compared as sets, because several notifications may be of one kind and their order doesn't
  // matter here.
  expect(new Set(await kinds())).toEqual(
    new Set([
      'approval',
      'integration_access_requested',
      'jam_started',
      'run_completed',
      'thread_message',
      'topic_mention',
    ]),
  )
  const heard: unknown[] = []
  client.on('notifications.notification_received', ({ result }) => heard.push(JSON.parse(result.body).kind))
  // A live event reaches only the sockets that have joined by then, so Mina's message must wait
  // until Yara's is connected.
  await new Promise<void>((resolve) => void client.on('socket.connect.resolved', () => resolve()))

  const { body: topics } = await workspace.call('/api/topics', mina)
  const launch = topics.find(({ title }: { title: string }) => title === 'launch')
  const page = await workspace.listen(mina)
  page.send({ type: 'subscribe', channel: 'chat', session_id: launch.session_id })
  await page.next('subscribed')
  // This is the form in which a message names a person; mentionedIn finds the id between the
  // marks.
  const content = `<<user:${yara.userId}>> Ready?`
  page.send({ type: 'message', channel: 'chat', session_id: launch.session_id, content })
  // Exactly one entry: a mention replaces the ordinary message notification and doesn't come on
  // top of it.
  await expect.poll(() => heard).toEqual(['topic_mention'])

  const [newest] = await list()
  // The transaction id, not the notification's own id, is the key under which the workspace keeps
  // the details.
  const detailsOf = (person: Person) =>
    workspace.call(`/api/notifications/${newest!.transactionId}`, person).then(({ body }) => body)
  expect(await detailsOf(yara)).toMatchObject({ kind: 'message', payload: { content_preview: content } })
  // Somebody else's notification gets the same answer as one that doesn't exist.
  expect(await detailsOf(mina)).toEqual({ error: 'There is no such notification.' })
  await newest!.read()
  expect((await list())[0]).toMatchObject({ id: newest!.id, isRead: true })
})

it('leaves out what people have turned off', async () => {
  const workspace = await startWorkspace()
  const mina = await workspace.signIn('mina@northwind.example')
  const yara = await workspace.signIn('yara@northwind.example')
  const { client, list } = await openInbox(workspace, yara)
  // The list stops at 50, so comparing lengths works only while the inbox holds fewer than that.
  const before = (await list()).length
  const preferences = (await client.preferences.list()).data!
  const messages = preferences.find(({ workflow }) => workflow?.identifier === 'thread-message')
  // Turns off this one workflow. Mentions have a preference of their own and still arrive.
  await messages!.update({ channels: { in_app: false } })
  const { body: dms } = await workspace.call('/api/dms', mina)
  const dm = dms.find((one: { display_name: string }) => one.display_name === 'Yara Olsen')
  const page = await workspace.listen(mina)
  // Waits for a message frame before going on, so that the list isn't asked for while the message
  // is still on its way.
  const say = async (session_id: string, content: string) => {
    page.send({ type: 'subscribe', channel: 'chat', session_id })
    page.send({ type: 'message', channel: 'chat', session_id, content })
    await page.next('message')
  }
  await say(dm.session_id, 'Tuesday?')
  const { body: topics } = await workspace.call('/api/topics', mina)
  const launch = topics.find(({ title }: { title: string }) => title === 'launch')
  const choose = (level: string) =>
    workspace.call(`/api/topics/${launch.id}/notification-prefs`, yara, { level }, 'PUT')
  // With 'none' not even a mention gets through, although the inbox itself would still take it.
  await choose('none')
  await say(launch.session_id, `<<user:${yara.userId}>> Ready?`)
  expect(await list()).toHaveLength(before)
  await choose('mentions')
  await say(launch.session_id, `<<user:${yara.userId}>> Now?`)
  // Of the three messages only the last one counts: the direct message fell to the inbox
  // preference, the first mention to the channel's.
  expect(await list()).toHaveLength(before + 1)
})

it('is followed by the pages through a lost connection and an ended session', async () => {
  const workspace = await startWorkspace()
  const yara = await workspace.signIn('yara@northwind.example')
  const { body } = await workspace.call('/api/notifications/session', yara)
  const service = inboxes(workspace.world)
  const notify = (subject: string) =>
    service.notify(body.subscriber_id, {
      workflow: 'run-completed',
      subject,
      body: {},
      transactionId: subject,
    })
  const feed = new InboxFeed(() => openClient(workspace, body))
  onTestFinished(() => feed.close())
  // Counts distinct ids, so a notification that comes both live and with a list counts once.
  const shown = () => {
    const { notifications, unreadCount } = useInboxStore.getState()
    return {
      newest: notifications[0]?.subject,
      unreadCount,
      ids: new Set(notifications.map(({ id }) => id)).size,
    }
  }
  const failing = { path: '/inbox/v1/inbox/notifications', status: 400, times: 4 }
  await workspace.call('/practice/next-calls', {}, failing)
  // A set keeps the order of first appearance, so it shows the sequence of states without repeats.
  // The subscription has to come before the feed opens, or early changes would be lost.
  const statuses = new Set<string>()
  onTestFinished(useInboxStore.subscribe(({ status }) => void statuses.add(status)))
  feed.open()
  await expect.poll(() => [...statuses]).toEqual(['loading', 'off', 'ready'])
  // Taken once the feed is ready; the counts below all build on these two numbers.
  const { unreadCount, ids } = shown()
  notify('one')
  await expect.poll(shown).toEqual({ newest: 'one', unreadCount: unreadCount + 1, ids: ids + 1 })

  service.dropSockets()
  // Sent right after the drop, so the feed can't rely on a live event to learn of it.
  notify('missed')
  await expect.poll(shown).toEqual({ newest: 'missed', unreadCount: unreadCount + 2, ids: ids + 2 })

  // Sessions end first: open sockets outlive their token, and only the drop makes the client
  // connect again, now with a token that is refused. The subscriber's hash stays valid, so a new
  // session can be opened.
  service.endSessions()
  service.dropSockets()
  notify('later')
  await expect.poll(shown).toEqual({ newest: 'later', unreadCount: unreadCount + 3, ids: ids + 3 })

  // socket.io stays away after a goodbye.
  service.restart(0)
  notify('after a restart')
  await expect.poll(shown).toMatchObject({ newest: 'after a restart', unreadCount: unreadCount + 4 })

  // With the four before, these make 64 more than at the start.
  for (let older = 0; older < 60; older++) notify(`${older}`)
  // How many of them are listed depends on which come before the list does.
  await expect.poll(shown).toMatchObject({ newest: '59', unreadCount: unreadCount + 64 })
  // Opening again starts from the first page, hence exactly 50.
  feed.close()
  feed.open()
  await expect.poll(shown).toMatchObject({ newest: '59', ids: 50 })
  // Matches only a request for a further page, so the first one isn't touched.
  const older = { ...failing, path: `${failing.path}?limit=50&after=`, times: 1 }
  await workspace.call('/practice/next-calls', {}, older)
  await expect(useInboxStore.getState().fetchMore()).rejects.toThrow("didn't answer")
  await useInboxStore.getState().fetchMore()
  // The first page gave 50 and the second the remaining ids + 14, which fit into one page, so
  // nothing is left. The failed attempt before it must not lose or skip any.
  expect([shown().ids, useInboxStore.getState().hasMore]).toEqual([ids + 64, false])

  await useInboxStore.getState().readAll()
  await expect.poll(shown).toMatchObject({ unreadCount: 0 })
  // Read on another device.
  notify('elsewhere')
  await expect.poll(shown).toMatchObject({ newest: 'elsewhere', unreadCount: 1 })
  // Without an id this marks all as read and emits only the new unread count, so the store has to
  // work out from it that its notifications are read.
  service.read(body.subscriber_id)
  await expect.poll(() => useInboxStore.getState().notifications.every(({ isRead }) => isRead)).toBe(true)
  feed.close()
  expect(useInboxStore.getState()).toMatchObject({ status: 'loading', notifications: [], unreadCount: 0 })
})
