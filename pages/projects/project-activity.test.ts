/*
 * Checks how projects and threads are told apart and ordered by their activity: the status line,
 * the groups of threads, the order of projects and the short list of active threads. The fixtures
 * turn an hour of one fixed day into timestamps, so a greater number means newer. Only the
 * grouping test takes a time from the real clock.
 */
import { expect, test } from 'vitest'
import type { AgentThread, Project } from '@/core/records'
import {
  activeProjectThreads,
  groupThreads,
  projectStatusLine,
  sortProjectsByActivity,
} from './project-activity'

const hour = (hour: number): string => `2026-04-07T${String(hour).padStart(2, '0')}:00:00Z`
/**
 * `more` is spread last, so a case can replace the title or the times that follow from `id` and
 * `at`.
 */
const thread = (id: string, at: number, more: Partial<AgentThread> = {}) =>
  ({ id, title: id, updated_at: hour(at), last_message_at: hour(at), ...more }) as AgentThread
const project = (id: string, at: number, more: Partial<Project> = {}) =>
  ({ id, is_personal: false, updated_at: hour(at), ...more }) as Project

const threads = [thread('new', 12), thread('middle', 11), thread('old', 10)]
// The time stays that of `new` even when the text names `middle` or `old`. In the last row `new`
// is running as well, so review has to win over running.
test.each([
  ['idle', [], [], 'new'],
  ['running', ['middle'], [], 'middle'],
  ['review', ['new'], ['old'], 'old needs review'],
] as const)('a project is %s', (kind, running, pending, text) =>
  expect(projectStatusLine(threads, new Set(running), new Set(pending))).toEqual({
    kind,
    text,
    lastActivityAt: hour(12),
  }),
)

test('a project without threads has nothing to say', () =>
  expect(projectStatusLine([], new Set(), new Set())).toEqual({
    kind: 'idle',
    text: '',
    lastActivityAt: null,
  }))

test('a thread that was just used is none of earlier', () => {
  const at = (time: number) => ({ last_message_at: new Date(time).toISOString() })
  // `busy` is as old as `old`, so only its id can bring it under Active.
  const threads = [thread('now', 1, at(Date.now())), thread('old', 1), thread('busy', 1)]
  const groups = groupThreads(threads, new Set(['busy']))
  expect(groups.map(({ heading, threads }) => [heading, ...threads.map(({ id }) => id)])).toEqual([
    ['Active', 'busy'],
    ['Today', 'now'],
    ['Earlier', 'old'],
  ])
})

test('projects stand by their newest thread, the personal one first, and without the archived', () => {
  // Opened but never used. If its `updated_at` at 23 counted, `opened` would lead the shared
  // projects; skipped, it leaves the project's own hour 8, behind `quiet` at 9.
  const unused = thread('unused', 23, { title: 'New agent', created_at: hour(1), last_message_at: null })
  const projects = [
    project('quiet', 9),
    project('archived', 23, { status: 'archived' }),
    project('busy', 1),
    project('opened', 8),
    project('mine', 0, { is_personal: true }),
  ]
  // `busy` is from hour 1 itself and rises by its thread at 12, while `mine` comes first in spite
  // of hour 0.
  const order = sortProjectsByActivity(projects, { busy: [thread('t', 12)], opened: [unused] })
  expect(order.map(({ id }) => id)).toEqual(['mine', 'busy', 'quiet', 'opened'])
})

test('of the threads that need somebody, the newest five come with their projects', () => {
  const threadsByProject = {
    a: [thread('a12', 12), thread('a8', 8), thread('a7', 7)],
    b: [thread('b11', 11), thread('b10', 10), thread('b9', 9), thread('b6', 6)],
  }
  // Six ids are wanted and the limit is five, so `a7`, the oldest of them, falls out; `b6` was not
  // asked for.
  const wanted = new Set(['a12', 'a8', 'a7', 'b11', 'b10', 'b9'])
  const found = activeProjectThreads([project('a', 0), project('b', 0)], threadsByProject, wanted)
  expect(found.map(({ thread, project }) => [thread.id, project.id])).toEqual([
    ['a12', 'a'],
    ['b11', 'b'],
    ['b10', 'b'],
    ['b9', 'b'],
    ['a8', 'a'],
  ])
})
