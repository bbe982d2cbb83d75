/** Changing how one signs in takes the password again: it gives a token for a few minutes. */
import { randomBytes } from 'node:crypto'

import { Refusal, text } from '../http/call'
import type { CallContext } from '../http/call'
import { isPassword } from './passwords'
import { accountOf } from './people'
import { worldPart } from '../world'

const LIFETIME = 5 * 60_000

const tokens = worldPart(() => new Map<string, { userId: string; expiresAt: number }>())

export function stepUp({ world, userId, body }: CallContext): { step_up_token: string } {
  if (!isPassword(accountOf(world, userId).password_hash, text(body.password)))
    throw new Refusal(403, 'The password is not right.')
  const token = randomBytes(24).toString('base64url')
  // The expiry is fixed on the world's own clock when the token is issued, and using the token
  // doesn't move it: one issued at 12:00 is accepted up to and including 12:05.
  tokens(world).set(token, { userId, expiresAt: world.now().getTime() + LIFETIME })
  return { step_up_token: token }
}

export function requireStepUp({ world, userId, headers }: CallContext): void {
  const held = tokens(world).get(headers['x-step-up-token'] ?? '')
  // An unknown token leaves `held` undefined and fails the first comparison, so `expiresAt` is
  // read only from a real entry. A token serves only the user who asked for it.
  if (held?.userId !== userId || held.expiresAt < world.now().getTime())
    throw new Refusal(403, 'Confirm your password first.')
}
