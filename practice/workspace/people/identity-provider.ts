/**
 * A small OpenID provider, so that single sign-on can be walked through without a real one: whoever comes
 * chooses a person, and the code flow with its proof key does the rest.
 */
import { createHash, generateKeyPairSync, randomBytes, sign, verify } from 'node:crypto'

import { partOf } from '@practice/signed-token'

import { Refusal } from '../http/call'
import { worldPart } from '../world'
import type { World } from '../world'

/**
 * In seconds, as both the exp claim and expires_in count.
 */
const LIFETIME_SECONDS = 3600

export interface Person {
  email: string
  name: string
}

/**
 * What has to be remembered between choosing a person and redeeming the code: redirectUri and
 * challenge are compared again, while clientId and nonce go into the token.
 */
interface Grant extends Person {
  clientId: string
  redirectUri: string
  challenge: string
  nonce: string | null
}

/**
 * The keys are generated here and stored nowhere else, so a token signed with another pair fails
 * in personOfToken.
 */
const part = worldPart(() => ({
  keys: generateKeyPairSync('ec', { namedCurve: 'P-256' }),
  grants: new Map<string, Grant>(),
}))

export const issuer = (world: World): string => `${world.pagesUrl}/api/idp`

/**
 * Exports the public half only. The kid and alg must match the header that signToken writes, so
 * that a reader of the token can pick the right key.
 */
export const publicKeys = (world: World) => ({
  keys: [
    { ...part(world).keys.publicKey.export({ format: 'jwk' }), kid: 'practice', use: 'sig', alg: 'ES256' },
  ],
})

/** Where the browser goes back to; nowhere but the pages. */
export function returnAddress(world: World, query: URLSearchParams): URL {
  const address = query.get('redirect_uri') ?? ''
  if (!address.startsWith(`${world.pagesUrl}/`))
    throw new Refusal(400, 'The sign-in may only return to the pages of this workspace.')
  const url = new URL(address)
  url.searchParams.set('state', query.get('state') ?? '')
  return url
}

/** The one-time code for the person who was chosen. */
export function grantCode(world: World, query: URLSearchParams, person: Person): string {
  const code = randomBytes(24).toString('base64url')
  // Missing parameters become empty strings, except for the nonce: it stays null, and redeemCode
  // then leaves the claim out.
  part(world).grants.set(code, {
    ...person,
    clientId: query.get('client_id') ?? '',
    redirectUri: query.get('redirect_uri') ?? '',
    challenge: query.get('code_challenge') ?? '',
    nonce: query.get('nonce'),
  })
  return code
}

export function redeemCode(world: World, body: Readonly<Record<string, unknown>>) {
  const code = String(body.code)
  const grant = part(world).grants.get(code)
  // Deleted before the checks, so a failed attempt uses the code up as well.
  part(world).grants.delete(code)
  // The same calculation that the client made for code_challenge: SHA-256 of the verifier, written
  // as base64url without padding.
  const challenge = createHash('sha256').update(String(body.code_verifier)).digest('base64url')
  if (!grant || grant.challenge !== challenge || grant.redirectUri !== body.redirect_uri)
    throw new Refusal(400, 'invalid_grant')
  const { email, name, nonce, clientId } = grant
  // Token times are whole seconds, while getTime gives milliseconds. At 2026-04-01T10:00:00Z iat
  // is 1775037600 and exp 1775041200.
  const now = Math.floor(world.now().getTime() / 1000)
  // Derived from the address alone, so the same address gets the same 24 hex characters at every
  // sign-in.
  const sub = createHash('sha256').update(email).digest('hex').slice(0, 24)
  const token = signToken(world, {
    iss: issuer(world),
    sub,
    aud: clientId,
    iat: now,
    exp: now + LIFETIME_SECONDS,
    email,
    name,
    ...(nonce ? { nonce } : {}),
  })
  return { id_token: token, access_token: token, token_type: 'Bearer', expires_in: LIFETIME_SECONDS }
}

/** The person whom a token of this provider names. */
export function personOfToken(world: World, token: string): Person & { sub: string } {
  const [header = '', claims = '', signature = ''] = token.split('.')
  const key = { key: part(world).keys.publicKey, dsaEncoding: 'ieee-p1363' } as const
  const isGenuine = verify(
    'sha256',
    Buffer.from(`${header}.${claims}`),
    key,
    Buffer.from(signature, 'base64url'),
  )
  // The claims are parsed only once the signature holds. Otherwise exp is 0, which the next check
  // treats as long expired, so altered and outdated tokens get the same answer.
  const person = isGenuine ? JSON.parse(Buffer.from(claims, 'base64url').toString()) : { exp: 0 }
  if (person.exp * 1000 < world.now().getTime())
    throw new Refusal(401, 'The identity provider’s answer is not valid. Please sign in again.')
  return person
}

function signToken(world: World, claims: object): string {
  const signed = `${partOf({ alg: 'ES256', typ: 'JWT', kid: 'practice' })}.${partOf(claims)}`
  // ES256 tokens carry the signature as two raw 32-byte numbers, whereas Node writes DER by
  // default. personOfToken must name the same encoding.
  const key = { key: part(world).keys.privateKey, dsaEncoding: 'ieee-p1363' } as const
  return `${signed}.${sign('sha256', Buffer.from(signed), key).toString('base64url')}`
}
