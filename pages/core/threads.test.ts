// @vitest-environment happy-dom
import { describe, expect, it } from 'vitest'

import {
  dropStaleEmptyThreads,
  isPlaceholderThreadTitle,
  readLastThreadId,
  resolveThreadId,
  saveLastThreadId,
  sortThreadsByActivity,
  threadActivityBadge,
  threadDisplayTitle,
  touchThread,
  upsertThread,
} from './threads'

const ids = (threads: { id: string }[]) => threads.map(({ id }) => id).join(' ')
/**
 * Minutes after noon UTC on one fixed day, so a larger number is a later activity.
 */
const at = (minute: number) => new Date(Date.UTC(2026, 3, 1, 12, minute)).toISOString()

describe('titles', () => {
  // Case and outer spaces don't matter, but the whole title must match, so a fork or a numbered
  // title is no placeholder. The unfinished markup in the last row is none either; it leaves no
  // plain text, and that gives the default title.
  it.each([
    ['', true, 'New agent'],
    ['  Untitled Agent ', true, 'New agent'],
    ['NEW AGENT', true, 'New agent'],
    ['New agent (fork)', false, 'New agent (fork)'],
    ['New agent 2', false, 'New agent 2'],
    ['Ask <<user:12345678-9>> about <<file:docs/plan.md>>', false, 'Ask @12345678… about @plan.md'],
    ['<<user:123', false, 'New agent'],
  ])('%s', (title, isPlaceholder, shown) => {
    expect([isPlaceholderThreadTitle(title), threadDisplayTitle(title)]).toEqual([isPlaceholder, shown])
  })
})

it('shows of several states the one that matters most', () => {
  // A local agent whose host is away, so `offline` is what remains once nothing is pending or
  // running.
  const idle = { isRunning: false, isPendingApproval: false, agentType: 'local', localAgentHostOnline: false }
  expect(threadActivityBadge({ ...idle, isRunning: true, isPendingApproval: true })).toBe('pending')
  expect(threadActivityBadge({ ...idle, isRunning: true })).toBe('running')
  expect(threadActivityBadge(idle)).toBe('offline')
  expect(threadActivityBadge({ ...idle, agentType: 'cloud' })).toBeNull()
})

describe('lists', () => {
  // `old` counts from minute 1, not 50, because the last message goes before the update.
  // `unreadable` has a last message time, so its `updated_at` is not consulted, and the text that
  // can't be parsed counts as 0, like the missing times of `never`.
  const threads = [
    { id: 'never', title: 'a' },
    { id: 'old', title: 'b', last_message_at: at(1), updated_at: at(50) },
    { id: 'unreadable', title: 'c', last_message_at: 'soon', updated_at: at(55) },
    { id: 'updated', title: 'd', last_message_at: null, updated_at: at(20) },
    { id: 'new', title: 'e', last_message_at: at(30) },
  ]

  it('puts the latest activity first', () => {
    // The two with time 0 keep their order from the list, as the sort is stable.
    expect(ids(sortThreadsByActivity(threads))).toBe('new updated old never unreadable')
    expect(ids(touchThread(threads, 'old', at(40)))).toBe('old new updated never unreadable')
  })

  it('keeps the entry of a thread that it has', () => {
    const renamed = { id: 'new', title: 'other', last_message_at: at(59) }
    // The very same object comes back: neither the new title nor minute 59 is taken over from the
    // second record.
    expect(upsertThread(threads, renamed)[0]).toBe(threads[4])
    expect(ids(upsertThread(threads, { ...renamed, id: 'newer' }))).toMatch(/^newer new/)
  })

  it('drops what was opened and never used, after five minutes', () => {
    const now = Date.parse(at(10))
    const created = (seconds: number) => new Date(now - seconds * 1000).toISOString()
    // Exactly 300 seconds old, which is already stale; 299 is not. An unreadable creation time
    // counts as 1970, so `undated` goes too. A message, a session or a title of its own keeps each
    // of the others.
    const empty = { title: 'New agent', created_at: created(300) }
    const kept = dropStaleEmptyThreads(
      [
        { ...empty, id: 'stale' },
        { ...empty, id: 'undated', created_at: 'soon' },
        { ...empty, id: 'young', created_at: created(299) },
        { ...empty, id: 'used', last_message_at: at(0) },
        { ...empty, id: 'working', session_id: 's1' },
        { ...empty, id: 'fork', title: 'New agent (fork)' },
      ],
      now,
    )
    expect(ids(kept)).toBe('young used working fork')
  })
})

it('opens a project with the thread last open in this window', () => {
  saveLastThreadId('p1', 'b')
  expect([readLastThreadId('p1'), readLastThreadId('p2')]).toEqual(['b', null])
  const list = [{ id: 'a' }, { id: 'b' }]
  expect(resolveThreadId('b', list)).toBe('b')
  // `main` and `new` never name a listed thread, `gone` isn't in the list, and all of them fall
  // back to its first entry.
  expect(['main', 'new', 'gone', null].map((id) => resolveThreadId(id, list))).toEqual(['a', 'a', 'a', 'a'])
  // An empty list leads to a new thread, whereas without a list, as before it has loaded, the id
  // is taken as it is.
  expect([resolveThreadId('gone', []), resolveThreadId('x')]).toEqual(['new', 'x'])
})
