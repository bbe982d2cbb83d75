/** How people sign in to the practice tool server: OAuth, with clients that register by themselves. */
import { createHash, randomUUID } from 'node:crypto'

import { accessPage, outsideHtml, outsidePage } from '@practice/outside-page'

interface Client {
  client_id: string
  redirect_uris: string[]
}

/**
 * What a code stands for until it is exchanged. `authorize` writes all three down, and `exchange`
 * compares each with what the client sends, so a code is worth nothing to another client or at
 * another address.
 */
interface Code {
  clientId: string
  redirectUri: string
  challenge: string
}

const refuse = (error: string, status = 400): Response => Response.json({ error }, { status })

/**
 * The S256 method of PKCE: the client sends this hash to `/authorize` and the verifier itself to
 * `/token`. Base64url matters, as the two are compared as plain strings.
 */
const challengeOf = (verifier: string): string => createHash('sha256').update(verifier).digest('base64url')

/**
 * All state lives in this closure, so a client has to register, ask and exchange its code with the
 * same instance.
 */
export function createSignIn() {
  const clients = new Map<string, Client>()
  const codes = new Map<string, Code>()
  const tokens = new Set<string>()

  const metadata = (origin: string) => ({
    issuer: origin,
    authorization_endpoint: `${origin}/authorize`,
    token_endpoint: `${origin}/token`,
    registration_endpoint: `${origin}/register`,
    response_types_supported: ['code'],
    grant_types_supported: ['authorization_code', 'refresh_token'],
    code_challenge_methods_supported: ['S256'],
    token_endpoint_auth_methods_supported: ['none'],
  })

  async function register(request: Request): Promise<Response> {
    const { redirect_uris, ...rest } = (await request.json()) as Client
    if (!Array.isArray(redirect_uris) || redirect_uris.length === 0) return refuse('invalid_redirect_uri')
    // The new id comes last in the literal, so a `client_id` in the request's body can't replace
    // it.
    const client = { ...rest, redirect_uris, client_id: randomUUID() }
    clients.set(client.client_id, client)
    return Response.json(client, { status: 201 })
  }

  /** Asks the user, and sends them back with the answer: never to an address that the client hasn't registered. */
  function authorize({ origin, host, searchParams }: URL): Response {
    // A missing parameter reads as an empty string, so the check below turns away absent and empty
    // ones alike.
    const given = (name: string) => searchParams.get(name) ?? ''
    const client = clients.get(given('client_id'))
    const redirectUri = given('redirect_uri')
    // This stands before any redirect, and its failure is shown as a page, since the address to go
    // back to isn't confirmed yet. Addresses are compared as whole strings: one more slash at the
    // end makes another address.
    if (!client?.redirect_uris.includes(redirectUri) || !given('code_challenge'))
      return new Response(outsidePage('This sign-in has ended', '<p>Start it again in Orvel.</p>'), {
        status: 400,
        headers: outsideHtml,
      })
    const verdict = given('verdict')
    if (!verdict) {
      // The answer leads back to this same path with all parameters of the request repeated, so
      // the second visit passes the check above again and then finds a verdict.
      const address = (answer: string) => `?${new URLSearchParams([...searchParams, ['verdict', answer]])}`
      return new Response(accessPage(host, address), { headers: outsideHtml })
    }
    const back = new URL(redirectUri)
    back.searchParams.set('state', given('state'))
    back.searchParams.set('iss', origin)
    // Anything other than "yes" counts as a refusal.
    if (verdict === 'yes') {
      const code = randomUUID()
      codes.set(code, { clientId: client.client_id, redirectUri, challenge: given('code_challenge') })
      back.searchParams.set('code', code)
    } else {
      back.searchParams.set('error', 'access_denied')
    }
    return new Response(null, { status: 302, headers: { Location: back.href } })
  }

  async function exchange(request: Request): Promise<Response> {
    const given = new URLSearchParams(await request.text())
    if (given.get('grant_type') === 'authorization_code') {
      const name = given.get('code') ?? ''
      const code = codes.get(name)
      // Deleted before it is checked, so that a code works once at most. After a wrong verifier
      // the client has to begin again at `/authorize`.
      codes.delete(name)
      // For an unknown code the left sides are `undefined`, which is not strictly equal to the
      // `null` of a missing field, so the exchange is refused.
      const isKnown =
        code?.clientId === given.get('client_id') &&
        code?.redirectUri === given.get('redirect_uri') &&
        code?.challenge === challengeOf(given.get('code_verifier') ?? '')
      if (!isKnown) return refuse('invalid_grant')
    } else if (!tokens.delete(given.get('refresh_token') ?? '')) {
      return refuse('invalid_grant')
    }
    const [access_token, refresh_token] = [randomUUID(), randomUUID()]
    tokens.add(access_token).add(refresh_token)
    return Response.json({ access_token, refresh_token, token_type: 'Bearer', expires_in: 3600 })
  }

  return {
    isSignedIn: (token: string): boolean => tokens.has(token),
    /** None for an address that has nothing to do with signing in. */
    answer(request: Request, url: URL): Response | Promise<Response> | undefined {
      const { origin, pathname } = url
      if (pathname.startsWith('/.well-known/oauth-protected-resource'))
        return Response.json({ resource: `${origin}/`, authorization_servers: [origin] })
      if (pathname === '/.well-known/oauth-authorization-server') return Response.json(metadata(origin))
      // Has to stay below the two addresses above, which it would swallow. Without it, other
      // lookups would return `undefined` and be handled as calls to the tools.
      if (pathname.startsWith('/.well-known/')) return refuse('not_found', 404)
      if (pathname === '/register') return register(request)
      if (pathname === '/authorize') return authorize(url)
      return pathname === '/token' ? exchange(request) : undefined
    },
  }
}
