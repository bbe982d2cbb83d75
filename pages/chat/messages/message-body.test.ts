/*
 * Checks which held calls a message shows, by the status of their policies. The cases cover
 * decided and waiting calls, one call held in two places, and a question rebuilt from its step
 * alone.
 */
import { expect, it } from 'vitest'
import { heldToolDetails } from './message-body'

const policy = (status: string, fields: object = {}) => ({
  tool_call_id: 'c',
  revision: 1,
  viewer_actions: [],
  status,
  ...fields,
})
/**
 * A finished question without arguments or content, which by itself shows nothing. The last case
 * adds both and gets a completed policy out of the step.
 */
const step = { id: 's', type: 'tool_call', name: 'ask', toolCallId: 'c', status: 'completed' } as const

it.each<[string, Parameters<typeof heldToolDetails>[0], string[]]>([
  ['what was decided', { agentTrace: [{ ...step, policy: policy('denied') }] }, ['denied']],
  [
    'once what several places hold',
    { toolDetails: [{ id: 'c', name: 'ask', policy: policy('completed') }], agentTrace: [step] },
    ['completed'],
  ],
  ['what waits', { toolDetails: [{ name: 'ask', policy: policy('paused') }] }, ['paused']],
  [
    'nothing that waits under growing words',
    { isStreaming: true, agentTrace: [{ ...step, policy: policy('paused') }] },
    [],
  ],
  [
    'no work of Chrome',
    { toolDetails: [{ name: 'x', policy: policy('completed', { kind: 'client_tool' }) }] },
    [],
  ],
  [
    'an answer of which only the step is kept',
    {
      agentTrace: [
        { ...step, arguments: '{"questions":[{"question":"Why?","kind":"text"}]}', content: 'So.' },
      ],
    },
    ['completed'],
  ],
])('shows of the held calls %s', (_what, message, statuses) => {
  expect(heldToolDetails(message).map((detail) => detail.policy?.status)).toEqual(statuses)
})
