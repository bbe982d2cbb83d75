// @vitest-environment happy-dom
import { act, cleanup, waitFor } from '@testing-library/react'
import { memo, useLayoutEffect } from 'react'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { authState } from '@/core/accounts/auth-state'
import { messagesApi } from '@/core/endpoints/messages'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { fillCache } from '@/core/query/testing'
import { socketRegistry } from '@/core/realtime/realtime-socket'
import type { CurrentUser, ToolCallPolicy } from '@/core/records'
import { conversationDraftKey, discardDraft, keepUnsentText } from '@/core/stores/drafts'
import { cachedProject } from '@/workspace/lists/cached-lists'
import { actionState } from '../action-state'
import { activeThreads, archivedProjectThreads, useProjectThreads } from '@/workspace/lists/project-threads'
import { company, connect, showPage, thread, topicIds, user } from '@/workspace/testing'
import {
  clearThreadMarks,
  setThreadRunning,
  usePendingApprovalThreadIds,
  useRunningThreadIds,
  useThreadMarks,
} from '@/workspace/lists/thread-marks'
import {
  forgetUnread,
  useIsAnythingUnread,
  lastReadAtOf,
  useUnreadByKey,
  useUnreadOf,
} from '@/workspace/lists/unread'
import { useRunsElsewhere } from './use-runs-elsewhere'
import { useThreadEvents } from './use-thread-events'
import { useWaitingThreads } from './use-waiting-threads'

/**
 * The newer of the two times. It puts 'a' before 'b' and 'c' before 'd' at the start.
 */
const old = '2026-01-01T00:00:00Z'
const older = '2025-01-01T00:00:00Z'

/** The lists as they stand after loading: two threads and two channels. */
function showLists(path?: string) {
  activeThreads.change('P', () => [
    thread('a', { last_message_at: old }),
    thread('b', { last_message_at: older }),
  ])
  const topics = [
    { id: 'c', last_message_at: old },
    { id: 'd', last_message_at: older },
  ]
  // Runs the event hook together with the hooks that read its results, so `value()` tells what a
  // screen would see after the latest event.
  const page = showPage(
    () => {
      useThreadEvents('P')
      return {
        unread: useUnreadByKey(),
        waiting: usePendingApprovalThreadIds(),
      }
    },
    { path, topics, projects: [{ id: 'P' }] },
  )
  return { ...page, unread: () => page.value().unread }
}
/**
 * Draws nothing and only listens, for a test whose page hook returns something else.
 */
function Events() {
  useThreadEvents(null)
  return null
}
/**
 * The ids of project P in their listed order, from the archive if that store is passed.
 */
const ids = (lists = activeThreads) => lists.of('P').map(({ id }) => id)

// Lists, marks and unread counts live outside the page and outlast it, so they are emptied lest
// the next test start with them.
afterEach(() => {
  cleanup()
  forgetUnread()
  activeThreads.keepOnly([])
  archivedProjectThreads.keepOnly([])
  clearThreadMarks()
  socketRegistry.reset()
})

test('a message of somebody else counts once and moves its thread or channel to the top', () => {
  const { unread } = showLists()
  // The spaces around the key have to be trimmed before it finds 'b'.
  const message = { thread_key: ' b ', message_id: 'm1', sender_user_id: 'you' }
  company('thread_activity', message)
  // The same message id again, which must not count twice.
  company('thread_activity', message)
  // Neither the user's own message nor, in the next line, one of another workspace adds to the
  // count.
  company('thread_activity', { ...message, message_id: 'm2', sender_user_id: 'me' })
  company('thread_activity', { ...message, message_id: 'm3', company_id: 'W2' })
  // Without a message id or a sender it still counts as one, and its time lifts 'd' above 'c'.
  company('thread_activity', { thread_key: 'd', last_message_at: '2026-02-02T00:00:00Z' })
  company('thread_activity', { thread_key: ' ' })
  expect(unread()).toEqual({ b: 1, d: 1 })
  expect([ids(), topicIds()]).toEqual([
    ['b', 'a'],
    ['d', 'c'],
  ])
  // What somebody else has read leaves the count of 'b' alone; what the user has read takes 'd'
  // away.
  company('thread_read', { thread_key: 'b', user_id: 'you' })
  company('thread_read', { thread_key: 'd', user_id: 'me', last_read_at: old })
  expect(unread()).toEqual({ b: 1 })
  // What comes late has its place by when it was.
  company('thread_activity', { thread_key: 'a', message_id: 'm4', last_message_at: '2026-02-02T00:00:00Z' })
  // 'b' stays ahead, though its own event named no time.
  expect(ids()).toEqual(['b', 'a'])
  // It takes nothing back of what has been heard since.
  company('thread_activity', { thread_key: 'd', message_id: 'm5', last_message_at: older })
  company('thread_activity', { thread_key: 'b', message_id: 'm6', last_message_at: older })
  // The time in both events lies before what 'd' and 'b' already have, so neither sinks.
  expect([ids(), topicIds()]).toEqual([
    ['b', 'a'],
    ['d', 'c'],
  ])
})

test('the user is known by each of their ids', () => {
  const { unread } = showLists()
  // The second id arrives once the page is already shown, and has to be heeded from then on for
  // senders and readers alike.
  authState.setState({ dbUser: { id: 'me', zitadel_user_id: 'z-1' } as CurrentUser })
  company('thread_activity', { thread_key: 'a', message_id: 'm1', sender_user_id: 'z-1' })
  company('thread_activity', { thread_key: 'b', message_id: 'm2', sender_user_id: 'you' })
  expect(unread()).toEqual({ b: 1 })
  company('thread_read', { thread_key: 'b', user_id: 'z-1' })
  expect(unread()).toEqual({})
})

// The paths differ in kind, but 'b' is the open conversation in each of them.
test.each(['/p/P/b', '/threads/b', '/topics/b', '/dms/b'])('what comes while %s is open is read', (path) => {
  const { unread } = showLists(path)
  const { sent } = connect()
  company('thread_activity', { thread_key: 'b', message_id: 'm1', sender_user_id: 'you' })
  company('thread_activity', { thread_key: 'b', message_id: 'm2', sender_user_id: 'me' })
  // One receipt only: the user's own 'm2' needs none.
  expect(sent.filter(({ type }) => type === 'mark_read')).toEqual([
    { type: 'mark_read', thread_key: 'b', last_read_message_id: 'm1' },
  ])
  // 'b' gets a time of reading at once, without a `thread_read` event; 'a' still has none.
  expect([unread(), lastReadAtOf('a'), lastReadAtOf('b')]).toEqual([{}, null, expect.any(String)])
})

test('an approval marks its thread until it is given, and counts once', () => {
  const { unread, value } = showLists('/p/P/a')
  // 'b' is reported twice with one tool call id and counts once. 'a' is the open thread, so it
  // gets the mark but no unread count.
  for (const thread_key of ['a', 'b', 'b'])
    company('thread_pending_approval', { thread_key, pending: true, tool_call_id: `call-${thread_key}` })
  expect([unread(), [...value().waiting]]).toEqual([{ b: 1 }, ['a', 'b']])
  // Takes away the mark alone. The unread count stays, as the thread hasn't been read.
  company('thread_pending_approval', { thread_key: 'b', pending: false })
  expect([unread(), [...value().waiting]]).toEqual([{ b: 1 }, ['a']])
})

test('which threads wait is asked of the latest, and of those that are marked', async () => {
  const { value } = showLists()
  const latest = Array.from({ length: 13 }, (_, place) => `${place}`)
  // Newest first. 'waiting', 'just given' and the 13 numbered ids are the fifteen latest; the last
  // four lie beyond them.
  const used = ['waiting', 'just given', ...latest, 'given', 'unknown', 'asked again', 'older']
  // Each place is one day earlier: 'waiting' at place 0 has 31 January, 'older' at place 18 has 13
  // January.
  const timeOf = (id: string) => new Date(2026, 0, 31 - used.indexOf(id)).toISOString()
  activeThreads.change('P', () => [
    ...used.map((id) => thread(id, { last_message_at: timeOf(id) })),
    thread('never used'),
  ])
  // Marked beforehand, so the listed ones are asked about although they aren't among the latest.
  // 'elsewhere' is in no list, so it isn't asked about and keeps its mark.
  for (const thread_key of ['given', 'unknown', 'asked again', 'elsewhere'])
    company('thread_pending_approval', { thread_key, pending: true })
  // An event that comes while the question is under way outweighs the answer: 'asked again' stays
  // marked though its call has succeeded, and 'just given' stays clear though its call is paused.
  const ask = vi.spyOn(messagesApi, 'listThreadToolCalls').mockImplementation(async (thread_key) => {
    if (thread_key === 'unknown') throw new Error('503')
    if (thread_key === 'asked again') company('thread_pending_approval', { thread_key, pending: true })
    if (thread_key === 'just given') company('thread_pending_approval', { thread_key, pending: false })
    const status = ['waiting', 'just given'].includes(thread_key) ? 'paused' : 'succeeded'
    return [{ tool_call_id: 't', status }] as ToolCallPolicy[]
  })
  // The shared cleanup doesn't restore spies, so this test does it for itself, also when it fails.
  onTestFinished(() => void vi.restoreAllMocks())
  showPage(() => useWaitingThreads(true))
  // 'unknown' keeps its mark, because a failed question settles nothing, while 'given' loses it to
  // the answer 'succeeded'.
  await waitFor(() =>
    expect([...value().waiting].toSorted()).toEqual(['asked again', 'elsewhere', 'unknown', 'waiting']),
  )
  // Eighteen questions: the fifteen latest, then the three marked ones in the list. 'older' is
  // neither.
  expect(ask.mock.calls.flat()).toEqual(used.filter((id) => id !== 'older'))
})

test('a message redraws the row of its thread alone', () => {
  const drawn: string[] = []
  // With the id as its only prop, the memoised row redraws only when one of its own hooks has
  // something new.
  const Row = memo(function Row({ id }: { id: string }) {
    const { isRunning } = useThreadMarks(id)
    const unread = useUnreadOf(id)
    // Has no dependency list, so it logs each committed render rather than the first alone.
    useLayoutEffect(() => void drawn.push(`${id} ${unread} ${isRunning}`))
    return null
  })
  const Project = ({ id }: { id: string }) =>
    useProjectThreads(id)?.map((one) => <Row key={one.id} id={one.id} />)
  activeThreads.change('P', () => [thread('a'), thread('b')])
  activeThreads.change('Q', () => [thread('c')])
  const screen = [<Project key="P" id="P" />, <Project key="Q" id="Q" />]
  showPage(() => useThreadEvents(null), { screen })
  // Empties the same array that the rows write to, so that only redraws caused by the two events
  // remain.
  drawn.length = 0
  company('thread_activity', { thread_key: 'b' })
  act(() => setThreadRunning('c', true))
  // 'a' is missing, though it shares a project with 'b': neither event concerned it.
  expect(drawn).toEqual(['b 1 false', 'c 0 true'])
})

test('a running mark lapses two minutes after it was last set', () => {
  // The fake clock has to run before the mark is set, or its lapse would be timed by the real one.
  vi.useFakeTimers()
  const { value } = showPage(useRunningThreadIds)
  const isRunning = () => value().has('a')
  const pass = (time: number) => act(() => void vi.advanceTimersByTime(time))
  act(() => setThreadRunning('a', true))
  pass(119_999)
  // Starts the two minutes anew. After the next 119,999 ms the first mark is 239,998 ms old and
  // the thread still counts as running; one more millisecond ends it.
  act(() => setThreadRunning('a', true))
  pass(119_999)
  expect(isRunning()).toBe(true)
  pass(1)
  expect(isRunning()).toBe(false)
  vi.useRealTimers()
})

test('threads and channels come, change their names, and go', () => {
  const { path } = showLists('/p/P/b')
  // The user's own thread, once ' me ' is trimmed, isn't listed by this event; the next one, by
  // nobody in particular, is.
  company('thread_created', { thread: thread('mine', { created_by: ' me ' }) })
  company('thread_created', { thread: thread('new', { created_at: new Date().toISOString() }) })
  // A thread of type 'topic' belongs among the channels, not in the project.
  company('thread_created', { thread: thread('e', { thread_type: 'topic' }) })
  // The record's project id is empty, so the one beside it decides. Unlike `thread_created`, this
  // event lists a thread that the user began.
  user('thread_added', { thread: thread('shared', { created_by: 'me', project_id: '' }), project_id: 'P' })
  // 'c' is listed already and must not appear twice.
  user('topic_added', { thread: { id: 'c' } })
  expect([ids(), topicIds()]).toEqual([
    ['new', 'a', 'b', 'shared'],
    ['e', 'c', 'd'],
  ])
  company('thread_renamed', { thread_id: 'a', title: 'Renamed' })
  expect(activeThreads.of('P')[1]!.title).toBe('Renamed')
  const page = queryKeys.discuss.topic('W', 'c')
  // The record of the channel's page is cached apart from the list, and a rename has to reach it
  // too.
  fillCache(page, { id: 'c', title: 'Old' })
  company('thread_renamed', { thread_id: 'c', title: 'New' })
  expect(queryClient.getQueryData(page)).toEqual({ id: 'c', title: 'New' })

  // The archived thread is the open one, so the page goes on to a new thread in the same project.
  company('thread_archived', { thread: thread('b') })
  expect([path(), ids(archivedProjectThreads), ids()]).toEqual(['/p/P/new', ['b'], ['new', 'a', 'shared']])
  // Its time puts 'b' back between 'a' and 'shared' rather than on top.
  company('thread_restored', { thread: thread('b', { last_message_at: older }) })
  expect([ids(archivedProjectThreads), ids()]).toEqual([[], ['new', 'a', 'b', 'shared']])
  user('project_removed', { project_id: 'P' })
  expect(path()).toBe('/')
})

test('a damaged record in an event takes no list away', () => {
  showLists()
  // Each of these events is damaged in another way: a null name, an object as title, no id, and a
  // null title in a rename.
  user('project_added', { project: { id: 'Q', name: null } })
  user('topic_added', { thread: { id: 'e', title: { en: 'E' } } })
  company('thread_created', { thread: { title: 'without an id' } })
  company('thread_renamed', { thread_id: 'c', title: null })
  // What can't be used as a name or title is replaced, so the record can still be listed.
  expect(cachedProject('Q')).toMatchObject({ id: 'Q', name: 'Untitled project' })
  expect(queryClient.getQueryData(queryKeys.discuss.topics('W'))).toMatchObject([
    { id: 'e', title: '' },
    { id: 'c' },
    { id: 'd' },
  ])
  // A thread without an id has nothing to be found by and is left out.
  expect(ids()).toEqual(['a', 'b'])
})

test('an event may tell of the project beside its thread', () => {
  showLists()
  // The thread carries no project id here; only the event does.
  const tell = (type: string, id: string) => company(type, { thread: { id, title: id }, project_id: 'P' })
  tell('thread_archived', 'b')
  tell('thread_created', 'new')
  expect([ids(archivedProjectThreads), ids()]).toEqual([['b'], ['a', 'new']])
  tell('thread_restored', 'b')
  // 'b' returns to its place before 'new', although the event tells no time for it.
  expect([ids(archivedProjectThreads), ids()]).toEqual([[], ['a', 'b', 'new']])
})

test('an archived thread doesn’t count as unread until it is back', () => {
  // The page hook returns only whether something is unread, so the listening is left to `Events`
  // beside it.
  const { value } = showPage(useIsAnythingUnread, { screen: <Events /> })
  company('thread_activity', { thread_key: 'b' })
  const isUnread = ['thread_archived', 'thread_restored'].map((type) => {
    company(type, { thread: thread('b') })
    return value()
  })
  // The count is hidden while the thread is archived, not lost: no new message is needed to bring
  // it back.
  expect(isUnread).toEqual([false, true])
})

test('links to a channel that were closed to the user are looked at anew once they are added to it', async () => {
  showLists()
  // With an endless stale time the second fetch would be answered from the cache. `look` can run
  // twice only if the event has made the answer outdated.
  const access = { queryKey: queryKeys.discuss.conversationAccess('W', 'topic', 'x'), staleTime: Infinity }
  const look = vi.fn(async () => ({ access: 'denied' }))
  await queryClient.fetchQuery({ ...access, queryFn: look })
  user('topic_added', { thread: { id: 'x' } })
  await queryClient.fetchQuery({ ...access, queryFn: look })
  expect(look).toHaveBeenCalledTimes(2)
})

test('a channel that is being made here is not listed beside the field for its name', () => {
  showLists()
  // While the field is creating a channel, one by the user is held back and one by somebody else
  // is listed. Once the field is gone, the user's own are listed as well.
  actionState.setState({ newTopicField: { key: '1', isCreating: true, error: null } })
  for (const created_by of ['me', 'you'])
    user('topic_added', { thread: { id: `of ${created_by}`, created_by } })
  actionState.setState({ newTopicField: null })
  user('topic_added', { thread: { id: 'elsewhere', created_by: 'me' } })
  expect(topicIds()).toEqual(['elsewhere', 'of you', 'c', 'd'])
})

test('what is removed closes its own page alone', () => {
  const { path, unread } = showLists('/topics/c')
  // Gives 'd' an unread count, which has to go together with the channel.
  company('thread_activity', { thread_key: 'd' })
  user('topic_removed', { topic_id: 'd' })
  // A channel is open, not a page of the project, so the page must stay.
  user('project_removed', { project_id: 'P' })
  expect([path(), topicIds(), unread()]).toEqual(['/topics/c', ['c'], {}])
  user('topic_removed', { topic_id: 'c' })
  expect([path(), topicIds()]).toEqual(['/', []])
})

// Each row holds the open page, the draft written there, the event that closes it and where the
// page leads afterwards.
test.each([
  ['/topics/c', 'topic:c', () => user('topic_removed', { topic_id: 'c' }), '/'],
  ['/p/P/a', 'thread:P:a', () => company('thread_archived', { thread: thread('a') }), '/p/P/new'],
  ['/p/P/a', 'thread:P:a', () => user('project_removed', { project_id: 'P' }), '/'],
])('whoever writes at %s keeps it with the text when somebody closes it', (path, draft, close, next) => {
  const page = showLists(path)
  const key = conversationDraftKey('me', 'W', draft)!
  // The unsent text is what holds the page; without it the event would lead away at once.
  keepUnsentText(key, 'A long thought')
  close()
  expect(page.path()).toBe(path)
  // One's own archive leads on.
  actionState.setState({ archivingId: path.slice(-1) })
  close()
  expect(page.path()).toBe(next)
  actionState.setState({ archivingId: null })
  // The shared cleanup leaves drafts alone, so this one would hold the page in a later case.
  discardDraft(key)
})

test('whoever writes in a file beside the page keeps it when its project is closed to them', () => {
  const { path } = showLists('/p/P/a')
  const panel = document.createElement('aside')
  // Only an element that is in the document can take the focus.
  document.body.append(panel)
  panel.append(document.createElement('textarea'))
  panel.querySelector('textarea')!.focus()
  // No draft is kept here: the focus in a text field is enough to hold the page.
  user('project_removed', { project_id: 'P' })
  expect(path()).toBe('/p/P/a')
  // Removing the field takes the focus with it, so the same event now leads home.
  panel.remove()
  user('project_removed', { project_id: 'P' })
  expect(path()).toBe('/')
})

test('an agent whose page is closed counts as running until its own end', () => {
  activeThreads.change('P', () => [thread('a'), thread('open')])
  const { value } = showPage(
    () => {
      useRunsElsewhere()
      return [...useRunningThreadIds()]
    },
    { path: '/p/P/open' },
  )
  // Sends the frame once for each of the two sessions, as raw text through the socket registry,
  // the way a real one would arrive.
  const session = (type: string, data = {}) => {
    for (const id of ['a', 'open'])
      act(() =>
        socketRegistry.handleMessage(
          JSON.stringify({ channel: 'chat', session_id: `${id}-session`, type, data }),
        ),
      )
  }
  act(() => {
    setThreadRunning('a', true)
    setThreadRunning('open', true)
  })
  // An end with a parent message isn't the end of the thread's own agent, so both marks stay.
  session('agent_end', { parent_message_id: 'm' })
  session('agent_message')
  expect(value()).toEqual(['a', 'open'])
  session('agent_end')
  // The plain end clears 'a' alone. This hook leaves the thread whose page is open untouched.
  expect(value()).toEqual(['open'])
})
