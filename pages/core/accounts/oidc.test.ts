// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'

/**
 * Checks which sign-in options the settings switch on and which authorization URL each sign-in
 * path leads to. Each test loads the module under its own settings, against a stubbed provider
 * whose metadata comes from a fake `fetch`. No window is really sent away: the call to
 * `location.assign` is caught and its URL taken apart.
 */
const ISSUER = 'https://id.example'
const settings = {
  OIDC_AUTHORITY: ISSUER,
  OIDC_CLIENT_ID: 'orvel',
  GOOGLE_IDP_ID: 'g1',
  MICROSOFT_IDP_ID: 'm1',
}

/**
 * The flags and the cached client are made once per module load, so the settings must be stubbed
 * and the module registry emptied before the import.
 */
async function open(settings: Record<string, string>) {
  for (const [name, value] of Object.entries(settings)) vi.stubEnv(`VITE_ORVEL_${name}`, value)
  vi.resetModules()
  return import('./oidc')
}

beforeEach(() => {
  localStorage.clear()
  const metadata = {
    issuer: ISSUER,
    authorization_endpoint: `${ISSUER}/authorize`,
    token_endpoint: `${ISSUER}/token`,
  }
  vi.stubGlobal(
    'fetch',
    async () => new Response(JSON.stringify(metadata), { headers: { 'Content-Type': 'application/json' } }),
  )
})
afterEach(() => {
  vi.unstubAllEnvs()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('is off without a client id', async () => {
  // A Google id alone switches nothing on, as both provider flags also need the client id.
  // `getUser` then answers null before it would load any client.
  const { getUser, ...flags } = await open({ GOOGLE_IDP_ID: 'g1' })
  expect(flags).toMatchObject({
    OIDC_ENABLED: false,
    GOOGLE_LOGIN_ENABLED: false,
    MICROSOFT_LOGIN_ENABLED: false,
  })
  expect(await getUser()).toBeNull()
})

type Oidc = Awaited<ReturnType<typeof open>>
it.each<[string, (oidc: Oidc) => Promise<void>, Record<string, string | null>]>([
  ['its own form', ({ login }) => login(), { scope: 'openid profile email', prompt: null }],
  ['its sign-up form', ({ register }) => register({ next: '/' }), { prompt: 'create' }],
  [
    'Google',
    (oidc) => oidc.signInWithProvider('google'),
    { scope: 'openid profile email urn:zitadel:iam:org:idp:id:g1' },
  ],
  [
    'Microsoft',
    (oidc) => oidc.signInWithProvider('microsoft'),
    { scope: 'openid profile email urn:zitadel:iam:org:idp:id:m1' },
  ],
])('leads to %s', async (_, go, expected) => {
  const oidc = await open(settings)
  const leave = vi.spyOn(window.location, 'assign').mockImplementation(() => {})
  // Not awaited, since the mocked `assign` never leaves the page; the poll below waits for the
  // redirect instead.
  void go(oidc)
  await expect.poll(() => leave).toHaveBeenCalled()
  const { origin, pathname, searchParams } = new URL(leave.mock.calls[0]![0])
  expect(origin + pathname).toBe(`${ISSUER}/authorize`)
  const wanted = {
    client_id: 'orvel',
    response_type: 'code',
    redirect_uri: 'http://localhost:3001/auth/callback',
    ...expected,
  }
  // A parameter that is missing from the URL reads as null, so `prompt: null` demands that the
  // plain login sends none.
  expect(Object.fromEntries(Object.keys(wanted).map((name) => [name, searchParams.get(name)]))).toEqual(
    wanted,
  )
})
