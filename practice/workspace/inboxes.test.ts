/*
 * Runs the real Novu client against a workspace started for each test and checks what one person's
 * inbox shows while another person writes. Both tests sign two people in, open Yara's inbox with
 * the subscriber details that the session call returns, and let Mina post through the chat socket.
 * The first follows a mention from the live event to the listed notification, its details and its
 * read mark. The second turns one kind of message off and expects the inbox to stay as long as it
 * was.
 */
import { Novu } from '@novu/js'
import { expect, it, onTestFinished } from 'vitest'

import { startWorkspace } from './testing'
import type { Person } from './testing'

type Workspace = Awaited<ReturnType<typeof startWorkspace>>

/** The inbox client, opened as the pages and the desktop host open it. */
async function openInbox({ url, call }: Workspace, person: Person) {
  const { body } = await call('/api/notifications/session', person)
  const client = new Novu({
    applicationIdentifier: 'Qw7pLrz3NcYb',
    subscriberId: body.subscriber_id,
    subscriberHash: body.subscriber_hash,
    apiUrl: `${url}/api/inbox`,
    socketUrl: url,
    socketOptions: { socketType: 'self-hosted' },
    useCache: false,
  })
  // Registered as soon as the client exists, so its socket is closed when the test ends, whether
  // it passes or fails.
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
  // Mina writes after this point, because an event sent before the socket has connected might not
  // reach the listener.
  await new Promise<void>((resolve) => void client.on('socket.connect.resolved', () => resolve()))

  const { body: topics } = await workspace.call('/api/topics', mina)
  const launch = topics.find(({ title }: { title: string }) => title === 'launch')
  const page = await workspace.listen(mina)
  page.send({ type: 'subscribe', channel: 'chat', session_id: launch.session_id })
  await page.next('subscribed')
  const content = `<<user:${yara.userId}>> Ready?`
  page.send({ type: 'message', channel: 'chat', session_id: launch.session_id, content })
  // The event arrives in its own time, so the list is polled until it holds this one kind.
  await expect.poll(() => heard).toEqual(['topic_mention'])

  const [newest] = await list()
  const detailsOf = (person: Person) =>
    workspace.call(`/api/notifications/${newest!.transactionId}`, person).then(({ body }) => body)
  expect(await detailsOf(yara)).toMatchObject({ kind: 'message', payload: { content_preview: content } })
  // The same transaction id gives Mina, who wrote the message, an error instead of the details.
  expect(await detailsOf(mina)).toEqual({ error: 'There is no such notification.' })
  await newest!.read()
  expect((await list())[0]).toMatchObject({ id: newest!.id, isRead: true })
})

it('leaves out what people have turned off', async () => {
  const workspace = await startWorkspace()
  const mina = await workspace.signIn('mina@northwind.example')
  const yara = await workspace.signIn('yara@northwind.example')
  const { client, list } = await openInbox(workspace, yara)
  const before = (await list()).length
  const preferences = (await client.preferences.list()).data!
  const messages = preferences.find(({ workflow }) => workflow?.identifier === 'thread-message')
  await messages!.update({ channels: { in_app: false } })
  const { body: dms } = await workspace.call('/api/dms', mina)
  const dm = dms.find((one: { display_name: string }) => one.display_name === 'Yara Olsen')
  const page = await workspace.listen(mina)
  page.send({ type: 'subscribe', channel: 'chat', session_id: dm.session_id })
  page.send({ type: 'message', channel: 'chat', session_id: dm.session_id, content: 'Tuesday?' })
  // Mina's own page receiving the message shows that the post went through; listing earlier could
  // pass merely because nothing had happened yet.
  await page.next('message')
  expect(await list()).toHaveLength(before)
})
