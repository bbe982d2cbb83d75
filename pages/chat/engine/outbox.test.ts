// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { uuid } from './message/testing'
import { Outbox } from './outbox'
import { userRow } from './outgoing-messages'
import { findCopies, mayBeCopy } from './rows/written-messages'
import { openOutbox } from './testing'

test('the second of two equal messages waits until this window has read what another one has seen arrive', async () => {
  const outbox = openOutbox('unsent')
  for (const id of ['first', 'second']) {
    const row = userRow({ workerId: 'main' }, { id, text: 'ok', status: 'done' })
    outbox.add(row, { type: 'message', content: 'ok', request_id: id })
  }
  const take = () => outbox.take(1, true).map((frame) => frame.request_id)
  // The outbox sends only once it holds the lock for its own id, hence the wait. Then 'second'
  // ends the round, as its letters are under way already.
  await vi.waitFor(() => expect(take()).toEqual(['first']))
  localStorage.removeItem('unsent:first')
  // A browser raises this event only in other windows, so the test does it here. The outbox drops
  // 'first' but keeps its letters as unseen, which still hold 'second' back.
  dispatchEvent(new StorageEvent('storage', { key: 'unsent:first' }))
  expect(take()).toEqual([])
  outbox.noteRead()
  expect(take()).toEqual(['second'])
})

test('the second of two equal messages waits for the first also where another window sends that', async () => {
  const [one, other] = [openOutbox('both'), openOutbox('both')] as const
  const write = (outbox: Outbox, id: string, content: string) => {
    const row = userRow({ workerId: 'main' }, { id, text: content, status: 'done' })
    outbox.add(row, { type: 'message', content, request_id: id })
    dispatchEvent(new StorageEvent('storage', { key: `both:${id}` }))
  }
  write(one, 'first', 'ok')
  write(other, 'another', 'Look')
  write(other, 'second', 'ok')
  const sent = (outbox: Outbox) => outbox.take(1, true).map((frame) => frame.request_id)
  // 'first' belongs to the other outbox and is passed over, but its letters count: 'Look' goes
  // out, and 'second' ends the round.
  await vi.waitFor(() => expect(sent(other)).toEqual(['another']))
  expect(sent(one)).toEqual(['first'])
  expect(sent(other)).toEqual([])
  other.delete('first')
  expect(sent(other)).toEqual(['second'])
})

test('a window holds back nothing that another one writes, once it shows something else', async () => {
  const key = 'elsewhere'
  const elsewhere = new Outbox(key)
  // Follows and leaves at once. Without an attendant it never asks to send for the writer's id.
  elsewhere.attend(() => {})()
  const writer = openOutbox(key)
  const row = userRow({ workerId: 'main' }, { text: 'ok', status: 'done' })
  // Before its line is back, and so before it can send.
  writer.add(row, { type: 'message', content: 'ok', request_id: 'late' })
  dispatchEvent(new StorageEvent('storage', { key: `${key}:${row.id}` }))
  await vi.waitFor(() => expect(writer.take(1, true)).toHaveLength(1))
  expect(elsewhere.take(1, true)).toEqual([])
})

test('a message that was there is no copy of a later one, whatever time it takes when the agent begins', async () => {
  const outbox = openOutbox(null)
  const typed = userRow({ workerId: 'main' }, { text: 'ok', status: 'processing' })
  const there = { ...typed, id: uuid(1), clientId: undefined }
  // The user's clock, by which it has begun here, is two hours behind the service's.
  const serviceTime = Date.now() + 7_200_000
  // Sending will note the ids seen and a time ten minutes before the service's, here 1 h 50 min
  // ahead of the user's clock.
  outbox.see([there], serviceTime)
  outbox.add(typed, { type: 'message', content: 'ok', request_id: 'again' })
  await vi.waitFor(() => expect(outbox.take(1, true)).toHaveLength(1))
  const isFound = (id: string) =>
    findCopies([{ ...there, id, timestamp: new Date(serviceTime) }], outbox.all).length > 0
  // Both rows have the same words and time, so only the noted id keeps the first from being taken
  // for a copy.
  expect([uuid(1), uuid(2)].map(isFound)).toEqual([false, true])
})

test('what was there when a message was written is no copy of it, also for a page that sends it without having read', async () => {
  const typed = userRow({ workerId: 'main' }, { text: 'ok', status: 'processing' })
  const there = { ...typed, id: uuid(1), clientId: undefined }
  const writer = openOutbox('closed')
  // With a service time of 0 the bound in time is 0 too and rules nothing out: the seen ids,
  // stored with the message, must do it.
  writer.see([there], 0)
  writer.add(typed, { type: 'message', content: 'ok', request_id: 'again' })
  const key = `closed:${typed.id}`
  const kept = JSON.parse(localStorage.getItem(key)!) as object
  // The writer still stands for its own id in this page. Under an owner that no page stands for,
  // the other outbox may send the message.
  localStorage.setItem(key, JSON.stringify({ ...kept, owner: 'a page that has ended' }))
  const other = openOutbox('closed')
  await vi.waitFor(() => expect(other.take(1, true)).toHaveLength(1))
  expect(findCopies([there], other.all)).toEqual([])
})

test('what is the copy of one message is that of no other, also for a screen that opens later', async () => {
  const outbox = openOutbox(null)
  const write = (content: string) => {
    const row = userRow({ workerId: 'main' }, { text: content, status: 'done' })
    outbox.add(row, { type: 'message', content, request_id: content })
  }
  write('One')
  write('Two')
  // Both must have gone out before the arrival is noted, since only a sent message has a list of
  // ids to add to.
  await vi.waitFor(() => expect(outbox.take(1, true)).toHaveLength(2))
  const [one, two] = [outbox.all[0]!, outbox.all[1]!]
  const copy = { ...one.row, id: uuid(1), clientId: undefined }
  // Different words don't rule it out here: a copy of 'One' passes for one of 'Two' until its id
  // is noted.
  expect(mayBeCopy(two, copy)).toBe(true)
  outbox.noteArrived([[one, copy]])
  expect(mayBeCopy(two, copy)).toBe(false)
  expect(outbox.all).toEqual([two])
})
