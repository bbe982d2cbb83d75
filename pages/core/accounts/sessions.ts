/**
 * The accounts signed in on this machine, in the local storage that all windows share. Every call reads the
 * storage anew, so that a window sees at once what another one changed. Which of them is active, each window knows for
 * itself.
 */
import { desktopBridge } from '../desktop/bridge'
import { isFilledText, isRecord } from '../json-record'
import { readStored, writeStored, writeStoredValue } from '../page-storage'
import { decodeJwtPayload, tokenExpiry } from './jwt'
import { writeSignedInCookie } from './signed-in-cookie'
import { settlePlace, writePlace } from './window-place'

const SESSIONS_KEY = 'orvel_auth_sessions'
export const ACTIVE_KEY = 'orvel_active_auth_session'
/** Where the application kept its one account before it could keep several. */
const LEGACY_KEY = 'orvel_auth'

export interface AccountSession {
  readonly sessionId: string
  readonly token: string
  readonly refreshToken?: string | undefined
  /** Seconds since the epoch. */
  readonly expiresAt: number
  readonly user: { readonly sub: string; readonly email: string; readonly name: string }
  /** Milliseconds since the epoch. */
  readonly createdAt: number
}

// Reading

/** The accounts, the latest sign-in first. */
export function getCustomAuthSessions(): AccountSession[] {
  const sessions = readSessions()
  const legacy = readLegacySession()
  if (!legacy || sessions.some(({ sessionId }) => sessionId === legacy.sessionId)) return sessions
  const migrated = [legacy, ...sessions]
  storeSessions(migrated)
  activate(legacy)
  return migrated
}

/** The window's account, which may be signed in no more. */
export const getActiveCustomAuthSessionId = (): string | null => settlePlace(ACTIVE_KEY)

/** The window's account. None stands in for one that is gone; a window that had none yet takes the first. */
export function getCustomAuth(): AccountSession | null {
  const sessions = getCustomAuthSessions()
  const activeId = getActiveCustomAuthSessionId()
  if (activeId !== null) return sessions.find(({ sessionId }) => sessionId === activeId) ?? null
  const first = sessions[0]
  if (first) activate(first)
  else console.log('[Auth] No custom auth found in localStorage')
  return first ?? null
}

/** For what a page sends there is `getPageAccessToken`: it may show another account than the active one. */
export async function getAccessToken(): Promise<string> {
  const session = getCustomAuth()
  if (!session) throw new Error('No authentication token found. Please log in again.')
  return session.token
}

/** By each token that this page has replaced: its account as it was stored with the next one. */
const replacedTokens = new Map<string, AccountSession>()

/**
 * The account that a token belongs to, "" when none is known. A token that was replaced meanwhile is
 * recognised from memory, or by its subject when another window replaced it; it never counts as another
 * account's.
 */
export function sessionIdForToken(sessions: readonly AccountSession[], token: string): string {
  const subject = decodeJwtPayload(token)?.sub
  const owner =
    sessions.find((session) => session.token === token) ??
    sessions.find(({ sessionId }) => sessionId === replacedTokens.get(token)?.sessionId) ??
    sessions.find((session) => subject && decodeJwtPayload(session.token)?.sub === subject)
  return owner?.sessionId ?? ''
}

// Writing

/** Adds an account, or signs it in anew; it becomes the first and the active one. */
export function storeAccountSession(session: Omit<AccountSession, 'sessionId' | 'createdAt'>): void {
  const sessionId = sessionIdOf(session.user)
  const sessions = getCustomAuthSessions()
  const known = sessions.find((stored) => stored.sessionId === sessionId)
  const stored = { ...session, sessionId, createdAt: known?.createdAt ?? Date.now() }
  storeSessions([stored, ...sessions.filter((other) => other !== known)])
  activate(stored)
  writeSignedInCookie(true)
}

/** Null, and no change, when no account has that id. */
export function setActiveCustomAuthSession(sessionId: string): AccountSession | null {
  const session = getCustomAuthSessions().find((stored) => stored.sessionId === sessionId)
  if (session) activate(session)
  return session ?? null
}

/** Removes an account. The window goes on with the first that remains, which is answered. */
export function removeCustomAuthSession(sessionId: string): AccountSession | null {
  const [next = null] = removeCustomAuthSessionKeepActive(sessionId).remaining
  if (next) activate(next)
  return next
}

/** Removes an account. No other one becomes active by that, also where it was the window's own. */
export function removeCustomAuthSessionKeepActive(sessionId: string): {
  removedActive: boolean
  remaining: AccountSession[]
} {
  const remaining = getCustomAuthSessions().filter((session) => session.sessionId !== sessionId)
  if (remaining.length > 0) storeSessions(remaining)
  else for (const key of [LEGACY_KEY, SESSIONS_KEY]) writeStored('localStorage', key, null)
  return { removedActive: getActiveCustomAuthSessionId() === sessionId, remaining }
}

/** Puts the named accounts first, in that order. */
export function reorderCustomAuthSessions(sessionIds: readonly string[]): AccountSession[] {
  const sessions = namedFirst(getCustomAuthSessions(), sessionIds)
  storeSessions(sessions)
  return sessions
}

/** The entries of the given sessions in that order, then all others in their own. */
export function namedFirst<Entry extends { readonly sessionId: string }>(
  entries: readonly Entry[],
  sessionIds: readonly string[],
): Entry[] {
  const named = [...new Set(sessionIds)].flatMap(
    (id) => entries.find(({ sessionId }) => sessionId === id) ?? [],
  )
  return [...named, ...entries.filter((entry) => !named.includes(entry))]
}

/** Replaces an account's tokens; an empty id means the active account. An account that is gone stays gone. */
export function updateSessionToken(sessionId: string, token: string, refreshToken?: string): void {
  const sessions = getCustomAuthSessions()
  const targetId = sessionId || getCustomAuth()?.sessionId
  const target = sessions.find((session) => session.sessionId === targetId)
  if (!target) return
  const updated = {
    ...target,
    token,
    expiresAt: tokenExpiry(token),
    refreshToken: refreshToken || target.refreshToken,
  }
  replacedTokens.set(target.token, updated)
  replacedTokens.delete(token) // So that the way from any former token ends at the present one.
  storeSessions(sessions.map((session) => (session === target ? updated : session)))
  // With the former one the host can't say that its agents are there, and they would seem to be offline.
  desktopBridge()
    ?.agentSetAuthToken?.(token)
    .catch((error: unknown) => console.warn('[agent] token push failed', error))
}

/** The token tells whose it is, if it can: another window may have made another account the active one. */
export const updateActiveSessionToken = (token: string, refreshToken?: string): void =>
  updateSessionToken(sessionIdForToken(getCustomAuthSessions(), token), token, refreshToken)

export function clearCustomAuth(): void {
  for (const key of [LEGACY_KEY, SESSIONS_KEY]) writeStored('localStorage', key, null)
  writePlace(ACTIVE_KEY, null)
  writeSignedInCookie(false)
}

/**
 * All accounts are stored as one list. A window that had not seen this one's latest changes may have put former
 * tokens back, with which nobody can sign in again.
 */
function restoreRenewedTokens(): void {
  const latest = (session: AccountSession): AccountSession => {
    const next = replacedTokens.get(session.token)
    return next ? latest(next) : session
  }
  const sessions = getCustomAuthSessions()
  if (sessions.some(({ token }) => replacedTokens.has(token))) storeSessions(sessions.map(latest))
}

/** Calls back when another window has signed an account in or out, or renewed one. Returns the removal. */
export function onSessionsStoredElsewhere(listener: () => void): () => void {
  const follow = ({ key }: StorageEvent) => {
    if (key !== SESSIONS_KEY && key !== null) return
    restoreRenewedTokens()
    listener()
  }
  window.addEventListener('storage', follow)
  return () => window.removeEventListener('storage', follow)
}

export const syncSignedInCookie = (): void => writeSignedInCookie(getCustomAuthSessions().length > 0)

// Storage

const sessionIdOf = (user: Partial<AccountSession['user']>): string =>
  user.sub || user.email?.toLowerCase() || ''

const isSession = (value: unknown): value is AccountSession =>
  isRecord(value) && isFilledText(value.token) && isFilledText(value.sessionId) && isRecord(value.user)

function readSessions(): AccountSession[] {
  const text = readStored('localStorage', SESSIONS_KEY)
  if (text === null) return []
  try {
    const list: unknown = JSON.parse(text)
    if (!Array.isArray(list)) throw new TypeError('The stored accounts are no list.')
    return list.filter(isSession)
  } catch (error) {
    console.error('[Auth] Error parsing custom auth sessions:', error)
    writeStored('localStorage', SESSIONS_KEY, null)
    return []
  }
}

function readLegacySession(): AccountSession | null {
  const text = readStored('localStorage', LEGACY_KEY)
  if (text === null) return null
  try {
    const stored = JSON.parse(text) as Omit<AccountSession, 'sessionId' | 'createdAt'>
    const session = { createdAt: Date.now(), ...stored, sessionId: sessionIdOf(stored.user) }
    if (isSession(session)) return session
  } catch (error) {
    console.error('[Auth] Error parsing legacy custom auth:', error)
  }
  writeStored('localStorage', LEGACY_KEY, null)
  return null
}

function storeSessions(sessions: readonly AccountSession[]): void {
  writeStoredValue('localStorage', SESSIONS_KEY, sessions)
  writeStored('localStorage', LEGACY_KEY, null)
}

const activate = ({ sessionId }: AccountSession): void => writePlace(ACTIVE_KEY, sessionId)
