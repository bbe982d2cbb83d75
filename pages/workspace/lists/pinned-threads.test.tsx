// @vitest-environment happy-dom
import { act, cleanup } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { topicsApi } from '@/core/endpoints/topics'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import type { Topic } from '@/core/records'
import { activeThreads } from './project-threads'
import { showPage, thread } from '../testing'
import {
  type PinnedThreadEntry,
  readPinnedThreads,
  togglePin,
  usePinnedThreadIds,
  usePinnedThreadsUpkeep,
  useResolvedPinnedThreads,
} from './pinned-threads'

const topics = { queryKey: queryKeys.discuss.topics('W') }
/**
 * The hooks have to arrive at this same key from the account and workspace, or they would miss
 * what the tests store.
 */
const STORAGE_KEY = 'orvel:dashboard-pinned-threads:none:W'

const pin = (threadId: string, threadType: PinnedThreadEntry['threadType']) => ({
  threadId,
  threadType,
  pinnedAt: 1,
})

afterEach(cleanup)

/** Reads the channels anew, as after a reload. */
const readTopics = (answer: () => Promise<Topic[]>) =>
  act(async () => {
    vi.spyOn(topicsApi, 'list').mockImplementation(answer)
    // Without this, a read that fails could leave the channels of an earlier one in the cache.
    queryClient.removeQueries(topics)
    await queryClient.invalidateQueries(topics)
  })

test('a pin goes with its thread or channel, and stays while a list can’t be read', async () => {
  const pins = [pin('thread', 'agent'), pin('gone', 'agent'), pin('channel', 'topic')]
  // The bare string is no record, so `isEntry` drops it and three pins remain.
  localStorage.setItem(STORAGE_KEY, JSON.stringify([...pins, 'damaged']))
  activeThreads.change('P', () => [thread('thread')])
  let areThreadsLoaded = false
  const { value, rerender } = showPage(() => {
    usePinnedThreadsUpkeep(areThreadsLoaded)
    return [...usePinnedThreadIds()]
  })
  expect(value()).toEqual(['thread', 'gone', 'channel'])
  await readTopics(() => Promise.reject(new Error('503')))
  // The threads now count as loaded but the channels don't, and the upkeep needs both before it
  // removes a pin.
  areThreadsLoaded = true
  rerender()
  expect(value()).toEqual(['thread', 'gone', 'channel'])

  // An empty list that was read does count: 'channel' is in no list, and 'gone' belongs to no
  // project.
  await readTopics(async () => [])
  expect(value()).toEqual(['thread'])
  // The pin has no `projectId`, so `withLastSeen` finds no thread for it and adds no `lastSeen`.
  expect(readPinnedThreads(STORAGE_KEY)).toEqual([pin('thread', 'agent')])
})

test('a pinned agent thread is shown as it was last seen until its list has been read', () => {
  localStorage.setItem(STORAGE_KEY, JSON.stringify([{ ...pin('old', 'agent'), projectId: 'P' }]))
  activeThreads.change('P', () => [
    thread('old', { title: 'Fix the build' }),
    thread('new', { title: 'Write the notes' }),
  ])
  const show = (areThreadsLoaded: boolean) =>
    showPage(() => {
      usePinnedThreadsUpkeep(areThreadsLoaded)
      return useResolvedPinnedThreads().map((one) => 'thread' in one && one.thread.title)
    })
  const page = show(true)
  // Pinning 'new' also runs `withLastSeen` over the pins already stored, so 'old' has its title
  // saved as well.
  act(() => togglePin({ threadId: 'new', threadType: 'agent', projectId: 'P' }))
  page.unmount()
  // Project P now has no list at all, which makes the hook fall back on `lastSeen`; an empty list
  // would hide both pins.
  activeThreads.keepOnly([])
  // 'old' was pinned at 1 and 'new' at the present time, hence this order.
  expect(show(false).value()).toEqual(['Fix the build', 'Write the notes'])
})

test('a pin of another window shows here too', () => {
  const { value } = showPage(() => {
    usePinnedThreadsUpkeep(false)
    return [...usePinnedThreadIds()]
  })
  localStorage.setItem(STORAGE_KEY, JSON.stringify([pin('elsewhere', 'topic')]))
  // A browser sends this event only to other windows, so the test has to send it itself after
  // writing.
  act(() => void window.dispatchEvent(new StorageEvent('storage', { key: STORAGE_KEY })))
  expect(value()).toEqual(['elsewhere'])
})
