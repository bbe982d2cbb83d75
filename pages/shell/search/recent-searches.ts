/** The searches that led somewhere, by workspace, the latest first. */
import { Predicate } from 'effect'
import { readStored, writeStored } from '@/core/page-storage'
import { filtersText, NO_FILTERS, type SearchFilters } from './search-filters'

const MOST = 10

export interface RecentSearch {
  query: string
  filters: SearchFilters
  /** Milliseconds since the epoch. */
  timestamp: number
}

const keyOf = (companyId: string | null): string => `orvel:global-search-history:${companyId || 'workspace'}`

const isRecentSearch = (value: unknown): value is RecentSearch =>
  Predicate.isObject(value) &&
  typeof value.query === 'string' &&
  typeof value.timestamp === 'number' &&
  Predicate.isObject(value.filters)

export function readRecentSearches(companyId: string | null): RecentSearch[] {
  try {
    const stored: unknown = JSON.parse(readStored('localStorage', keyOf(companyId)) ?? '[]')
    if (!Array.isArray(stored)) return []
    return stored
      .filter(isRecentSearch)
      .map((search) => ({ ...search, filters: { ...NO_FILTERS, ...search.filters } }))
      .sort((a, b) => b.timestamp - a.timestamp)
      .slice(0, MOST)
  } catch {
    return [] // Damaged text is worth no more than none.
  }
}

const textOf = ({ query, filters }: Omit<RecentSearch, 'timestamp'>): string =>
  query.trim().toLowerCase() + filtersText(filters)

/** A search that is known already moves to the front. */
export function saveRecentSearch(companyId: string | null, text: string, filters: SearchFilters): void {
  const search = { query: text.trim(), filters, timestamp: Date.now() }
  if (!search.query) return
  const others = readRecentSearches(companyId).filter((other) => textOf(other) !== textOf(search))
  writeStored('localStorage', keyOf(companyId), JSON.stringify([search, ...others].slice(0, MOST)))
}

export const clearRecentSearches = (companyId: string | null): void =>
  writeStored('localStorage', keyOf(companyId), null)
