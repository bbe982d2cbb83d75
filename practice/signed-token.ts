/** Tokens that are signed and then passed on by people who can't read them: JWTs with a shared secret. */
import { createHmac, timingSafeEqual } from 'node:crypto'

const sign = (secret: Buffer, text: string) => createHmac('sha256', secret).update(text).digest()

export const partOf = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url')

export function signToken(secret: Buffer, claims: object): string {
  const text = `${partOf({ alg: 'HS256', typ: 'JWT' })}.${partOf(claims)}`
  return `${text}.${sign(secret, text).toString('base64url')}`
}

/** The claims of a token that this secret has signed, and that is still good at this time. */
export function readToken<Claims extends object>(
  secret: Buffer,
  token: string,
  now: number,
): (Claims & { exp: number }) | null {
  const [head, payload = '', signature = ''] = token.split('.')
  const given = Buffer.from(signature, 'base64url')
  const expected = sign(secret, `${head}.${payload}`)
  if (given.length !== expected.length || !timingSafeEqual(given, expected)) return null
  const claims = JSON.parse(Buffer.from(payload, 'base64url').toString())
  return claims.exp * 1000 > now ? claims : null
}
