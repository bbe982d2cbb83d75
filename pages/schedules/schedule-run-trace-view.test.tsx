// @vitest-environment happy-dom
import { act, cleanup, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { schedulesApi } from '@/core/endpoints/schedules'
import { queryClient } from '@/core/query/query-cache'
import { socketRegistry } from '@/core/realtime/realtime-socket'
import type { ScheduleRun } from '@/core/records'
import { connect, showPage } from '@/workspace/testing'
import { ScheduleRunTraceView } from './schedule-run-trace-view'

/**
 * Its `session_key` has to match the `session_id` that `hear` sends. The other cases spread it and
 * override what differs.
 */
const running: ScheduleRun = {
  id: 'R',
  status: 'running',
  started_at: '2030-01-01T09:00:00Z',
  prompt: 'Count the orders',
  session_key: 'K',
}
const getRun = vi.spyOn(schedulesApi, 'getRun')
const getWork = vi.spyOn(schedulesApi, 'getRunAgentRun')
const getHistory = vi.spyOn(schedulesApi, 'getRunHistory')

// A run left in the query cache could answer for the next test. The record of the work and the
// conversation are missing by default, so a test has to provide what it wants found.
beforeEach(() => {
  queryClient.removeQueries()
  getRun.mockReset()
  getWork.mockReset().mockRejectedValue(new Error('Not there'))
  getHistory.mockReset().mockRejectedValue(new Error('Not there'))
})
afterEach(cleanup)

/**
 * The same run is given as the prop and as the backend's answer, so the first reading changes
 * nothing.
 */
const open = (run: ScheduleRun) => {
  getRun.mockResolvedValue(run)
  showPage(() => null, { screen: <ScheduleRunTraceView scheduleId="S" run={run} /> })
}

/**
 * Goes in as raw JSON, so the parsing and the routing by session are exercised too. `act` lets the
 * resulting state changes settle.
 */
const hear = (frame: object) =>
  act(() => socketRegistry.handleMessage(JSON.stringify({ channel: 'chat', session_id: 'K', ...frame })))

it('follows a run as it happens, and shows what was stored once it has ended', async () => {
  connect()
  open(running)
  await screen.findByText('Waiting for agent output…')
  // Not a list of steps, so it must add nothing: the next frame has to bring the count to 1.
  hear({ type: 'stream_trace_snapshot', message_id: 'M', trace: 'broken' })
  hear({ type: 'stream_trace_snapshot', message_id: 'M', trace: [{ type: 'thought', content: 'Hm' }] })
  await screen.findByText('Live trace (1)')
  hear({ type: 'stream_snapshot', message_id: 'M', content: '1,284' })
  await screen.findByText('1,284')
  // A placeholder is neither an answer nor an end, so the run must not be read again.
  hear({ role: 'assistant', id: 'M', content: '[pending]' })
  expect(getRun).toHaveBeenCalledOnce()

  // Replaced before the end is heard, because the end is what sets off the second reading.
  getRun.mockResolvedValue({ ...running, status: 'completed', result: '1,284 orders' })
  getWork.mockResolvedValue({
    content: '1,284 orders',
    steps: [{ type: 'message', content: '1,284 orders' }],
  })
  // The end is told twice, by the reply and by the status, but may cause only one more reading:
  // two calls in all.
  hear({ role: 'assistant', id: 'M', content: '1,284 orders' })
  hear({ type: 'message_status', message_id: 'M', status: 'done' })
  await screen.findByText('Trace (1)')
  expect(screen.queryByText('Live')).toBeNull()
  expect(getRun).toHaveBeenCalledTimes(2)
})

it.each<[string, Partial<ScheduleRun>, string, string]>([
  ['its conversation', { status: 'completed' }, 'All is well', 'Response'],
  ['its error', { status: 'failed', error_message: 'No access' }, 'No access', 'Error'],
  ['nothing', { status: 'completed' }, 'No output recorded.', 'Prompt'],
])('shows %s where the record of the work is gone', async (what, fields, text, heading) => {
  // The error case has a conversation too, and still has to show its error. The null content and
  // the part without text must be passed over.
  if (what !== 'nothing')
    getHistory.mockResolvedValue({
      messages: [
        { role: 'assistant', content: null },
        { role: 'assistant', content: [{ text: 'All is well' }, {}] },
      ],
    })
  open({ ...running, ...fields })
  await vi.waitFor(() => expect(screen.getAllByText(text).length).toBeGreaterThan(0))
  screen.getByRole('heading', { name: heading })
})

it('looks again when the backend was behind with the end', async () => {
  connect()
  open(running)
  await screen.findByText('Waiting for agent output…')
  // The backend still answers "running" here, so this end must not be used up.
  hear({ type: 'message_status', message_id: 'M', status: 'done' })
  await vi.waitFor(() => expect(getRun).toHaveBeenCalledTimes(2))
  getRun.mockResolvedValue({ ...running, status: 'completed', result: 'Done at last' })
  // Lets that answer arrive first; until then, a further word of the end is dropped as a repeat.
  await act(async () => {})
  hear({ type: 'message_status', message_id: 'M', status: 'done' })
  await screen.findByText('Done at last')
})
