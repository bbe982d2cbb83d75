/*
 * Runs the realtime hub and the practice levers against a started workspace, with real sockets and
 * HTTP calls. Each test signs people in, opens their sockets and then waits for frames by type, so
 * the order of the awaits is part of what is tested. The tests cover delivery and unread counts,
 * who is kept out of a conversation, and the faults that can be switched on.
 */
import { expect, test } from 'vitest'

import { startWorkspace } from './testing'

const YARA = 'yara@northwind.example'
const MINA = 'mina@northwind.example'

test('what one window writes the other sees, and reading it clears the count', async () => {
  const { call, signIn, listen, world } = await startWorkspace()
  const [yara, mina] = [await signIn(YARA), await signIn(MINA)]
  const [yaras, minas] = [await listen(yara), await listen(mina)]
  const launch = [...world.conversations.values()].find(({ title }) => title === 'launch')!
  const unread = async () =>
    (await call('/api/unread', mina)).body.find((one: { thread_key: string }) => one.thread_key === launch.id)
      .unread_count

  // Presence and activity go to sockets on the company channel only, so Mina has to subscribe
  // before Yara writes.
  minas.send({ type: 'subscribe', channel: 'company' })
  expect((await minas.next('online_users')).user_ids).toEqual(
    expect.arrayContaining([yara.userId, mina.userId]),
  )
  yaras.send({ type: 'subscribe', channel: 'chat', session_id: launch.session_id })
  await yaras.next('subscribed')
  yaras.send({ type: 'message', session_id: launch.session_id, content: 'Who writes the post?' })

  const echo = await yaras.next('message')
  expect(echo.data).toMatchObject({ role: 'user', sender_user_id: yara.userId, status: 'done' })
  const activity = await minas.next('thread_activity')
  // The ids tie the activity to the very message that was echoed to Yara, although Mina has not
  // opened the conversation.
  expect(activity).toMatchObject({ thread_key: launch.id, message_id: echo.data.id })
  expect(await unread()).toBe(1)
  minas.send({ type: 'mark_read', thread_key: launch.id })
  expect((await minas.next('thread_read')).user_id).toBe(mina.userId)
  expect(await unread()).toBe(0)

  yaras.socket.close()
  expect(await minas.next('user_presence')).toMatchObject({ user_id: yara.userId, online: false })
})

test('nobody hears of a conversation that is not theirs', async () => {
  const { signIn, listen, world } = await startWorkspace()
  const jonas = await listen(await signIn('jonas@northwind.example'))
  const finance = [...world.conversations.values()].find(({ title }) => title === 'finance')!
  jonas.send({ type: 'subscribe', channel: 'company' })
  await jonas.next('subscribed')
  jonas.send({ type: 'subscribe', channel: 'chat', session_id: finance.session_id })
  expect(await jonas.next('error')).toMatchObject({ channel: 'chat', session_id: finance.session_id })

  const mina = await listen(await signIn(MINA))
  mina.send({ type: 'subscribe', channel: 'chat', session_id: finance.session_id })
  mina.send({ type: 'message', session_id: finance.session_id, content: 'Only for us' })
  await mina.next('message')
  // Frames reach a socket in the order they were sent. Once the pong is here, an activity sent to
  // Jonas earlier would have arrived too, so its absence proves something.
  jonas.send({ type: 'ping' })
  await jonas.next('pong')
  expect(jonas.frames.some(({ type }) => type === 'thread_activity')).toBe(false)
})

test('the levers expire tokens, order answers, silence and drop sockets', async () => {
  const { call, signIn, listen, world } = await startWorkspace()
  const yara = await signIn(YARA)
  const socket = await listen(yara)
  await call('/practice/next-calls', {}, { path: '/unread', status: 503, times: 2 })
  // The calls are awaited one after the other, so the first two use up the order and the third
  // gets through.
  const statuses = [
    await call('/api/unread', yara),
    await call('/api/unread', yara),
    await call('/api/unread', yara),
  ]
  expect(statuses.map(({ status }) => status)).toEqual([503, 503, 200])

  await call('/practice/silence-sockets', {}, { silent: true })
  socket.send({ type: 'ping' })
  await call('/practice/silence-sockets', {}, { silent: false })
  // Reaches the socket without any subscription, because frames to a user need no channel.
  world.announce.toUser(yara.companyId, yara.userId, { type: 'run_updated' })
  await socket.next('run_updated')
  // No pong may turn up: what comes in during the silence is dropped, not answered later.
  expect(socket.frames).toEqual([])

  // Listens before the sockets are dropped, or the event could be missed.
  const closed = new Promise((resolve) => socket.socket.once('close', resolve))
  await call('/practice/drop-sockets', {}, {})
  await closed
  await call('/practice/expire-tokens', {}, { email: YARA })
  expect((await call('/api/unread', yara)).status).toBe(401)
  // Expiring the tokens spares the refresh token, so the session can be renewed.
  const refreshed = await call('/api/auth/refresh', {}, { refresh_token: yara.refreshToken })
  expect(refreshed.status).toBe(200)

  expect((await call('/practice/')).body).toHaveProperty('POST /practice/next-calls')
  expect((await call('/practice/next-calls', {}, {})).status).toBe(400)
  // The same kind of request with a page's Origin header is turned away.
  const fromPage = await fetch(`${(await startWorkspace()).url}/practice/calls`, {
    headers: { Origin: 'http://localhost:3001' },
  })
  expect(fromPage.status).toBe(403)
})
