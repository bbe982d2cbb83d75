/** The connect service for outside apps, and the apps that are connected by entering their keys. */
import type { NangoCatalogEntry } from '../records'
import { soundCatalogEntry } from '../sound-records'
import { at, free, get, post } from './operation'

/**
 * The members are named as they go over the wire, since importConnection sends the object
 * unchanged. The four required ones match the fields of the schema below.
 */
interface ApiKeyConnection {
  integration_key: string
  client_id: string
  client_secret: string
  access_token: string
  refresh_token: string
  label?: string
}

export const nangoApi = {
  listIntegrations: async () => {
    // The rows stay unknown until soundCatalogEntry has gone through them; the result is wrapped
    // in data again, so callers see the same shape as the answer.
    const { data } = await get<{ data: unknown }>(at`/nango/integrations`)
    return { data: soundCatalogEntry.list(data) }
  },
  // Unlike the list, a single entry isn't passed through soundCatalogEntry, so its members come as
  // they were sent.
  getIntegration: (key: string) => get<NangoCatalogEntry>(at`/nango/integrations/${free(key)}`),
  listConnections: () => get(at`/nango/connections`),
  createConnectSession: (key: string) =>
    post<{ token: string }>(at`/nango/connect`, { integration_key: key }),
  importConnection: (connection: ApiKeyConnection) => post(at`/nango/connections/import`, connection),
}

interface KeyField {
  type: 'string'
  title: string
  secret: boolean
  /**
   * The position of the field, counted from 1 within its provider.
   */
  order: number
  description: string
}

/**
 * Keyed by integration, then by the member name of ApiKeyConnection that the field fills. The type
 * claims an entry for any text, but an unknown key gives undefined, so ask isApiKeyProvider first.
 */
export const API_KEY_CONNECTION_SCHEMAS: Readonly<Record<string, Readonly<Record<string, KeyField>>>> = {
  'twitter-api-keys': {
    client_id: {
      type: 'string',
      title: 'Client ID',
      secret: false,
      order: 1,
      description: 'OAuth 2.0 Client ID from the Twitter/X developer portal (confidential / Web App)',
    },
    client_secret: {
      type: 'string',
      title: 'Client Secret',
      secret: true,
      order: 2,
      description: 'OAuth 2.0 Client Secret from the Twitter/X developer portal',
    },
    access_token: {
      type: 'string',
      title: 'Access Token',
      secret: true,
      order: 3,
      description:
        'User access token (Bearer). Expires in ~2 hours; we refresh it on connect and automatically afterward',
    },
    refresh_token: {
      type: 'string',
      title: 'Refresh Token',
      secret: true,
      order: 4,
      description:
        'OAuth 2.0 refresh token (requires offline.access when the token was created). Used to renew the access token',
    },
  },
}

/**
 * Looks at own keys only. With the in operator, inherited names such as "constructor" would count
 * as providers too.
 */
export const isApiKeyProvider = (key: string): boolean => Object.hasOwn(API_KEY_CONNECTION_SCHEMAS, key)
