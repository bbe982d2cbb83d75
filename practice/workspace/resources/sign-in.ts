/** Passwords, token refresh, single sign-on and the hand-off to the desktop application. */
import { createHash, randomBytes } from 'node:crypto'

import { createAccount, signInAnswer } from '../people/accounts'
import { post, publicPost, Refusal, text } from '../http/call'
import { personOfToken } from '../people/identity-provider'
import { pendingInvites } from '../people/invites'
import { isPassword } from '../people/passwords'
import { accountByEmail, accountOf } from '../people/people'
import { endSession, refreshSession } from '../people/tokens'
import { worldPart } from '../world'

/**
 * In milliseconds, like the world's clock: 300,000.
 */
const DESKTOP_CODE_LIFETIME = 5 * 60_000

/** Codes with which the browser hands a sign-in to the desktop: each works once, for whoever holds the verifier. */
const desktopCodes = worldPart(
  () => new Map<string, { userId: string; challenge: string; expiresAt: number }>(),
)

export const signIn = [
  publicPost('/auth/signin', ({ world, body }) => {
    const account = accountByEmail(world, text(body.email))
    // An unknown address and a wrong password get the same refusal, so the answer does not tell
    // which it was.
    if (!account || !isPassword(account.password_hash, text(body.password)))
      throw new Refusal(401, 'The e-mail address or the password is not right.')
    return signInAnswer(world, account)
  }),

  publicPost('/auth/refresh', ({ world, body }) => refreshSession(world, text(body.refresh_token))),

  post('/auth/logout', ({ world, headers }) =>
    endSession(world, headers.authorization?.replace(/^Bearer /, '') ?? ''),
  ),

  publicPost('/auth/oidc/exchange', ({ world, body, headers }) => {
    const { email, name } = personOfToken(world, text(body.token))
    const account = accountByEmail(world, email)
    // People who already have an account skip the invitation rule below, which concerns new
    // accounts only.
    if (account) return signInAnswer(world, account)
    if (email.endsWith('@invite-only.example') && pendingInvites(world, '', email).length === 0)
      throw new Refusal(403, 'Sign-up requires an invitation.', { code: 'signup_not_eligible' })
    return signInAnswer(world, createAccount(world, { email, name, timezone: headers['x-timezone'] }))
  }),

  post<{ code: string }>('/auth/desktop/code', ({ world, userId, body }) => {
    const challenge = text(body.challenge)
    // A SHA-256 hash is 32 bytes, which makes 43 characters in base64url without padding. Anything
    // else could never match at the exchange.
    if (!/^[\w-]{43}$/.test(challenge)) throw new Refusal(400, 'The challenge is not valid.')
    const code = randomBytes(24).toString('base64url')
    const expiresAt = world.now().getTime() + DESKTOP_CODE_LIFETIME
    // The code is tied to the signed-in user and the challenge, so the exchange needs no session
    // of its own.
    desktopCodes(world).set(code, { userId, challenge, expiresAt })
    return { code }
  }),

  publicPost('/auth/desktop/exchange', ({ world, body }) => {
    const code = text(body.code)
    const pending = desktopCodes(world).get(code)
    // Deleted before any check, so a failed attempt uses the code up too and a verifier cannot be
    // tried twice against it.
    desktopCodes(world).delete(code)
    // Must use the same hash and encoding as the sender of the challenge, because the two are
    // compared as text.
    const challenge = createHash('sha256').update(text(body.verifier)).digest('base64url')
    // A code is still accepted at the exact millisecond of expiresAt and refused from the next one
    // on.
    if (!pending || pending.expiresAt < world.now().getTime() || pending.challenge !== challenge)
      throw new Refusal(401, 'This sign-in code is not valid any more. Sign in again from the app.')
    return signInAnswer(world, accountOf(world, pending.userId))
  }),
]
