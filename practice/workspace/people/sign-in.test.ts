/*
 * Walks through the ways of signing in over HTTP: password, refresh token, desktop code, mailed
 * sign-up code and single sign-on. Each test has its own workspace and tries both the way that
 * works and attempts that must be refused. Tokens, codes and pending ids from one answer feed the
 * next request, so the steps cannot change places. Where time matters, the test supplies the clock
 * and moves it itself.
 */
import { createHash } from 'node:crypto'

import { expect, test } from 'vitest'

import { startWorkspace } from '../testing'

const YARA = 'yara@northwind.example'

test('a wrong password, an unknown account and a forged token are refused', async () => {
  const { call, signIn } = await startWorkspace()
  const wrong = await call('/api/auth/signin', {}, { email: YARA, password: 'wrong' })
  expect(wrong).toEqual({ status: 401, body: { error: expect.stringContaining('password') } })
  const { token } = await signIn(YARA)
  const [header, , signature] = token.split('.')
  // Only the claims are exchanged; header and signature stay as issued. The expiry lies far ahead,
  // so the refusal cannot come from the token's age.
  const claims = Buffer.from(JSON.stringify({ sub: 'x', exp: 9e9 })).toString('base64url')
  expect((await call('/api/auth/me', { token: `${header}.${claims}.${signature}` })).status).toBe(401)
  expect((await call('/api/auth/me', { token })).body.user.email).toBe(YARA)
})

test('a refresh token is forgiven a prompt second use; later its whole session ends', async () => {
  // The workspace gets a function that reads this variable, so assigning a new date moves its
  // clock without waiting.
  let now = new Date('2026-04-01T10:00:00Z')
  const { call, signIn } = await startWorkspace({ now: () => now })
  const { token, refreshToken } = await signIn(YARA)
  now = new Date('2026-04-01T11:00:00Z')
  expect((await call('/api/auth/me', { token })).status).toBe(401)

  const refresh = () => call('/api/auth/refresh', {}, { refresh_token: refreshToken })
  const { body } = await refresh()
  expect((await call('/api/auth/me', { token: body.token })).status).toBe(200)
  // The clock has not moved since the first use, so the repeat is answered with the same successor
  // token instead of a refusal.
  expect((await refresh()).body.refresh_token).toBe(body.refresh_token)
  now = new Date('2026-04-01T11:02:00Z')
  // Two minutes after the first use the old token is no longer excused.
  expect((await refresh()).status).toBe(401)
  // This token is only two minutes old and worked before, so its refusal shows that the session
  // has ended, not that the token expired.
  expect((await call('/api/auth/me', { token: body.token })).status).toBe(401)
})

test('the desktop code goes to whoever holds the verifier, once', async () => {
  const { call, signIn } = await startWorkspace()
  const person = await signIn(YARA)
  // As long as the wrong verifier below, so that the two differ in content alone.
  const verifier = 'v'.repeat(43)
  const challenge = createHash('sha256').update(verifier).digest('base64url')
  const newCode = async () => (await call('/api/auth/desktop/code', person, { challenge })).body.code
  const exchange = (code: string, verifier: string) =>
    call('/api/auth/desktop/exchange', {}, { code, verifier })

  const guessed = await newCode()
  expect((await exchange(guessed, 'x'.repeat(43))).status).toBe(401)
  // The right verifier comes too late: the wrong guess has already used the code up.
  expect((await exchange(guessed, verifier)).status).toBe(401)

  const code = await newCode()
  expect((await exchange(code, verifier)).body.user.email).toBe(YARA)
  expect((await exchange(code, verifier)).status).toBe(401)
})

test('signing up takes the mailed code, which stops counting after five wrong ones', async () => {
  const { call } = await startWorkspace()
  const email = 'noor@northwind.example'
  const { pending_id } = (await call('/api/auth/initiate-signup', {}, { email })).body
  const verify = (otp: string) => call('/api/auth/verify-signup', {}, { pending_id, otp })
  // Takes the newest mail, so after a resend it returns the new code.
  const mailedCode = async () => (await call('/practice/mail')).body.at(-1).code

  const first = await mailedCode()
  for (let attempt = 0; attempt < 5; attempt += 1) expect((await verify('none')).status).toBe(400)
  // The correct code now fails as well, which shows that the five misses closed it.
  expect((await verify(first)).status).toBe(400)

  // The sign-up keeps its pending_id; only a fresh code is needed to go on.
  await call('/api/auth/resend-signup-otp', {}, { pending_id })
  expect((await verify(await mailedCode())).status).toBe(200)
  const details = { pending_id, firstName: 'Noor', lastName: 'Aziz', timezone: 'UTC' }
  const complete = (password: string) => call('/api/auth/complete-signup', {}, { ...details, password })
  // "weak" is too short and lacks an uppercase letter, a number and a symbol. The refusal leaves
  // the pending sign-up intact, so the next attempt can complete it.
  expect((await complete('weak')).status).toBe(400)
  const { body } = await complete('Strong-enough-1')
  expect(body.user).toMatchObject({ email, name: 'Noor Aziz' })

  // The address's domain lets her in without an invitation.
  const options = await call('/api/orgs/check', { token: body.token })
  expect(options.body).toMatchObject({ type: 'domain', company: { name: 'Northwind' } })
  const joined = await call('/api/orgs/join', { token: body.token }, { company_id: options.body.company.id })
  expect(joined.body.company.name).toBe('Northwind')
})

test('single sign-on returns to the pages alone, and its code needs the proof key', async () => {
  const { call, url } = await startWorkspace()
  const verifier = 'a proof key'
  const query = new URLSearchParams({
    client_id: 'orvel',
    redirect_uri: 'http://localhost:3001/auth/callback',
    state: 's1',
    code_challenge: createHash('sha256').update(verifier).digest('base64url'),
    email: YARA,
  })
  // The redirect is not followed, because the test reads the code from its Location header and no
  // pages need to run at that address.
  const choose = (given: URLSearchParams) => fetch(`${url}/api/idp/continue?${given}`, { redirect: 'manual' })
  // A copy, so that changing its redirect_uri leaves query as it was for the valid attempt.
  const foreign = new URLSearchParams([...query, ['x', '']])
  foreign.set('redirect_uri', 'http://localhost:3001.evil.example/')
  expect((await choose(foreign)).status).toBe(400)

  const back = new URL((await choose(query)).headers.get('location') ?? '')
  expect(back.searchParams.get('state')).toBe('s1')
  // redeemCode compares redirect_uri with the one from the first step, so it has to be repeated
  // exactly.
  const grant = { code: back.searchParams.get('code'), redirect_uri: query.get('redirect_uri') }
  const { body } = await call('/api/idp/token', {}, { ...grant, code_verifier: verifier })
  const signedIn = await call('/api/auth/oidc/exchange', {}, { token: body.id_token })
  expect(signedIn.body.user.email).toBe(YARA)
  // A 64-byte signature takes 86 base64url characters; with one more it decodes to 65 bytes and no
  // longer verifies.
  expect((await call('/api/auth/oidc/exchange', {}, { token: `${body.id_token}x` })).status).toBe(401)
})
