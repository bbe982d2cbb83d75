/*
 * Covers which threads a project lists, how they are grouped by worktree, and the pull request
 * state behind the actions. Threads and sessions come from small factories that fill in defaults.
 * Times are counted back from the present, so that age and order come out the same whenever the
 * tests run.
 */
import { expect, test } from 'vitest'
import type { AgentThread, GitSession } from '@/core/records'
import { prButtonState, recordHasOpenPr } from '@/projects/pull-requests/pull-requests'
import { buildVisibleThreadList } from './visible-threads'
import { groupThreadsByWorktree } from './worktree-groups'

const ago = (minutes: number): string => new Date(Date.now() - minutes * 60_000).toISOString()
const thread = (id: string, minutes: number, more: Partial<AgentThread> = {}) =>
  ({ id, title: id, session_id: '', last_message_at: ago(minutes), ...more }) as AgentThread
/**
 * Active and without a branch name by default, so a label has to come from the title or the id
 * unless a test sets one.
 */
const session = (id: string, more: Partial<GitSession> = {}): GitSession => ({
  session_id: id,
  status: 'active',
  branch_name: '',
  ...more,
})

test('a project lists what is in use and not pinned', () => {
  // A draft has no last message, so its age comes from `created_at`. Four minutes is still fresh
  // here, five is already stale.
  const draft = (id: string, minutes: number) =>
    thread(id, 0, { title: 'New agent', last_message_at: null, created_at: ago(minutes) })
  const projectThreads = [
    thread('older', 20),
    draft('fresh draft', 4),
    draft('stale draft', 5),
    draft('open draft', 9),
    thread('pinned', 1),
    thread('newer', 10),
  ]
  const shown = buildVisibleThreadList({
    projectThreads,
    activeThreadId: 'open draft',
    pinnedThreadIds: new Set(['pinned']),
  })
  // 'open draft' is nine minutes old and stays only because it is the active thread. The order
  // follows the ages 4, 9, 10 and 20.
  expect(shown.map(({ id }) => id)).toEqual(['fresh draft', 'open draft', 'newer', 'older'])
})

test('threads stand under the worktree that they work in', () => {
  const groups = groupThreadsByWorktree({
    threads: [
      thread('gone', 1, { session_id: 'unknown' }),
      thread('first', 30, { session_id: 'aaaaaaaa-1' }),
      thread('guest', 20, { session_id: 'own', reuse_git_session_id: 'aaaaaaaa-1' }),
      thread('last of its kind', 25, { session_id: 'old' }),
    ],
    gitSessions: [
      session('empty', { branch_name: ' main ' }),
      session('dropped', { status: 'discarded' }),
      session('old', { status: 'discarded', pr_title: 'Old things' }),
      session('aaaaaaaa-1'),
    ],
  })
  // 'guest' has a session of its own, but the one it reuses decides, and at 20 minutes it comes
  // before 'first' at 30. 'dropped' vanishes because it is discarded and empty.
  const lines = groups.map(({ label, agents, mergeApplicable }) =>
    [label, mergeApplicable, ...agents.map(({ id }) => id)].join(' | '),
  )
  // The newest threads are 20 and 25 minutes old, then comes the empty worktree. "Unavailable" is
  // last although its thread is the newest of all.
  expect(lines).toEqual([
    'Worktree aaaaaaaa | true | guest | first',
    'Old things | false | last of its kind',
    'main | true',
    'Unavailable | false | gone',
  ])
})

// A finished `pr_state` outweighs both status and number, and is recognised despite capitals and a
// trailing space.
test.each([
  [{ status: 'pr_open' as const }, true],
  [{ status: 'pr_open' as const, pr_state: 'MERGED ' as 'merged' }, false],
  [{ status: 'active' as const, pr_number: 7 }, true],
  [{ status: 'active' as const, pr_number: 7, pr_state: 'closed' as const }, false],
])('the session %j has an open pull request: %s', (record, open) =>
  expect(recordHasOpenPr(record)).toBe(open),
)

const button = { status: 'active' as const, dirtyCount: 0, aheadCount: 0 }
// Uncommitted changes stand in the way of creating a pull request but not of viewing one, and a
// merged one can still be viewed.
test.each([
  [{ ...button, prNumber: 7, dirtyCount: 3 }, 'View PR'],
  [{ ...button, status: 'discarded' as const, aheadCount: 2 }, null],
  [{ ...button, dirtyCount: 1, aheadCount: 2 }, null],
  [{ ...button, aheadCount: 2 }, 'Create PR'],
  [{ ...button, status: 'conflict' as const }, 'Create PR'],
  [{ ...button, prNumber: 7, prState: 'merged' }, 'View PR'],
  [button, null],
])('with %j the button says: %s', (state, label) => {
  const { showPrimary, primaryLabel } = prButtonState(state)
  expect(showPrimary ? primaryLabel : null).toBe(label)
})
