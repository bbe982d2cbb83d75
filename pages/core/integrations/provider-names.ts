/** What outside services are called, as far as the page has read their catalogue. */
import { queryClient } from '../query/query-cache'
import { queryKeys } from '../query/query-keys'
import type { NangoCatalogEntry } from '../records'

/**
 * Expects a name that is already trimmed and in lower case. A field the entry lacks matches
 * nothing.
 */
const isNamed = ({ unique_key, provider }: NangoCatalogEntry, name: string): boolean =>
  unique_key?.toLowerCase() === name || provider?.toLowerCase() === name

export const providerNameIn = (
  catalogue: readonly NangoCatalogEntry[],
  provider: string,
): string | undefined => {
  const name = provider.trim().toLowerCase()
  return name ? catalogue.find((entry) => isNamed(entry, name))?.display_name || undefined : undefined
}

/**
 * Reads what the query cache holds and fetches nothing itself, so the answer is undefined until
 * the catalogue has been loaded.
 */
export const integrationProviderDisplayName = (provider: string): string | undefined =>
  providerNameIn(queryClient.getQueryData(queryKeys.integrations.catalog()) ?? [], provider)
