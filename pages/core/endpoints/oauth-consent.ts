/** Outside apps that ask for access to the user's workspace. */
import { kindOf } from '../sound-records'
import { at, del, get, post } from './operation'

export interface OAuthConsentPreview {
  /** The name that the app gave itself. */
  client_name: string
  redirect_host: string
}

export interface OAuthGrant {
  id: string
  client_name: string
  company_name: string
  scopes: string[]
  created_at: string
  last_used_at?: string | null
}

const soundGrant = kindOf<OAuthGrant>({ client_name: 'Unnamed app', scopes: [] })

export const oauthConsentApi = {
  previewConsent: (request: Record<string, unknown>) =>
    post<OAuthConsentPreview>(at`/oauth/consent/preview`, request),
  consent: (decision: Record<string, unknown>) => post<{ redirect_to: string }>(at`/oauth/consent`, decision),
  listGrants: () => get(at`/oauth/grants`).then(soundGrant.list),
  revokeGrant: (grantId: string) => del(at`/oauth/grants/${grantId}`),
}
