/*
 * Checks how flow tools' results are read: first the splitting into blocks and their fields, then
 * which steps count as having changed a flow.
 */
import { expect, it } from 'vitest'
import { appliedFlowFromToolResult, parseFlowResultBlocks } from './flow-results'

it('reads the flows of a result, each from its block', () => {
  // "yes" is neither true nor false, so `published` stays undefined, which `toEqual` treats like a
  // missing key.
  const result = 'id: f1\nname: Digest \napplied: TRUE\npublished: yes\n---\nname: No id\n---\r\nid:f2'
  expect(parseFlowResultBlocks(result)).toEqual([
    { flowId: 'f1', flowName: 'Digest', applied: true },
    { flowId: 'f2' },
  ])
  expect(parseFlowResultBlocks(' ')).toEqual([])
})

it('knows a flow as changed by the first block alone', () => {
  const step = { step_type: 'tool_result', name: 'update_flow', content: 'id: f1\napplied: true' }
  expect(appliedFlowFromToolResult(step)?.flowId).toBe('f1')
  expect(appliedFlowFromToolResult({ ...step, name: 'read' })).toBeUndefined()
  expect(appliedFlowFromToolResult({ ...step, step_type: 'tool_call' })).toBeUndefined()
  // The applied flow now stands second, behind one that wasn't applied, and must not be found.
  const second = `id: f0\napplied: false\n---\n${step.content}`
  expect(appliedFlowFromToolResult({ ...step, content: second })).toBeUndefined()
})
