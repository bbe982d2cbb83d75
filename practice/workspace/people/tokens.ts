/**
 * Access tokens (signed, short-lived) and refresh tokens (one use each). A refresh token that comes again soon was
 * sent by someone who never saw the answer. One that comes later was copied: its whole session ends.
 */
import { randomBytes } from 'node:crypto'

import { readToken, signToken } from '@practice/signed-token'

import { Refusal } from '../http/call'
import { newId, worldPart } from '../world'
import type { Account, World } from '../world'

interface Session {
  userId: string
  /** How many access tokens it has had, and how many of them no longer count. */
  issued: number
  expired: number
  refreshToken: string
  /** With the time of their use, in milliseconds since the epoch. */
  usedRefreshTokens: Map<string, number>
}

const ACCESS_SECONDS = 3600
const SECOND_USE_LIMIT_MS = 60_000

const tokenPart = worldPart(() => ({
  secret: randomBytes(32),
  sessions: new Map<string, Session>(),
}))

interface TokenPair {
  token: string
  refresh_token: string
}

export function startSession(world: World, account: Account): TokenPair {
  const id = newId()
  const session: Session = {
    userId: account.id,
    issued: 0,
    expired: 0,
    refreshToken: '',
    usedRefreshTokens: new Map(),
  }
  tokenPart(world).sessions.set(id, session)
  session.refreshToken = newRefreshToken()
  return issuePair(world, id, session)
}

const newRefreshToken = () => randomBytes(32).toString('base64url')

export function refreshSession(world: World, refreshToken: string): TokenPair {
  const { sessions } = tokenPart(world)
  const now = world.now().getTime()
  for (const [id, session] of sessions) {
    if (session.refreshToken === refreshToken) {
      session.usedRefreshTokens.set(refreshToken, now)
      session.refreshToken = newRefreshToken()
      return issuePair(world, id, session)
    }
    const usedAt = session.usedRefreshTokens.get(refreshToken)
    if (usedAt === undefined) continue
    if (now - usedAt <= SECOND_USE_LIMIT_MS) return issuePair(world, id, session)
    sessions.delete(id)
  }
  throw new Refusal(401, 'Your session has ended. Please sign in again.')
}

/** The user whom the access token names; none when it is forged, expired or its session has ended. */
export function userIdOfToken(world: World, token: string): string | null {
  const claims = readClaims(world, token)
  const session = claims && tokenPart(world).sessions.get(claims.sid)
  return session && claims.nr > session.expired ? session.userId : null
}

export function endSession(world: World, token: string): void {
  const claims = readClaims(world, token)
  if (claims) tokenPart(world).sessions.delete(claims.sid)
}

/** Ends every session of the account. */
export function endAllSessions(world: World, userId: string): void {
  const { sessions } = tokenPart(world)
  for (const [id, session] of sessions) if (session.userId === userId) sessions.delete(id)
}

/** The account's access tokens stop working; its refresh tokens still do. */
export function expireTokens(world: World, userId: string): void {
  for (const session of tokenPart(world).sessions.values())
    if (session.userId === userId) session.expired = session.issued
}

interface Claims {
  sub: string
  sid: string
  nr: number
  iat: number
  exp: number
}

const readClaims = (world: World, token: string) =>
  readToken<Claims>(tokenPart(world).secret, token, world.now().getTime())

function issuePair(world: World, id: string, session: Session): TokenPair {
  const now = Math.floor(world.now().getTime() / 1000)
  session.issued += 1
  const claims: Claims = {
    sub: world.accounts.get(session.userId)?.zitadel_user_id ?? '',
    sid: id,
    nr: session.issued,
    iat: now,
    exp: now + ACCESS_SECONDS,
  }
  return { token: signToken(tokenPart(world).secret, claims), refresh_token: session.refreshToken }
}
