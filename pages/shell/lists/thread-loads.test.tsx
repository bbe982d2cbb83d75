// @vitest-environment happy-dom
import { act, cleanup, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { authState } from '@/core/accounts/auth-state'
import { threadsApi } from '@/core/endpoints/threads'
import { unreadApi } from '@/core/endpoints/unread'
import { queryCache } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { socketRegistry } from '@/core/realtime/realtime-socket'
import type { AgentThread } from '@/core/records'
import { activeThreads, listArchivedThread } from '@/workspace/lists/project-threads'
import { company, connect, showPage, thread } from '@/workspace/testing'
import { listFork, readAllThreads, readProjectThreads } from '@/workspace/lists/thread-listings'
import {
  clearUnread,
  countUnread,
  forgetUnread,
  markThreadRead,
  useUnreadByKey,
} from '@/workspace/lists/unread'
import { useIsLoadingThreads, useThreadLoads } from './use-thread-loads'
import { useUnread } from './use-unread'

/**
 * Tests compare the whole array, so the order of the list is checked along with its members.
 */
const ids = (projectId = 'P') => activeThreads.of(projectId).map(({ id }) => id)
/** One for all, so that threads of the same age keep their order. */
const now = Date.now()
const minutesAgo = (minutes: number) => new Date(now - minutes * 60_000).toISOString()
/**
 * Differs from 'New agent' in case and by a leading space and must still pass for an untouched
 * draft. Six minutes old and without a session, it is past the limit of five, so a test overrides
 * just the field that should save it.
 */
const draft = (id: string, fields: Partial<AgentThread> = {}) =>
  thread(id, { title: ' new AGENT', session_id: '', created_at: minutesAgo(6), ...fields })
const always = () => true

beforeEach(() => {
  // Unless a test says otherwise, the joint read finds one thread in P and the read of a single
  // project finds none.
  vi.spyOn(threadsApi, 'listByProjects').mockResolvedValue({ P: [thread('a')] })
  vi.spyOn(threadsApi, 'listByProject').mockResolvedValue([])
  vi.spyOn(threadsApi, 'delete').mockResolvedValue(null)
})
afterEach(() => {
  // The lists, counts and socket live in modules and outlast a test. The page is unmounted first,
  // so that nothing on it reacts while they are emptied.
  cleanup()
  activeThreads.keepOnly([])
  forgetUnread()
  socketRegistry.reset()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

test('only drafts that nobody used for five minutes are deleted', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  // The only deletion fails. That must neither reject the read nor put the draft back on the list,
  // so the error is just logged.
  vi.mocked(threadsApi.delete).mockRejectedValueOnce(new Error('503'))
  vi.mocked(threadsApi.listByProject).mockResolvedValue([
    draft('unused'),
    draft('undated', { title: 'Untitled', created_at: '' }),
    draft('fresh', { created_at: minutesAgo(4) }),
    draft('answered', { last_message_at: minutesAgo(9) }),
    draft('session', { session_id: 's' }),
    draft('fork', { title: 'New agent (fork)' }),
    draft('named', { title: 'New agents' }),
  ])
  await readProjectThreads('P', always)
  // The undated draft has no creation time to measure the five minutes from, so it is left out of
  // the list but not deleted.
  expect(vi.mocked(threadsApi.delete).mock.calls).toEqual([['unused']])
  // The latest activity comes first: 4 minutes, then the three of 6 minutes in the order they were
  // given, then 'answered', whose message of 9 minutes ago counts rather than its creation 6
  // minutes ago.
  expect(ids()).toEqual(['fresh', 'session', 'fork', 'named', 'answered'])
  expect(console.error).toHaveBeenCalledWith(
    '[Dashboard] Failed to delete unsaved agent unused:',
    expect.any(Error),
  )
})

test('a project may have any id', async () => {
  // The answer has a key for P alone. Looking up 'constructor' in a plain object finds the
  // function it inherits, which must not be taken for a list of threads.
  await readAllThreads(['constructor', 'P'], always)
  expect([ids('constructor'), ids()]).toEqual([[], ['a']])
})

test('a fork stays listed until the backend lists it or somebody archives it, and is no draft', async () => {
  const fork = draft('fork', { project_id: 'P', session_id: 's' })
  listFork('P', thread('archived fork'))
  listFork('P', fork)
  listArchivedThread(thread('archived fork'))
  // The backend answers with an empty list, so the fork survives only because it was noted by
  // listFork. Archiving has ended that for the other one.
  await readProjectThreads('P', always)
  expect(ids()).toEqual(['fork'])
  // Once the backend has listed the fork, it is treated like any other thread, and the empty
  // answer of the second read removes it.
  vi.mocked(threadsApi.listByProject).mockResolvedValueOnce([fork])
  await readProjectThreads('P', always)
  await readProjectThreads('P', always)
  expect([ids(), vi.mocked(threadsApi.delete).mock.calls]).toEqual([[], []])
})

test('a failed read leaves the lists, doesn’t pass for loaded and is made up for', async () => {
  // Only the date is replaced, so the timeouts that waitFor relies on stay real.
  vi.useFakeTimers({ toFake: ['Date'] })
  const projects = [{ id: 'P' }, { id: 'Q' }]
  const { value } = showPage(() => useThreadLoads(null), { projects })
  await waitFor(() => expect(value()).toBe(true))
  expect(vi.mocked(threadsApi.listByProjects).mock.calls).toEqual([[['P', 'Q']]])

  const connection = connect()
  vi.setSystemTime(Date.now() + 5000)
  connection.lose()
  // Neither connecting right after the load nor losing the line reads the lists again; the next
  // connection does.
  expect(threadsApi.listByProjects).toHaveBeenCalledTimes(1)
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // Just the next read is rejected. The one that makes up for it falls back to the answer set in
  // beforeEach.
  vi.mocked(threadsApi.listByProjects).mockRejectedValueOnce(new Error('503'))
  connect()
  await act(async () => {})
  // The failure takes back the loaded state, but the thread read earlier stays on show.
  expect([value(), ids()]).toEqual([false, ['a']])
  await act(() => vi.advanceTimersByTimeAsync(60_000))
  expect(value()).toBe(true)
})

test('while a load fails again and again, only that is repeated; what may have changed unheard is all read', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  const options = { queryKey: queryKeys.account.security(), queryFn: vi.fn(async () => ({}) as never) }
  // An observed query stands for the other things on the page. With an observer it is fetched
  // again as soon as it is aged, which makes a needless reload visible as a second call.
  const stopObserving = queryCache.observe(options.queryKey, { options: () => options })
  await queryCache.fetch(options)
  vi.mocked(threadsApi.listByProjects).mockRejectedValue(new Error('503'))
  showPage(() => useThreadLoads(null), { projects: [{ id: 'P' }] })
  await act(() => vi.advanceTimersByTimeAsync(100_000))
  // The first read and three repeats in 100 seconds, so the pauses between them have to be long
  // enough not to flood a failing service.
  expect(vi.mocked(threadsApi.listByProjects).mock.calls.length).toBe(4)
  expect(options.queryFn).toHaveBeenCalledOnce()
  const connection = connect()
  await act(() => vi.advanceTimersByTimeAsync(10_000))
  options.queryFn.mockClear()
  connection.lose()
  connect()
  // The call is expected without any waiting: the new connection itself sets off the reading of
  // what was observed.
  expect(options.queryFn).toHaveBeenCalledOnce()
  stopObserving()
})

test('on a line that drops all the time the lists are read again once it holds', async () => {
  const { value } = showPage(() => useThreadLoads(null), { projects: [{ id: 'P' }] })
  await waitFor(() => expect(value()).toBe(true))
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  // Two seconds is too short for a line to count as holding.
  const drop = async () => {
    const connection = connect()
    await act(() => vi.advanceTimersByTimeAsync(2000))
    connection.lose()
  }
  // The first drop happens before the calls are cleared, so a read that it causes isn't counted.
  // The ten after it, 20 seconds in all, must cause none.
  await drop()
  vi.mocked(threadsApi.listByProjects).mockClear()
  for (let count = 0; count < 10; count++) await drop()
  expect(threadsApi.listByProjects).not.toHaveBeenCalled()
  connect()
  await act(() => vi.advanceTimersByTimeAsync(5000))
  expect(threadsApi.listByProjects).toHaveBeenCalledOnce()
})

test('what happened before a late connection is made up for', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const { value } = showPage(() => useThreadLoads(null), { projects: [{ id: 'P' }] })
  await waitFor(() => expect(value()).toBe(true))
  // Five seconds lie between the load and the first connection. A change in that gap was announced
  // to nobody, so thread b can only be found by reading again.
  vi.setSystemTime(Date.now() + 5000)
  vi.mocked(threadsApi.listByProjects).mockResolvedValue({ P: [thread('b')] })
  connect()
  await waitFor(() => expect(ids()).toEqual(['b']))
})

test('a workspace that doesn’t say at once that it tells of its news is asked again, and the lists are read then', async () => {
  const { value } = showPage(() => useThreadLoads(null), { projects: [{ id: 'P' }] })
  await waitFor(() => expect(value()).toBe(true))
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  const stopListening = socketRegistry.subscribe('company', '', () => {})
  const { sent } = connect()
  await act(() => vi.advanceTimersByTimeAsync(1000))
  company('error', { message: 'Busy' })
  vi.mocked(threadsApi.listByProjects).mockClear()
  const askings = () => sent.filter(({ type }) => type === 'subscribe').length
  expect(askings()).toBe(1)
  await act(() => vi.advanceTimersByTimeAsync(60_000))
  // Three more askings follow the first within a minute. The lists wait meanwhile, as a read made
  // before the workspace confirms could miss what happens after it.
  expect([askings(), vi.mocked(threadsApi.listByProjects).mock.calls.length]).toEqual([4, 0])
  company('subscribed', {})
  await act(() => vi.advanceTimersByTimeAsync(600_000))
  // The confirmation ends the asking and causes a single read, even over the next ten minutes.
  expect([askings(), vi.mocked(threadsApi.listByProjects).mock.calls.length]).toEqual([4, 1])
  stopListening()
})

test('the threads of the selected project are loaded, however late those of another come', async () => {
  // Holds the resolver of each project's open read, so that the test decides which answer comes
  // first. Reads with a status are answered at once and don't get in the way.
  const answers: Record<string, (threads: AgentThread[]) => void> = {}
  vi.mocked(threadsApi.listByProject).mockImplementation((projectId, status) =>
    status ? Promise.resolve([]) : new Promise((resolve) => (answers[projectId] = resolve)),
  )
  let selected = 'P'
  const { value, rerender } = showPage(() => [useThreadLoads(selected), useIsLoadingThreads(selected)], {
    projects: [{ id: 'P' }, { id: 'Q' }],
  })
  selected = 'Q'
  rerender()
  // Q is selected and answers first, which ends its loading. The late answer for P must not make Q
  // look as if it were loading again.
  for (const projectId of ['Q', 'P']) {
    await act(async () => answers[projectId]!([thread('a')]))
    expect(value()[1]).toBe(false)
  }
})

test('an answer for a workspace that the page has left is not shown', async () => {
  let answer: (threads: AgentThread[]) => void
  vi.mocked(threadsApi.listByProject).mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  showPage(() => useThreadLoads('P'), { projects: [{ id: 'P' }] })
  await waitFor(() => expect(ids()).toEqual(['a']))
  // The workspace changes while the read of P is still open, so its answer belongs to a page that
  // is gone.
  act(() => authState.setState({ activeWorkspaceId: 'W2' }))
  await act(async () => answer([thread('late')]))
  expect(ids()).toEqual(['a'])
})

test('what was read without a connection, or on one that died unnoticed, is told on the next', () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  vi.spyOn(unreadApi, 'summary').mockResolvedValue([])
  showPage(useUnread)
  const well = connect()
  act(() => markThreadRead('told', 'm0'))
  well.lose()
  const dying = connect()
  // A read at the very moment of the last pong still counts as delivered, so m1 is not repeated
  // later.
  vi.setSystemTime(socketRegistry.lastPongAt)
  act(() => markThreadRead('before its last sign', 'm1'))
  // No pong has come for 25 seconds, so whatever is sent from here on may have been lost, although
  // the socket accepts it.
  vi.setSystemTime(Date.now() + 25_000)
  act(() => {
    markThreadRead('answered', 'm2')
    markThreadRead('read', 'm3')
    countUnread('answered')
  })
  dying.lose()
  expect(dying.sent.map(({ last_read_message_id: id }) => id).filter(Boolean)).toEqual(['m1', 'm2', 'm3'])
  act(() => markThreadRead('offline', 'm4'))
  vi.setSystemTime(Date.now() + 30_000)
  const { sent } = connect()
  const reads = sent.filter(({ type }) => type === 'mark_read')
  // m0 and m1 had arrived. m2 is left out because a newer message has come to 'answered' since,
  // and repeating the read would clear that too. m3 may be lost and m4 was never sent.
  expect(reads.map(({ last_read_message_id: id }) => id)).toEqual(['m3', 'm4'])
})

test('what has come while the line was gone counts, also where somebody had just read what stood there', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  const summary = vi.spyOn(unreadApi, 'summary').mockResolvedValue([])
  const { value } = showPage(() => {
    useUnread()
    return useUnreadByKey()
  })
  const line = connect()
  await act(() => vi.advanceTimersByTimeAsync(60_000))
  line.lose()
  act(() => markThreadRead('a', 'm1'))
  // Both messages came after the read of m1, so the summary outweighs the clearing done offline
  // and the echo of it.
  summary.mockResolvedValue([{ thread_key: 'a', unread_count: 2, last_read_at: null }])
  connect()
  // Its own word comes back.
  act(() => clearUnread('a'))
  await act(() => vi.advanceTimersByTimeAsync(2000))
  expect(value()).toEqual({ a: 2 })
})

test('the unread summary doesn’t undo what came or was read while it was on its way', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  let answer: (entries: Awaited<ReturnType<typeof unreadApi.summary>>) => void
  // Each request replaces the resolver, so answer belongs to the latest one.
  vi.spyOn(unreadApi, 'summary').mockImplementation(() => new Promise((resolve) => (answer = resolve)))
  const { value } = showPage(() => {
    useUnread()
    return useUnreadByKey()
  })
  const entry = (thread_key: string, unread_count: number) => ({
    thread_key,
    unread_count,
    last_read_at: null,
  })
  // All of this happens while the summary is under way: 'read' ends cleared, and the other three
  // end at 1.
  act(() => {
    for (const key of ['read', 'new', 'known', 'read and new']) countUnread(key)
    for (const key of ['read', 'read and new']) clearUnread(key)
    countUnread('read and new')
  })
  const entries = [
    entry('read', 4),
    entry('read and new', 4),
    entry('known', 2),
    entry('a', 0),
    entry('b', -1),
  ]
  await act(async () => answer(entries))
  // Keys cleared meanwhile ignore the 4 of the summary, so 'read' stays gone and 'read and new'
  // keeps 1. 'known' takes the 2, 'new' keeps its 1 though unlisted, and counts of 0 or below get
  // no entry.
  expect(value()).toEqual({ new: 1, known: 2, 'read and new': 1 })
  // Whether the two of them hold the one that came can't be told: it is asked again.
  await act(() => vi.advanceTimersByTimeAsync(1000))
  await act(async () => answer([entry('known', 3)]))
  // Nothing happened during the second request, so its answer replaces all counts, and no third is
  // needed.
  expect(value()).toEqual({ known: 3 })
  await act(() => vi.advanceTimersByTimeAsync(60_000))
  expect(unreadApi.summary).toHaveBeenCalledTimes(2)
})
