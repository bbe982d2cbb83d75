// @vitest-environment happy-dom
import { act, cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import type { ToolDetail } from '../engine/message/chat-message'
import { PlanChecklist } from './plan-checklist'
import { AgentStreamStatus } from './stream-status'
import { ThinkingVerb } from './thinking-text'
import { MessageTraceRow, ThoughtTraceRow, TurnTimeline } from './trace-view'

// Real timers come back here even if a test failed halfway, so that fake ones don't reach the next
// test.
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

/** What is read out: without the copies that only shine. */
const readText = (element: Element): string => {
  // Works on a copy, because removing nodes from the page itself would break React's next update.
  const copy = element.cloneNode(true) as Element
  for (const hidden of copy.querySelectorAll('[aria-hidden=true]')) hidden.remove()
  return copy.textContent ?? ''
}
/**
 * The status also serves as the id of the call, so two held tools with different statuses don't
 * share one.
 */
const held = (status: string): ToolDetail => ({
  name: 'chrome',
  policy: { tool_call_id: status, status, revision: 1, viewer_actions: [] },
})

it('says first of all what waits for the reader', () => {
  const status = () => readText(screen.getByTestId('agent-stream-status'))
  // The paused tool stands second and still wins, so the order of the list doesn't decide. With it
  // cut off, the tool that waits for the client is told, and without tools the label of the
  // activity.
  const waiting = [held('waiting_client'), held('paused')]
  const { rerender } = render(<AgentStreamStatus activityLabel="Using Chrome" toolDetails={waiting} />)
  expect(status()).toBe('Waiting for your response')
  rerender(<AgentStreamStatus activityLabel="Using Chrome" toolDetails={waiting.slice(0, 1)} />)
  expect(status()).toBe('Waiting on Chrome')
  rerender(<AgentStreamStatus activityLabel="Using Chrome" />)
  expect(status()).toBe('Using Chrome')
})

it('never shows the same verb twice in a row, and stops with its screen', () => {
  vi.useFakeTimers()
  const { container, unmount } = render(<ThinkingVerb />)
  const seen = [readText(container)]
  for (let turn = 0; turn < 11; turn += 1) {
    // Goes from timer to timer, so the test doesn't depend on how long a verb stays.
    act(() => void vi.advanceTimersToNextTimer())
    seen.push(readText(container))
  }
  // The first text and eleven steps make twelve entries. The first eleven all differ and the
  // twelfth is the first again, so the verbs run in a circle of eleven.
  expect(new Set(seen.slice(0, 11)).size).toBe(11)
  expect(seen[11]).toBe(seen[0])
  unmount()
  // A timer left behind would go on after its screen is gone.
  expect(vi.getTimerCount()).toBe(0)
})

it('tells how far a plan has come, step by step', () => {
  const { rerender } = render(<PlanChecklist plan={undefined} />)
  expect(screen.queryByRole('region')).toBeNull()
  // The last step has an empty status, which has to read as not started. Only completed steps
  // count as done, so the one in progress leaves the plan at 2 of 4.
  const plan = ['completed', 'completed', 'in_progress', ''].map((status, place) => ({
    content: `Step ${place + 1}`,
    status,
  }))
  rerender(<PlanChecklist plan={plan} />)
  expect(screen.getByRole('region', { name: 'Plan' }).textContent).toContain('2 of 4 done')
  const progress = screen.getByRole('progressbar', { name: 'Plan progress' })
  expect([progress.getAttribute('aria-valuenow'), progress.getAttribute('aria-valuemax')]).toEqual(['2', '4'])
  const items = screen.getAllByRole('listitem')
  expect(items.map(({ textContent }) => textContent)).toEqual([
    'Done: Step 1',
    'Done: Step 2',
    'In progress: Step 3',
    'Not started: Step 4',
  ])
  // Only the step in progress is marked as the current one.
  expect(items.map((item) => item.getAttribute('aria-current'))).toEqual([null, null, 'step', null])
})

it('opens a thought while it is thought, unless told otherwise', () => {
  const isOpen = () => screen.getByRole('button').getAttribute('aria-expanded')
  // Each case has a key of its own, so the row is mounted afresh and starts from its props, not
  // from the open state of the case before.
  const { rerender } = render(<ThoughtTraceRow key="1" id="1" content="Ask <<orvel>>" animated />)
  expect(isOpen()).toBe('true')
  expect(readText(screen.getByTestId('thought-trace-body'))).toBe('Ask @orvel')
  rerender(<ThoughtTraceRow key="2" id="1" content="Hm" animated defaultOpen={false} />)
  expect(isOpen()).toBe('false')
  rerender(<ThoughtTraceRow key="3" id="1" content="Hm" />)
  expect(isOpen()).toBe('false')
})

it('names a longer message by its beginning', () => {
  // The text has 88 characters. Its name keeps the 79 letters, drops the space after them and ends
  // in an ellipsis, which makes 80.
  render(<MessageTraceRow id="1" content={`${'x'.repeat(79)} and more`} />)
  expect(screen.getByRole('button').textContent).toBe(`${'x'.repeat(79)}…`)
})

it('draws what was said, then what is being said', () => {
  // A tail of nothing but a space counts as no text.
  const { container, rerender } = render(<TurnTimeline segments={[]} tailText=" " />)
  expect(container.textContent).toBe('')
  rerender(
    <TurnTimeline
      segments={[{ kind: 'narration', id: '1', text: 'One' }]}
      tailText="Two"
      renderNarration={(text, options) => `${text} ${JSON.stringify(options)}`}
    />,
  )
  expect(screen.getByTestId('turn-narration').textContent).toBe('One {"streaming":false}')
  // The brace is left open on purpose, so the tail may be given further options.
  expect(screen.getByTestId('turn-stream-tail').textContent).toContain('Two {"streaming":true')
})
