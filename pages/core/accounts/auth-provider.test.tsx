// @vitest-environment happy-dom
import { act, cleanup, render, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { apiFetch } from '../api/fetch'
import { atomRegistry, AtomRegistryProvider } from '../atom-registry'
import { getCachedChatSnapshot, saveChatSnapshot } from '../chat-snapshots'
import { queryClient } from '../query/query-cache'
import { useCachedQuery } from '../query/use-cached-query'
import { socketStatus } from '../realtime/realtime-socket'
import { createEditSaver } from '../saved-edit'
import { type AuthContextValue, AuthProvider, useAuth } from './auth-provider'
import { authState, endedAccount, initialAuthState } from './auth-state'
import { removeKnownAccount, saveKnownAccount } from './known-accounts'
import {
  getCustomAuthSessions,
  removeCustomAuthSessionKeepActive,
  storeAccountSession,
  updateSessionToken,
} from './sessions'

/** A workspace service that knows accounts by name: "ada-token" is Ada's token, "ada-refresh" renews it. */
const service = {
  /** The workspaces of each account; one that ends with "!" is barred. */
  members: {} as Record<string, string[]>,
  refused: new Set<string>(),
  /** Answers in place of the service's own; a path may be answered by anything. */
  answers: {} as Record<string, (name: string) => Response | Promise<Response>>,
  calls: [] as string[],
}

/**
 * Sent with a 403 when a request names a workspace that the account can't use.
 */
const BARRED = 'You were deactivated and removed from this organization'
const json = (status: number, body: unknown) => new Response(JSON.stringify(body), { status })
const companyOf = (id: string) => ({ id, name: id.toUpperCase(), created_at: '', suspended: false })
/**
 * The mark is cut off the id and becomes a flag: "barred!" gives company_id "barred" with
 * deactivated true, and "acme" stays as it is with false.
 */
const membershipOf = (id: string) => ({
  company_id: id.replace('!', ''),
  company: companyOf(id.replace('!', '')),
  role: 'admin',
  deactivated: id.endsWith('!'),
})

/**
 * The order of the checks matters: a sign-in comes without a token, so it is answered before
 * anything is asked about the account, and a refused token counts before the workspace does.
 */
function serve(path: string, name: string, company: string | null, body: string | null): Response {
  if (path === '/auth/signin') {
    const [owner] = (JSON.parse(body!) as { email: string }).email.split('@')
    return json(200, { token: `${owner}-token`, refresh_token: `${owner}-refresh`, user: userOf(owner!) })
  }
  // Renewal is refused by default, so a 401 ends the session unless a test puts an answer for
  // /auth/refresh in place.
  if (service.refused.has(name) || path === '/auth/refresh') return json(401, { error: 'Token expired' })
  // A request that names no workspace passes. A barred one fails, because the list holds "acme!"
  // and not "acme".
  if (company && !service.members[name]?.includes(company)) return json(403, { error: BARRED })
  if (path === '/auth/me') return json(200, { user: userOf(name), company: null })
  if (path === '/auth/orgs') return json(200, service.members[name]?.map(membershipOf))
  if (path === '/auth/onboarding/status')
    return json(200, { onboarding_completed: true, is_org_creator: false })
  // Any other path echoes itself, which lets a test see on the screen which request was answered.
  return json(200, { path, name })
}
const userOf = (name: string) => ({ id: `id-${name}`, zitadel_user_id: name, email: `${name}@x.org`, name })

/**
 * Stores a session without asking the service. The account signed in last becomes the active one
 * and stands first in the list, so tests that sign in bob and then ada open as ada. `expiresAt`
 * counts in seconds.
 */
const signIn = (name: string, expiresAt = 0) =>
  storeAccountSession({
    token: `${name}-token`,
    refreshToken: `${name}-refresh`,
    expiresAt,
    user: { sub: name, email: `${name}@x.org`, name },
  })

/**
 * Set again at each render of Screen, so a test has to read `auth` afresh after each step; a copy
 * would keep the old values.
 */
let auth: AuthContextValue
/**
 * The service answers after 1 ms, so 50 ms are enough for several requests in a row, but too short
 * for timers such as the 500 ms delay of the edit saver.
 */
const settle = () => act(() => vi.advanceTimersByTimeAsync(50))

/** Opens a page: what is stored now is what it starts with. */
async function open(screen = <></>) {
  // The state belongs to the module and survives cleanup(), so it is replaced as a whole to
  // imitate a page load. Both storages are left alone: they are what the new page finds.
  authState.setState(initialAuthState(), true)
  const Screen = () => {
    auth = useAuth()
    return screen
  }
  render(
    <AtomRegistryProvider>
      <AuthProvider>
        <Screen />
      </AuthProvider>
    </AtomRegistryProvider>,
  )
  await settle()
}

beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
  history.replaceState(null, '', '/')
  // Fresh sets and lists for each test, since tests add to them. The object itself stays, because
  // the fetch stub refers to it.
  Object.assign(service, {
    members: { ada: ['acme', 'bolt'], bob: ['core'] },
    refused: new Set(),
    answers: {},
    calls: [],
  })
  // Date is faked along with the timers, so that a token's lifetime runs out as the test moves the
  // clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  vi.stubGlobal('fetch', (url: string, init: RequestInit) => {
    const path = new URL(url).pathname.replace('/api', '')
    const headers = new Headers(init.headers)
    // "Bearer ada-token" becomes "ada", and a request without the header has the name "".
    const name = headers.get('Authorization')?.slice('Bearer '.length).replace('-token', '') ?? ''
    const company = headers.get('X-Orvel-Company-Id')
    // Written down when the request is sent, whether or not an answer follows. Missing parts are
    // left out: "GET /auth/me ada acme" with a workspace, "GET /auth/orgs ada" without one.
    service.calls.push([init.method, path, name, company].filter(Boolean).join(' '))
    return new Promise<Response>((resolve, reject) => {
      // An aborted request rejects at once. The timer below still fires, but can't change a
      // settled promise.
      init.signal?.addEventListener('abort', () => reject(new Error('aborted')))
      const body = init.body as string | null
      // The answer is chosen when the timer fires, not when the request goes out, so what a test
      // puts into `service` in between still counts.
      setTimeout(() => resolve(service.answers[path]?.(name) ?? serve(path, name, company, body)), 1)
    })
  })
  // Besides keeping the output quiet, this makes the console calls available to the tests that
  // check them.
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})
// The page is unmounted first, then the timers left over run out while fetch and the clock are
// still faked. In another order, late work could reach the next test or the real network.
afterEach(async () => {
  cleanup()
  queryClient.removeQueries()
  await vi.runAllTimersAsync()
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

describe('a page that opens', () => {
  it('shows the account and workspace that it last showed', async () => {
    signIn('ada')
    localStorage.setItem('orvel_active_workspace_id:ada', 'acme')
    await open()
    // The service tells neither company nor role with the user; company_id and role are taken from
    // the membership in the active workspace. With no stored choice, both workspaces count as
    // connected.
    expect(auth).toMatchObject({
      isLoading: false,
      isAuthenticated: true,
      dbUser: { id: 'id-ada', company_id: 'acme', role: 'admin' },
      company: { id: 'acme' },
      activeWorkspaceId: 'acme',
      connectedWorkspaceIds: ['acme', 'bolt'],
      accountSessions: [{ sessionId: 'ada', company: { id: 'acme' } }],
      onboardingStatus: { onboarding_completed: true },
    })
    // Sorted, since the requests go out side by side. There are just three: the account list uses
    // the answers already read for the active account instead of asking again.
    expect(service.calls.toSorted()).toEqual([
      'GET /auth/me ada acme',
      'GET /auth/onboarding/status ada',
      'GET /auth/orgs ada acme',
    ])
  })

  it('goes elsewhere when the account has lost the workspace that it last showed', async () => {
    signIn('ada')
    // No membership has this id, so the first reads get a 403. The account is then read once more
    // without naming a workspace.
    localStorage.setItem('orvel_active_workspace_id:ada', 'gone')
    await open()
    expect(auth).toMatchObject({ isAuthenticated: true, activeWorkspaceId: 'bolt' })
    // Another workspace is open to the account, so its user is not sent off to choose one.
    expect(location.pathname).toBe('/')
  })

  it('keeps what it heard last of its user, though an older answer comes after that', async () => {
    signIn('ada')
    await open()
    let answer!: (response: Response) => void
    const slow = new Promise<Response>((resolve) => (answer = resolve))
    const named = (name: string) => json(200, { user: { ...userOf('ada'), name }, company: null })
    // Only the user is held back; the memberships of the same read arrive normally.
    service.answers = { '/auth/me': () => slow }
    void auth.refreshWorkspaces('acme')
    await settle()
    service.answers = { '/auth/me': () => named('Countess') }
    // This read starts later and is answered first, so its answers are the newest known.
    void auth.refreshUserData()
    await settle()
    // The older read ends now with the name ada. Its caller gets the newer answers, so Countess
    // stays, while the wish to enter acme is still carried out.
    answer(named('ada'))
    await settle()
    expect(auth).toMatchObject({ dbUser: { name: 'Countess' }, activeWorkspaceId: 'acme' })
  })

  it('waits 8 s for a silent service, and keeps its accounts', async () => {
    signIn('ada')
    // Promises that don't settle, unlike an error, which would end the waiting at once.
    const silence = () => new Promise<Response>(() => {})
    service.answers = { '/auth/me': silence, '/auth/orgs': silence, '/auth/onboarding/status': silence }
    await open()
    expect(auth).toMatchObject({ isLoading: true, isAuthenticated: true })
    // The page stops loading without any answer. Silence says nothing about the session, so it
    // must stay stored.
    await act(() => vi.advanceTimersByTimeAsync(8000))
    expect(auth).toMatchObject({ isLoading: false, accountSessions: [{ sessionId: 'ada' }] })
    expect(getCustomAuthSessions()).toHaveLength(1)
  })

  it.each([
    ['once the network is back', () => window.dispatchEvent(new Event('online'))],
    ['soon after the service is back', () => vi.advanceTimersByTimeAsync(60_000)],
  ])('loads what it missed %s', async (_, comeBack) => {
    signIn('ada')
    // Some networks answer each request with a page of their own and status 200. That is no
    // account, but no refusal either, so the page goes on waiting for its account.
    const wifiPage = () => new Response('<html>Welcome to our Wi-Fi</html>')
    service.answers = { '/auth/me': wifiPage, '/auth/onboarding/status': () => json(500, {}) }
    await open()
    expect(auth).toMatchObject({ isLoading: false, isAwaitingAccount: true, onboardingStatus: null })
    service.answers = {}
    await act(async () => {
      await comeBack()
    })
    await settle()
    expect(auth).toMatchObject({ isAuthenticated: true, onboardingStatus: { onboarding_completed: true } })
  })

  it.each([
    ['an expired token', 90, true],
    ['a token that the socket may have been refused', 3600, false],
  ])('renews %s though nobody looks at it', async (_, lifetime, staysConnected) => {
    // After the first minute the 90 s token still has about 30 s left, and after the second it has
    // expired. The 3600 s token stays valid throughout, so there it is the lost socket that causes
    // the request.
    signIn('ada', Date.now() / 1000 + lifetime)
    atomRegistry.set(socketStatus, { connected: true, reconnectEpoch: 0 })
    await open()
    service.calls = []
    await act(() => vi.advanceTimersByTimeAsync(60_000))
    // Nothing is asked for while the token is valid and the socket connected.
    expect(service.calls).toEqual([])
    atomRegistry.set(socketStatus, { connected: staysConnected, reconnectEpoch: 0 })
    await act(() => vi.advanceTimersByTimeAsync(60_000))
    expect(service.calls).toEqual(['GET /auth/me ada bolt'])
  })

  it('forgets an account that the service does not know, and leaves the others', async () => {
    signIn('bob')
    signIn('ada')
    const paths = ['/auth/me', '/auth/orgs', '/auth/onboarding/status']
    // Refuses ada alone, on all three paths; bob is still answered by the service. The wording
    // matters: it says that the account is unknown, not that its token has run out.
    const answer = (path: string) => (name: string) =>
      name === 'ada' ? json(401, { error: 'User not provisioned' }) : serve(path, name, null, null)
    service.answers = Object.fromEntries(paths.map((path) => [path, answer(path)]))
    await open()
    // Bob stays in the list, but the window is not made his.
    expect(auth).toMatchObject({
      isLoading: false,
      isAuthenticated: false,
      dbUser: null,
      accountSessions: [{ sessionId: 'bob' }],
    })
    expect(getCustomAuthSessions()).toMatchObject([{ sessionId: 'bob' }])
  })

  // With a single workspace there is nothing to ask, so it is connected and entered. With two,
  // none is, until the user has chosen.
  it.each([
    ['one workspace', 'bob', 'core', ['core']],
    ['two, of which the user has to choose', 'ada', null, []],
  ])('signs an account in with %s', async (_, name, activeWorkspaceId, connectedWorkspaceIds) => {
    await open()
    expect(auth).toMatchObject({ isLoading: false, isAuthenticated: false })
    // Awaited only after settle(): the answer needs the faked clock to move, so waiting here would
    // hang.
    const result = auth.signIn(`${name}@x.org`, 'secret')
    await settle()
    expect((await result).token).toBe(`${name}-token`)
    expect(auth).toMatchObject({
      isLoading: false,
      isAuthenticated: true,
      activeWorkspaceId,
      connectedWorkspaceIds,
    })
  })
})

describe('an account whose session has ended', () => {
  beforeEach(() => {
    signIn('bob')
    signIn('ada')
    localStorage.setItem('orvel:draft:conv:id-ada:acme:dm:1', 'half a sentence')
  })

  it('leaves the active one alone, and is offered for a new sign-in', async () => {
    // Known accounts are stored apart from the sessions. This entry is what the list can still
    // show of bob once his session is gone.
    saveKnownAccount({
      sessionId: 'bob',
      email: 'bob@x.org',
      name: 'Bob',
      workspaces: [{ companyId: 'core', name: 'Core', imageUrl: null }],
    })
    // His token gets a 401 and so does its renewal, which ends his session while ada's goes on.
    service.refused.add('bob')
    await open()
    await settle()
    expect(auth).toMatchObject({
      isAuthenticated: true,
      activeAccountSessionId: 'ada',
      activeWorkspaceId: 'bolt',
    })
    expect(auth.accountSessions).toMatchObject([
      { sessionId: 'ada' },
      { sessionId: 'bob', needsReauth: true, knownWorkspaces: [{ companyId: 'core' }] },
    ])
    expect(localStorage.getItem('orvel:draft:conv:id-ada:acme:dm:1')).toBe('half a sentence')
    // An ended session has nothing left to sign out, so no logout is sent for it.
    expect(service.calls.filter((call) => call.includes('logout'))).toEqual([])
    // Once the session is known to have ended, the page must not keep asking for it.
    const { length } = service.calls
    await settle()
    expect(service.calls).toHaveLength(length)
  })

  it('takes no draft of the account before with it when the user goes there', async () => {
    await open()
    // Refused only after the page has opened, so that bob can still be chosen and his session ends
    // on the way there.
    service.refused.add('bob')
    void auth.switchAccountSession('bob')
    await settle()
    await settle()
    expect(auth).toMatchObject({ activeAccountSessionId: 'bob', isAuthenticated: false })
    expect(localStorage.getItem('orvel:draft:conv:id-ada:acme:dm:1')).toBe('half a sentence')
  })

  // Four ways for ada's session to end. The functions differ in whether they leave a page open,
  // which the test makes up for below.
  it.each<[string, () => unknown]>([
    ['while the page opens', () => service.refused.add('ada')],
    [
      'as several requests are refused',
      async () => {
        await open()
        service.refused.add('ada')
        // Three refusals arrive together and must lead to the same result as one.
        for (const path of ['/a', '/b', '/c']) apiFetch(path).catch(() => {})
      },
    ],
    [
      'in another window',
      async () => {
        await open()
        removeCustomAuthSessionKeepActive('ada')
        // Browsers send this event to the other windows, not to the one that wrote, so the test
        // sends it by hand.
        window.dispatchEvent(new StorageEvent('storage', { key: 'orvel_auth_sessions' }))
      },
    ],
    [
      'before the page is loaded again',
      async () => {
        await open()
        // Closed before the session goes, so that no page is there to notice it and only the next
        // load can find out.
        cleanup()
        removeCustomAuthSessionKeepActive('ada')
      },
    ],
  ])('%s, never makes the window that of the next one', async (_, end) => {
    saveKnownAccount({ sessionId: 'ada', email: 'ada@x.org', name: 'Ada', workspaces: [] })
    await end()
    // The first and the last case leave no page behind; the others have opened theirs already.
    if (!document.body.firstChild) await open()
    await settle()
    // The window waits for ada to sign in again: bob stands in the list and is not entered, and
    // ada's draft is kept for that sign-in.
    const asksForAda = () => {
      expect(auth).toMatchObject({
        isLoading: false,
        isAuthenticated: false,
        isAwaitingAccount: false,
      })
      expect(auth.accountSessions[0]).toMatchObject({ sessionId: 'bob' })
      expect(endedAccount()).toMatchObject({ email: 'ada@x.org' })
      expect(localStorage.getItem('orvel:draft:conv:id-ada:acme:dm:1')).toBe('half a sentence')
    }
    asksForAda()
    // Checked a second time after a reload, which must not hand the window to bob either.
    cleanup()
    await open()
    asksForAda()
    expect(service.calls.filter((call) => call.includes('logout'))).toEqual([])

    // Bob is entered when the user asks for it.
    void auth.switchAccountSession('bob')
    await settle()
    expect(auth).toMatchObject({ isAuthenticated: true, company: { id: 'core' } })
  })

  it('is there again as soon as it signs in in another window', async () => {
    await open()
    // Ada's session, as the account that signed in last. It is kept whole so that it can be stored
    // again as another window would.
    const session = getCustomAuthSessions()[0]!
    const inOtherWindow = async (change: () => unknown) => {
      change()
      window.dispatchEvent(new StorageEvent('storage', { key: 'orvel_auth_sessions' }))
      await settle()
    }
    await inOtherWindow(() => removeCustomAuthSessionKeepActive('ada'))
    expect(auth.isAuthenticated).toBe(false)
    await inOtherWindow(() => storeAccountSession(session))
    expect(auth).toMatchObject({ isAuthenticated: true, dbUser: { id: 'id-ada' }, activeWorkspaceId: 'bolt' })
  })

  it('leads to the sign-in with the reason when the account was deactivated', async () => {
    await open()
    for (const path of ['/a', '/b']) {
      // This refusal is about the account itself, not about one workspace as in BARRED, so no
      // other workspace is tried. Two requests lead to the sign-in just as one would.
      service.answers[path] = () => json(403, { error: 'Your account was deactivated' })
      apiFetch(path).catch(() => {})
    }
    await settle()
    expect([auth.isAuthenticated, location.pathname + location.search]).toEqual([
      false,
      '/login?ended=deactivated',
    ])
  })

  it('is none while the answer to a renewal is only lost on its way', async () => {
    // With bob gone, the renewals counted below are those of ada alone.
    removeCustomAuthSessionKeepActive('bob')
    await open()
    let renewals = 0
    // The request gets a 401, the first renewal a 504, the second one new tokens, and then the
    // repeated request succeeds. A 504 does not tell whether the token was renewed, so it must not
    // end the session.
    service.answers = {
      '/x': () => (renewals > 1 ? json(200, { ok: true }) : json(401, {})),
      '/auth/refresh': () =>
        ++renewals === 1 ? json(504, {}) : json(200, { token: 'ada-token', refresh_token: 'ada-refresh-2' }),
    }
    const answer = apiFetch('/x')
    // Leaves time for the pause before the second renewal, for which settle() might be too short.
    await act(() => vi.advanceTimersByTimeAsync(5000))
    expect(await answer).toEqual({ ok: true })
    expect(getCustomAuthSessions()).toMatchObject([{ refreshToken: 'ada-refresh-2' }])
  })
})

describe('signing out', () => {
  const snapshot = { messages: [], hasMore: false, nextBefore: null, contextUsage: null, savedAt: 1 }
  afterEach(() => {
    // A global set by one test would otherwise give the following ones a desktop app as well.
    globalThis.desktopBridge = undefined
  })

  it("ends the account's agents here, forgets its sites, and leaves the drafts of others", async () => {
    const agentStop = vi.fn(() => Promise.resolve({ success: true }))
    const forgetAccount = vi.fn(() => Promise.resolve())
    const bridge = { agentStop, browser: { forgetAccount } }
    globalThis.desktopBridge = bridge as unknown as typeof globalThis.desktopBridge
    signIn('bob')
    signIn('ada')
    await open()
    // Both drafts belong to the same workspace and differ in the account at the end of the key,
    // which alone decides what is deleted.
    localStorage.setItem('orvel:draft:new-agent:acme:p ada', 'of ada')
    localStorage.setItem('orvel:draft:new-agent:acme:p bob', 'of bob')
    void auth.logout()
    await settle()
    // As a set, since neither the order of the workspaces nor a repeated stop matters.
    expect(new Set(agentStop.mock.calls.flat())).toEqual(new Set(['acme', 'bolt']))
    expect(localStorage.getItem('orvel:draft:new-agent:acme:p ada')).toBeNull()
    expect(localStorage.getItem('orvel:draft:new-agent:acme:p bob')).toBe('of bob')
    expect(forgetAccount.mock.calls).toEqual([[{ account: 'ada' }]])
  })

  it('leaves nothing here of what is typed, or comes, until the service has answered', async () => {
    signIn('ada')
    await open()
    void auth.logout()
    // Written while the sign-out waits for the service, so clearing the storage at its beginning
    // alone would leave these two behind.
    localStorage.setItem('orvel:draft:conv:id-ada:acme:dm:1', 'typed since')
    saveChatSnapshot('of ada', snapshot, null)
    await settle()
    expect(localStorage.getItem('orvel:draft:conv:id-ada:acme:dm:1')).toBeNull()
    expect(getCachedChatSnapshot('of ada')).toBeUndefined()
  })

  it('switches to another account, else leads to the sign-in', async () => {
    signIn('bob')
    signIn('ada')
    await open()
    // Two calls at once are one sign-out: both get the same result, and the requests checked at
    // the end hold a single logout for ada.
    const first = Promise.all([auth.logout(), auth.logout()])
    await settle()
    // False means that another account has taken over; true, further down, that none is left and
    // the sign-in is shown.
    expect(await first).toEqual([false, false])
    expect(auth).toMatchObject({ activeAccountSessionId: 'bob', company: { id: 'core' }, isLoading: false })
    const last = auth.logout()
    await settle()
    expect(await last).toBe(true)
    expect(auth).toMatchObject({ isAuthenticated: false, accountSessions: [], company: null })
    expect(location.pathname).toBe('/login')
    expect(service.calls.filter((call) => call.includes('logout'))).toEqual([
      'POST /auth/logout ada bolt',
      'POST /auth/logout bob core',
    ])
  })

  it('switches to another account also where another window has been faster', async () => {
    signIn('bob')
    signIn('ada')
    await open()
    const signedOut = auth.logout()
    // Moving the clock by 0 ms lets waiting promises go on, but not the answer to the logout,
    // which takes 1 ms. The other window acts in this gap.
    await act(() => vi.advanceTimersByTimeAsync(0))
    removeKnownAccount('ada')
    removeCustomAuthSessionKeepActive('ada')
    window.dispatchEvent(new StorageEvent('storage', { key: 'orvel_auth_sessions' }))
    await settle()
    expect(await signedOut).toBe(false)
    expect(auth).toMatchObject({ isAuthenticated: true, activeAccountSessionId: 'bob' })
  })

  it('waits no more than 2 s for the service', async () => {
    signIn('ada')
    await open()
    service.answers['/auth/logout'] = () => new Promise<Response>(() => {})
    const done = vi.fn()
    void auth.logout().then(done)
    // Checks both sides of the limit: nothing at 1999 ms, done at 2000 ms although no answer has
    // come.
    await act(() => vi.advanceTimersByTimeAsync(1999))
    expect(done).not.toHaveBeenCalled()
    await act(() => vi.advanceTimersByTimeAsync(1))
    expect(done).toHaveBeenCalledWith(true)
  })

  it('of another account sends nothing, and nothing of it stays or comes back', async () => {
    signIn('bob')
    signIn('ada')
    await open()
    saveChatSnapshot('of bob', snapshot, null)
    localStorage.setItem('orvel:draft:conv:id-bob:core:dm:1', 'half a sentence')
    // Leaves a refresh under way while bob is signed out. A profile of his that arrives late must
    // not write him back into what is stored.
    void auth.refreshUserData()
    await act(() => vi.advanceTimersByTimeAsync(1))
    const written = vi.spyOn(localStorage, 'setItem')
    // Not awaited, and the writes are checked right below, so both must have happened before the
    // call returns.
    void auth.signOutSession('bob')
    // In this order the other windows know that nobody's session has ended.
    expect(written.mock.calls.map(([key]) => key)).toEqual(['orvel_known_accounts', 'orvel_auth_sessions'])
    await settle()
    // The stored traces of bob are gone as well: his snapshot, his draft and his entry among the
    // known accounts.
    expect(getCachedChatSnapshot('of bob')).toBeUndefined()
    expect(localStorage.getItem('orvel:draft:conv:id-bob:core:dm:1')).toBeNull()
    expect(localStorage.getItem('orvel_known_accounts')).not.toContain('bob')
    expect(auth.accountSessions).toMatchObject([{ sessionId: 'ada' }])
    expect(service.calls.filter((call) => call.startsWith('POST'))).toEqual([])
  })
})

describe('another window', () => {
  const inOtherWindow = async (change: () => unknown) => {
    change()
    window.dispatchEvent(new StorageEvent('storage', { key: 'orvel_auth_sessions' }))
    await settle()
  }
  // Each test starts as ada in bolt with bob beside her, and counts only the requests made from
  // then on.
  beforeEach(async () => {
    signIn('bob')
    signIn('ada')
    await open()
    service.calls = []
  })

  it('may show another account, in whose name nothing goes out from here', async () => {
    // The stored active account is shared by all windows. This page goes on sending with the
    // account that it shows itself.
    await inOtherWindow(() => localStorage.setItem('orvel_active_auth_session', 'bob'))
    apiFetch('/messages', { method: 'POST' }).catch(() => {})
    await settle()
    expect(service.calls).toEqual(['POST /messages ada bolt'])
  })

  it('may show another workspace or account, which this one does not follow, loaded again neither', async () => {
    localStorage.setItem('orvel_active_workspace_id:ada', 'acme')
    localStorage.setItem('orvel_active_auth_session', 'bob')
    void auth.refreshUserData()
    await settle()
    expect(auth.activeWorkspaceId).toBe('bolt')
    // The reload keeps sessionStorage, unlike in the next test, so the window finds its own choice
    // again and not the one in localStorage.
    cleanup()
    await open()
    expect(auth).toMatchObject({ activeAccountSessionId: 'ada', activeWorkspaceId: 'bolt' })
  })

  it.each(['focus', 'pointerdown'])('begins where the user is: a %s tells it', async (event) => {
    localStorage.setItem('orvel_active_workspace_id:ada', 'acme')
    localStorage.setItem('orvel_active_auth_session', 'bob')
    // Using the window writes its account and workspace to localStorage, over what the other
    // window had left there.
    window.dispatchEvent(new Event(event))
    cleanup()
    // An empty sessionStorage makes the next page a new window, which starts from the shared
    // values.
    sessionStorage.clear()
    await open()
    expect(auth).toMatchObject({ activeAccountSessionId: 'ada', activeWorkspaceId: 'bolt' })
  })

  it('begins nowhere else because a page has moved the focus within it', async () => {
    localStorage.setItem('orvel_active_auth_session', 'bob')
    // This event is aimed at an element. It says that the focus moved inside the page, not that
    // the user came to this window, so the stored account stays.
    document.body.dispatchEvent(new FocusEvent('focus'))
    expect(localStorage.getItem('orvel_active_auth_session')).toBe('bob')
  })

  it('lets its user choose among the workspaces of a new account', async () => {
    service.members.dora = ['acme', 'bolt']
    await inOtherWindow(() => signIn('dora'))
    // The two empty objects check just the number of workspaces. They are listed, yet no choice is
    // stored for dora, because a stored one would keep the other window from asking.
    expect(auth.accountSessions[0]).toMatchObject({ sessionId: 'dora', workspaces: [{}, {}] })
    expect(localStorage.getItem('orvel_connected_workspace_ids:dora')).toBeNull()
  })

  it('may sign an account in that this one can load only later', async () => {
    service.members.carl = ['dune']
    // The user can be read but not the memberships, so carl is listed without workspaces until the
    // network event triggers another try.
    service.answers['/auth/orgs'] = () => json(500, {})
    await inOtherWindow(() => signIn('carl'))
    expect(auth.accountSessions[0]).toMatchObject({ sessionId: 'carl', workspaces: [] })
    service.answers = {}
    window.dispatchEvent(new Event('online'))
    await settle()
    expect(auth.accountSessions[0]).toMatchObject({ workspaces: [{ company_id: 'dune' }] })
  })

  it('may sign an account in of which the service tells one workspace by half', async () => {
    // The first entry lacks its company. It is filled up with the id and an empty name, and
    // doesn't spoil the complete entry after it.
    service.answers['/auth/orgs'] = () => json(200, [{ company_id: 'acme' }, membershipOf('dune')])
    await inOtherWindow(() => signIn('carl'))
    expect(auth.accountSessions[0]).toMatchObject({
      sessionId: 'carl',
      workspaces: [{ company: { id: 'acme', name: '' } }, { company: { id: 'dune', name: 'DUNE' } }],
    })
  })

  it('cannot undo the renewal of an account that it had not seen', async () => {
    // The page remembers for good which tokens were replaced, so no other test may use this account's.
    signIn('eve')
    // The list as it was before any renewal, which the other window still holds.
    const before = localStorage.getItem('orvel_auth_sessions')!
    // Stores the same new token twice and then a third one, so the old token has to be followed
    // through to eve-token-3.
    for (const next of ['eve-token-2', 'eve-token-2']) updateSessionToken('eve', next, 'eve-refresh-2')
    updateSessionToken('eve', 'eve-token-3', 'eve-refresh-3')
    await inOtherWindow(() => {
      // The other window writes its old list with bob renewed. Taken as it is, it would bring back
      // eve's first tokens; ignored, it would lose bob's new one.
      localStorage.setItem('orvel_auth_sessions', before.replace('bob-refresh', 'bob-refresh-2'))
    })
    expect(getCustomAuthSessions()).toMatchObject([
      { token: 'eve-token-3', refreshToken: 'eve-refresh-3' },
      { token: 'ada-token' },
      { token: 'bob-token', refreshToken: 'bob-refresh-2' },
    ])
  })

  it('signs accounts in and out for this one too', async () => {
    await inOtherWindow(() => signIn('carl'))
    // The new account goes to the front of the list, but the window stays with ada.
    expect(auth.accountSessions.map(({ sessionId }) => sessionId)).toEqual(['carl', 'ada', 'bob'])
    expect(auth.activeAccountSessionId).toBe('ada')
    await inOtherWindow(() => removeCustomAuthSessionKeepActive('carl'))
    localStorage.setItem('orvel:draft:conv:id-ada:acme:dm:1', 'half a sentence')
    await inOtherWindow(() => {
      // Taking away the known account as well marks this as a sign-out. So ada's draft is deleted
      // and the sign-in shown, whereas a session that merely ended keeps both her draft and her
      // place.
      removeKnownAccount('ada')
      removeCustomAuthSessionKeepActive('ada')
    })
    expect(auth).toMatchObject({ isAuthenticated: false, accountSessions: [{ sessionId: 'bob' }] })
    expect(location.pathname).toBe('/login')
    expect(localStorage.getItem('orvel:draft:conv:id-ada:acme:dm:1')).toBeNull()
    expect(service.calls.filter((call) => call.includes('logout'))).toEqual([])
  })
})

describe('another workspace', () => {
  beforeEach(() => {
    // Acme and bolt are open to ada, while barred is a membership that she can't use.
    service.members.ada = ['acme', 'bolt', 'barred!']
    signIn('ada')
    localStorage.setItem('orvel_active_workspace_id:ada', 'acme')
  })

  it('shows nothing of the one before, and asks for nothing of it', async () => {
    const Projects = () => {
      const { activeWorkspaceId } = useAuth()
      // The workspace is part of the key, so data of one workspace can't show under another.
      const { data } = useCachedQuery({
        queryKey: ['projects', activeWorkspaceId],
        queryFn: () => apiFetch<{ path: string }>(`/projects/of-${activeWorkspaceId}`),
        enabled: activeWorkspaceId !== null,
      })
      return <p>{data?.path}</p>
    }
    await open(<Projects />)
    expect(document.body.textContent).toBe('/projects/of-acme')

    // Sent in the name of acme and still unanswered at the switch, which has to abort it. The
    // catch is attached now, so the rejection is handled.
    const slow = apiFetch('/slow').catch((error: Error) => error.name)
    // Notes which workspace is active at the moment of the call. Listeners run before the change,
    // so they can still finish things in acme.
    const leaving = vi.fn(() => authState.getState().activeWorkspaceId)
    const removeListener = auth.onWorkspaceSwitch(leaving)
    service.calls = []
    act(() => auth.switchWorkspace('bolt'))
    // Checked before any answer can arrive: the old project must vanish with the switch itself.
    expect(document.body.textContent).toBe('')
    await settle()
    expect(document.body.textContent).toBe('/projects/of-bolt')
    expect(service.calls.toSorted()).toEqual(['GET /auth/me ada bolt', 'GET /projects/of-bolt ada bolt'])
    expect(await slow).toBe('AbortError')
    expect(leaving).toHaveReturnedWith('acme')
    expect(localStorage.getItem('orvel_active_workspace_id:ada')).toBe('bolt')
    removeListener()
  })

  it('lets what was edited in the one before be saved there, in order', async () => {
    // Ada signs in last and so opens the page, with bob there to switch to later.
    signIn('bob')
    signIn('ada')
    await open()
    const save = (text: string) => apiFetch(`/note/${text}`, { method: 'PUT' })
    // The delay of 500 ms is longer than settle(), so what gets saved below is sent because of the
    // switch and not because the time was up.
    const note = createEditSaver({ save, delay: 500 })
    note.edit('a')
    void note.flush()
    // The request for "a" is on its way, so "ab" has to wait behind it and is still unsent when
    // the switch comes.
    note.edit('ab')
    act(() => auth.switchWorkspace('bolt'))
    await settle()
    note.edit('abc')
    void auth.switchAccountSession('bob')
    await settle()
    note.edit('abcd')
    void auth.logout()
    await settle()
    // Each text goes out under the account and workspace in which it was typed, and "abcd" before
    // the logout, after which bob's token would be of no use.
    const calls = service.calls.filter((call) => /note|logout/.test(call))
    expect(calls).toEqual([
      'PUT /note/a ada acme',
      'PUT /note/ab ada acme',
      'PUT /note/abc ada bolt',
      'PUT /note/abcd bob core',
      'POST /auth/logout bob core',
    ])
    // Neither a draft nor a failure is left over.
    expect(note.getState()).toEqual({ isSaving: false })
  })

  // Each row gives a change, then the active workspace and the connected ones expected after it,
  // starting from acme active with acme and bolt connected. A request for a workspace that is not
  // open to ada changes nothing, and a repeated id counts once.
  it.each<[string, () => unknown, string, string[]]>([
    [
      'becomes the only connected one on request',
      () => auth.switchWorkspace('acme', { connect: 'replace' }),
      'acme',
      ['acme'],
    ],
    ['must be a membership', () => auth.switchWorkspace('core'), 'acme', ['acme', 'bolt']],
    ['must be open to the account', () => auth.switchWorkspace('barred'), 'acme', ['acme', 'bolt']],
    [
      'takes over when the active one is closed',
      () => auth.disconnectWorkspace('acme', 'ada'),
      'bolt',
      ['bolt'],
    ],
    ['stays closed until asked for', () => auth.disconnectWorkspace('bolt', 'ada'), 'acme', ['acme']],
    [
      'may be named',
      () => auth.setConnectedWorkspaces(['bolt', 'acme', 'bolt'], { activate: 'bolt' }),
      'bolt',
      ['bolt', 'acme'],
    ],
    [
      'is no barred or unknown one',
      () => auth.setConnectedWorkspaces(['barred', 'core']),
      'acme',
      ['acme', 'bolt'],
    ],
  ])('%s', async (_, change, active, connected) => {
    await open()
    act(() => void change())
    await settle()
    expect(auth).toMatchObject({
      activeWorkspaceId: active,
      connectedWorkspaceIds: connected,
      isSwitchingWorkspace: false,
    })
    // The choice is stored too, so the next load starts with the same workspaces.
    expect(JSON.parse(localStorage.getItem('orvel_connected_workspace_ids:ada')!)).toEqual(connected)
  })

  it.each([
    ['is entered when the account is barred from the active one', ['acme!', 'bolt'], 'bolt', '/'],
    ['has to be chosen when none is left', ['acme!'], null, '/select-workspace'],
  ])('%s', async (_, members, active, path) => {
    await open()
    // Changed only once the page is open, so it learns of the loss from the refused requests.
    service.members.ada = members
    service.answers['/x'] = () => json(403, { error: BARRED })
    // Three refusals at once must lead to one move, not to a further one for each.
    for (const _ of [1, 2, 3]) apiFetch('/x').catch(() => {})
    await settle()
    expect(auth.activeWorkspaceId).toBe(active)
    expect(location.pathname).toBe(path)
  })

  it('that the user chose in time stays, though the one before turns out to be barred', async () => {
    service.members.ada = ['acme', 'bolt', 'cove']
    await open()
    service.answers['/x'] = () => json(403, { error: BARRED })
    apiFetch('/x').catch(() => {})
    // After 1 ms the refusal has arrived and the memberships are being read again, without naming
    // a workspace. The user's switch falls into this wait.
    await act(() => vi.advanceTimersByTimeAsync(1))
    expect(service.calls.at(-1)).toBe('GET /auth/orgs ada')
    act(() => auth.switchWorkspace('cove'))
    await settle()
    // The late memberships must not move the user on from cove, which was chosen after the refused
    // request went out.
    expect(auth.activeWorkspaceId).toBe('cove')
  })

  it('is entered once its membership has arrived', async () => {
    await open()
    // The membership appears after the page has read its list, so entering it takes a new reading
    // first. It is then connected behind the others.
    service.members.ada = ['acme', 'bolt', 'new']
    void auth.refreshWorkspaces('new')
    await settle()
    expect(auth).toMatchObject({ activeWorkspaceId: 'new', connectedWorkspaceIds: ['acme', 'bolt', 'new'] })
  })
})

describe('another account', () => {
  beforeEach(async () => {
    signIn('bob')
    signIn('ada')
    await open()
  })

  it('takes the place of the first, and a second request waits for its turn', async () => {
    void auth.switchAccountSession('bob')
    // Comes while the first switch is running, so it is dropped with the warning checked below,
    // and bob stays the result.
    void auth.switchAccountSession('ada')
    await settle()
    expect(auth).toMatchObject({
      activeAccountSessionId: 'bob',
      company: { id: 'core' },
      isSwitchingWorkspace: false,
    })
    expect(console.warn).toHaveBeenCalledWith('[Auth] Already switching workspace, ignoring redundant call')
    // An id without a stored session changes nothing.
    void auth.switchAccountSession('nobody')
    expect(auth.activeAccountSessionId).toBe('bob')
  })

  // Failures that say nothing about the account itself. Even the 401 in the last row is no proof,
  // because its renewal failed with a 503 and was not refused.
  it.each([
    ['its workspaces', { '/auth/orgs': () => json(500, {}) }],
    ['its workspaces, answered with no list,', { '/auth/orgs': () => json(200, {}) }],
    ['its user', { '/auth/me': () => json(500, {}) }],
    ['a new token', { '/auth/me': () => json(401, {}), '/auth/refresh': () => json(503, {}) }],
  ])('stays as it is while a read of %s fails', async (_, answers) => {
    // A choice stored beforehand, to show that a failed read doesn't overwrite it with an empty or
    // guessed one.
    localStorage.setItem('orvel_connected_workspace_ids:bob', '["core"]')
    saveKnownAccount({ sessionId: 'bob', email: '', name: '', workspaces: [] })
    const before = auth.accountSessions
    Object.assign(service.answers, answers)
    void auth.refreshUserData()
    await settle()
    expect(auth.accountSessions).toEqual(before)
    expect(localStorage.getItem('orvel_connected_workspace_ids:bob')).toBe('["core"]')
  })

  it('can be put first', () => {
    // Naming some of the accounts is enough: they come first, and the rest follow.
    act(() => auth.reorderAccountSessions(['bob']))
    expect(auth.accountSessions.map(({ sessionId }) => sessionId)).toEqual(['bob', 'ada'])
    act(() => auth.reorderWorkspaces(['bolt']))
    // Each call puts its workspace before those ordered earlier: bolt first, then acme ahead of
    // it.
    act(() => auth.reorderWorkspaces(['acme']))
    expect(auth.workspaceOrder).toEqual(['acme', 'bolt'])
  })
})

it('is known only inside the provider', () => {
  // Rendered without the provider, so the hook has no context to return and says so at once.
  expect(() => renderHook(useAuth)).toThrow('useAuth must be used within an AuthProvider')
})
