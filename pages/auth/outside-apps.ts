/** Apps of others that ask to work in a workspace, and those that may. */
import { oauthConsentApi } from '@/core/endpoints/oauth-consent'
import { outdate } from '@/core/query/other-windows'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import { useCachedQuery } from '@/core/query/use-cached-query'

const PARAMETERS = [
  'client_id',
  'redirect_uri',
  'response_type',
  'code_challenge',
  'code_challenge_method',
  'resource',
  'scope',
  'state',
] as const

/** What the app asks for. The service checks it; the pages only pass it on. */
type OAuthConsentParams = Partial<Record<(typeof PARAMETERS)[number], string>>

export const readConsentParams = (query: URLSearchParams): OAuthConsentParams =>
  Object.fromEntries(PARAMETERS.map((name) => [name, query.get(name)]).filter(([, value]) => value))

interface OAuthConsentDecision {
  company_id: string
  scopes: string[]
  deny: boolean
}

export function useOAuthConsent(params: OAuthConsentParams, enabled: boolean) {
  const preview = useCachedQuery({
    queryKey: queryKeys.oauth.consent(params.client_id ?? '', params.redirect_uri ?? ''),
    queryFn: () => oauthConsentApi.previewConsent(params),
    enabled,
    retry: false,
  })
  const decide = useCachedMutation({
    mutationFn: async (decision: OAuthConsentDecision) => {
      const answer = await oauthConsentApi.consent({ ...params, ...decision })
      // Anything else would lead to a page of this application.
      if (!URL.canParse(answer?.redirect_to))
        throw new Error('There is no way back to the app. Start connecting again there.')
      return answer
    },
    onSuccess: ({ redirect_to }) => location.assign(redirect_to),
    unexplained: "Couldn't send your answer. Try again.",
  })
  return { preview, decide }
}

export function useConnectedApps() {
  const queryKey = queryKeys.oauth.grants()
  const { data: apps = [], ...query } = useCachedQuery({
    queryKey,
    queryFn: oauthConsentApi.listGrants,
    // They are let in elsewhere: whoever comes back from there finds them here.
    staleTime: 0,
  })
  const disconnect = useCachedMutation({
    mutationFn: (grantId: string) => oauthConsentApi.revokeGrant(grantId),
    onSuccess: () => outdate(queryKey),
    unexplained: "Couldn't disconnect the app. Try again.",
  })
  return { ...query, apps, disconnect }
}
