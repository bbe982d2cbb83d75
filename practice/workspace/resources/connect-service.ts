/*
 * Plays the part of an outside service that asks for consent before a connection is made. The
 * first page leads to the verdict call and passes the waiting page's id and the session token
 * along in the query. The verdict call tells that page the outcome and then shows a closing note.
 * Keys and user names need no window: the new connection's id comes straight back in the answer.
 * Each call first checks the session token against the service's key.
 */
import { accessPage, outsideHtml, outsidePage } from '@practice/outside-page'

import { publicGet, publicPost, Reply, text } from '../http/call'
import { refusal, requireConnectSession, tellVerdict } from '../integrations/connect-service'
import { serviceOf } from '../integrations/integrations'
import { newId } from '../world'

export const connectService = [
  publicGet('/connect-service/oauth/connect/:key', ({ world, params, query }) => {
    requireConnectSession(world, query.get('connect_session_token'), params.key!)
    // The address is relative: from `oauth/connect/<key>` it resolves to `oauth/verdict/<key>`.
    const address = (verdict: string) =>
      `../verdict/${encodeURIComponent(params.key!)}?${new URLSearchParams({
        page: query.get('ws_client_id') ?? '',
        token: query.get('connect_session_token') ?? '',
        verdict,
      })}`
    return new Reply(200, accessPage(serviceOf(params.key!)!.display_name, address), outsideHtml)
  }),

  publicGet('/connect-service/oauth/verdict/:key', ({ world, params, query }) => {
    requireConnectSession(world, query.get('token'), params.key!)
    // Only the exact word 'yes' allows access; a missing or different verdict counts as a refusal.
    const isAllowed = query.get('verdict') === 'yes'
    tellVerdict(
      world,
      query.get('page'),
      isAllowed
        ? { message_type: 'success', provider_config_key: params.key, connection_id: newId() }
        : { message_type: 'error', error_type: 'access_denied', error_desc: 'Access was not allowed.' },
    )
    const page = outsidePage(isAllowed ? 'Connected' : 'Not connected', '<p>You can close this window.</p>')
    return new Reply(200, page, outsideHtml)
  }),

  publicPost('/connect-service/api-auth/:mode/:key', ({ world, params, query, body }) => {
    requireConnectSession(world, query.get('connect_session_token'), params.key!)
    // Either field is enough, and one made up of spaces counts as missing.
    if (!text(body.apiKey || body.username).trim()) throw refusal(400, 'A key is missing.')
    return { providerConfigKey: params.key, connectionId: newId() }
  }),
]
