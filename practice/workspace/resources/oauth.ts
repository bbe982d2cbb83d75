/** Outside apps that people let into a workspace. */
import type { OAuthConsentPreview, OAuthGrant } from '@/core/endpoints/oauth-consent'

import { del, get, post, Refusal, text, texts } from '../http/call'
import type { CallContext } from '../http/call'
import { omit } from '../fields'
import { companyOf, memberOf } from '../people/people'
import { DAY, isoAgo, isoNow, newId, stableId, worldPart } from '../world'

/** The apps that have registered, with the addresses to which people may be sent back. */
const clients: Readonly<Record<string, { name: string; redirects: string[] }>> = {
  'practice-app': {
    name: 'Note Taker',
    redirects: ['http://localhost:4100/callback', 'https://notes.example/callback'],
  },
}

/**
 * Starts each world with two grants of one user, keyed by their ids. user_id is kept beside the
 * public fields to tell whose grant it is, and the list route omits it from its answer.
 */
const grants = worldPart((world) => {
  const daysAgo = (days: number) => isoAgo(world, days * DAY)
  const add = (client_name: string, scopes: string[], days: number, last_used_at: string | null) => ({
    id: stableId(`grant ${client_name}`),
    user_id: stableId('user yara'),
    client_name,
    company_name: 'Northwind',
    scopes,
    created_at: daysAgo(days),
    last_used_at,
  })
  const known = [
    add('Desk Assistant', ['orvel:agents', 'orvel:approvals'], 64, daysAgo(2)),
    add('Note Taker', ['orvel:agents'], 5, null),
  ]
  // The type is spelled out because grants added later may hold values that the two first ones
  // wouldn't imply.
  return new Map<string, OAuthGrant & { user_id: string }>(known.map((grant) => [grant.id, grant]))
})

/** Nobody is ever sent to an address that the app hasn't registered. */
function requireClient({ body }: CallContext) {
  // hasOwn keeps inherited names out: a client_id such as constructor would otherwise find a
  // property of Object.prototype.
  const client = Object.hasOwn(clients, text(body.client_id)) ? clients[text(body.client_id)] : undefined
  // The address must equal a registered one character for character; another path or an added
  // slash at the end is refused.
  const redirect = client?.redirects.find((address) => address === body.redirect_uri)
  if (!client || !redirect) throw new Refusal(400, 'The app that sent you here is not registered.')
  // A new URL on each call, so the parameters set on it by the consent route never reach the
  // registered addresses.
  return { name: client.name, redirect: new URL(redirect) }
}

export const oauth = [
  post<OAuthConsentPreview>('/oauth/consent/preview', (context) => {
    const { name, redirect } = requireClient(context)
    return { client_name: name, redirect_host: redirect.host }
  }),

  post<{ redirect_to: string }>('/oauth/consent', (context) => {
    const { world, userId, body } = context
    const { name, redirect } = requireClient(context)
    // Set before the branch on deny, because the app needs its state back whether the answer is
    // yes or no.
    if (body.state) redirect.searchParams.set('state', text(body.state))
    if (body.deny) {
      // A refusal also goes back to the app, with the standard OAuth error code, and no grant is
      // stored.
      redirect.searchParams.set('error', 'access_denied')
      return { redirect_to: redirect.href }
    }
    const companyId = text(body.company_id)
    // The workspace is named by the body, so membership is checked before anything is granted; a
    // denial above needs no workspace.
    if (!memberOf(world, companyId, userId)) throw new Refusal(403, 'You are not a member of this workspace.')
    const id = newId()
    // The names of app and workspace are copied into the grant, so the list can show them without
    // looking either up.
    grants(world).set(id, {
      id,
      user_id: userId,
      client_name: name,
      company_name: companyOf(world, companyId).name,
      scopes: texts(body.scopes),
      created_at: isoNow(world),
      last_used_at: null,
    })
    redirect.searchParams.set('code', newId())
    return { redirect_to: redirect.href }
  }),

  get<OAuthGrant[]>('/oauth/grants', ({ world, userId }) =>
    [...grants(world).values()]
      .filter((one) => one.user_id === userId)
      .map((grant) => omit(grant, 'user_id')),
  ),
  del('/oauth/grants/:id', ({ world, userId, params }) => {
    const grant = grants(world).get(params.id ?? '')
    // A missing grant and one of another person get the same answer, so the reply doesn't reveal
    // that the id exists. Past this line grant is known to be defined.
    if (grant?.user_id !== userId) throw new Refusal(404, 'This app is no longer connected.')
    grants(world).delete(grant.id)
  }),
]
