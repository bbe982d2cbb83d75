import { outsideHtml, outsidePage } from '@practice/outside-page'

import { publicGet, publicPost, Reply, text } from '../http/call'
import { refusal, requireConnectSession, tellVerdict } from '../integrations/connect-service'
import { serviceOf } from '../integrations/integrations'
import { newId } from '../world'

const page = (title: string, body: string) => new Reply(200, outsidePage(title, body), outsideHtml)

export const connectService = [
  publicGet('/connect-service/oauth/connect/:key', ({ world, params, query }) => {
    requireConnectSession(world, query.get('connect_session_token'), params.key!)
    const link = (verdict: string) =>
      `../verdict/${encodeURIComponent(params.key!)}?${new URLSearchParams({
        page: query.get('ws_client_id') ?? '',
        token: query.get('connect_session_token') ?? '',
        verdict,
      })}`.replaceAll('&', '&amp;')
    return page(
      `Let Orvel into ${serviceOf(params.key!)!.display_name}?`,
      `<p>This page stands in for the service’s own.</p><a href="${link('yes')}">Allow</a><a href="${link('no')}">Don’t allow</a>`,
    )
  }),

  publicGet('/connect-service/oauth/verdict/:key', ({ world, params, query }) => {
    requireConnectSession(world, query.get('token'), params.key!)
    const isAllowed = query.get('verdict') === 'yes'
    tellVerdict(
      world,
      query.get('page'),
      isAllowed
        ? { message_type: 'success', provider_config_key: params.key, connection_id: newId() }
        : { message_type: 'error', error_type: 'access_denied', error_desc: 'Access was not allowed.' },
    )
    return page(isAllowed ? 'Connected' : 'Not connected', '<p>You can close this window.</p>')
  }),

  publicPost('/connect-service/api-auth/:mode/:key', ({ world, params, query, body }) => {
    requireConnectSession(world, query.get('connect_session_token'), params.key!)
    if (!text(body.apiKey || body.username).trim()) throw refusal(400, 'A key is missing.')
    return { providerConfigKey: params.key, connectionId: newId() }
  }),
]
