/** Signing in through the identity provider. Its client is fetched with the first use. */
import type { User, UserManager } from 'oidc-client-ts'
import { NetworkError } from '../api/errors'
import { deployment } from '../config'
import { readStored } from '../page-storage'
import { getCustomAuthSessions } from './sessions'

export const OIDC_ENABLED = deployment.oidcClientId !== ''
export const GOOGLE_LOGIN_ENABLED = OIDC_ENABLED && deployment.googleIdpId !== ''
export const MICROSOFT_LOGIN_ENABLED = OIDC_ENABLED && deployment.microsoftIdpId !== ''

const SCOPE = 'openid profile email'
const STORE_PREFIX = 'orvel_oidc.'
/** The client's own name for it. */
const STORED_USER_KEY = `${STORE_PREFIX}user:${deployment.oidcAuthority}:${deployment.oidcClientId}`

let manager: Promise<UserManager> | undefined

export const userManager = (): Promise<UserManager> =>
  (manager ??= createManager().catch((error: unknown) => {
    manager = undefined // The next use may have a network.
    throw error
  }))

async function createManager(): Promise<UserManager> {
  const { InMemoryWebStorage, UserManager, WebStorageStateStore } = await import('oidc-client-ts')
  const store = typeof window === 'undefined' ? new InMemoryWebStorage() : window.localStorage
  return new UserManager({
    authority: deployment.oidcAuthority,
    client_id: deployment.oidcClientId,
    redirect_uri: `${deployment.webOrigin}/auth/callback`,
    post_logout_redirect_uri: deployment.webOrigin,
    response_type: 'code',
    scope: SCOPE,
    userStore: new WebStorageStateStore({ store, prefix: STORE_PREFIX }),
    stateStore: new WebStorageStateStore({ store, prefix: STORE_PREFIX }),
    automaticSilentRenew: OIDC_ENABLED,
    loadUserInfo: OIDC_ENABLED,
  })
}

/** A page or a provider out of reach fails with a `TypeError` whose text helps nobody. */
async function withClient<Result>(step: (client: UserManager) => Promise<Result>): Promise<Result> {
  try {
    return await step(await userManager())
  } catch (cause) {
    throw cause instanceof TypeError ? new NetworkError({ path: deployment.oidcAuthority, cause }) : cause
  }
}

// Each of these sends the window to the identity provider; `state` comes back with its user.

export const login = (): Promise<void> => withClient((client) => client.signinRedirect())

/** Opens the sign-up form. */
export const register = (state?: unknown): Promise<void> =>
  withClient((client) => client.signinRedirect({ state, extraQueryParams: { prompt: 'create' } }))

/** Passes straight on to Google or Microsoft. */
export function signInWithProvider(provider: 'google' | 'microsoft', state?: unknown): Promise<void> {
  const idpId = provider === 'google' ? deployment.googleIdpId : deployment.microsoftIdpId
  const scope = `${SCOPE} urn:zitadel:iam:org:idp:id:${idpId}`
  return withClient((client) => client.signinRedirect({ state, scope }))
}

/** Completes the redirect on the callback page. */
export async function handleCallback(): Promise<User> {
  // A silent renewal returns to the same page, in a hidden frame: it is answered here and signs nobody in.
  const user = await withClient((client) => client.signinCallback())
  if (!user) throw new Error('Authentication failed')
  return user
}

/** Whether the identity provider's user is kept here, while no stored account has taken over. */
export const hasStoredUser = (): boolean =>
  OIDC_ENABLED && getCustomAuthSessions().length === 0 && readStored('localStorage', STORED_USER_KEY) !== null

/** That user. Most pages start without one, and need no client to find that out. */
export const getUser = async (): Promise<User | null> =>
  hasStoredUser() ? (await userManager()).getUser() : null

/** Removes the identity provider's user from this device. */
export async function forgetUser(): Promise<void> {
  if (!(await getUser())) return
  const manager = await userManager()
  await Promise.all([manager.removeUser(), manager.clearStaleState()])
}
