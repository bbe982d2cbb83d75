/*
 * Picks at most four catalogue entries: for each preferred name in turn the first entry that
 * contains it, then the remaining ones in catalogue order.
 */
import type { NangoCatalogEntry } from '@/core/records'

const MOST_SHOWN = 4
const PREFERRED_INTEGRATION_NAMES = [
  'slack',
  'salesforce',
  'hubspot',
  'google',
  'notion',
  'github',
  'attio',
  'zoom',
  'calendly',
  'zendesk',
  'jira',
  'asana',
  'linear',
  'stripe',
  'intercom',
  'microsoft teams',
  'zoho',
  'dropbox',
]

/** The services that most people know, before the others. */
export function preferredIntegrations(catalogue: readonly NangoCatalogEntry[]): NangoCatalogEntry[] {
  // A set, so that an entry which matches two names is shown once, at its first place.
  const chosen = new Set<NangoCatalogEntry>()
  for (const name of PREFERRED_INTEGRATION_NAMES) {
    // Of Google Mail and Google Drive, 'google' takes whichever the catalogue lists first; the
    // other one waits among the rest.
    const entry = catalogue.find(({ display_name }) => display_name?.toLowerCase().includes(name))
    if (entry) chosen.add(entry)
  }
  return [...chosen, ...catalogue.filter((entry) => !chosen.has(entry))].slice(0, MOST_SHOWN)
}
