import { textValue } from '@/core/json-record'
import type { FlowAction } from '@/core/endpoints/flows'
import { useConnectedActions } from '../steps/connected-apps'

interface ConnectedAction {
  /** As its app describes it now; nothing while that isn't known. */
  action: FlowAction | undefined
  providerLabel: string
  logoUrl: string | undefined
}

/** The action that a step calls, with the name and the logo of its app. */
export function useConnectedAction(provider: string, name: string): ConnectedAction {
  const { data } = useConnectedActions()
  const app = data?.find((one) => one.provider === provider)
  return {
    action: app?.actions?.find((one) => one.name === name),
    providerLabel: textValue(app?.provider_label) ?? provider,
    logoUrl: app?.logo_url || undefined,
  }
}
