/*
 * Plays the identity provider's side of an OpenID Connect sign-in with the authorization code
 * flow. The authorize route shows a page of people; a choice there leads to the continue route,
 * which redirects back with a code. The client then trades the code at the token route and reads
 * the person with the access token. The parameters of the first request travel through the page in
 * links and hidden fields, because continue needs them again for the return address and the code.
 */
import { escaped, outsideHtml, outsidePage } from '@practice/outside-page'

import { publicGet, publicPost, Refusal, Reply } from '../http/call'
import {
  grantCode,
  issuer,
  personOfToken,
  publicKeys,
  redeemCode,
  returnAddress,
} from '../people/identity-provider'
import type { World } from '../world'

const redirect = (url: URL) => new Reply(302, '', { Location: url.href })

export const identityProvider = [
  publicGet('/idp/.well-known/openid-configuration', ({ world }) => ({
    issuer: issuer(world),
    authorization_endpoint: `${issuer(world)}/authorize`,
    token_endpoint: `${issuer(world)}/token`,
    userinfo_endpoint: `${issuer(world)}/userinfo`,
    jwks_uri: `${issuer(world)}/keys`,
    end_session_endpoint: `${issuer(world)}/end`,
    response_types_supported: ['code'],
    subject_types_supported: ['public'],
    id_token_signing_alg_values_supported: ['ES256'],
    code_challenge_methods_supported: ['S256'],
  })),

  publicGet('/idp/keys', ({ world }) => publicKeys(world)),

  publicGet('/idp/authorize', ({ world, query }) => {
    const back = returnAddress(world, query)
    // A client that asks for a silent sign-in cannot be shown the page. No session is looked up
    // here, so the answer is login_required on the return address each time.
    if (query.get('prompt') === 'none') {
      back.searchParams.set('error', 'login_required')
      return redirect(back)
    }
    return new Reply(200, choicePage(world, query), outsideHtml)
  }),

  publicGet('/idp/continue', ({ world, query }) => {
    const email = query.get('email')?.trim().toLowerCase() ?? ''
    if (!email.includes('@')) throw new Refusal(400, 'Enter an e-mail address.')
    const back = returnAddress(world, query)
    back.searchParams.set('code', grantCode(world, query, { email, name: query.get('name') || email }))
    return redirect(back)
  }),

  publicPost('/idp/token', ({ world, body }) => redeemCode(world, body)),

  publicGet('/idp/userinfo', ({ world, headers }) => {
    const { sub, email, name } = personOfToken(world, headers.authorization?.replace(/^Bearer /, '') ?? '')
    return { sub, email, name }
  }),

  publicGet('/idp/end', ({ world }) => redirect(new URL(world.pagesUrl))),
]

/** People to sign in as, and a form for somebody new. */
function choicePage(world: World, query: URLSearchParams): string {
  // The links are relative: from /idp/authorize, "continue" resolves to /idp/continue. Renaming
  // either route breaks the page.
  const people = [...world.accounts.values()].map(({ email, name }) => {
    const link = new URLSearchParams([...query, ['email', email], ['name', name]])
    return `<a href="continue?${escaped(link.toString())}">${escaped(name)} <small>${escaped(email)}</small></a>`
  })
  // A form sent by GET replaces the query of its action with its own fields, so the parameters of
  // the sign-in request have to be repeated as hidden inputs.
  const carried = [...query].map(
    ([name, value]) => `<input type="hidden" name="${escaped(name)}" value="${escaped(value)}">`,
  )
  return outsidePage(
    'Who are you?',
    `<p>This page stands in for a real identity provider.</p>
${people.join('')}
<form action="continue">
  ${carried.join('')}
  <h2>Somebody new</h2>
  <input name="email" type="email" required placeholder="E-mail address" aria-label="E-mail address">
  <input name="name" placeholder="Name" aria-label="Name">
  <button>Continue</button>
  <p><small>Addresses at invite-only.example need an invitation to the workspace.</small></p>
</form>`,
  )
}
