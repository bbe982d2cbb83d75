/** Access tokens of a media room: signed JWTs, which the client passes on without reading them. */
import { createHmac, timingSafeEqual } from 'node:crypto'

export interface Claims {
  /** The identity in the room. */
  sub: string
  name?: string
  video: { room: string }
}

const LIFETIME_SECONDS = 6 * 3600

const sign = (secret: Buffer, text: string) => createHmac('sha256', secret).update(text).digest()

const partOf = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url')

export function mintToken(secret: Buffer, claims: Claims): string {
  const exp = Math.floor(Date.now() / 1000) + LIFETIME_SECONDS
  const text = `${partOf({ alg: 'HS256', typ: 'JWT' })}.${partOf({ ...claims, exp })}`
  return `${text}.${sign(secret, text).toString('base64url')}`
}

/** The claims of a token that this secret has signed and that is still good. */
export function readToken(secret: Buffer, token: string): Claims | null {
  const [head, payload = '', signature = ''] = token.split('.')
  const given = Buffer.from(signature, 'base64url')
  const expected = sign(secret, `${head}.${payload}`)
  if (given.length !== expected.length || !timingSafeEqual(given, expected)) return null
  const claims = JSON.parse(Buffer.from(payload, 'base64url').toString())
  return claims.exp * 1000 > Date.now() ? claims : null
}
