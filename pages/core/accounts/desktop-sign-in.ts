/**
 * Signing in on the desktop: the system browser signs the user in and hands a one-time code back through a
 * deep link. Only the page that began can use the code, for only that page knows the verifier.
 */
import { bytesToBase64Url } from '../base64-url'
import { deployment } from '../config'
import { readStoredRecord, writeStored, writeStoredValue } from '../page-storage'
import { AuthRequestError, exchangeDesktopCode, type SignInResult } from './sign-in'

const KEY = 'orvel_desktop_signin'
const LIFETIME = 15 * 60_000

interface DesktopSignInRecord {
  state: string
  verifier: string
  /** When it was made, in milliseconds since the epoch. */
  at: number
  /** Where the person was when they had to sign in. */
  next?: string | null
}

const randomText = (bytes: number): string => bytesToBase64Url(crypto.getRandomValues(new Uint8Array(bytes)))

export async function desktopChallenge(verifier: string): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(verifier))
  return bytesToBase64Url(new Uint8Array(digest))
}

/**
 * Resolves with the link to open in the system browser. A link made earlier no longer completes. The browser offers
 * the address to whoever has to sign in there, and `next` is the page to come back to.
 */
export async function startDesktopSignIn(email?: string | null, next?: string | null): Promise<string> {
  const record: DesktopSignInRecord = {
    state: randomText(16),
    verifier: randomText(32),
    at: Date.now(),
    ...(next && { next }),
  }
  writeStoredValue('localStorage', KEY, record)
  const challenge = await desktopChallenge(record.verifier)
  const query = new URLSearchParams({ state: record.state, challenge, ...(email && { email }) })
  return `${deployment.webOrigin}/auth/desktop?${query}`
}

/** The deep link by which the browser hands the code to the desktop application. */
export const desktopSignInLink = (code: string, state: string): string =>
  `orvel://auth?${new URLSearchParams({ code, state })}`

export async function completeDesktopSignIn(code: string, state: string): Promise<SignInResult> {
  const verifier = pendingDesktopSignIn(state)?.verifier
  if (!verifier) {
    throw new AuthRequestError(
      "This sign-in link doesn't match this app or has expired. Sign in again from the app.",
    )
  }
  writeStored('localStorage', KEY, null)
  return exchangeDesktopCode(code, verifier)
}

/** What this application remembers of the sign-in that it began with that state; none for anybody else's. */
export function pendingDesktopSignIn(state: string): Partial<DesktopSignInRecord> | undefined {
  const record: Partial<DesktopSignInRecord> = readStoredRecord('localStorage', KEY)
  const isValid = record.state === state && Date.now() - (record.at ?? 0) <= LIFETIME
  return isValid ? record : undefined
}
