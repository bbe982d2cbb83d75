import { afterEach, expect, it, vi } from 'vitest'
import { authState } from '@/core/accounts/auth-state'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { projectFileCacheKey } from './file-contents'
import { isFileExpected, markFileExpected, useProjectFileRefreshStore } from './file-refresh'

afterEach(() => vi.useRealTimers())

it('counts the changes of the last 500 files, each worktree’s by itself', () => {
  const { invalidateFile } = useProjectFileRefreshStore.getState()
  const versionOf = (key: string) => useProjectFileRefreshStore.getState().refreshVersions.get(key)
  invalidateFile('p', '/a')
  invalidateFile('p', 'a')
  invalidateFile('p', 'a', ' s ')
  invalidateFile('p', '/')
  expect([versionOf(projectFileCacheKey('p', 'a')), versionOf('p::wt:s::a')]).toEqual([2, 1])
  // With the two keys above this makes 501, so the one counted first falls out. Had "/" taken a
  // slot, the worktree's key would be gone as well.
  for (let n = 0; n < 499; n++) invalidateFile('p', `${n}`)
  expect([versionOf('p::a'), versionOf('p::wt:s::a')]).toEqual([undefined, 1])
})

it('expects a file for half a minute', () => {
  vi.useFakeTimers()
  markFileExpected('p', '/a')
  vi.advanceTimersByTime(29_999)
  expect([isFileExpected('p::a'), isFileExpected('p::b')]).toEqual([true, false])
  // At exactly 30,000 ms the deadline equals the current time, and a mark holds only while its
  // deadline is later.
  vi.advanceTimersByTime(1)
  expect(isFileExpected('p::a')).toBe(false)
})

it('has a file that was added offered by name at once, though the names were read a moment ago', async () => {
  authState.setState({ activeWorkspaceId: 'W' })
  const names = vi.fn(async () => [])
  const query = { queryKey: queryKeys.projects.files('W', 'p'), queryFn: names, staleTime: 60_000 }
  await queryClient.fetchQuery(query)
  // A change in a worktree leaves the list of the main tree fresh, so the next fetch answers from
  // the cache. The same change without a worktree invalidates the list in spite of its 60-second
  // stale time.
  useProjectFileRefreshStore.getState().invalidateFile('p', 'a', 'worktree')
  await queryClient.fetchQuery(query)
  expect(names).toHaveBeenCalledOnce()
  useProjectFileRefreshStore.getState().invalidateFile('p', 'a')
  await queryClient.fetchQuery(query)
  expect(names).toHaveBeenCalledTimes(2)
})
