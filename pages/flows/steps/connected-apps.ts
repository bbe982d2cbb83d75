/** The apps and tool servers of the workspace, as far as flows can use them. */
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { connectedAppsApi, type FlowActionProvider, type FlowTriggerProvider } from '@/core/endpoints/flows'
import { queryKeys } from '@/core/query/query-keys'
import { mcpServerDisplayName, mcpServerLogo } from '@/core/integrations/mcp-names'
import { isMcpProvider } from './mcp-provider'

/**
 * Just the fields that are rewritten, so that actions and triggers can go through the same
 * function and keep their own types.
 */
type Provider = Pick<FlowActionProvider, 'provider' | 'provider_label' | 'logo_url'>

/** Gives a tool server the name and the logo that it has elsewhere. */
function normalizeIntegrationProvider<Entry extends Provider>(entry: Entry): Entry {
  // Other providers come back as the same object, untouched.
  if (!isMcpProvider(entry.provider)) return entry
  // A missing label is looked up as an empty text. The entry's own logo wins below; with a null or
  // empty one the server's logo is used, and failing that an empty text.
  const label = entry.provider_label ?? ''
  return {
    ...entry,
    provider_label: mcpServerDisplayName(label),
    logo_url: entry.logo_url || (mcpServerLogo(label) ?? ''),
  }
}

/**
 * A missing list becomes an empty one, so callers can map over the result without a check.
 */
const normalized = <Entry extends Provider>(entries: Entry[] | null | undefined): Entry[] =>
  (entries ?? []).map(normalizeIntegrationProvider)

const flowActionApi = {
  listConnected: async (search?: string): Promise<FlowActionProvider[]> =>
    normalized(await connectedAppsApi.listActions(search)),
}

const flowTriggerApi = {
  listConnected: async (): Promise<FlowTriggerProvider[]> =>
    normalized(await connectedAppsApi.listTriggers()),
}

/**
 * In milliseconds: for one minute a fetched list counts as fresh.
 */
const FRESH_MS = 60_000

export const useConnectedActions = () =>
  useWorkspaceQuery({
    queryKey: queryKeys.integrations.connectedActions,
    // Called without a search, so the list under this key is the unfiltered one. The arrow also
    // keeps whatever the query passes to its function from landing in `search`.
    queryFn: () => flowActionApi.listConnected(),
    staleTime: FRESH_MS,
  })

export const useConnectedTriggers = () =>
  useWorkspaceQuery({
    queryKey: queryKeys.integrations.connectedTriggers,
    queryFn: () => flowTriggerApi.listConnected(),
    staleTime: FRESH_MS,
  })
