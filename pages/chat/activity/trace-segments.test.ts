import { describe, expect, it } from 'vitest'
import type { AgentTraceStep } from '../engine/message/chat-message'
import { segmentTurnTrace, splitActiveTraceStep } from './trace-segments'

let steps = 0
const step = (type: AgentTraceStep['type'], fields: Partial<AgentTraceStep> = {}): AgentTraceStep => ({
  id: String((steps += 1)),
  type,
  ...fields,
})
const said = (content: string) => step('message', { content })
const did = (name: string, status?: string) =>
  step('tool_call', {
    name,
    ...(status && { policy: { tool_call_id: 't', status, revision: 1, viewer_actions: [] } }),
  })
const drawn = (trace: AgentTraceStep[], bodyText?: string) =>
  segmentTurnTrace(trace, bodyText).map((segment) =>
    segment.kind === 'narration' ? segment.text : segment.steps.map(({ name, type }) => name ?? type),
  )

describe('a turn', () => {
  it.each<[string, AgentTraceStep[], string | undefined, unknown]>([
    [
      'tells what was said between what was done',
      [said('One.'), did('read'), step('thought', { content: 'Hm' }), said('Two.'), did('load_skill')],
      undefined,
      ['One.', ['read', 'thought'], 'Two.'],
    ],
    ['says only what is new', [said('One.'), said('One.\n\n Two.')], undefined, ['One.\n\nTwo.']],
    [
      'says nothing twice',
      [said('One. Two.'), did('read'), said('Two.')],
      undefined,
      ['One. Two.', ['read']],
    ],
    [
      'leaves the answer to the body',
      [said('One.'), did('read'), said('Done.')],
      'Done.',
      ['One.', ['read']],
    ],
    ['also when the body goes on', [said('One.'), did('read')], 'One.\nAnd two.', [['read']]],
    ['hides how tools are found', [did('tool_search'), did('bash')], undefined, [['bash']]],
  ])('%s', (_what, trace, body, segments) => {
    expect(drawn(trace, body)).toEqual(segments)
  })
})

it.each([
  [undefined, 'bash'],
  ['executing', 'bash'],
  ['waiting_approval', 'bash'],
  ['waiting_client', undefined],
  ['succeeded', undefined],
])('knows whether the last step is under way: %s', (status, name) => {
  const trace = [did('read'), did('bash', status), step('thought', { content: ' ' })]
  const { active, completed } = splitActiveTraceStep(trace)
  expect(active?.name).toBe(name)
  expect(completed).toHaveLength(name ? 1 : 2)
  expect(splitActiveTraceStep(trace, { isActive: false }).active).toBeUndefined()
})
