/** The cookie by which the web application's sister sites see that someone is signed in. It opens nothing. */
import { deployment } from '../config'

const LIFETIME_SECONDS = 3600 * 24 * 30

export function writeSignedInCookie(isSignedIn: boolean): void {
  if (typeof document === 'undefined') return
  const { hostname, protocol } = globalThis.location
  const domain = deployment.webDomain
  const isOnDomain = domain !== '' && (hostname === domain || hostname.endsWith(`.${domain}`))
  const attributes = [
    `orvel_authed=${isSignedIn ? '1' : ''}`,
    'path=/',
    `max-age=${isSignedIn ? LIFETIME_SECONDS : 0}`,
    'samesite=lax',
    ...(isOnDomain ? [`domain=.${domain}`] : []),
    ...(isSignedIn && protocol === 'https:' ? ['secure'] : []),
  ]
  try {
    document.cookie = attributes.join('; ')
  } catch {
    // A page that may not set cookies works as well without the marker.
  }
}
