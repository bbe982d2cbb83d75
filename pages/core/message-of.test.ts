/*
 * Checks which failures are shown in their own words: an error with a message of its own is, while
 * markup, a mere status, type and syntax errors and an empty message give way to the fallback.
 */
import { expect, test } from 'vitest'
import { errorFromStatus } from './api/errors'
import { messageOf } from './message-of'

test.each([
  ['its own words', errorFromStatus(409, '{"error":"That name is taken"}', '/x', null), 'That name is taken'],
  ['the page of a gateway', errorFromStatus(502, '\n<html><title>502 Bad Gateway', '/x', null), 'Try again.'],
  ['a mere status', errorFromStatus(503, '{}', '/x', null), 'Try again.'],
  ['what code says that stumbles', new TypeError('Cannot read properties of null'), 'Try again.'],
  ['what code says that reads no JSON', new SyntaxError("Unexpected token '<'"), 'Try again.'],
  ['nothing', new Error(), 'Try again.'],
])('a failure with %s', (_, failure, shown) => {
  expect(messageOf(failure, 'Try again.')).toBe(shown)
})
