/*
 * Checks how the status and text of a failed answer become a typed error, and which auth event
 * follows from it. Each row of the table runs through `errorFromStatus` and then
 * `authEventForError`; the later tests cover the helpers that sort thrown values by status.
 */
import { expect, it } from 'vitest'
import { authEventForError } from './auth-events'
import { errorFromStatus, errorStatus, mayPass } from './errors'

/**
 * 300 characters, so the message is cut to the first 200 and an ellipsis.
 */
const page = `<html>${'x'.repeat(294)}`
it.each([
  [
    401,
    '{"message":"User NOT Provisioned"}',
    'Unauthorized',
    'User NOT Provisioned',
    { _tag: 'SessionInvalid', sessionId: 'ada' },
  ],
  [401, '{"error":"Token expired"}', 'Unauthorized', 'Token expired', undefined],
  [
    403,
    '{"error":"Deactivated from this organization"}',
    'Forbidden',
    /this org/,
    { _tag: 'WorkspaceRestricted', companyId: 'acme' },
  ],
  [
    403,
    '{"error":"This account is deactivated"}',
    'Forbidden',
    /account/,
    { _tag: 'AccountDeactivated', sessionId: 'ada' },
  ],
  [403, '{"error":"Not yours"}', 'Forbidden', 'Not yours', undefined],
  [404, '{"error":"","message":"Gone"}', 'NotFound', 'Gone', undefined],
  [409, '{"conflicts":[]}', 'Conflict', 'HTTP 409', undefined],
  [429, '"later"', 'ClientError', 'HTTP 429', undefined],
  [418, 'short', 'ClientError', 'short', undefined],
  [500, page, 'ServerError', `${page.slice(0, 200)}…`, undefined],
  [502, '', 'ServerError', 'HTTP 502', undefined],
])('%i "%s" is %s', (status, text, _tag, message, event) => {
  const error = errorFromStatus(status, text, '/x', 'acme')
  // Only a JSON object is kept as `body`: "later" in quotes parses, but to a string, so it leaves
  // null and the message "HTTP 429".
  expect(error).toMatchObject({
    _tag,
    name: _tag,
    status,
    path: '/x',
    body: text.startsWith('{') ? JSON.parse(text) : null,
  })
  expect(error.message).toMatch(message)
  expect(authEventForError(error, 'ada')).toEqual(event && { ...event, message: error.message })
})

it('tells what may work in a while from what is refused', () => {
  const hasStatus = (status: number) => errorFromStatus(status, '', '/x', null)
  // The plain `Error` has no status and counts as a 500, so it may pass as well.
  expect([new Error('Offline'), ...[429, 500, 503].map(hasStatus)].filter(mayPass)).toHaveLength(4)
  expect([400, 401, 403, 404, 409].map(hasStatus).filter(mayPass)).toEqual([])
})

it('reads the status of anything thrown', () => {
  const thrown = [errorFromStatus(409, '', '/x', null), { status: 404 }, { status: '404' }, null, 'text']
  expect(thrown.map(errorStatus)).toEqual([409, 404, undefined, undefined, undefined])
})
