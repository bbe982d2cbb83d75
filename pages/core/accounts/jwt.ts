import { base64UrlToBytes } from '../base64-url'
import { isRecord } from '../json-record'

const DAY_SECONDS = 86_400

/** The claims of a token, unverified; null for anything that is no JWT. */
export function decodeJwtPayload(token: string): Record<string, unknown> | null {
  const parts = token.split('.')
  if (parts.length !== 3) return null
  try {
    const payload: unknown = JSON.parse(new TextDecoder().decode(base64UrlToBytes(parts[1]!)))
    return isRecord(payload) ? payload : null
  } catch {
    return null // An opaque token tells nothing, which is no failure.
  }
}

/** When a token ends, in seconds since the epoch; a day from now when it does not say. */
export function tokenExpiry(token: string): number {
  const expiry = decodeJwtPayload(token)?.exp
  return typeof expiry === 'number' ? expiry : Math.floor(Date.now() / 1000) + DAY_SECONDS
}
