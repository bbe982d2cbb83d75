/*
 * Exercises the two functions that turn a tool call's arguments into inbox text: formatArguments
 * for the whole and firstArgumentLabel for a single line. The cases cover masking of secrets,
 * plain values that must pass unchanged, and input so deep or so long that careless reading would
 * fail or stall.
 */
import { expect, it } from 'vitest'
import { keepsPace } from '@/core/markup/testing'
import { formatArguments } from './detail-texts'
import { firstArgumentLabel } from './inbox-item'

// Each case pairs the secret "hunter2" with the harmless "Ann", so masking that simply blanks
// everything fails as well.
it.each([
  { api_key: 'hunter2', to: 'Ann' },
  { input: { auth: { token: 'hunter2' }, to: 'Ann' } },
  { headers: ['Authorization: Bearer hunter2', 'To: Ann'] },
  { url: 'https://x.example/?access_token=hunter2&to=Ann' },
  { body: '{"password":"hunter2","to":"Ann"}' },
  'curl -H "Authorization: Bearer hunter2" https://x.example/Ann',
  { headers: 'Authorization: Basic hunter2\nTo: Ann' },
  { note: 'Ann got: Bearer hunter2hunter2' },
  'client_secret=hunter2&to=Ann',
  'api-key: hunter2, to: Ann',
  'apikey=hunter2 to=Ann',
  'aws_credential: hunter2; to Ann',
  'private-key = hunter2 to Ann',
  { privateKey: 'hunter2', apiKey: 'hunter2', passwd: 'hunter2', credentials: 'hunter2', to: 'Ann' },
])('no secret of a call is shown in the inbox: %j', (given) => {
  // Arguments may come as a value or as JSON text, and both forms must be masked. Stringifying
  // also escapes inner quotes and newlines, which a pattern has to cope with.
  for (const raw of [given, JSON.stringify(given)]) {
    expect(formatArguments(raw)).toContain('Ann')
    expect(formatArguments(raw)).not.toContain('hunter2')
    // A label may be null, and need not contain "Ann", since the first argument can be the secret
    // itself.
    expect(firstArgumentLabel(raw) ?? '').not.toContain('hunter2')
  }
})

it('the inbox shows arguments as they are otherwise', () => {
  const given = { to: ['Ann', 'Ben'], count: 3 }
  expect(formatArguments(JSON.stringify(given))).toBe(JSON.stringify(given, null, 2))
  expect(firstArgumentLabel(given)).toBe('to: ["Ann","Ben"]')
  expect(firstArgumentLabel('{"to":"Ann"}')).toBe('to: Ann')
  expect([formatArguments(' '), formatArguments(null), firstArgumentLabel({})]).toEqual([null, null, null])
})

it('the inbox stands for a call whose arguments nest without end', () => {
  // Valid JSON, 20,000 objects deep: the label still names the outermost key, while the full text
  // gives up with null.
  const endless = `${'{"a":'.repeat(20_000)}1${'}'.repeat(20_000)}`
  expect(firstArgumentLabel(endless)).toBe('a: …')
  expect(formatArguments(endless)).toBeNull()
})

it('a long text of words that name secrets is read at once', () => {
  // 180,000 characters without a separator or a value.
  expect(keepsPace(formatArguments, 'secret'.repeat(30_000))).toBe(true)
})
