// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import {
  completeDesktopSignIn,
  desktopChallenge,
  desktopSignInLink,
  startDesktopSignIn,
} from './desktop-sign-in'
import { getCustomAuthSessions } from './sessions'
import {
  AuthRequestError,
  completePasskeySignIn,
  completeSignupWithCredentials,
  confirmPasswordReset,
  initiateSignupWithCredentials,
  resendSignupOTP,
  SIGNUP_NOT_ELIGIBLE,
  signInWithCredentials,
  startPasskeySignIn,
} from './sign-in'

/**
 * One request as the stubbed fetch saw it. The body is parsed back from JSON, so tests compare
 * plain objects.
 */
interface Sent {
  path: string
  headers: Headers
  body: Record<string, unknown>
}

let sent: Sent[]
/**
 * A function, because a response body can be read only once and each request needs a fresh one. A
 * returned Error is thrown by the stub. Nothing resets it between tests, so each test sets it
 * before its first request.
 */
let answer: () => Response | Error

beforeEach(() => {
  localStorage.clear()
  sent = []
  // Only the network is replaced, so the real request and error handling run. The address must be
  // absolute, as `new URL` throws on a bare path.
  vi.stubGlobal('fetch', async (url: string, init: { headers: Headers; body: string }) => {
    // Noted before the answer is made, so a request that fails counts as sent too.
    sent.push({
      path: new URL(url).pathname,
      headers: init.headers,
      body: JSON.parse(init.body) as Sent['body'],
    })
    const result = answer()
    if (result instanceof Error) throw result
    return result
  })
})
afterEach(() => {
  vi.unstubAllGlobals()
  // The last test fakes the clock; restoring it here works even when that test fails.
  vi.useRealTimers()
})

const json = (status: number, body: unknown) => () => new Response(JSON.stringify(body), { status })
const signedIn = json(200, {
  token: 't',
  refresh_token: 'r',
  user: { zitadel_user_id: 'z', email: 'a@x.org' },
})

describe('a failed sign-in call tells', () => {
  // Wrapped in a function so that the request starts only after the test has set `answer`.
  const signIn = () => signInWithCredentials('a@x.org', 'wrong')
  it.each([
    ["the backend's sentence", signIn, json(401, { error: 'Wrong password.' }), 'Wrong password.'],
    ['its own with the status', signIn, json(401, {}), 'Sign in failed (401)'],
    ['its own without', () => confirmPasswordReset('t', 'p'), json(500, {}), 'Password reset failed'],
    [
      'of a lost network',
      signIn,
      () => new TypeError(),
      'Network error — check your connection and try again.',
    ],
    ['of an answer that is no sign-in', signIn, json(200, {}), 'Sign in failed'],
  ])('%s', async (_, call, failure, message) => {
    // With status 401 and no sentence the text becomes "Sign in failed (401)", while the password
    // reset ignores its 500. An empty 200 passes the request itself and is refused later for want
    // of a token.
    answer = failure
    await expect(call()).rejects.toThrow(new AuthRequestError(message))
    expect(getCustomAuthSessions()).toEqual([])
  })

  it("the backend's code", async () => {
    answer = json(403, { error: 'Not yet.', code: 'signup_not_eligible' })
    await expect(initiateSignupWithCredentials('a@x.org')).rejects.toMatchObject({
      code: SIGNUP_NOT_ELIGIBLE,
    })
  })
})

it('a code is sent again without a word', async () => {
  // A 204 has no body. The call must turn that into an empty object, or this destructuring would
  // throw.
  answer = () => new Response(null, { status: 204 })
  const { account_exists } = await resendSignupOTP('p')
  expect(account_exists).toBeUndefined()
})

describe('a sign-in', () => {
  it('goes out without an account and stores the new one', async () => {
    answer = signedIn
    await signInWithCredentials('typed@x.org', 'secret')
    expect(sent[0]?.body).toEqual({ email: 'typed@x.org', password: 'secret' })
    expect(sent[0]?.headers.get('X-Timezone')).toBeTruthy()
    expect(sent[0]?.headers.has('Authorization')).toBe(false)
    // The answer's address wins over the typed one, and a missing name becomes an empty string.
    const user = { sub: 'z', email: 'a@x.org', name: '' }
    expect(getCustomAuthSessions()).toMatchObject([{ sessionId: 'z', token: 't', refreshToken: 'r', user }])
  })

  it('takes what the answer leaves out from what was typed', async () => {
    answer = json(200, { token: 't', refresh_token: 'r' })
    await completeSignupWithCredentials('p', 'Ada', '', 'secret', 'Ada@x.org')
    // An empty last name leaves no trailing space. Without a user id the session goes by the
    // address in lower case, while the user keeps the typed spelling.
    const user = { sub: '', email: 'Ada@x.org', name: 'Ada' }
    expect(getCustomAuthSessions()).toMatchObject([{ sessionId: 'ada@x.org', user }])
  })

  it('by passkey needs a complete challenge', async () => {
    const options = { challenge: 'c' }
    answer = json(200, { has_passkey: true, session_id: 's', public_key_credential_request_options: options })
    const challenge = await startPasskeySignIn(' Ada@X.org ')
    expect(challenge).toEqual({
      hasPasskey: true,
      sessionId: 's',
      publicKeyCredentialRequestOptions: options,
    })
    // A passkey without a usable session id counts as none, and null comes back as an empty
    // string.
    for (const session_id of ['', null]) {
      answer = json(200, { has_passkey: true, session_id, public_key_credential_request_options: options })
      expect(await startPasskeySignIn('a@x.org')).toMatchObject({ hasPasskey: false, sessionId: '' })
    }
    answer = signedIn
    await completePasskeySignIn('s', { id: 'k' }, 'Ada@X.org')
    expect(sent.at(-1)?.body).toEqual({ session_id: 's', credential: { id: 'k' }, email: 'ada@x.org' })
  })
})

describe('a sign-in through the browser', () => {
  const start = async () => {
    const { searchParams, pathname } = new URL(await startDesktopSignIn())
    expect(pathname).toBe('/auth/desktop')
    return { state: searchParams.get('state')!, challenge: searchParams.get('challenge')! }
  }

  it('completes once, with the secret behind the challenge', async () => {
    // The exchange fails after it was sent, which shows that even a failed attempt uses up the
    // link.
    answer = json(500, {})
    const { state, challenge } = await start()
    expect(desktopSignInLink('a b', state)).toBe(`orvel://auth?code=a+b&state=${state}`)
    await expect(completeDesktopSignIn('code', state)).rejects.toThrow('Sign in failed (500)')
    // The verifier leaves the page only with the exchange, and must yield the challenge that the
    // link carried.
    expect(await desktopChallenge(sent[0]?.body.verifier as string)).toBe(challenge)
    await expect(completeDesktopSignIn('code', state)).rejects.toThrow(
      "This sign-in link doesn't match this app",
    )
    // The second attempt was refused before any request went out.
    expect(sent).toHaveLength(1)
  })

  it('refuses a foreign, a replaced and an old link', async () => {
    answer = signedIn
    // Only the date is faked and stands still; real timers keep running.
    vi.useFakeTimers({ toFake: ['Date'] })
    const refused = expect.objectContaining({ message: expect.stringContaining('has expired') as string })
    const first = await start()
    // A second start makes the first link worthless.
    const second = await start()
    await expect(completeDesktopSignIn('c', 'foreign')).rejects.toEqual(refused)
    await expect(completeDesktopSignIn('c', first.state)).rejects.toEqual(refused)
    // One millisecond past 900,000, which is 15 minutes.
    vi.setSystemTime(Date.now() + 900_001)
    await expect(completeDesktopSignIn('c', second.state)).rejects.toEqual(refused)
    expect(sent).toEqual([])
    // Back to an age of exactly 900,000 ms, which is still accepted. The refusals before have not
    // used up the second link.
    vi.setSystemTime(Date.now() - 1)
    await completeDesktopSignIn('c', second.state)
    expect(getCustomAuthSessions()).toHaveLength(1)
  })
})
