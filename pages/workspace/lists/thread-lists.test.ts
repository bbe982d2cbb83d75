/*
 * Checks how thread lists take in slow answers: each test changes the lists by hand, settles reads
 * at chosen moments, then compares what is listed. The helper holds an answer back, so changes can
 * be placed before or after it, and two reads can finish in reverse order.
 */
import { expect, test } from 'vitest'
import type { AgentThread } from '@/core/records'
import { ThreadLists, type Threads } from './thread-lists'

const thread = (id: string, title = id) => ({ id, title }) as AgentThread
/**
 * Puts the thread first without looking for a duplicate, so redoing it on an answer that has the
 * thread would list it twice.
 */
const add = (id: string) => (threads: Threads) => [thread(id), ...threads]
const remove = (id: string) => (threads: Threads) => threads.filter((one) => one.id !== id)
const ids = (threads: Threads) => threads.map(({ id }) => id).join()

/** A read whose answer comes when the test says so. */
function slowRead(lists: ThreadLists) {
  let answer: (threads: ReadonlyMap<string, Threads> | null) => void
  // The request runs at once, within this call, so `answer` is set before the helper returns.
  const done = lists.read(() => new Promise((resolve) => (answer = resolve)))
  return async (threads: Record<string, Threads> | null) => {
    answer(threads && new Map(Object.entries(threads)))
    await done
  }
}

test('what happens while an answer is on its way outlives the answer', async () => {
  const lists = new ThreadLists()
  const early = slowRead(lists)
  lists.change('A', add('new'))
  const late = slowRead(lists)
  lists.change('A', remove('old'))
  await late({ A: [thread('new'), thread('old')] })
  expect(ids(lists.of('A'))).toBe('new')
  // The early read saw both changes: "old,other" becomes "new,old,other", then "new,other".
  await early({ A: [thread('old'), thread('other')], B: [thread('b')] })
  expect([ids(lists.of('A')), ids(lists.of('B'))]).toEqual(['new,other', 'b'])
})

test('a thread that is renamed while its list is first being read has its new name', async () => {
  const lists = new ThreadLists()
  const first = slowRead(lists)
  // No list holds "a" yet, so the change is kept without a project and later runs on both answered
  // lists.
  lists.changeThread('a', (threads) => threads.map((one) => (one.id === 'a' ? thread('a', 'new') : one)))
  await first({ A: [thread('b')], B: [thread('a')] })
  expect([lists.of('A'), lists.of('B')]).toEqual([[thread('b')], [thread('a', 'new')]])
})

test('an unwanted or failed read changes nothing, also not for the next one', async () => {
  const lists = new ThreadLists()
  lists.change('A', add('a'))
  await slowRead(lists)(null)
  await expect(lists.read(() => Promise.reject(new Error('503')))).rejects.toThrow('503')
  expect(ids(lists.of('A'))).toBe('a')
  await slowRead(lists)({ A: [] })
  expect(ids(lists.of('A'))).toBe('')
})

test('it is known which project a thread is in, also when it moves', () => {
  const lists = new ThreadLists()
  lists.change('A', add('a'))
  lists.change('B', add('a'))
  // "a" was listed under B last, so taking it from A must leave its entry for B.
  lists.change('A', remove('a'))
  expect(lists.projectOf('a')).toBe('B')
  lists.keepOnly(['A'])
  expect([lists.projectOf('a'), lists.store.all()]).toEqual([undefined, { A: [] }])
})
