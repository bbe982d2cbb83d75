// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import {
  type AccountSession,
  clearCustomAuth,
  getAccessToken,
  getActiveCustomAuthSessionId,
  getCustomAuth,
  getCustomAuthSessions,
  removeCustomAuthSession,
  removeCustomAuthSessionKeepActive,
  reorderCustomAuthSessions,
  setActiveCustomAuthSession,
  storeAccountSession,
  syncSignedInCookie,
  updateActiveSessionToken,
  updateSessionToken,
} from './sessions'

/**
 * Checks the stored accounts through the module's public functions, on the real storage of the
 * simulated browser. Accounts are mostly put in by signing in, while damaged or former data is
 * written to the storage directly. The tests then compare the order of the ids, the active account
 * and what remains stored.
 */
const NOW = new Date('2026-03-01T12:00:00Z')
/**
 * These tokens are no JWTs, so no subject can be read from them; the session id comes from `sub`,
 * or from the address when a test empties it.
 */
const account = (name: string, user: Partial<AccountSession['user']> = {}) => ({
  token: `${name}-token`,
  refreshToken: `${name}-refresh`,
  expiresAt: 0,
  user: { sub: name, email: `${name}@x.org`, name, ...user },
})
const ids = () => getCustomAuthSessions().map(({ sessionId }) => sessionId)

beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
  // The frozen clock makes `createdAt` and the fallback expiry exact values that can be compared.
  vi.useFakeTimers({ now: NOW })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

describe('the stored accounts', () => {
  it('put the latest sign-in first and make it active', () => {
    storeAccountSession(account('ada'))
    storeAccountSession(account('bob'))
    expect(ids()).toEqual(['bob', 'ada'])
    expect(getCustomAuth()?.sessionId).toBe('bob')
    expect(document.cookie).toContain('orvel_authed=1')
  })

  it('know an account without an identity by its address, and when it first came', () => {
    storeAccountSession(account('ada', { sub: '', email: 'Ada@X.org' }))
    vi.setSystemTime(NOW.getTime() + 5000)
    storeAccountSession({ ...account('ada', { sub: '', email: 'ada@x.ORG' }), token: 'second' })
    expect(getCustomAuthSessions()).toMatchObject([
      { sessionId: 'ada@x.org', token: 'second', createdAt: NOW.getTime() },
    ])
  })

  // The first text fails in the parser, the second parses but is no array. Both end in the same
  // way: logged, removed from the storage and read as an empty list.
  it.each([
    ['no JSON', '{"a'],
    ['no list', '{"token":"t"}'],
  ])('are none when their storage holds %s', (_, text) => {
    localStorage.setItem('orvel_auth_sessions', text)
    expect(getCustomAuthSessions()).toEqual([])
    expect(localStorage.getItem('orvel_auth_sessions')).toBeNull()
    expect(console.error).toHaveBeenCalledWith(
      '[Auth] Error parsing custom auth sessions:',
      expect.any(Error),
    )
  })

  it('leave out damaged entries', () => {
    storeAccountSession(account('ada'))
    const [good] = getCustomAuthSessions()
    // Each entry breaks one condition of a usable session. They are dropped singly, so the good
    // one after them survives.
    const damaged = [
      null,
      'text',
      { ...good, token: '' },
      { ...good, user: null },
      { ...good, sessionId: '' },
    ]
    localStorage.setItem('orvel_auth_sessions', JSON.stringify([...damaged, good]))
    expect(ids()).toEqual(['ada'])
  })

  it.each([
    ['an account', JSON.stringify(account('old')), ['old', 'ada'], 'old'],
    ['an account without a token', JSON.stringify({ user: account('old').user }), ['ada'], 'ada'],
    ['damaged text', '{', ['ada'], 'ada'],
    ['nothing', 'null', ['ada'], 'ada'],
  ])('take over %s from the storage of a former version', (_, text, expected, active) => {
    // Must come before the former entry is written, because storing an account also deletes that
    // key.
    storeAccountSession(account('ada'))
    localStorage.setItem('orvel_auth', text)
    // The first read moves the former account over; the second shows that it is neither added
    // again nor lost once its old key is gone. Where the entry is unusable, both reads give just
    // the present account.
    expect([ids(), ids()]).toEqual([expected, expected])
    expect(getActiveCustomAuthSessionId()).toBe(active)
    expect(localStorage.getItem('orvel_auth')).toBeNull()
  })

  it('begin with the first, and give way to no other when the active one is gone', () => {
    storeAccountSession(account('ada'))
    // Leaves the window without a choice of its own, so the next read takes the first account and
    // makes it active.
    for (const storage of [localStorage, sessionStorage]) storage.removeItem('orvel_active_auth_session')
    expect(getCustomAuth()?.sessionId).toBe('ada')
    storeAccountSession(account('bob'))
    // The active id still names the removed account, so there is no current account although `ada`
    // is still stored.
    expect(removeCustomAuthSessionKeepActive('bob').removedActive).toBe(true)
    expect([getCustomAuth(), getActiveCustomAuthSessionId()]).toEqual([null, 'bob'])
  })
})

describe('with three accounts, the middle one active', () => {
  beforeEach(() => {
    // Each sign-in goes to the front, so this order of storing gives ada, bob, carl.
    for (const name of ['carl', 'bob', 'ada']) storeAccountSession(account(name))
    setActiveCustomAuthSession('bob')
  })

  // In the last case the unknown `x` is skipped, carl and ada come first as named, and bob, who
  // was not named, follows. Reordering leaves the active account as it was.
  it.each([
    ['another one may go', () => removeCustomAuthSessionKeepActive('carl'), ['ada', 'bob'], 'bob'],
    ['the window may go on with the first', () => removeCustomAuthSession('bob'), ['ada', 'carl'], 'ada'],
    [
      'an unknown one cannot be activated',
      () => setActiveCustomAuthSession('x'),
      ['ada', 'bob', 'carl'],
      'bob',
    ],
    [
      'an order may name some',
      () => reorderCustomAuthSessions(['carl', 'x', 'ada']),
      ['carl', 'ada', 'bob'],
      'bob',
    ],
  ])('%s', (_, act, expected, active) => {
    act()
    expect(ids()).toEqual(expected)
    expect(getActiveCustomAuthSessionId()).toBe(active)
  })

  it('new tokens go to the account they are for, and to no other when it is gone', () => {
    // Returns a promise because the code under test attaches a `catch` to the result.
    const agentSetAuthToken = vi.fn(() => Promise.resolve())
    globalThis.desktopBridge = { agentSetAuthToken } as unknown as typeof globalThis.desktopBridge
    const renewed = `h.${btoa(JSON.stringify({ exp: 42 }))}.s`
    // The text `new` tells no owner, so it goes to the active account, bob. He keeps his refresh
    // token as none is given, and his expiry falls back to a day from now.
    updateActiveSessionToken('new')
    updateSessionToken('ada', renewed, 'fresh')
    // No account has this id, so nothing is stored and the desktop host is not told: it hears of
    // two tokens, not three.
    updateSessionToken('gone', 'stray')
    // Reset ahead of the expectations, so that a failing one can't leave the bridge in place for
    // later tests.
    globalThis.desktopBridge = undefined
    expect(agentSetAuthToken.mock.calls).toEqual([['new'], [renewed]])
    const dayFromNow = NOW.getTime() / 1000 + 86_400
    expect(getCustomAuthSessions()).toMatchObject([
      { sessionId: 'ada', refreshToken: 'fresh', expiresAt: 42 },
      { sessionId: 'bob', token: 'new', refreshToken: 'bob-refresh', expiresAt: dayFromNow },
      { sessionId: 'carl', token: 'carl-token' },
    ])
  })

  it('nothing remains after the last one', async () => {
    // Removing the last account deletes the list but not the window's active id; `clearCustomAuth`
    // takes that away too, which is why both storages end up empty.
    for (const name of ['ada', 'bob', 'carl']) removeCustomAuthSessionKeepActive(name)
    clearCustomAuth()
    expect([localStorage.length, sessionStorage.length]).toEqual([0, 0])
    await expect(getAccessToken()).rejects.toThrow('No authentication token found. Please log in again.')
    syncSignedInCookie()
    expect(document.cookie).not.toContain('orvel_authed=1')
    expect(() => clearCustomAuth()).not.toThrow()
  })
})
