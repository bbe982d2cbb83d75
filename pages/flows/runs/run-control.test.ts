// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { flowApi, type FlowRun } from '@/core/endpoints/flows'
import { useFlowBuilderStore } from '../builder/flow-store'
import { graphOf } from '../graph/testing'
import { RunControl } from './run-control'

/**
 * The default applies to an undefined status too, so a run that has no entry in `statuses` is read
 * as still going on.
 */
const run = (id: string, status = 'RUNNING'): FlowRun => ({ id, status, started_at: '2030-01-01T09:00:00Z' })

const store = () => useFlowBuilderStore.getState()
const shown = () => [store().lastRunResult?.id, store().lastRunResult?.status]
/**
 * Even with 0 ms the async variant lets pending promise callbacks run, so awaited mock answers get
 * through.
 */
const later = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

/**
 * What the mocked backend knows of each run. Tests change an entry to let a run end at the next
 * read.
 */
let statuses: Record<string, string>
let control: RunControl

const execute = vi.spyOn(flowApi, 'execute')
const getRun = vi.spyOn(flowApi, 'getRun')
const stopRun = vi.spyOn(flowApi, 'stopRun')

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(flowApi, 'update').mockResolvedValue(undefined)
  statuses = {}
  let started = 0
  // Ids count up from r1 in each test. Answers given by a `Once` mock don't use up a number.
  execute.mockReset().mockImplementation(async () => ({ run_id: `r${++started}` }))
  getRun.mockReset().mockImplementation(async (_flow, id) => run(id, statuses[id]))
  // A stopped run reads as FAILED afterwards, which is what the control fetches right after
  // stopping.
  stopRun.mockReset().mockImplementation(async (_flow, id) => void (statuses[id] = 'FAILED'))
  store().setFlow({ id: 'f', version: { display_name: 'f', trigger: graphOf(['start a']) } })
  control = new RunControl('f')
})
afterEach(() => {
  control.leave()
  store().reset()
  vi.useRealTimers()
})

/** An answer that comes when the test says so. */
function heldAnswer<Answer>() {
  // The promise executor runs at once, so `settle` is set before `answer` can be called.
  let settle: (value: Answer) => void
  const promise = new Promise<Answer>((resolve) => (settle = resolve))
  const answer = (value: Answer) => {
    settle(value)
    return later()
  }
  return { promise, answer }
}

it('follows a run until it ends, and shows it until another one is picked', async () => {
  store().setLastRunResult(run('old', 'SUCCESS'))
  void control.start({ day: 'Monday' })
  await later()
  expect(execute).toHaveBeenCalledWith('f', { day: 'Monday' })
  expect([shown(), control.getState()]).toEqual([['r1', 'RUNNING'], { isRunning: true, activeRunId: 'r1' }])
  // The run has been shown once by now, so the next poll must leave this picked one in place.
  store().setLastRunResult(run('old', 'SUCCESS'))
  await later(2000)
  expect(shown()).toEqual(['old', 'SUCCESS'])
  // With nothing shown, the followed run may come back on the screen.
  store().setLastRunResult(null)
  statuses.r1 = 'SUCCESS'
  await later(2000)
  expect([shown(), control.getState()]).toEqual([['r1', 'SUCCESS'], { isRunning: false, activeRunId: 'r1' }])
  await later(60_000)
  // One read at the start, one at 2 s and one at 4 s; the last says SUCCESS, so no timer is set
  // again.
  expect(getRun).toHaveBeenCalledTimes(3)
})

it('stops the run that was just begun, and no other', async () => {
  void control.start()
  await later()
  statuses.r1 = 'SUCCESS'
  await later(2000)
  const begun = heldAnswer<{ run_id: string }>()
  execute.mockReturnValueOnce(begun.promise)
  void control.start()
  await later()
  // No id is known yet, so nothing can be stopped at the backend until `execute` answers.
  void control.stop()
  expect([stopRun.mock.calls, control.getState().isRunning]).toEqual([[], false])
  await begun.answer({ run_id: 'late' })
  expect(stopRun.mock.calls).toEqual([['f', 'late']])
  expect(shown()).toEqual(['late', 'FAILED'])
  await later(10_000)
  expect(control.getState().isRunning).toBe(false)
})

it('forgets an answer that was on its way when the run was stopped', async () => {
  void control.start()
  await later()
  const asked = heldAnswer<FlowRun>()
  // This holds the second read, the one the poll sends at 2 s; the third is made by `stop` itself.
  getRun.mockReturnValueOnce(asked.promise)
  await later(2000)
  await control.stop()
  expect(shown()).toEqual(['r1', 'FAILED'])
  await asked.answer(run('r1'))
  await later(10_000)
  expect([shown(), getRun.mock.calls.length]).toEqual([['r1', 'FAILED'], 3])
})

it('asks no more after two minutes, until it is told that something happened', async () => {
  void control.start()
  // The read at exactly 120 s still happens. The poll at 122 s is late and ends the following
  // without a read.
  await later(130_000)
  expect([shown(), control.getState().isRunning]).toEqual([['r1', 'RUNNING'], false])
  const asked = getRun.mock.calls.length
  await later(60_000)
  expect(getRun).toHaveBeenCalledTimes(asked)
  statuses.r1 = 'SUCCESS'
  await control.refresh()
  // The second call finds the shown run ended and returns before reading, hence just one more
  // read.
  await control.refresh()
  expect([shown(), getRun.mock.calls.length]).toEqual([['r1', 'SUCCESS'], asked + 1])
})

it('is ready again after a refused run, and leaves one alone whose page is gone', async () => {
  execute.mockRejectedValueOnce(new Error('Not complete'))
  await expect(control.start()).rejects.toThrow('Not complete')
  expect(control.getState().isRunning).toBe(false)
  void control.start()
  await later()
  control.leave()
  await later(10_000)
  // The single read comes from the start; leaving clears the timer but sends no stop.
  expect([getRun.mock.calls.length, stopRun.mock.calls.length]).toEqual([1, 0])
})
