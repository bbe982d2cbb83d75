/*
 * Checks how a stored agent run becomes the steps of a trace. Plain step objects, some damaged on
 * purpose, go through traceFromAgentRun, and the results are compared whole, so that a wrong id,
 * status or place shows at once. The status rule is also checked by itself, and the last case
 * follows policy records to the calls they belong to.
 */
import { expect, it } from 'vitest'
import type { ToolCallPolicy } from '../engine/message/chat-message'
import { type StoredStep, storedStepStatus, traceFromAgentRun } from './stored-run'
import { policyWith } from './testing'

const runTool = (provider: string, name: string): StoredStep => ({
  type: 'tool_call',
  name: 'run_tool',
  arguments: JSON.stringify({ name, provider }),
})

it('leaves out what nobody wants to watch, and names the rest by its place', () => {
  // The skill step is dropped before places are counted, so the thought gets place 0 and bash
  // place 1.
  const steps = [{ name: 'load_skill' }, { type: 'thought', content: 'Hm' }, { type: 'other', name: 'bash' }]
  expect(traceFromAgentRun({ steps })).toEqual([
    { id: 'persisted-0-thought-step', type: 'thought', content: 'Hm' },
    { id: 'persisted-1-other-bash', type: 'tool_call', name: 'bash', content: '', status: 'running' },
  ])
  expect(traceFromAgentRun({})).toEqual([])
})

it('keeps what can be read of a damaged record', () => {
  // The null entry vanishes without taking a place. Arguments that are an object instead of text
  // are left out, while the rest of that step survives.
  const steps = [null, { type: 'tool_call', name: 'bash', arguments: { command: 'ls' }, content: 'a.txt' }]
  expect(traceFromAgentRun({ steps } as never)).toEqual([
    {
      id: 'persisted-0-tool_call-bash',
      type: 'tool_call',
      name: 'bash',
      content: 'a.txt',
      status: 'completed',
    },
  ])
})

it.each<[StoredStep, string | undefined]>([
  [{ type: 'tool_call', status: ' RUNNING ', content: 'half' }, 'running'],
  [{ type: 'tool_call', status: 'Failed' }, 'failed'],
  [{ type: 'tool_call', content: '12 issues' }, 'completed'],
  [{ type: 'tool_call', content: ' ' }, 'running'],
  [{ type: 'message', content: 'Hello', status: 'completed' }, undefined],
])('tells how far a stored step came: %j', (step, status) => {
  expect(storedStepStatus(step)).toBe(status)
})

it('gives each held call its own record, in the order of the calls', () => {
  const record = (id: string, fields: Partial<ToolCallPolicy>) =>
    [id, policyWith({ tool_call_id: id, ...fields })] as const
  // The spaces around the provider must not keep the record from matching a call to "mail".
  const action = { integration_provider: ' mail ', integration_action_name: 'send' }
  const policies = new Map([
    record('first', action),
    record('ask', { kind: 'ask', arguments_canonical: '{"b":1,"a":2}' }),
    record('second', action),
  ])
  // Same arguments as the record's, in another order and spacing: the match has to rest on their
  // canonical form.
  const ask = { type: 'tool_call', name: 'ask', arguments: '{ "a": 2, "b": 1 }' }
  const send = runTool('mail', 'send')
  // Three equal sends meet two records, so the third goes without, as does the read, for which no
  // record exists.
  const trace = traceFromAgentRun({ steps: [send, ask, send, send, runTool('mail', 'read')] }, policies)
  expect(trace.map(({ policy }) => policy?.tool_call_id)).toEqual([
    'first',
    'ask',
    'second',
    undefined,
    undefined,
  ])
})
