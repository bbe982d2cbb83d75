// @vitest-environment happy-dom
import { Effect, Layer, ManagedRuntime, Stream } from 'effect'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { SessionTokensLive } from '../accounts/refresh'
import { getCustomAuthSessions, storeAccountSession, updateSessionToken } from '../accounts/sessions'
import { ApiConfig, type ApiConfigValue } from '../config'
import { type AuthEvent, AuthEvents } from './auth-events'
import { AuthToken } from './auth-token'
import { ApiClient, HttpFetch } from './client'
import type { ApiRequest } from './request'
import { Telemetry } from './telemetry'
import { makeWorkspace, Workspace } from './workspace'

/**
 * Runs the page's API client, with its real token, refresh and event services, against a backend
 * that each test writes as a function. A request passes through the client to the fake fetch in
 * `open`, which notes the call, asks the backend for an `Answer` and plays it: a `Response`
 * arrives after 5 ms, an `Error` rejects at once, and `'silence'` never settles. Tests start
 * requests, move the fake clock, and then look at outcome, calls, events and reports. Accounts
 * live in local storage, which is emptied before each test.
 */
type Answer = Response | Error | 'silence'
interface Sent {
  token: string | null
  headers: Headers
  body: unknown
  cache: RequestCache | undefined
}
type Backend = (path: string, sent: Sent) => Answer

const json = (status: number, body: unknown) => new Response(JSON.stringify(body), { status })
/**
 * Only the middle part carries data. Two serials with the same `sub` give different tokens of one
 * account, as after a refresh.
 */
const jwt = (sub: string, serial: number) => `h.${btoa(JSON.stringify({ sub, serial }))}.s`

/**
 * The names follow a pattern that the backends below rely on: `ada` holds `ada-token` and
 * `ada-refresh`, and her stored session goes by the id `ada`.
 */
const signIn = (name: string, token = `${name}-token`) =>
  storeAccountSession({
    token,
    refreshToken: `${name}-refresh`,
    expiresAt: 0,
    user: { sub: name, email: `${name}@x.org`, name },
  })

/** A page's client over a backend that the test plays. */
function open(backend: Backend, config: Partial<ApiConfigValue> = {}) {
  const calls: string[] = []
  const events: AuthEvent[] = []
  // The closures below read `companyId` and `onEvent` from this object at the time of use, so a
  // test can change them after `open` has returned.
  const page = { onEvent: () => {}, companyId: null as string | null }
  const reports: unknown[] = []
  const workspace = makeWorkspace(() => page.companyId)
  const send = (url: unknown, init?: RequestInit) =>
    new Promise<Response>((resolve, reject) => {
      const path = (url as string).replace('/api', '')
      const headers = new Headers(init?.headers)
      const token = headers.get('Authorization')?.replace('Bearer ', '') ?? null
      // The token is part of the noted call, as in `GET /a ada-token`. A call without an account
      // ends after its path, which is how a refresh appears.
      calls.push(`${init?.method} ${path}${token ? ` ${token}` : ''}`)
      const answer = backend(path, { token, headers, body: init?.body, cache: init?.cache })
      if (answer instanceof Error) reject(answer)
      else if (answer !== 'silence') setTimeout(() => resolve(answer), 5)
      else init?.signal?.addEventListener('abort', () => calls.push(`aborted ${path}`))
    })
  const report = (error: unknown, extra: object) => Effect.sync(() => void reports.push({ error, ...extra }))
  const shared = Layer.mergeAll(
    AuthEvents.layer,
    AuthToken.layer,
    SessionTokensLive,
    Layer.succeed(Workspace, workspace),
    Layer.succeed(Telemetry, { reportError: report, reportCause: report }),
    Layer.succeed(HttpFetch, send),
    Layer.succeed(ApiConfig, { apiBase: '/api', wsBase: '/api', decodeMode: 'report', ...config }),
  )
  const runtime = ManagedRuntime.make(Layer.provideMerge(ApiClient.layer, shared))
  const note = (event: AuthEvent) =>
    Effect.sync(() => {
      events.push(event)
      page.onEvent()
    })
  // Listens for as long as the runtime lives. The stream brings nothing that was published before
  // the subscription, so it starts ahead of the first request.
  void runtime.runPromise(AuthEvents.use(({ stream }) => Stream.runForEach(stream, note)))
  const request = (request: ApiRequest | string) => {
    const outcome = runtime.runPromise(
      ApiClient.use((client) => client.request(typeof request === 'string' ? { path: request } : request)),
    )
    outcome.catch(() => {}) // The test looks at it later, when time has passed.
    // The promise handed out is the original one, not the one with the empty `catch`, so a test
    // that awaits it still meets the rejection.
    return outcome
  }
  // Assigns into `page` itself and returns it. A copy would cut the tie to the closures above, and
  // a test that sets `page.companyId` would change nothing.
  return Object.assign(page, { calls, events, reports, request, workspace })
}

/**
 * Turns a rejection into a value and handles it at once, so the clock can run before the test
 * looks. A request that succeeds gives `undefined`, which fails the matches on an error.
 */
const failure = (promise: Promise<unknown>) =>
  promise.then(
    () => undefined,
    (error: unknown) => error,
  )

beforeEach(() => {
  localStorage.clear()
  signIn('ada')
  // Fakes no more than these three. Promises and `queueMicrotask`, through which `AuthEvents`
  // publishes, go on as usual while the clock stands still.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  vi.spyOn(Math, 'random').mockReturnValue(0.5)
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * Gives the answers in turn and then stays with the last: with three of them, the fourth call gets
 * the third again. They are functions because the body of a `Response` can be read only once.
 */
const series = (...answers: (() => Answer)[]): Backend => {
  let next = 0
  return () => answers[Math.min(next++, answers.length - 1)]!()
}

describe('repeats', () => {
  it('reads again after a passing failure, about 300 and 600 ms later', async () => {
    const page = open(
      series(
        () => json(503, {}),
        () => json(503, {}),
        () => json(200, ['a']),
      ),
    )
    const started = Date.now()
    const answer = page.request('/projects')
    await vi.advanceTimersByTimeAsync(200)
    expect(page.calls).toHaveLength(1)
    await vi.advanceTimersByTimeAsync(200)
    expect(page.calls).toHaveLength(2)
    await vi.runAllTimersAsync()
    expect(await answer).toEqual(['a'])
    // Waits of 300 and 600 ms and three answers of 5 ms make about 915 ms; the lower bound allows
    // the waits to be a fifth shorter. The upper one also catches a timeout left running, since
    // `runAllTimersAsync` would move the clock on to its end.
    expect(Date.now() - started).toBeGreaterThanOrEqual(720)
    expect(Date.now() - started).toBeLessThan(1200)
  })

  it('reads again when the line breaks in the middle of an answer', async () => {
    // The status is 200 and the fetch succeeds; the failure shows only while the body is read. It
    // has to count as a broken connection, not as an unreadable answer, or the read would not be
    // repeated.
    const broken = new ReadableStream({
      start(answer) {
        answer.enqueue(new TextEncoder().encode('["a'))
        answer.error(new TypeError('network error'))
      },
    })
    const page = open(
      series(
        () => new Response(broken),
        () => json(200, ['a']),
      ),
    )
    const answer = page.request('/projects')
    await vi.runAllTimersAsync()
    expect(await answer).toEqual(['a'])
  })

  it.each([
    ['a read that always fails', { path: '/x' }, 503, 3],
    ['a write', { path: '/x', method: 'POST' }, 503, 1],
    ['a write that may be repeated', { path: '/x', method: 'POST', retry: true }, 503, 3],
    ['a read answered 500', { path: '/x' }, 500, 1],
    ['a read answered 429', { path: '/x' }, 429, 3],
    ['a read answered 404', { path: '/x' }, 404, 1],
  ])('sends %s the right number of times', async (_, request, status, times) => {
    const page = open(() => json(status, { error: 'No.' }))
    const failed = failure(page.request(request))
    await vi.runAllTimersAsync()
    expect(await failed).toMatchObject({ status, message: 'No.' })
    expect(page.calls).toHaveLength(times)
    // The 503 that was tried three times makes one report, not three. Answers below 500, such as
    // 404 and 429, make none.
    expect(page.reports).toHaveLength(status >= 500 ? 1 : 0)
  })
})

it.each([
  ['/projects/p/files?path=a', '/projects/p/files'],
  ['/orgs/invites/resolve?token=secret', '/orgs/invites/resolve'],
  ['/public/jams/link/secret/requests/r', '/public/jams/link/…/requests/r'],
  ['/canvas-shares/secret', '/canvas-shares/…'],
])('reports the failure of %s without what opens anything', async (path, reported) => {
  // A write answered 500 is sent once, so exactly one report is expected. Queries are dropped
  // whole, while a secret within the path gives way to `…` and the segments after it stay.
  const page = open(() => json(500, {}))
  const failed = failure(page.request({ path, method: 'PUT' }))
  await vi.runAllTimersAsync()
  await failed
  expect(page.reports).toMatchObject([{ method: 'PUT', path: reported }])
})

describe('a request', () => {
  const sentBy = async (request: ApiRequest, companyId: string | null = 'acme') => {
    let sent: Parameters<Backend>[1] | undefined
    const page = open((_, received) => {
      sent = received
      return json(200, {})
    })
    page.companyId = companyId
    const answer = page.request(request)
    await vi.runAllTimersAsync()
    await answer
    const names = ['authorization', 'x-orvel-company-id', 'content-type', 'x-timezone']
    // Puts the headers into the order of `names`, with null for one that was not sent, so that the
    // table below can list them by position.
    return { ...sent!, headers: names.map((name) => sent!.headers.get(name)) }
  }
  const zone = Intl.DateTimeFormat().resolvedOptions().timeZone
  const form = new FormData()
  const picture = new Blob(['x'], { type: 'image/png' })

  // Leaving out `companyId` takes the page's workspace, `acme`, whereas null sends none. A request
  // without an account names neither workspace nor zone. A form must go without a content type,
  // because the platform adds the boundary that separates its parts.
  it.each<[string, ApiRequest, (string | null)[]]>([
    [
      'names account, workspace and zone',
      { path: '/x' },
      ['Bearer ada-token', 'acme', 'application/json', zone],
    ],
    [
      'can name another workspace',
      { path: '/x', companyId: 'b' },
      ['Bearer ada-token', 'b', 'application/json', zone],
    ],
    [
      'can name no workspace',
      { path: '/x', companyId: null },
      ['Bearer ada-token', null, 'application/json', zone],
    ],
    ['can go without an account', { path: '/x', auth: false }, [null, null, 'application/json', null]],
    [
      'leaves the type of a form to the platform',
      { path: '/x', body: form },
      ['Bearer ada-token', 'acme', null, zone],
    ],
    [
      'takes the type of a blob',
      { path: '/x', body: picture },
      ['Bearer ada-token', 'acme', 'image/png', zone],
    ],
    [
      'may replace the automatic headers',
      { path: '/x', headers: { 'x-timezone': 'UTC' } },
      ['Bearer ada-token', 'acme', 'application/json', 'UTC'],
    ],
  ])('%s', async (_, request, headers) => {
    expect((await sentBy(request)).headers).toEqual(headers)
  })

  it('leaves nothing that people wrote in the cache of the browser', async () => {
    expect((await sentBy({ path: '/x' })).cache).toBe('no-store')
  })

  it('fails before anything is sent when no account is signed in', async () => {
    // Removes the account that `beforeEach` signed in. The empty list of calls then shows that the
    // missing token stops the request before the fetch.
    localStorage.clear()
    vi.spyOn(console, 'log').mockImplementation(() => {})
    const page = open(() => json(200, {}))
    expect(await failure(page.request('/x'))).toMatchObject({
      _tag: 'NoAuthToken',
      message: 'No authentication token found. Please log in again.',
    })
    expect(page.calls).toEqual([])
  })

  it.each<[string, Partial<ApiRequest>, number]>([
    ['30 s', {}, 30_000],
    ['300 s while files travel', { body: form }, 300_000],
    ['300 s for a download', { response: 'blob' }, 300_000],
    ['what it asks for', { timeout: 2000 }, 2000],
  ])('is bounded by %s', async (_, request, bound) => {
    const page = open(() => 'silence')
    const failed = failure(page.request({ path: '/x', method: 'POST', ...request }))
    // One millisecond before the bound the request is still open, and the next one ends it. It is
    // a POST, so that no repeat adds calls after the timeout. Giving up must also abort the fetch,
    // and a timeout is not reported.
    await vi.advanceTimersByTimeAsync(bound - 1)
    expect(page.calls).toEqual(['POST /x ada-token'])
    await vi.advanceTimersByTimeAsync(1)
    expect(await failed).toMatchObject({ _tag: 'Timeout', message: 'The request timed out.' })
    expect(page.calls).toEqual(['POST /x ada-token', 'aborted /x'])
    expect(page.reports).toEqual([])
  })
})

describe('an answer', () => {
  it.each<[string, Answer, unknown]>([
    ['without content is null', new Response(null, { status: 204 }), null],
    ['with an empty text is null', new Response('', { status: 200 }), null],
    ['that is no JSON cannot be read', new Response('<html>'), 'Could not read the server response'],
    [
      'cut off in the middle cannot be read',
      new Response('{"a": [1, 2'),
      'Could not read the server response',
    ],
    ['that never arrives', new TypeError('reset'), 'Network error — check your connection and try again.'],
  ])('%s', async (_, answer, expected) => {
    const page = open(() => answer)
    const outcome = page.request({ path: '/x', method: 'POST' }).catch((error: Error) => error.message)
    await vi.runAllTimersAsync()
    expect(await outcome).toEqual(expected)
    // Only an answer that came but could not be read is reported. Empty answers are valid, and a
    // lost connection is no fault of the server's answer.
    expect(page.reports).toHaveLength(expected === 'Could not read the server response' ? 1 : 0)
  })

  // The smallest validator of the Standard Schema form: it returns either the value or a list of
  // issues. The backend below answers with a text, so it always finds an issue.
  const onlyNumbers: ApiRequest['schema'] = {
    '~standard': {
      version: 1,
      vendor: 'test',
      validate: (value) => (typeof value === 'number' ? { value } : { issues: [{ message: 'no number' }] }),
    },
  }
  // Both modes report the mismatch once. They differ in what the caller gets: `report` hands over
  // the value as it came, `strict` fails the request.
  it.each([
    ['report', 'text'],
    ['strict', 'Unexpected response shape from /x'],
  ] as const)('of another shape than expected, in mode "%s"', async (decodeMode, expected) => {
    const page = open(() => json(200, 'text'), { decodeMode })
    const outcome = page.request({ path: '/x', schema: onlyNumbers }).catch((error: Error) => error.message)
    await vi.runAllTimersAsync()
    expect(await outcome).toBe(expected)
    expect(page.reports).toHaveLength(1)
  })
})

describe('a refused token', () => {
  /** Accepts only the tokens that it issued last; a refresh takes 50 ms. */
  function backendWithTokens(valid: Record<string, string>): Backend {
    // `valid` maps each account to the one token accepted now, and a refresh changes it in place.
    // With `{ ada: 'newer' }` the stored `ada-token` is refused; `ada-refresh` then makes
    // `ada-new` the accepted token. An account missing from the map has its refresh refused as
    // well.
    return (path, { token, body }) => {
      if (path !== '/auth/refresh') {
        const owner = Object.keys(valid).find((name) => valid[name] === token)
        return owner ? json(200, { owner }) : json(401, { error: 'Token expired' })
      }
      const name = (JSON.parse(body as string) as { refresh_token: string }).refresh_token.replace(
        '-refresh',
        '',
      )
      if (!(name in valid)) return json(401, { error: 'Revoked' })
      valid[name] = `${name}-new`
      return json(200, { token: valid[name], refresh_token: `${name}-refresh` })
    }
  }

  it('is replaced once for all requests, and each is repeated', async () => {
    const page = open(backendWithTokens({ ada: 'newer' }))
    const answers = Promise.all([
      page.request('/a'),
      page.request('/b'),
      page.request({ path: '/c', method: 'POST' }),
    ])
    await vi.runAllTimersAsync()
    expect(await answers).toEqual([{ owner: 'ada' }, { owner: 'ada' }, { owner: 'ada' }])
    // Three refusals share one refresh. The POST is repeated too: a refused token is handled apart
    // from the passing failures, after which a plain write is not sent again.
    expect(page.calls.filter((call) => call.includes('refresh'))).toEqual(['POST /auth/refresh'])
  })

  it('that stays refused fails after one repeat', async () => {
    const page = open((path) =>
      path === '/auth/refresh' ? json(200, { token: 't', refresh_token: 'r' }) : json(401, {}),
    )
    const failed = failure(page.request('/a'))
    await vi.runAllTimersAsync()
    expect(await failed).toMatchObject({ _tag: 'Unauthorized' })
    expect(page.calls).toEqual(['GET /a ada-token', 'POST /auth/refresh', 'GET /a t'])
    // The refresh itself succeeded, so the account is not given up, and a plain 401 afterwards
    // publishes nothing.
    expect(page.events).toEqual([])
  })

  it("never makes a request go out with another account's token", async () => {
    signIn('bob')
    signIn('ada')
    // Ada's token is valid throughout. If a request of Bob's were repeated with the token of the
    // wrong account, it would succeed and name `ada` as the owner.
    const page = open(backendWithTokens({ ada: 'ada-token', bob: 'newer' }))
    const first = page.request({ path: '/auth/me', token: 'bob-token', companyId: null })
    await vi.runAllTimersAsync()
    // The second refusal arrives when the first one's refresh is over.
    const second = page.request({ path: '/auth/orgs', token: 'bob-token', companyId: null })
    await vi.runAllTimersAsync()
    expect([await first, await second]).toEqual([{ owner: 'bob' }, { owner: 'bob' }])

    // This token belongs to no stored account, so there is nothing to refresh. The refusal comes
    // back with the backend's own words and costs nobody a session.
    const unknown = failure(page.request({ path: '/auth/me', token: 'of-nobody', companyId: null }))
    await vi.runAllTimersAsync()
    expect(await unknown).toMatchObject({ _tag: 'Unauthorized', message: 'Token expired' })
    expect(page.events).toEqual([])
  })

  it('tells an account from the token of another window by its subject', async () => {
    signIn('bob', jwt('b', 2))
    signIn('ada', jwt('a', 1))
    const page = open(backendWithTokens({ bob: jwt('b', 2), ada: jwt('a', 1) }))
    // The request carries serial 1 while the store already holds serial 2 for the same subject.
    // Two calls mean that the stored token was used for the repeat, without a refresh.
    const answer = page.request({ path: '/auth/me', token: jwt('b', 1), companyId: null })
    await vi.runAllTimersAsync()
    expect(await answer).toEqual({ owner: 'bob' })
    expect(page.calls).toHaveLength(2)
  })

  it('whose refresh is refused names the account that is lost', async () => {
    signIn('bob')
    signIn('ada')
    // Bob is missing from the map, so both his token and his refresh are refused. He is then
    // removed from the store and named in the event, while Ada stays signed in.
    const page = open(backendWithTokens({ ada: 'ada-token' }))
    const failed = failure(page.request({ path: '/auth/me', token: 'bob-token', companyId: null }))
    await vi.runAllTimersAsync()
    const message = 'Session expired. Please sign in again.'
    expect(await failed).toMatchObject({ _tag: 'Unauthorized', status: 401, message })
    expect(page.events).toEqual([{ _tag: 'SessionInvalid', message, sessionId: 'bob' }])
    expect(getCustomAuthSessions().map(({ sessionId }) => sessionId)).toEqual(['ada'])
  })

  it.each<[string, Answer]>([
    ['fails', json(503, {})],
    ['answers half a pair', json(200, { token: 'only' })],
    ['never answers', 'silence'],
  ])('keeps both stored tokens when the refresh %s', async (_, answer) => {
    // None of these answers says that the refresh token is invalid, so the account must survive
    // them. The caller gets the first refusal, and half a pair is not stored. The silent case also
    // needs a bound on the refresh, or the request would never end.
    const page = open((path) => (path === '/auth/refresh' ? answer : json(401, { error: 'Token expired' })))
    const failed = failure(page.request('/a'))
    await vi.runAllTimersAsync()
    expect(await failed).toMatchObject({ _tag: 'Unauthorized', message: 'Token expired' })
    expect(getCustomAuthSessions()[0]).toMatchObject({ token: 'ada-token', refreshToken: 'ada-refresh' })
    expect(page.events).toEqual([])
  })

  it('whose refresh is refused costs no account that has signed in anew meanwhile', async () => {
    const page = open((path) => {
      // Plays a new sign-in that lands while the refresh with the old pair is under way. The
      // refusal then concerns a pair that is stored no more, so it must not remove the newer one.
      if (path === '/auth/refresh') updateSessionToken('ada', 'newer', 'newer-refresh')
      return json(401, { error: 'Token expired' })
    })
    const failed = failure(page.request('/a'))
    await vi.runAllTimersAsync()
    expect(await failed).toMatchObject({ _tag: 'Unauthorized', message: 'Token expired' })
    expect(getCustomAuthSessions()).toMatchObject([{ token: 'newer', refreshToken: 'newer-refresh' }])
    expect(page.events).toEqual([])
  })

  it.each([
    ['is refused for good', json(401, {})],
    ['belongs to nobody', json(401, { error: 'User not provisioned' })],
  ])('that %s fails as such, whatever follows from it', async (_, answer) => {
    // One `Response` serves several calls here, so each gets a clone with a body of its own.
    const page = open(() => answer.clone())
    // Acts like a subscriber that cancels the workspace's requests on an event. Because publishing
    // is put off by a microtask, the request that caused the event ends first, as `Unauthorized`
    // and not as cancelled.
    page.onEvent = () => page.workspace.interruptInFlightUnsafe()
    const failed = failure(page.request('/a'))
    await vi.runAllTimersAsync()
    expect(await failed).toMatchObject({ _tag: 'Unauthorized' })
    expect(page.events).toHaveLength(1)
  })

  it.each([
    [401, 'User not provisioned', 'SessionInvalid'],
    [403, 'Your account is deactivated', 'AccountDeactivated'],
  ])('answered %i "%s" becomes the event %s, without a refresh', async (status, error, _tag) => {
    const page = open(() => json(status, { error }))
    const failed = failure(page.request('/a'))
    // Gets the same answer but was sent without an account, so it must not cost one. That leaves a
    // single event, and two calls show that neither request tried a refresh.
    const guest = failure(page.request({ path: '/b', auth: false }))
    await vi.runAllTimersAsync()
    expect([await failed, await guest]).toMatchObject([{ status }, { status }])
    expect(page.calls).toHaveLength(2)
    expect(page.events).toEqual([{ _tag, message: error, sessionId: 'ada' }])
  })
})

describe('a switch of workspace', () => {
  it('cancels only what relied on the workspace', async () => {
    const page = open((path) => (path === '/late' ? 'silence' : json(200, path)))
    const cancelled = failure(page.request('/late'))
    const kept = page.request({ path: '/kept', companyId: 'acme' })
    // One millisecond is enough to send both requests but too short for an answer, which takes 5,
    // so the switch meets both in flight. `/kept` names its workspace itself and therefore goes
    // on.
    await vi.advanceTimersByTimeAsync(1)
    page.workspace.interruptInFlightUnsafe()
    const next = page.request('/next')
    await vi.runAllTimersAsync()
    expect(await cancelled).toBeInstanceOf(Error)
    expect(page.calls).toContain('aborted /late')
    expect([await kept, await next]).toEqual(['/kept', '/next'])
    expect(page.reports).toEqual([])
  })

  it('lets a refresh end that a cancelled request began', async () => {
    const page = open((path) =>
      path === '/auth/refresh' ? json(200, { token: 'new', refresh_token: 'new-refresh' }) : json(401, {}),
    )
    const cancelled = failure(page.request('/a'))
    // `/a` is refused after 5 ms and the refresh is sent then, with its answer due at 10. At 7 the
    // switch falls between the two.
    await vi.advanceTimersByTimeAsync(7)
    expect(page.calls).toEqual(['GET /a ada-token', 'POST /auth/refresh'])
    page.workspace.interruptInFlightUnsafe()
    await vi.runAllTimersAsync()
    expect(await cancelled).toBeInstanceOf(Error)
    // The new pair has to be stored although nobody waits for it any more, or the answer that
    // carried it would be lost. The cancelled request itself is not repeated, so the calls stay at
    // two.
    expect(getCustomAuthSessions()[0]).toMatchObject({ token: 'new', refreshToken: 'new-refresh' })
    expect(page.calls).toHaveLength(2)
  })
})
