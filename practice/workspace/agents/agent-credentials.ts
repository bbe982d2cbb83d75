/** What a local agent shows to the service and to its model. Both expire; the desktop host fetches new ones. */
import { randomBytes } from 'node:crypto'

import { Refusal } from '../http/call'
import type { CallContext } from '../http/call'
import { worldPart } from '../world'
import type { World } from '../world'

const LIFETIME = { workspace: 15 * 60_000, model: 60 * 60_000 }

interface Credential {
  kind: keyof typeof LIFETIME
  companyId: string
  userId: string
  expiresAt: number
}

const credentials = worldPart(() => new Map<string, Credential>())

export function issueCredential(
  { world, userId }: CallContext,
  companyId: string,
  kind: Credential['kind'],
): { secret: string; expiresAt: string } {
  const secret = randomBytes(32).toString('base64url')
  const expiresAt = world.now().getTime() + LIFETIME[kind]
  credentials(world).set(secret, { kind, companyId, userId, expiresAt })
  return { secret, expiresAt: new Date(expiresAt).toISOString() }
}

/** For whom the agent works that makes the call. */
export function requireCredential({ world, headers }: CallContext, kind: Credential['kind']): Credential {
  const credential = credentials(world).get(headers.authorization?.replace(/^Bearer /, '') ?? '')
  if (credential?.kind !== kind || credential.expiresAt <= world.now().getTime())
    throw new Refusal(401, 'This credential has expired.')
  return credential
}

/** Those that the person's agents hold now. */
export function expireCredentials(world: World, userId: string): void {
  for (const [secret, credential] of credentials(world))
    if (credential.userId === userId) credentials(world).delete(secret)
}
