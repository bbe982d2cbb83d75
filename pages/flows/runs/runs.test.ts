/*
 * Checks what the canvas cards and the run texts say of a run. Small builders make runs and step
 * results, and each case overrides just the fields it is about. The card cases go through
 * `nodeRunStatuses` with a small graph and look at one step, so they cover matching of results,
 * state and preview together. The cases on durations and labels need no graph.
 */
import { describe, expect, it, vi } from 'vitest'
import type { FlowRun, FlowStepResult } from '@/core/endpoints/flows'
import { graphOf, step } from '../graph/testing'
import { nodeRunStatuses, runOutputPreview } from './node-run-status'
import {
  failedStepName,
  formatRunDuration,
  formatRunStart,
  runStatusLabel,
  runStepCountLabel,
} from './run-text'

/**
 * Without overrides this is a successful run with no output and no end time.
 */
const run = (given: Partial<FlowRun>): FlowRun => ({
  id: 'r',
  status: 'SUCCESS',
  started_at: '2026-03-02T08:00:00Z',
  ...given,
})
/**
 * It carries no `node_id`, so it is matched to a step by name unless a case adds one.
 */
const result = (step_name: string, given: Partial<FlowStepResult> = {}): FlowStepResult => ({
  step_name,
  success: true,
  ...given,
})

describe('the card of a step', () => {
  // The graph below holds two steps named Read, and the cases look at `a`. A result with the id of
  // `b` must not reach it by the shared name, while one without an id may.
  const named = (id: string, name: string) => ({ ...step(id), name })
  it.each<[what: string, run: FlowRun | null, status: object | undefined]>([
    ['says nothing without a run', null, undefined],
    [
      'says nothing before the run has come to it',
      run({ status: 'RUNNING', current_step: 'Other' }),
      undefined,
    ],
    ['says that it runs', run({ status: 'RUNNING', current_step: 'Read' }), { status: 'running' }],
    ['says that the run never came to it', run({}), { status: 'skipped' }],
    ['knows of other ways to end', run({ status: 'CANCELLED' }), { status: 'skipped' }],
    [
      'shows what an agent writes',
      run({
        status: 'RUNNING',
        output: [result('Read', { output: { agent_status: 'running', live_log: 'Reading\n mail' } })],
      }),
      { status: 'running', responsePreview: 'Reading mail' },
    ],
    [
      'shows why an agent has failed',
      run({ output: [result('Read', { output: { agent_status: 'timeout', error: 'Too slow' } })] }),
      { status: 'failed', error: 'Too slow' },
    ],
    [
      'shows the last of several turns',
      run({ output: [result('Read', { success: false }), result('Read', { output: 3 })] }),
      { status: 'success', responsePreview: '3' },
    ],
    [
      'knows its own result by its id',
      run({ output: [result('Old name', { node_id: 'a', output: 'Mine' })] }),
      { status: 'success', responsePreview: 'Mine' },
    ],
    [
      'leaves results of its namesake alone',
      run({ output: [result('Read', { node_id: 'b', output: 'Other' })] }),
      { status: 'skipped' },
    ],
  ])('%s', (_what, run, status) =>
    expect(nodeRunStatuses(graphOf([], named('a', 'Read'), named('b', 'Read')), run).get('a')).toEqual(
      status,
    ),
  )

  it('of a message says that it was sent, and nothing that is meant for other steps', () => {
    // The output has string fields that a preview would pick up, such as "topic", so the expected
    // bare status shows that the card hides them.
    const told = run({ output: [result('Tell', { output: { destination: 'topic', message_id: 'm' } })] })
    const graph = graphOf([], { ...step('a', 'MESSAGE'), name: 'Tell' })
    expect(nodeRunStatuses(graph, told).get('a')).toEqual({ status: 'success' })
  })

  it('of a loop is what the steps say that it repeats', () => {
    // The edge labelled `body` leads to the step that the loop repeats. The loop has no result of
    // its own in these runs, so its state has to come from `read`.
    const graph = graphOf(['start each', 'each read body'], step('each', 'LOOP'), step('read', 'HTTP'))
    const of = (fields: Partial<FlowRun>) => nodeRunStatuses(graph, run(fields)).get('each')?.status
    const failed = result('read', { node_id: 'read', success: false })
    expect(of({ status: 'FAILED', output: [failed] })).toBe('failed')
    // A successful turn doesn't end the loop while the run goes on, as more turns may follow.
    expect(of({ status: 'RUNNING', output: [result('read', { node_id: 'read' })] })).toBe('running')
    // With no result from the repeated step there is nothing to derive, so the general rule for an
    // ended run applies.
    expect(of({ status: 'FAILED', output: [] })).toBe('skipped')
  })

  // Previews hold at most 140 characters. A text of 141 is cut to 139 and the ellipsis makes it
  // 140. In the emoji case the cut at 139 would fall inside a surrogate pair, so the whole emoji
  // is dropped and 138 letters remain.
  it.each<[output: unknown, preview: string | undefined]>([
    ['  ', undefined],
    [false, 'false'],
    [{ answer: ' ', reply: 'Yes' }, 'Yes'],
    [{ chosen_label: 'Branch 2' }, '→ Branch 2'],
    [{ id: 7, note: 'Kept' }, 'Kept'],
    [{ id: 7 }, '{"id":7}'],
    [{}, undefined],
    [[], '[]'],
    ['x'.repeat(140), 'x'.repeat(140)],
    ['x'.repeat(141), `${'x'.repeat(139)}…`],
    ['x'.repeat(138) + '😀😀', `${'x'.repeat(138)}…`],
  ])('previews %j as %j', (output, preview) => expect(runOutputPreview(output)).toBe(preview))
})

describe('a run', () => {
  // An end before the start, as clocks that differ may give, counts as 0 s. The other values sit
  // on both sides of the steps to minutes and hours.
  it.each([
    [-5, '0s'],
    [59, '59s'],
    [60, '1m 0s'],
    [3599, '59m 59s'],
    [3600, '1h 0m'],
  ])('of %i seconds took %s', (seconds, text) => {
    const finished_at = new Date(Date.parse(run({}).started_at) + seconds * 1000).toISOString()
    expect(formatRunDuration(run({ finished_at }))).toBe(text)
  })

  it('is told in a few words', () => {
    // The clock stands one minute after the default start, so that start falls on today.
    vi.useFakeTimers({ now: Date.parse('2026-03-02T08:01:00Z') })
    expect(formatRunStart(run({}))).toMatch(/^Today, \d\d?:\d\d/)
    expect(formatRunStart(run({ started_at: '2026-01-02T12:00:00Z' }))).toMatch(/2/)
    vi.useRealTimers()
    // An empty start parses to NaN, which gives an empty text and not "NaNs".
    expect(formatRunDuration(run({ started_at: '', finished_at: '2026-03-02T08:00:00Z' }))).toBe('')
    expect(['RUNNING', 'SUCCESS', 'FAILED', 'CANCELLED'].map(runStatusLabel)).toEqual([
      'Run in progress',
      'Run succeeded',
      'Run failed',
      'Run ended',
    ])
    expect([run({}), run({ output: [result('a')] })].map(runStepCountLabel)).toEqual(['0 steps', '1 step'])
    const output = [result('a'), result('b', { success: false })]
    expect(failedStepName(run({ status: 'FAILED', output }))).toBe('b')
    // A result that lacks `success` counts as failed.
    expect(failedStepName(run({ status: 'FAILED', output: [{ step_name: 'c' }] }))).toBe('c')
    // The same output names no step here, because the status of the run decides first.
    expect(failedStepName(run({ status: 'SUCCESS', output }))).toBeNull()
  })
})
