/** The connect service's side: what can be connected, and sessions in which people do it. */
import type { NangoCatalogEntry } from '@/core/records'

import { filled, found, get, post, text } from '../http/call'
import { openConnectSession } from '../integrations/connect-service'
import { addConnection, serviceOf } from '../integrations/integrations'
import { omit } from '../fields'
import { requireCompany } from '../people/people'
import { services } from '../seed/services'

/**
 * Turns a key from a path or body into a catalogue entry, or refuses it. The actions are left out,
 * as they are in the list, so both routes show a service in the same form.
 */
const requireService = (key: unknown) =>
  omit(found(serviceOf(text(key)), 'This service cannot be connected.'), 'actions')

export const nango = [
  get<{ data: NangoCatalogEntry[] }>('/nango/integrations', () => ({
    data: services.map((service) => omit(service, 'actions')),
  })),
  get<NangoCatalogEntry>('/nango/integrations/:key', ({ params }) => requireService(params.key)),
  post<{ token: string }>('/nango/connect', (context) => {
    // Comes first, so a caller without a workspace is refused before the service is looked up or a
    // session opened.
    requireCompany(context)
    // The session is opened with the key from the catalogue entry, not with the raw value from the
    // body.
    const { unique_key } = requireService(context.body.integration_key)
    return { token: openConnectSession(context.world, unique_key) }
  }),
  post('/nango/connections/import', (context) => {
    const { integration_key, access_token, label } = context.body
    // A missing token ends the call before a connection is added.
    filled(access_token, 'An access token is missing.')
    // The body calls the service integration_key, addConnection calls it provider. Of the new
    // record only three fields go back.
    const { id, provider, connection_id } = addConnection(context, { provider: integration_key, label })
    return { id, provider, connection_id }
  }),
]
