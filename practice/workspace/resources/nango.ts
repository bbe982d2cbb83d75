/** The connect service's side: what can be connected, and sessions in which people do it. */
import type { NangoCatalogEntry } from '@/core/records'

import { get, post, Refusal, text } from '../http/call'
import { openConnectSession } from '../integrations/connect-service'
import { addConnection, connectionsOf, serviceOf } from '../integrations/integrations'
import { omit } from '../fields'
import { requireCompany } from '../people/people'
import { services } from '../seed/services'

function requireService(key: unknown) {
  const service = serviceOf(text(key))
  if (!service) throw new Refusal(404, 'This service cannot be connected.')
  return omit(service, 'actions')
}

export const nango = [
  get<{ data: NangoCatalogEntry[] }>('/nango/integrations', () => ({
    data: services.map((service) => omit(service, 'actions')),
  })),
  get<NangoCatalogEntry>('/nango/integrations/:key', ({ params }) => requireService(params.key)),
  get('/nango/connections', (context) => ({
    connections: connectionsOf(context).map(({ connection_id, provider, created_at }) => ({
      connection_id,
      provider_config_key: provider,
      created: created_at,
    })),
  })),
  post<{ token: string }>('/nango/connect', (context) => {
    requireCompany(context)
    const { unique_key } = requireService(context.body.integration_key)
    return { token: openConnectSession(context.world, unique_key) }
  }),
  post('/nango/connections/import', (context) => {
    const { integration_key, access_token, label } = context.body
    if (!text(access_token).trim()) throw new Refusal(400, 'An access token is missing.')
    const { id, provider, connection_id } = addConnection(context, { provider: integration_key, label })
    return { id, provider, connection_id }
  }),
]
