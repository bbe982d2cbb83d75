// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { ownKey } from '@/core/accounts/user-key'
import { clearRecentSearches, readRecentSearches, saveRecentSearch } from './recent-searches'
import { NO_FILTERS } from './search-filters'

/**
 * Counts up with each reading of the clock and isn't reset between tests, so a later save has a
 * later timestamp and the sort by time meets no ties.
 */
let time = 0
beforeEach(() => {
  localStorage.clear()
  vi.spyOn(Date, 'now').mockImplementation(() => ++time)
})

const save = (text: string, filters = {}) => saveRecentSearch('c', text, { ...NO_FILTERS, ...filters })
const queries = () => readRecentSearches('c').map(({ query }) => query)

test('keeps the ten latest searches, each once', () => {
  for (const query of 'abcdefghij') save(query)
  save(' ')
  // Trimmed and in lower case this equals the stored 'c', which it replaces at the front in its
  // new spelling. The blank search before it stores nothing.
  save(' C ')
  expect(queries().join('')).toBe('Cjihgfedba')
  // Filters count too: this 'c' stands beside 'C' and, as the eleventh, pushes out 'a'.
  save('c', { fromMe: true })
  expect(queries().join('')).toBe('cCjihgfedb')
  clearRecentSearches('c')
  expect(queries()).toEqual([])
})

test('overlooks what is damaged', () => {
  const stored = [
    { query: 'old', timestamp: 1, filters: {} },
    { query: 'x' },
    null,
    { query: 'new', timestamp: 2, filters: {} },
  ]
  localStorage.setItem(ownKey('orvel:global-search-history:c'), JSON.stringify(stored))
  expect(readRecentSearches('c')).toMatchObject([{ query: 'new', filters: NO_FILTERS }, { query: 'old' }])
  localStorage.setItem(ownKey('orvel:global-search-history:workspace'), '[')
  expect(readRecentSearches(null)).toEqual([])
})
