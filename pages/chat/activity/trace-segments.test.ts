/*
 * Checks how a turn is cut into narration, decisions and tail, and which last step counts as under
 * way. Small builders make trace steps, and `drawn` flattens the result of `segmentTurnTrace` into
 * one list, so that each case reads as what stands from top to bottom. The step counter is shared
 * by the whole file, so ids stay unique but depend on the order in which steps are built.
 */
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
/**
 * Without a status the step gets no policy at all, and `splitActiveTraceStep` takes such a step
 * for active when it is the last visible one.
 */
const did = (name: string, status?: string) =>
  step('tool_call', {
    name,
    ...(status && { policy: { tool_call_id: 't', status, revision: 1, viewer_actions: [] } }),
  })
/**
 * Carries no policy, so it is matched to its decision by `toolCallId`, which must equal a
 * `tool_call_id` in `decided`.
 */
const asked = (id: string) => step('tool_call', { name: 'ask', toolCallId: id })
const decided = ['a', 'b'].map((tool_call_id) => ({
  name: 'ask',
  policy: { tool_call_id, status: 'completed', revision: 1, viewer_actions: [] },
}))

describe('a turn', () => {
  // Narration turns into its text, decisions into a list of call ids. Empty strings are dropped,
  // so an empty tail leaves no trace in the expected list.
  const drawn = (turn: Partial<Parameters<typeof segmentTurnTrace>[0]>) => {
    const { segments, tail } = segmentTurnTrace({ text: '', isActive: true, ...turn })
    const shown = segments.map((segment) =>
      segment.kind === 'narration' ? segment.text : segment.details.map(({ policy }) => policy!.tool_call_id),
    )
    return [...shown, tail].filter((part) => part !== '')
  }

  // With a body, messages behind the last other step are not narrated: 'Done.' in the fourth case
  // comes from the tail alone.
  it.each<[string, AgentTraceStep[], string | undefined, unknown]>([
    [
      'tells what was said between what was done',
      [said('One.'), did('read'), step('thought', { content: 'Hm' }), said('Two.'), did('load_skill')],
      undefined,
      ['One.', 'Two.'],
    ],
    ['says only what is new', [said('One.'), said('One.\n\n Two.')], undefined, ['One.\n\nTwo.']],
    ['says nothing twice', [said('One. Two.'), did('read'), said('Two.')], undefined, ['One. Two.']],
    ['leaves the answer to the body', [said('One.'), did('read'), said('Done.')], 'Done.', ['One.', 'Done.']],
    ['also when the body goes on', [said('One.'), did('read')], 'One.\nAnd two.', ['One.\nAnd two.']],
  ])('%s', (_what, trace, text = '', parts) => {
    expect(drawn({ trace, text })).toEqual(parts)
  })

  it('has each decision below the words that led to it, as it goes on and for good', () => {
    const trace = [said('May I?'), asked('a'), said('And this?'), asked('b'), said('Done.')]
    const parts = ['May I?', ['a'], 'And this?', ['b'], 'Done.']
    expect(drawn({ trace, decided, text: 'Done.' })).toEqual(parts)
    const text = 'May I?\n\nAnd this?\n\nDone.'
    expect(drawn({ trace, decided, text, isActive: false })).toEqual(parts)
    // What was said on the way goes when the turn has ended, and nothing of its text does.
    const others = [said('Let me look.'), ...trace]
    // 'So.' is in no step, yet stays with the words behind it: 'May I?' ends at 11 in the body,
    // and all of 0 to 11 becomes the first narration.
    const whole = `So.\n\n${text}`
    expect(drawn({ trace: others, decided, text: whole, isActive: false })).toEqual([
      'So.\n\nMay I?',
      ...parts.slice(1),
    ])
  })

  it('has those together that were decided together, and first where nobody can tell what led to them', () => {
    // Nothing is said between the two calls, so the second joins the decisions of the first.
    // Without a trace, both are left over and go to the front.
    const trace = [said('May I?'), asked('a'), asked('b')]
    const text = 'May I?\n\nDone.'
    expect(drawn({ trace, decided, text, isActive: false })).toEqual(['May I?', ['a', 'b'], 'Done.'])
    expect(drawn({ decided, text, isActive: false })).toEqual([['a', 'b'], text])
  })
})

it.each([
  [undefined, 'bash'],
  ['executing', 'bash'],
  ['waiting_approval', 'bash'],
  ['waiting_client', undefined],
  ['succeeded', undefined],
])('knows whether the last step is under way: %s', (status, name) => {
  // The blank thought is not visible, so 'bash' is the last step that counts. Two steps are
  // visible: one is completed if 'bash' is active, otherwise both are.
  const trace = [did('read'), did('bash', status), step('thought', { content: ' ' })]
  const { active, completed } = splitActiveTraceStep(trace)
  expect(active?.name).toBe(name)
  expect(completed).toHaveLength(name ? 1 : 2)
  expect(splitActiveTraceStep(trace, { isActive: false }).active).toBeUndefined()
})
