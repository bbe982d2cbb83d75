/*
 * Tries the accepted and the refused forms of the token header, and the making of tokens.
 */
import { expect, test } from 'vitest'

import { hasLoopbackToken, newLoopbackToken } from './loopback-auth'

const token = newLoopbackToken()

// Node gives header names in lower case, as here, while the test asks for `X-Orvel-Own`. A blank
// too many makes another token.
test.each([
  [{ authorization: `Bearer ${token}` }, true],
  [{ authorization: `bearer ${token}` }, false],
  [{ authorization: `Bearer  ${token}` }, false],
  [{ authorization: token }, false],
  [{ authorization: 'Bearer wrong', 'x-orvel-own': token }, true],
  [{ 'x-orvel-own': `${token} ` }, false],
  [{ 'x-orvel-other': token }, false],
  [{}, false],
])('with the headers %j the token is accepted: %j', (headers, accepted) => {
  expect(hasLoopbackToken({ headers }, token, 'X-Orvel-Own')).toBe(accepted)
})

test('every token is new', () => {
  expect(token).toMatch(/^[0-9a-f]{48}$/)
  expect(newLoopbackToken()).not.toBe(token)
})
