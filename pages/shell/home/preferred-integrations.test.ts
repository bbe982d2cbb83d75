/*
 * Checks which catalogue entries are picked and in what order: preferred names first, then the
 * rest as listed, four at the most.
 */
import { expect, test } from 'vitest'
import type { NangoCatalogEntry } from '@/core/records'
import { preferredIntegrations } from './preferred-integrations'

test.each([
  [
    ['Aha', 'Google Mail', 'Google Drive', 'Slack', 'Zoom'],
    ['Slack', 'Google Mail', 'Zoom', 'Aha'],
  ],
  [
    ['Aha', 'Bard', 'Cello', 'Drum', 'Eleven'],
    ['Aha', 'Bard', 'Cello', 'Drum'],
  ],
  [[], []],
])('of %j, %j are shown', (names, shown) => {
  // Only the name matters to the choice, so the cast leaves the other fields out.
  const catalogue = names.map((display_name) => ({ display_name }) as NangoCatalogEntry)
  expect(preferredIntegrations(catalogue).map(({ display_name }) => display_name)).toEqual(shown)
})
