// @vitest-environment happy-dom
import { cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import type { AgentTraceStep } from '../engine/message/chat-message'
import { AgentStreamTree } from './agent-stream-tree'
import { runToolStepStatus } from './agent-trace-step-row'
import { playBackend } from '@/workspace/testing'
import { askWith, policyWith, showCard } from './testing'

// The tests search the whole screen, so what one has drawn must be gone before the next.
afterEach(cleanup)

/**
 * The id is built from name and input, so two steps in one trace need to differ in one of them to
 * have separate React keys. The input is passed on as JSON text, the form in which the rows read
 * arguments.
 */
const step = (name: string, input: object, fields: Partial<AgentTraceStep> = {}): AgentTraceStep => ({
  id: `${name}-${JSON.stringify(input)}`,
  type: 'tool_call',
  name,
  arguments: JSON.stringify(input),
  status: 'completed',
  ...fields,
})
const text = (testId: string) => screen.getByTestId(testId).textContent

it('draws each step as what it is, and lets nobody decide about the past', async () => {
  // The flow's name comes from this answer and not from the step, which is why the last check has
  // to wait for it.
  playBackend({ 'GET /flows/0123456789abcdef': { id: 'f', version: { display_name: ' Digest ' } } })
  const block = '<<<<<<< SEARCH\nold\n=======\nnew\n>>>>>>> REPLACE'
  const trace = [
    step('load_skill', {}),
    step('bash', { command: 'npm test' }),
    step('edit', { path: 'src/page.tsx', block }),
    step('flows', { action: 'get', flow_id: '0123456789abcdef' }),
    step('ask', {}, { policy: askWith({ question: 'Why?', kind: 'text' }) }),
    step('git_project', { action: 'prs.list' }),
    step('dispatch_subagents', {}, { content: 'none' }),
  ]
  showCard(policyWith(), () => <AgentStreamTree trace={trace} />)
  // Seven steps go in and six rows come out, as 'load_skill' is filtered out.
  expect(screen.getByTestId('agent-stream-tree').children).toHaveLength(6)
  expect(text('bash-tool-step')).toBe('$npm test')
  expect(text('policy-trace-readonly')).toContain('Answer in chat')
  expect(text('subagent-dispatch-step')).toContain('No children recorded')
  // A completed edit starts closed, so its diff is there only after the click.
  expect(screen.queryByTestId('file-tool-diff')).toBeNull()
  fireEvent.click(screen.getByRole('button', { name: /Edit/ }))
  expect(text('file-tool-diff')).toBe('−old+new')
  await screen.findByText('Digest')
})

// A 'running' status wins over the text, while an error text wins over 'completed'. Without a
// status the content decides, and a blank one counts as no result yet.
it.each<[Partial<AgentTraceStep>, string]>([
  [{ status: 'completed', content: 'Toolset ERROR: gone' }, 'failed'],
  [{ status: 'running', content: 'toolset error' }, 'running'],
  [{ status: undefined, content: '12 issues' }, 'completed'],
  [{ status: undefined, content: ' ' }, 'running'],
])('tells how an action of a service ended: %j', (fields, status) => {
  expect(runToolStepStatus(step('run_tool', {}, fields))).toBe(status)
})
