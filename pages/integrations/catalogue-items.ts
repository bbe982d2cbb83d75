/** The rows of the app catalogue, whichever source they come from. */
import type { NangoCatalogEntry } from '@/core/records'
import { lookUp } from '@/core/look-up'
import { integrationCatalogDescriptions } from './catalog-descriptions'
import { mapServiceCategories } from './connection-helpers'
import { type McpCatalogEntry, mcpCatalog } from './mcp-catalog'

/**
 * One shape for both sources, so that searching, sorting and grouping need not know where a row
 * came from. Only `source` still tells them apart.
 */
export interface CatalogueItem {
  /**
   * The prefix `app:` or `mcp:` keeps a service and a tool server with the same id from replacing
   * each other in `catalogueItems`.
   */
  key: string
  name: string
  logo: string
  subtitle: string
  categories: readonly string[]
  connected: boolean
  /**
   * Exactly one of the two keys is set by `catalogueItems`; test with `in` to learn which kind of
   * row it is.
   */
  source: { service: NangoCatalogEntry } | { tools: McpCatalogEntry }
}

/**
 * Without a description of its own, a service shows its mapped categories: `crm` and `video` give
 * "Productivity · Communication". Unknown categories alone give an empty text.
 */
export const serviceSubtitle = ({ provider, categories }: NangoCatalogEntry): string =>
  lookUp(integrationCatalogDescriptions, provider) ?? mapServiceCategories(categories).join(' · ')

/** Sorted by name; equal names stay in the order of their sources. */
export function catalogueItems(
  services: readonly NangoCatalogEntry[],
  isServiceConnected: (key: string) => boolean,
  areToolsConnected: (entry: McpCatalogEntry) => boolean,
): CatalogueItem[] {
  const items: CatalogueItem[] = [
    ...services.map((service) => ({
      key: `app:${service.unique_key}`,
      name: service.display_name || service.unique_key,
      logo: service.logo,
      subtitle: serviceSubtitle(service),
      categories: mapServiceCategories(service.categories),
      connected: isServiceConnected(service.unique_key),
      source: { service },
    })),
    ...mcpCatalog.map((tools) => ({
      key: `mcp:${tools.id}`,
      name: tools.name,
      logo: tools.logo,
      subtitle: tools.description,
      categories: [tools.category],
      connected: areToolsConnected(tools),
      source: { tools },
    })),
  ]
  const { compare } = new Intl.Collator()
  // A service may be listed twice.
  const byKey = new Map(items.map((item) => [item.key, item]))
  // For a repeated key the Map keeps the place of the first row but the content of the last. The
  // sort works on a fresh array and is stable.
  return [...byKey.values()].sort((a, b) => compare(a.name, b.name))
}

/** `query` is trimmed and in lower case. */
export const matchesCatalogue = ({ name, subtitle }: CatalogueItem, query: string): boolean =>
  query === '' || `${name} ${subtitle}`.toLowerCase().includes(query)

/**
 * Added to the titles through a Set, so it makes no second section if the caller already lists it.
 */
const OTHER = 'Other'

/** Each row stands once, in the section of its first category. */
export const groupCatalogue = (
  items: readonly CatalogueItem[],
  categories: readonly string[],
): { title: string; items: CatalogueItem[] }[] =>
  [...new Set([...categories, OTHER])]
    .map((title) => ({ title, items: items.filter((item) => (item.categories[0] ?? OTHER) === title) }))
    .filter((section) => section.items.length > 0)

const POPULAR_APP_NAMES = ['Google Mail', 'Google Calendar', 'GitHub', 'Notion', 'Linear', 'HubSpot']

/**
 * The result follows the order of the names above, not that of `items`. Names must match exactly;
 * one without a row is left out, and of several rows with one name the first is taken.
 */
export const popularItems = (items: readonly CatalogueItem[]): CatalogueItem[] =>
  POPULAR_APP_NAMES.flatMap((name) => items.find((item) => item.name === name) ?? [])
