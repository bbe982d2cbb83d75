/*
 * Checks how step outputs are recognised and turned into text, with plain values and no rendering.
 */
import { expect, it } from 'vitest'
import { agentStepOutput, isHttpResponse, jsonBlock, primaryTextField } from './step-output'

it('finds what a step says', () => {
  // The order of the known field names decides, not that of the object: `content` is no text and
  // `text` is empty, so `response` wins over `reply`.
  expect(primaryTextField({ reply: 'no', text: '', content: 3, response: 'yes' })).toBe('yes')
  expect(primaryTextField({ count: 3 })).toBeUndefined()
  expect(isHttpResponse({ status_code: 200, headers: {}, body: null })).toBe(true)
  expect(isHttpResponse([])).toBe(false)
})

it.each([
  [
    { live_log: 'a', session_id: 's' },
    { log: 'a', isLogOnly: true },
  ],
  [
    { live_log: '', partial: 'b', result: 'c' },
    { log: 'b', isLogOnly: false },
  ],
  [{ session_id: 's' }, { log: undefined, isLogOnly: false }],
  ['text', { isLogOnly: false }],
])('reads the log of an agent in %j', (output, log) => expect(agentStepOutput(output)).toMatchObject(log))

it('keeps output that holds a fence inside its block', () => {
  // Three backticks inside call for a fence of four.
  expect(jsonBlock({ a: '```\n# Out' })).toMatch(/^````json\n[^]*\n````$/)
})
