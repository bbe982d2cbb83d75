/*
 * Drives a fresh `QueryCache` per test through its public methods and checks its states, the
 * number of calls to each query and the promises that callers hold. Fake timers stand in for the
 * clock, so retries, ageing and forgetting happen only when a test advances time. `query` leaves
 * its answers open, so that cancellations, patches and invalidations can fall in the middle of a
 * fetch; `answering` is for cases where that moment doesn't matter. Registering a screen with
 * `observe` fetches nothing by itself, it only makes the key one that refetches care about.
 */
import { Effect } from 'effect'
import { AtomRegistry } from 'effect/reactivity'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { wait } from '../wait'
import { type FetchOptions, QueryCache, type QueryKey, stableKeyText } from './query-engine'

const MINUTE = 60_000
const KEY: QueryKey = ['projects', 'W']

let cache: QueryCache
/**
 * Runs effects without the page's services, which the effects here don't need. The types differ
 * for that reason, hence the cast where the cache is made.
 */
const runEffect = vi.fn(<Data>(effect: Effect.Effect<Data, unknown>, signal: AbortSignal) =>
  Effect.runPromise(effect, { signal }),
)

/** A query whose answers come when the test says so. */
function query(queryKey: QueryKey = KEY) {
  // The n-th entry settles the n-th call of `queryFn`. A fetch calls its query synchronously, so
  // `answers[0]` is there as soon as `cache.fetch` has returned.
  const answers: { resolve: (data: unknown) => void; reject: (error: unknown) => void }[] = []
  const queryFn = vi.fn(
    (_context: { signal: AbortSignal }) =>
      new Promise<unknown>((resolve, reject) => void answers.push({ resolve, reject })),
  )
  return { queryKey, queryFn, answers }
}
const answering = (data: unknown, queryKey: QueryKey = KEY) => ({
  queryKey,
  queryFn: vi.fn(() => Promise.resolve(data)),
})
/**
 * The cache takes a function, since it asks a screen for its options at the time of each refetch.
 */
const observe = (options: FetchOptions) => cache.observe(options.queryKey, { options: () => options })

beforeEach(() => {
  // Replaces `Date` as well as the timers: time stands still between advances, so a state can be
  // compared with `Date.now()` exactly.
  vi.useFakeTimers()
  // States live in the registry and keys in the cache, so both are made anew; otherwise data under
  // `KEY` would leak into the next test.
  cache = new QueryCache(AtomRegistry.make(), runEffect as never)
})
afterEach(() => {
  vi.useRealTimers()
})

test('a reading for a save waits for no answer that was asked for before', async () => {
  const { answers, ...options } = query()
  cache.fetch(options).catch(() => {})
  const latest = cache.readAgain(options)
  // `readAgain` awaits its cancellation before it fetches, so the second call comes a little later
  // than the first.
  await vi.waitFor(() => expect(answers).toHaveLength(2))
  // The cancelled fetch is no longer the one in flight for its key, so this late answer is dropped
  // instead of stored.
  answers[0]!.resolve('old')
  answers[1]!.resolve('new')
  expect(await latest).toBe('new')
  expect(cache.getData(KEY)).toBe('new')
})

// Members of objects are sorted before the key becomes text, while the order of lists counts. The
// last pair is one query because JSON writes `undefined` in a list as `null`.
test.each<[QueryKey, QueryKey, boolean]>([
  [['a', { x: 1, y: { b: 1, a: [2, 3] } }], ['a', { y: { a: [2, 3], b: 1 }, x: 1 }], true],
  [['a', [1, 2]], ['a', [2, 1]], false],
  [['a', 1], ['a', '1'], false],
  [['a', undefined], ['a', null], true],
])('%j and %j are one query: %s', (one, other, isSame) => {
  expect(stableKeyText(one) === stableKeyText(other)).toBe(isSame)
})

// Prefixes are compared as JSON text, so the risky keys are those whose text merely starts alike:
// `["projects",12]` starts with `["projects",1`, but the next character is `2` and neither a comma
// nor a bracket. The key with quotes and brackets inside a string shows that escaping keeps such
// characters from passing for the end of an element.
test('a prefix covers whole elements, whatever characters they hold', () => {
  const keys = [
    KEY,
    ['projects', 'W', 'p', 'threads'],
    ['projects', 'W2'],
    ['projects', 1],
    ['projects', 12],
    ['p"],['],
    [],
  ]
  for (const key of keys) cache.track(key)
  const matching = (prefix?: QueryKey, exact?: boolean) =>
    cache.matching(prefix, exact).map((text) => JSON.parse(text) as QueryKey)
  expect(matching(KEY)).toEqual([keys[0], keys[1]])
  expect(matching(KEY, true)).toEqual([KEY])
  expect(matching(['projects', 1])).toEqual([['projects', 1]])
  // The empty prefix needs its own case in the cache: after its `[` comes the first element, not a
  // comma.
  expect(matching([])).toEqual(keys)
  expect(matching()).toEqual(keys)
  expect(cache.matching(undefined, false, ({ queryKey }) => queryKey.length === 4)).toHaveLength(1)
})

describe('a fetch', () => {
  test('is shared by all who ask while it runs', async () => {
    const { answers, ...options } = query()
    const first = cache.fetch(options)
    // The second query function is never needed, as the caller joins the running fetch; its bare
    // mock would have answered `undefined`.
    const second = cache.fetch({ ...options, queryFn: vi.fn() })
    expect(cache.getState(KEY)).toMatchObject({ status: 'pending', isFetching: true })
    answers[0]!.resolve('data')
    expect(await Promise.all([first, second])).toEqual(['data', 'data'])
    expect(cache.getState(KEY)).toEqual({
      data: 'data',
      error: null,
      status: 'success',
      isFetching: false,
      dataUpdatedAt: Date.now(),
      isInvalidated: false,
      hasAged: false,
    })
  })

  test('runs an effect on the given runtime and knows its failure', async () => {
    await expect(cache.fetch({ queryKey: KEY, queryFn: () => Effect.succeed(1) })).resolves.toBe(1)
    const failure = new Error('no')
    await expect(cache.fetch({ queryKey: KEY, queryFn: () => Effect.fail(failure) })).rejects.toBe(failure)
    // A failed refetch keeps the earlier data and the status "success"; only `error` tells of the
    // failure.
    expect(cache.getState(KEY)).toMatchObject({ data: 1, status: 'success', error: failure })
  })

  test('that fails without data is an error', async () => {
    await expect(cache.fetch({ queryKey: KEY, queryFn: () => Promise.reject('no') })).rejects.toThrow('no')
    // Anything thrown that isn't an `Error` is wrapped in one, with its text as the message.
    expect(cache.getState(KEY)).toMatchObject({ status: 'error', error: new Error('no'), isFetching: false })
  })

  test.each<[string, unknown, number[]]>([
    ['not', false, [0]],
    ['three times', true, [0, 1000, 3000, 7000]],
    ['once', 1, [0, 1000]],
    ['as long as the query wants', (count: number) => count < 3, [0, 1000, 3000]],
  ])('is repeated %s', async (_case, retry, expected) => {
    // Makes the jitter 0.8 + 0.4 × 0.5 = 1, so the waits are exactly 1000, 2000 and 4000 ms. Added
    // up, the calls fall at 0, 1000, 3000 and 7000.
    vi.spyOn(Math, 'random').mockReturnValue(0.5)
    const begun = Date.now()
    const calls: number[] = []
    const queryFn = () => {
      calls.push(Date.now() - begun)
      return Promise.reject(new Error(`failure ${calls.length}`))
    }
    const result = cache.fetch({ queryKey: KEY, queryFn, retry: retry as boolean })
    // The fetch fails during this advance, before anything here awaits it. That raises no
    // unhandled rejection, because the cache attaches a handler of its own to the shared result.
    await vi.advanceTimersByTimeAsync(20_000)
    await expect(result).rejects.toThrow(`failure ${expected.length}`)
    expect(calls).toEqual(expected)
    vi.mocked(Math.random).mockRestore()
  })

  // The query is called outside the `try` of the retry loop, so a synchronous throw ends the fetch
  // even with `retry: true`.
  test('is not repeated when the query throws instead of returning', async () => {
    const queryFn = vi.fn(() => {
      throw new Error('broken')
    })
    await expect(cache.fetch({ queryKey: KEY, queryFn, retry: true })).rejects.toThrow('broken')
    expect(queryFn).toHaveBeenCalledOnce()
  })

  test('that was cancelled leaves everything as it was and cannot disturb the next one', async () => {
    cache.setData(KEY, 'old')
    const { answers, ...options } = query()
    const cancelled = cache.fetch(options)
    // The signal is a getter on the context, and reading it here hands out the signal that the
    // cancellation will abort.
    const { signal } = options.queryFn.mock.calls[0]![0]
    await cache.cancel(KEY)
    await expect(cancelled).rejects.toMatchObject({ name: 'AbortError', message: 'Query cancelled' })
    expect(signal.aborted).toBe(true)
    expect(cache.getState(KEY)).toMatchObject({ data: 'old', isFetching: false, error: null })

    const next = cache.fetch(options)
    // Answers the cancelled fetch while the next one is running. The key has a fetch in flight
    // again, so the cache must compare the fetch itself, not merely whether there is one.
    answers[0]!.resolve('late')
    await vi.advanceTimersByTimeAsync(0)
    expect(cache.getState(KEY)).toMatchObject({ data: 'old', isFetching: true })
    answers[1]!.resolve('new')
    expect(await next).toBe('new')
  })

  // Here nobody calls `cancel`; the query itself rejects with an abort error. The cache treats it
  // as a cancellation: no retry, no stored error, and its own message for the caller.
  test('whose request was cancelled ends as quietly, without a repetition', async () => {
    const queryFn = vi.fn(() => Promise.reject(new DOMException('Request aborted', 'AbortError')))
    await expect(cache.fetch({ queryKey: KEY, queryFn, retry: true })).rejects.toThrow('Query cancelled')
    expect(cache.getState(KEY)).toMatchObject({ status: 'pending', isFetching: false, error: null })
    expect(queryFn).toHaveBeenCalledOnce()
  })
})

test.each([
  ['not there', undefined, 0, true],
  ['younger than asked', 60_000, -30_000, false],
  ['as old as asked', 60_000, -60_000, true],
  ['younger than two minutes', undefined, -119_999, false],
  ['two minutes old', undefined, -120_000, true],
  ['never to grow old', Infinity, -1e12, false],
  ['stored before the clock was set back', 60_000, 3_600_000, true],
  ['never to grow old, clock or not', Infinity, 3_600_000, false],
])('whether data is stale that is %s', (_case, staleTime, age, isStale) => {
  // An age of 0 stands for no data at all. The other ages are added to the present, so a negative
  // one lies in the past and a positive one in the future.
  if (age !== 0) cache.setData(KEY, 'data', Date.now() + age)
  expect(cache.isStale(KEY, staleTime)).toBe(isStale)
})

test('`ensure` answers fresh data from the cache, and none without a stale time', async () => {
  cache.setData(KEY, 'cached')
  const options = answering('fetched')
  expect(await cache.ensure({ ...options, staleTime: Infinity })).toBe('cached')
  // Without a `staleTime`, `ensure` takes 0, and an age of 0 ms already reaches that limit, so
  // even data stored this very moment is fetched again.
  expect(await cache.ensure(options)).toBe('fetched')
})

describe('an invalidation', () => {
  test('fetches what a screen shows and marks the rest', async () => {
    const shown = answering('new')
    const hidden = answering('new', [...KEY, 'p', 'threads'])
    const elsewhere = answering('new', ['projects', 'W2'])
    for (const { queryKey } of [shown, hidden, elsewhere]) cache.setData(queryKey, 'old')
    observe(shown)
    observe(elsewhere)
    await cache.invalidate(KEY)
    expect(cache.getData(shown.queryKey)).toBe('new')
    expect(cache.getState(hidden.queryKey)).toMatchObject({ data: 'old', isInvalidated: true })
    expect(elsewhere.queryFn).not.toHaveBeenCalled()

    await cache.invalidate(undefined, { refetchType: 'none' })
    expect(shown.queryFn).toHaveBeenCalledOnce()
    // `hidden` was stored only now and would be fresh by its age; the mark alone makes it stale.
    cache.fetchIfStale(hidden)
    expect(hidden.queryFn).toHaveBeenCalledOnce()
  })

  test.each(['resolve', 'reject'] as const)(
    'during a fetch lets it %s and fetches once more',
    async (end) => {
      const { answers, ...options } = query()
      observe(options)
      void cache.fetch(options)
      // Both invalidations wait for the running fetch, whose failure they swallow. The first to go
      // on starts the second fetch and the other joins it, so two calls are enough for three
      // requests.
      const both = Promise.all([cache.invalidate(KEY), cache.invalidate(KEY)])
      expect(options.queryFn).toHaveBeenCalledOnce()
      answers[0]![end](end === 'resolve' ? 'before the change' : new Error('503'))
      await vi.advanceTimersByTimeAsync(0)
      expect(options.queryFn).toHaveBeenCalledTimes(2)
      answers[1]!.resolve('after the change')
      await both
      expect(cache.getState(KEY)).toMatchObject({ data: 'after the change', isInvalidated: false })
    },
  )
})

test('what was outdated while it was read ahead is read again by whoever shows it', async () => {
  const ahead = query()
  void cache.fetch(ahead)
  // Resolves although the fetch is still open, since no screen shows the key. The running fetch is
  // flagged instead, and its answer is stored as already invalidated.
  await cache.invalidate(KEY)
  ahead.answers[0]!.resolve(['old'])
  await vi.advanceTimersByTimeAsync(0)
  expect(cache.getData(KEY)).toEqual(['old'])
  cache.fetchIfStale(ahead)
  expect(ahead.queryFn).toHaveBeenCalledTimes(2)
})

test('an answer that equals the cached one changes nothing that is shown, and one that doesn’t only its own part', async () => {
  const list = (name: string) => [
    { id: 'a', tags: ['x'] },
    { id: 'b', name },
  ]
  const fetch = (data: unknown) => cache.fetch(answering(data))
  const first = (await fetch(list('old'))) as object[]
  // Compares identity, not content: equal parts are carried over from the cached data, so readers
  // of an unchanged list aren't redrawn.
  expect(await fetch(list('old'))).toBe(first)
  expect(cache.getData(KEY)).toBe(first)
  await fetch(list('new'))
  const now = cache.getData<object[]>(KEY)!
  expect(now).toEqual(list('new'))
  expect(now[0]).toBe(first[0])
})

describe('a patch', () => {
  // Keeps the two rules for a change: done twice it comes to the same, and with nothing to do it
  // returns the very list it was given.
  const add = (item: string) => (list: string[]) => (list.includes(item) ? list : [...list, item])

  test('changes the data and leaves its age, and never passes a part for the whole', () => {
    cache.patch<string[]>(KEY, add('new'))
    expect(cache.getState(KEY)).toMatchObject({ data: undefined, status: 'pending' })
    cache.setData(KEY, ['old'], 5)
    // Needs no `await`: the mark is set before the method first waits, and no screen is there to
    // refetch for.
    void cache.invalidate(KEY)
    cache.patch<string[]>(KEY, add('new'))
    const state = cache.getState(KEY)
    expect(state).toMatchObject({ data: ['old', 'new'], dataUpdatedAt: 5, isInvalidated: true })
    cache.patch<string[]>(KEY, add('new'))
    // A change that returns its input leaves the state object itself in place, so nothing is
    // redrawn.
    expect(cache.getState(KEY)).toBe(state)
  })

  test.each([[undefined], [['old']]])('is done again to an answer under way, over %j', async (before) => {
    // Setting `undefined` stores nothing, so the first case runs on a key that isn't loaded.
    cache.setData(KEY, before)
    const { answers, ...options } = query()
    const read = cache.fetch(options)
    cache.patch<string[]>(KEY, add('new'))
    cache.patch<string[]>(KEY, (list) => list.filter((item) => item !== 'gone'))
    expect(cache.getData(KEY)).toEqual(before && ['old', 'new'])
    // The recorded changes run over this answer in their order: `['old', 'gone']` becomes `['old',
    // 'gone', 'new']`, then `['old', 'new']`.
    answers[0]!.resolve(['old', 'gone'])
    expect(await read).toEqual(['old', 'new'])
    expect(cache.getData(KEY)).toEqual(['old', 'new'])
  })

  // An object has no `includes`, so the change throws and the fetch ends as an error rather than
  // staying open. For `null` the change is skipped and the answer is stored as it came.
  test('that the answer isn’t made for fails the fetch, and none meets an empty answer', async () => {
    for (const [answer, state] of [
      [{ message: 'no list' }, { status: 'error', isFetching: false }],
      [null, { status: 'success', data: null }],
    ] as const) {
      const { answers, ...options } = query()
      void cache.fetch(options)
      cache.patch<string[]>(KEY, add('new'))
      answers[0]!.resolve(answer)
      await vi.advanceTimersByTimeAsync(0)
      expect(cache.getState(KEY)).toMatchObject(state)
    }
  })
})

test('data can be set, and an updater may decline', () => {
  expect(cache.setData<number[]>(KEY, (list = []) => [...list, 1], 5)).toEqual([1])
  expect(cache.getState(KEY)).toMatchObject({ status: 'success', dataUpdatedAt: 5 })
  const state = cache.getState(KEY)
  // Returning `undefined` declines the write, so the state stays the same object.
  expect(cache.setData(KEY, () => undefined)).toBeUndefined()
  expect(cache.getState(KEY)).toBe(state)
})

test('a reset starts shown queries afresh, a removal leaves them empty', async () => {
  const shown = answering('new')
  observe(shown)
  for (const key of [KEY, ['dms', 'W']]) cache.setData(key, 'old')
  const done = cache.reset()
  // Checked before `done` is awaited: emptying the states and starting the fetch for the shown key
  // happen synchronously.
  expect(cache.getState(KEY)).toMatchObject({ data: undefined, isFetching: true })
  await done
  // Counts the keys, because asking for the state of the other one would track it again. Only the
  // observed key survives a reset.
  expect([cache.getData(KEY), cache.keys.size]).toEqual(['new', 1])

  cache.remove(KEY)
  expect(cache.getState(KEY)).toMatchObject({ status: 'pending', isFetching: false, dataUpdatedAt: 0 })
  expect(shown.queryFn).toHaveBeenCalledOnce()
})

test('coming back refetches what a screen shows, has grown stale and may be refetched', () => {
  const both = answering('a', ['both'])
  const fresh = answering('a', ['fresh'])
  const onlyOnline = { ...answering('a', ['only online']), refetchOnWindowFocus: false }
  for (const options of [both, fresh, onlyOnline]) observe(options)
  cache.setData(fresh.queryKey, 'a')
  cache.refetchObserved('focus')
  expect([both, fresh, onlyOnline].map(({ queryFn }) => queryFn.mock.calls.length)).toEqual([1, 0, 0])
  // Nothing was awaited since the focus, so `both` is still being fetched and is skipped; only the
  // query that had declined the focus starts.
  cache.refetchObserved('reconnect')
  expect([both, fresh, onlyOnline].map(({ queryFn }) => queryFn.mock.calls.length)).toEqual([1, 0, 1])
})

test('after changes were missed, all that a screen shows is read anew, unless it never changes', async () => {
  const [list, lasting, once] = [['list'], ['lasting'], ['once']].map((key) => answering('data', key))
  const { answers, ...slow } = query()
  const all = [
    { ...list!, staleTime: MINUTE },
    { ...lasting!, staleTime: Infinity },
    { ...once!, refetchOnReconnect: false },
    slow,
  ]
  for (const options of all) observe(options)
  // Somebody who takes old data doesn't speak for the others.
  cache.observe(['list'], { options: () => ({ ...list!, staleTime: Infinity }) })
  for (const options of all) cache.fetchIfStale(options)
  await vi.advanceTimersByTimeAsync(0)
  // Three answers have arrived by now and `slow` is still open. Storing its answer clears the mark
  // of age, so the cache waits for the result and marks that key afterwards.
  cache.age()
  answers[0]!.resolve('from before')
  await vi.advanceTimersByTimeAsync(0)
  // `list` is read again for its first observer, and `slow` once its old answer is in. An infinite
  // `staleTime` ignores the mark, and `once` declines refetches of this kind.
  expect(all.map(({ queryFn }) => queryFn.mock.calls.length)).toEqual([2, 1, 1, 2])
})

test('after changes were missed, the data still tells when it was read', async () => {
  const readAt = Date.now()
  cache.setData(KEY, 'data')
  // Moves the clock on, so that a rewritten time would differ from `readAt`.
  await vi.advanceTimersByTimeAsync(1000)
  cache.age()
  expect(cache.getState(KEY).dataUpdatedAt).toBe(readAt)
})

test.each([
  ['invalidated', () => cache.invalidate()],
  ['missed', async () => cache.age()],
])('data that nobody has read for five minutes is forgotten, however often it is %s', async (_how, mark) => {
  cache.setData(KEY, 'data')
  await vi.advanceTimersByTimeAsync(4 * MINUTE)
  // This read starts the five minutes anew. The first mark below still writes at minute 4, but
  // later ones find the state marked and leave it alone, so the data is gone before the check at
  // minute 10. If each mark renewed the lifetime, it would still be there.
  expect(cache.getData(KEY)).toBe('data')
  for (const _minute of [1, 2, 3, 4, 5, 6]) {
    await mark()
    await vi.advanceTimersByTimeAsync(MINUTE)
  }
  // Comes before `getState`, which would track the key again.
  expect(cache.keys.size).toBe(0)
  expect(cache.getState(KEY)).toMatchObject({ data: undefined, status: 'pending' })
})

test('what a screen shows and a passing fault has kept from being read is read again, until it can be', async () => {
  const failing = (error: unknown, queryKey: QueryKey) => ({
    queryKey,
    queryFn: vi.fn(() => Promise.reject(error)),
  })
  const [away, gone, hidden] = [
    failing(new Error('Away'), ['away']),
    failing(Object.assign(new Error('Gone'), { status: 404 }), ['gone']),
    failing(new Error('Away'), ['hidden']),
  ]
  const stop = [away, gone].map(observe)
  for (const options of [away, gone, hidden]) cache.fetch(options).catch(() => {})
  await vi.advanceTimersByTimeAsync(MINUTE + 1000)
  // `away` was tried at 0, 30 and 60 seconds. The 404 isn't tried again, and `hidden` has no
  // observer whose options could be used.
  expect([away, gone, hidden].map(({ queryFn }) => queryFn.mock.calls.length)).toEqual([3, 1, 1])
  // Nobody sees it, unless they ask for it themselves.
  const look = () => cache.getState(['away']).isFetching
  // The try due at 90 seconds takes one second to fail. The clock stands at 61 and goes on by
  // 29.5, so the checks at 90.5 fall in the middle of it.
  away.queryFn.mockImplementationOnce(() => wait(1000).then(() => Promise.reject(new Error('Away'))))
  await vi.advanceTimersByTimeAsync(MINUTE / 2 - 500)
  expect([cache.inflight.size, look()]).toEqual([1, false])
  // Joins the silent try instead of starting another, but from here on the state shows that it is
  // being fetched.
  cache.fetch(away).catch(() => {})
  expect(look()).toBe(true)
  await vi.advanceTimersByTimeAsync(1000)
  expect(look()).toBe(false)
  away.queryFn.mockImplementation(() => Promise.resolve('back') as never)
  await vi.advanceTimersByTimeAsync(5 * MINUTE)
  expect(cache.getData(['away'])).toBe('back')
  // Three tries, the slow one and the one that succeeded at about 121 seconds. After a success no
  // further try is scheduled, however long the clock runs.
  expect(away.queryFn).toHaveBeenCalledTimes(5)
  for (const end of stop) end()
})
