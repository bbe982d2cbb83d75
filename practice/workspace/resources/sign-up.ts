/** Signing up with a code that comes by mail, and setting a new password with a link that does. */
import { randomBytes, randomInt } from 'node:crypto'

import { createAccount, signInAnswer } from '../people/accounts'
import { publicPost, Refusal, text } from '../http/call'
import { hashPassword, requireStrongPassword } from '../people/passwords'
import { accountByEmail, accountOf } from '../people/people'
import { endAllSessions } from '../people/tokens'
import { newId, sendMail, worldPart } from '../world'
import type { World } from '../world'

/**
 * Ten minutes for a mailed code, in milliseconds.
 */
const CODE_LIFETIME = 10 * 60_000
const RESET_LIFETIME = 60 * 60_000
/**
 * Counted per code, not per sign-up: sendCode sets the count back to 0.
 */
const MOST_ATTEMPTS = 5

/**
 * One sign-up under way, kept under its pending_id until it is completed. No account exists before
 * that.
 */
interface PendingSignUp {
  email: string
  code: string
  expiresAt: number
  failures: number
  isVerified: boolean
}

const signUps = worldPart(() => new Map<string, PendingSignUp>())
const resets = worldPart(() => new Map<string, { userId: string; expiresAt: number }>())

/**
 * Replaces the code in place, so an earlier one stops working as soon as a new one is sent.
 * isVerified is left as it is.
 */
function sendCode(world: World, pending: PendingSignUp): void {
  // Kept as text with leading zeros: a drawn 42 becomes "000042". As a number it would lose them
  // and no longer match what was mailed.
  pending.code = String(randomInt(1_000_000)).padStart(6, '0')
  pending.expiresAt = world.now().getTime() + CODE_LIFETIME
  pending.failures = 0
  sendMail(world, { to: pending.email, subject: 'Your code for Orvel', code: pending.code })
}

function requireSignUp(world: World, id: unknown): PendingSignUp {
  const pending = signUps(world).get(text(id))
  if (!pending) throw new Refusal(404, 'This sign-up has expired. Please start again.')
  return pending
}

export const signUp = [
  publicPost('/auth/initiate-signup', ({ world, body }) => {
    // Normalised once here; the same form is later used for the mail and for the account.
    const email = text(body.email).trim().toLowerCase()
    if (!/^\S+@\S+$/.test(email)) throw new Refusal(400, 'Enter a valid e-mail address.')
    if (accountByEmail(world, email)) return { account_exists: true }
    // The empty code and the expiry of 0 are placeholders that sendCode fills in below, before the
    // id is answered.
    const pending = { email, code: '', expiresAt: 0, failures: 0, isVerified: false }
    const pending_id = newId()
    signUps(world).set(pending_id, pending)
    sendCode(world, pending)
    return { pending_id }
  }),

  publicPost('/auth/resend-signup-otp', ({ world, body }) => {
    const pending = requireSignUp(world, body.pending_id)
    // Checked again because an account for this address may have appeared since the sign-up began.
    if (accountByEmail(world, pending.email)) return { account_exists: true }
    sendCode(world, pending)
    return { pending_id: body.pending_id }
  }),

  publicPost('/auth/verify-signup', ({ world, body }) => {
    const pending = requireSignUp(world, body.pending_id)
    // This comes before the comparison, so after five wrong codes even the right one is refused
    // until a new one is sent.
    if (pending.expiresAt < world.now().getTime() || pending.failures >= MOST_ATTEMPTS)
      throw new Refusal(400, 'This code has expired. Ask for a new one.')
    if (pending.code !== text(body.otp)) {
      pending.failures += 1
      throw new Refusal(400, 'This code is not right. Please check it.')
    }
    pending.isVerified = true
    return { verified: true }
  }),

  publicPost('/auth/complete-signup', ({ world, body }) => {
    const pending = requireSignUp(world, body.pending_id)
    if (!pending.isVerified) throw new Refusal(400, 'Verify your e-mail address first.')
    // The last check before the account is made; two sign-ups for one address can be under way at
    // once, and the second to finish stops here.
    if (accountByEmail(world, pending.email))
      throw new Refusal(409, 'An account with this email already exists.')
    const password = text(body.password)
    requireStrongPassword(password)
    const name = `${text(body.firstName)} ${text(body.lastName)}`.trim()
    // Removed only after the password was accepted, so somebody with a weak one can try again
    // without a new code.
    signUps(world).delete(text(body.pending_id))
    const { email } = pending
    return signInAnswer(world, createAccount(world, { email, name, password, timezone: text(body.timezone) }))
  }),

  /** Answers alike whether or not there is such an account. */
  publicPost('/auth/password-reset/request', ({ world, body }) => {
    const account = accountByEmail(world, text(body.email))
    if (!account) return {}
    const token = randomBytes(24).toString('base64url')
    // Tokens are separate entries, so a second request does not cancel the first link.
    resets(world).set(token, { userId: account.id, expiresAt: world.now().getTime() + RESET_LIFETIME })
    const link = `${world.pagesUrl}/reset-password?token=${token}`
    sendMail(world, { to: account.email, subject: 'Choose a new password', link })
    return {}
  }),

  publicPost('/auth/password-reset/confirm', ({ world, body }) => {
    const token = text(body.token)
    const reset = resets(world).get(token)
    if (!reset || reset.expiresAt < world.now().getTime())
      throw new Refusal(400, 'This link has expired. Ask for a new one.')
    // Also checked before the token is deleted, which keeps the link usable after a refused
    // password.
    requireStrongPassword(text(body.password))
    resets(world).delete(token)
    accountOf(world, reset.userId).password_hash = hashPassword(text(body.password))
    // Sessions opened under the old password end here. The answer carries no new one, so the
    // person signs in afresh.
    endAllSessions(world, reset.userId)
    return {}
  }),
]
