/** The searches of the page's account that led somewhere, by workspace, the latest first. */
import { ownKey } from '@/core/accounts/user-key'
import { isRecord } from '@/core/json-record'
import { readStoredList, writeStored, writeStoredValue } from '@/core/page-storage'
import { filtersText, NO_FILTERS, type SearchFilters } from './search-filters'

/**
 * Holds for reading as well as saving, so a longer stored list is cut too.
 */
const MOST = 10

export interface RecentSearch {
  query: string
  filters: SearchFilters
  /** Milliseconds since the epoch. */
  timestamp: number
}

/**
 * Null and an empty id share the key that ends in 'workspace'.
 */
const keyOf = (companyId: string | null): string =>
  ownKey(`orvel:global-search-history:${companyId || 'workspace'}`)

/**
 * Looks no deeper into the filters than that they are a record, as the reader fills in missing
 * fields from NO_FILTERS.
 */
const isRecentSearch = (value: unknown): value is RecentSearch =>
  isRecord(value) &&
  typeof value.query === 'string' &&
  typeof value.timestamp === 'number' &&
  isRecord(value.filters)

/**
 * Damaged entries go first, since the later steps use their fields. Sorting comes before the cut,
 * so the latest remain in whatever order they were stored.
 */
export const readRecentSearches = (companyId: string | null): RecentSearch[] =>
  readStoredList('localStorage', keyOf(companyId))
    .filter(isRecentSearch)
    .map((search) => ({ ...search, filters: { ...NO_FILTERS, ...search.filters } }))
    .sort((a, b) => b.timestamp - a.timestamp)
    .slice(0, MOST)

/**
 * What makes two searches the same: 'Logo ' and 'logo' are one if their filters agree.
 */
const textOf = ({ query, filters }: Omit<RecentSearch, 'timestamp'>): string =>
  query.trim().toLowerCase() + filtersText(filters)

/** A search that is known already moves to the front. */
export function saveRecentSearch(companyId: string | null, text: string, filters: SearchFilters): void {
  const search = { query: text.trim(), filters, timestamp: Date.now() }
  if (!search.query) return
  const others = readRecentSearches(companyId).filter((other) => textOf(other) !== textOf(search))
  writeStoredValue('localStorage', keyOf(companyId), [search, ...others].slice(0, MOST))
}

export const clearRecentSearches = (companyId: string | null): void =>
  writeStored('localStorage', keyOf(companyId), null)
