// @vitest-environment happy-dom
import { act, cleanup, render, renderHook, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { AtomRegistryProvider } from '../atom-registry'
import { queryCache } from './query-cache'
import { type QueryOptions, useCachedQuery } from './use-cached-query'

const wrapper = AtomRegistryProvider
const KEY = ['projects', 'W']

const show = <Data, Selected = Data>(options: QueryOptions<Data, Selected>) =>
  renderHook((props: QueryOptions<Data, Selected>) => useCachedQuery(props), {
    wrapper,
    initialProps: options,
  })

/**
 * Read anew by the mocked getter at each look at `document.hidden`, so a test hides the page by an
 * assignment, without any event.
 */
let isHidden = false
beforeEach(() => {
  isHidden = false
  vi.spyOn(document, 'hidden', 'get').mockImplementation(() => isHidden)
})
afterEach(async () => {
  // Unmounts first, so that no screen observes or polls the cache while it is emptied. The cache
  // outlives a test, and several tests use the same `KEY`.
  cleanup()
  await queryCache.reset()
  vi.useRealTimers()
})

test('two screens share one fetch, and a third that comes later shows what is cached', async () => {
  const queryFn = vi.fn(() => Promise.resolve('data'))
  const Screen = () => <p>{useCachedQuery({ queryKey: KEY, queryFn }).data}</p>
  const { container } = render(
    <>
      <Screen />
      <Screen />
    </>,
    { wrapper },
  )
  await waitFor(() => expect(container.textContent).toBe('datadata'))
  // A screen outside the first tree: what it shows without waiting can only come from the shared
  // cache, and data this young is not fetched again.
  const { result } = show({ queryKey: KEY, queryFn })
  expect(result.current).toMatchObject({ data: 'data', isSuccess: true, isFetching: false })
  expect(queryFn).toHaveBeenCalledOnce()
})

test('a failure shows in the result, and a later one keeps the data', async () => {
  const queryFn = vi.fn<() => Promise<string>>().mockRejectedValueOnce(new Error('no'))
  const { result } = show({ queryKey: KEY, queryFn })
  expect(result.current).toMatchObject({ isPending: true, isLoading: true, isFetching: true })
  await waitFor(() => expect(result.current).toMatchObject({ isError: true, error: new Error('no') }))
  expect(result.current.isLoading).toBe(false)

  queryFn.mockResolvedValueOnce('data').mockRejectedValueOnce(new Error('again'))
  // `refetch` settles instead of rejecting. After the second call it tells both: the data of the
  // first and the new error.
  await act(async () => {
    expect(await result.current.refetch()).toEqual({ data: 'data', error: null })
    expect(await result.current.refetch()).toEqual({ data: 'data', error: new Error('again') })
  })
  // The error alone does not make `isError`: the status is still "success", since the data is
  // still there.
  expect(result.current).toMatchObject({ data: 'data', isSuccess: true, isError: false })
})

test('a disabled screen fetches nothing until it is enabled, and follows its key', async () => {
  const queryFn = vi.fn(({ queryKey }: { queryKey: readonly unknown[] }) => Promise.resolve(queryKey[1]))
  const { result, rerender } = show({ queryKey: ['dms', 'W1'], queryFn, enabled: false })
  expect(result.current).toMatchObject({ isPending: true, isLoading: false })
  expect(queryFn).not.toHaveBeenCalled()
  rerender({ queryKey: ['dms', 'W1'], queryFn })
  await waitFor(() => expect(result.current.data).toBe('W1'))
  rerender({ queryKey: ['dms', 'W2'], queryFn })
  // In the very render that changes the key, the data of W1 is gone and does not pass for that of
  // W2.
  expect(result.current.data).toBeUndefined()
  await waitFor(() => expect(result.current.data).toBe('W2'))
  // The change of key ended the observation of W1, else its entry would still stand here.
  expect([...queryCache.observers.keys()]).toEqual(['["dms","W2"]'])
})

test('initial data shows at once and is as old as it says', async () => {
  const queryFn = vi.fn(() => Promise.resolve('fetched'))
  // No age is given, so the data counts as of now, and nothing is fetched.
  const fresh = show({ queryKey: KEY, queryFn, initialData: () => 'initial' })
  expect(fresh.result.current).toMatchObject({ data: 'initial', isSuccess: true })
  expect(queryCache.getData(KEY)).toBe('initial')
  expect(queryFn).not.toHaveBeenCalled()

  // 1 is a millisecond after the epoch, thus long stale: the old data shows while the fetch runs,
  // which is refetching and not loading.
  const old = show({ queryKey: ['dms'], queryFn, initialData: 'initial', initialDataUpdatedAt: 1 })
  expect(old.result.current).toMatchObject({ data: 'initial', isRefetching: true })
  await waitFor(() => expect(old.result.current.data).toBe('fetched'))
})

test('`select` runs for new data only', async () => {
  const select = vi.fn((list: number[]) => list.map((n) => 2 * n))
  const queryFn = () => Promise.resolve([1])
  const { result, rerender } = show({ queryKey: KEY, queryFn, select })
  await waitFor(() => expect(result.current.data).toEqual([2]))
  const before = result.current
  // A new function each time, as an inline `select` in a component is. The result stays the very
  // same object, so nothing that depends on it has cause to run again.
  rerender({ queryKey: KEY, queryFn, select: (list) => select(list) })
  expect(result.current).toBe(before)
  act(() => void queryCache.setData(KEY, [5]))
  expect(result.current.data).toEqual([10])
  // Once for [1] and once for [5]; the render with another function added none.
  expect(select).toHaveBeenCalledTimes(2)
})

test('polling rests while the window is hidden, and may depend on the state', async () => {
  vi.useFakeTimers()
  // Answers with the number of its calls, so the data counts the fetches: 1 from the mount, 2
  // after the first second.
  const queryFn = vi.fn(() => Promise.resolve(queryFn.mock.calls.length))
  show({
    queryKey: KEY,
    queryFn,
    refetchInterval: ({ state }) => (state.data === 3 ? 0 : 1000),
  })
  const pass = (milliseconds: number) => act(() => vi.advanceTimersByTimeAsync(milliseconds))
  await pass(1000)
  expect(queryFn).toHaveBeenCalledTimes(2)
  isHidden = true
  await pass(5000)
  expect(queryFn).toHaveBeenCalledTimes(2)
  isHidden = false
  // Five seconds have room for five polls, but the first brings 3, for which the interval is 0,
  // and the timer ends.
  await pass(5000)
  expect(queryFn).toHaveBeenCalledTimes(3)
})

test('returning to the window refetches what has grown stale', async () => {
  const queryFn = vi.fn(() => Promise.resolve('data'))
  const { result } = show({ queryKey: KEY, queryFn, staleTime: 0 })
  await waitFor(() => expect(result.current.isSuccess).toBe(true))
  const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden')
  window.dispatchEvent(new Event('focus'))
  expect(queryFn).toHaveBeenCalledTimes(1)
  visibility.mockReturnValue('visible')
  await act(async () => void document.dispatchEvent(new Event('visibilitychange')))
  expect(queryFn).toHaveBeenCalledTimes(2)
  await act(async () => void window.dispatchEvent(new Event('online')))
  expect(queryFn).toHaveBeenCalledTimes(3)
})
