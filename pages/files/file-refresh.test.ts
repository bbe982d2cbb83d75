import { afterEach, expect, it, vi } from 'vitest'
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
  for (let n = 0; n < 499; n++) invalidateFile('p', `${n}`)
  expect([versionOf('p::a'), versionOf('p::wt:s::a')]).toEqual([undefined, 1])
})

it('expects a file for half a minute', () => {
  vi.useFakeTimers()
  markFileExpected('p', '/a')
  vi.advanceTimersByTime(29_999)
  expect([isFileExpected('p::a'), isFileExpected('p::b')]).toEqual([true, false])
  vi.advanceTimersByTime(1)
  expect(isFileExpected('p::a')).toBe(false)
})
