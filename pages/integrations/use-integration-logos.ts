/** How outside services look and what they are called, for lists and chips. */
import { useMemo } from 'react'
import { nangoApi } from '@/core/endpoints/nango'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedQuery } from '@/core/query/use-cached-query'
import type { NangoCatalogEntry } from '@/core/records'
import { findMcpListing } from '@/core/integrations/mcp-directory'
import { MCP_PROVIDER, MCP_TOOL_PREFIX } from '@/core/integrations/mcp-names'
import { providerNameIn } from '@/core/integrations/provider-names'

/**
 * One shared array, so the memo below keeps its result while the catalogue is unread.
 */
const NO_ENTRIES: NangoCatalogEntry[] = []

function logoIn(
  catalogue: readonly NangoCatalogEntry[],
  provider: string,
  connectionId?: string | null,
): string | undefined {
  // For tool servers the connection id is what finds the listing, since the provider is the same
  // for all of them.
  if (provider === MCP_PROVIDER) return findMcpListing(connectionId)?.logo || undefined
  // The prefix is cut off first: what follows it is looked up as the server's name.
  if (provider.startsWith(MCP_TOOL_PREFIX))
    return findMcpListing(provider.slice(MCP_TOOL_PREFIX.length))?.logo || undefined
  // ' Slack ' is compared as 'slack', so it finds an entry whose display name is 'Slack'. The
  // first match in catalogue order wins.
  const name = provider.trim().toLowerCase()
  // A blank provider would otherwise match an entry with an empty name.
  if (!name) return undefined
  const entry = catalogue.find((entry) =>
    [entry.unique_key, entry.provider, entry.display_name].some((known) => known?.toLowerCase() === name),
  )
  return entry?.logo || undefined
}

/** The services that can be connected. The same for all workspaces, and read once. */
export const useIntegrationCatalog = () =>
  useCachedQuery({
    queryKey: queryKeys.integrations.catalog(),
    queryFn: async () => (await nangoApi.listIntegrations()).data,
    staleTime: Infinity,
  })

export function useIntegrationLogos() {
  const { data: catalogue = NO_ENTRIES } = useIntegrationCatalog()
  // Both functions keep their identity until the catalogue changes.
  return useMemo(
    () => ({
      getLogo: (provider?: string | null, connectionId?: string | null) =>
        provider ? logoIn(catalogue, provider, connectionId) : undefined,
      getName: (provider: string) => providerNameIn(catalogue, provider),
    }),
    [catalogue],
  )
}
