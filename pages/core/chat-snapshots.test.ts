/*
 * Tests both levels of the conversation cache, the page's memory and the IndexedDB store behind
 * it, against a fake database. Each test begins with a new database and a new copy of the module;
 * `restart` renews the module alone, so what it loads afterwards must come from the store. Writes
 * wait for a timer, which is faked: `expectStored` moves the clock and then polls, because the
 * database work goes on after the timer has fired.
 */
import 'fake-indexeddb/auto'
import { IDBFactory } from 'fake-indexeddb'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type * as ChatSnapshots from './chat-snapshots'

let cache: typeof ChatSnapshots

/** The application starts again: what the page knew is gone, what the machine holds is not. */
async function restart() {
  vi.resetModules()
  cache = await import('./chat-snapshots')
}

const snapshot = (length: number, savedAt = 1): ChatSnapshots.ChatSnapshot => ({
  messages: Array.from({ length }, (_, n) => ({ message: `m${n}`, timestamp: new Date(n) })),
  hasMore: false,
  nextBefore: 'cursor',
  contextUsage: { used: 1 },
  savedAt,
})
const save = (key: string, length = 1, savedAt = 1) =>
  cache.saveChatSnapshot(key, snapshot(length, savedAt), snapshot(length, savedAt))
const ended = <Result>(request: IDBRequest<Result>) =>
  new Promise<Result>((resolve, reject) => {
    request.addEventListener('success', () => resolve(request.result))
    request.addEventListener('error', reject)
    // A delete that another connection holds up would otherwise leave the test waiting until it
    // times out.
    request.addEventListener('blocked', reject)
  })

async function storedKeys() {
  const database = await ended(indexedDB.open('orvel-chat-cache', 1))
  const keys = await ended(database.transaction('threads').objectStore('threads').getAllKeys())
  // Left open, this connection would block the `deleteDatabase` of the last test.
  database.close()
  return keys
}

/** Lets the scheduled writes begin, and waits until exactly these conversations are stored. */
async function expectStored(...keys: string[]) {
  await vi.advanceTimersByTimeAsync(1000)
  // `getAllKeys` answers in ascending order, so the expected keys are sorted too, 'K10' before
  // 'K2'.
  await expect.poll(storedKeys, { interval: 1 }).toEqual(keys.sort())
}

beforeEach(async () => {
  globalThis.indexedDB = new IDBFactory()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await restart()
})
afterEach(() => {
  vi.useRealTimers()
})

test('a key needs all its parts, and without one nothing is kept', async () => {
  const parts = { userId: 'U', companyId: 'W', threadKey: 'p/t' }
  expect(cache.chatCacheKey(parts)).toBe('U:W:p/t')
  expect(cache.chatCacheKey({ ...parts, userId: '' })).toBeNull()
  cache.saveChatSnapshot(null, snapshot(1), snapshot(1))
  expect([cache.getCachedChatSnapshot(null), await cache.loadChatSnapshot(null)]).toEqual([
    undefined,
    undefined,
  ])
})

test('the page holds the whole list, the machine its newest hundred messages', async () => {
  save('K', 3)
  save('K', 150)
  expect(cache.getCachedChatSnapshot('K')!.messages).toHaveLength(150)
  await expectStored('K')
  await restart()
  expect(cache.getCachedChatSnapshot('K')).toBeUndefined()
  const loaded = await cache.loadChatSnapshot('K')
  expect(loaded).toMatchObject({ hasMore: true, nextBefore: null, contextUsage: { used: 1 } })
  expect(loaded!.messages).toHaveLength(100)
  // Of m0 to m149 the last hundred stay, so the list begins at m50.
  expect(loaded!.messages[0]).toEqual({ message: 'm50', timestamp: new Date(50) })
  expect(cache.getCachedChatSnapshot('K')).toBe(loaded)
})

test('the machine keeps the fifty newest conversations', async () => {
  const keys = Array.from({ length: 50 }, (_, n) => `K${n}`)
  // K7 gets the oldest `savedAt`, 1 against 100 and more, so the 51st conversation must push it
  // out by age, not by order of saving.
  for (const [n, key] of keys.entries()) save(key, 1, n === 7 ? 1 : 100 + n)
  await expectStored(...keys)
  save('one more', 1, 1000)
  await expectStored(...keys.filter((key) => key !== 'K7'), 'one more')
  // The page's memory holds at most 30 entries, and 43 others were saved after K7.
  expect(cache.getCachedChatSnapshot('K7')).toBeUndefined()
})

test('a clear also stops what was being read and what waited to be written', async () => {
  save('K')
  await expectStored('K')
  await restart()
  // Not awaited, so that the clear raises `generation` while the read is under way and its result
  // is thrown away.
  const loading = cache.loadChatSnapshot('K')
  save('pending')
  const cleared = cache.clearChatSnapshots()
  expect(await loading).toBeUndefined()
  await cleared
  save('later')
  await expectStored('later')
})

test('a deleted conversation is gone everywhere', async () => {
  save('K')
  await expectStored('K')
  // Starts a new timer; unless the delete cancels it, the write would bring the conversation back.
  save('K')
  cache.deleteChatSnapshot('K')
  expect(cache.getCachedChatSnapshot('K')).toBeUndefined()
  await expectStored()
})

test('another window may change the database, and without one the page still remembers', async () => {
  save('K')
  await expectStored('K')
  await ended(indexedDB.deleteDatabase('orvel-chat-cache'))
  // Memory still has K, but `loadChatSnapshot` answers from the database alone.
  expect(await cache.loadChatSnapshot('K')).toBeUndefined()

  globalThis.indexedDB = undefined as never
  await restart()
  save('K')
  expect(cache.getCachedChatSnapshot('K')).toBeDefined()
  expect(await cache.loadChatSnapshot('other')).toBeUndefined()
  await cache.clearChatSnapshots()
})
