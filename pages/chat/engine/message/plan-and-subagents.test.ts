import { expect, it } from 'vitest'
import type { ChatMessage, SubagentRun, SubagentStatus } from './chat-message'
import { planFromToolDetails, planItemsFromTodoArguments, preferMoreCompletedPlan } from './plan'
import {
  hasLiveOrStoppedSubagents,
  refreshSelectedSubagent,
  stopMessageSubagents,
  subagentDrawerTarget,
} from './subagents'

const planOf = (...statuses: string[]) => statuses.map((status) => ({ content: 'Do it', status }))
const run = (sessionId: string, status: SubagentStatus, finishedAt?: number): SubagentRun => ({
  sessionId,
  name: 'researcher',
  status,
  ...(finishedAt && { finishedAt }),
})

it('reads a plan from the steps that say something', () => {
  // Blank text, null and a bare string give no step, so five entries leave two. A step without a
  // status stays, with an empty one.
  const todos = [
    { content: ' Read ', status: 'completed' },
    { content: 'Write' },
    { content: ' ' },
    null,
    'x',
  ]
  const plan = [
    { content: 'Read', status: 'completed' },
    { content: 'Write', status: '' },
  ]
  expect(planItemsFromTodoArguments(JSON.stringify({ todos }))).toEqual(plan)
  expect(planItemsFromTodoArguments('{"todos":[{"content":" "}]}')).toBeUndefined()
  expect(planItemsFromTodoArguments('{"todos":')).toBeUndefined()
  // Only text is parsed: arguments that are an object already count as none.
  expect(planItemsFromTodoArguments({ todos })).toBeUndefined()
  const call = { name: 'todo', arguments: JSON.stringify({ todos }) }
  expect(planFromToolDetails([{ name: 'todo', arguments: '{}' }, call, { name: 'Todo' }])).toEqual(plan)
})

it('takes a remembered plan only when more of it is done', () => {
  const current = planOf('completed', 'in_progress')
  expect(preferMoreCompletedPlan(current, planOf('completed', 'completed'))).toHaveLength(2)
  // One done against one is a tie, which the current plan wins.
  expect(preferMoreCompletedPlan(current, planOf('completed', 'pending'))).toBe(current)
  expect(preferMoreCompletedPlan(undefined, current)).toBe(current)
  expect(preferMoreCompletedPlan(current, undefined)).toBe(current)
})

it('stops the subagents of a message with it, also paused ones', () => {
  const message: ChatMessage = {
    id: 'a',
    message: '',
    isUser: false,
    timestamp: new Date(0),
    subagents: [run('1', 'paused'), run('2', 'done', 50)],
  }
  const [stopped] = stopMessageSubagents([message], 'a', 900)
  expect(stopped?.subagents).toMatchObject([
    { status: 'stopped', finishedAt: 900, latestActivity: 'Stopped' },
    { status: 'done', finishedAt: 50 },
  ])
  const list = [stopped!]
  // With no run left to stop, the list itself comes back, whatever the time.
  expect(stopMessageSubagents(list, 'a')).toBe(list)
})

it('shows the card of subagents while one runs or was stopped', () => {
  expect(hasLiveOrStoppedSubagents([run('1', 'done'), run('2', 'paused')])).toBe(true)
  expect(hasLiveOrStoppedSubagents([run('1', 'done'), run('2', 'stopped')])).toBe(true)
  // A timeout is an end, but no stop.
  expect(hasLiveOrStoppedSubagents([run('1', 'done'), run('2', 'timeout')])).toBe(false)
  expect(hasLiveOrStoppedSubagents(undefined)).toBe(false)
})

it('opens only what has a conversation of its own, and keeps the open one fresh', () => {
  const runs = [run('pending-0-researcher', 'running'), run('s1', 'running')]
  // The id is in the list, yet its prefix marks a run without a conversation.
  expect(subagentDrawerTarget(runs, 'pending-0-researcher').isOpen).toBe(false)
  expect(subagentDrawerTarget(runs, 's1')).toEqual({ isOpen: true, run: runs[1] })
  const selected = run('s1', 'running')
  const done = [run('s1', 'done')]
  expect(refreshSelectedSubagent(selected, done)).toBe(done[0])
  expect(refreshSelectedSubagent(selected, [])).toBe(selected)
})
