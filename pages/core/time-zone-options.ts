/** The zones offered in pickers, in this order. */
export const COMMON_TIME_ZONES: readonly { readonly zone: string; readonly label: string }[] = [
  { zone: 'UTC', label: 'UTC' },
  { zone: 'America/New_York', label: 'Eastern Time (ET)' },
  { zone: 'America/Chicago', label: 'Central Time (CT)' },
  { zone: 'America/Denver', label: 'Mountain Time (MT)' },
  { zone: 'America/Los_Angeles', label: 'Pacific Time (PT)' },
  { zone: 'America/Phoenix', label: 'Arizona (MST)' },
  { zone: 'America/Toronto', label: 'Toronto (ET)' },
  { zone: 'America/Vancouver', label: 'Vancouver (PT)' },
  { zone: 'America/Sao_Paulo', label: 'São Paulo (BRT)' },
  { zone: 'Europe/London', label: 'London (GMT)' },
  { zone: 'Europe/Paris', label: 'Paris (CET)' },
  { zone: 'Europe/Berlin', label: 'Berlin (CET)' },
  { zone: 'Europe/Amsterdam', label: 'Amsterdam (CET)' },
  { zone: 'Asia/Dubai', label: 'Dubai (GST)' },
  { zone: 'Asia/Kolkata', label: 'India (IST)' },
  { zone: 'Asia/Singapore', label: 'Singapore (SGT)' },
  { zone: 'Asia/Shanghai', label: 'China (CST)' },
  { zone: 'Asia/Tokyo', label: 'Tokyo (JST)' },
  { zone: 'Australia/Sydney', label: 'Sydney (AEST)' },
  { zone: 'Pacific/Auckland', label: 'Auckland (NZST)' },
]

/**
 * The id has to match a listed zone exactly. One that isn't listed is its own label, with spaces
 * for underscores and its slashes kept: 'America/Argentina/Buenos_Aires' reads
 * 'America/Argentina/Buenos Aires'.
 */
const labelOf = (id: string): string =>
  COMMON_TIME_ZONES.find(({ zone }) => zone === id)?.label ?? id.replaceAll('_', ' ')

/**
 * Trims before the lookup, which would miss ' Asia/Tokyo ' and show the bare id. A blank zone
 * counts as 'UTC' here, whereas `timeZoneOptions` drops blank ones, having 'UTC' in its list
 * already.
 */
export const timeZoneLabel = (zone: string): string => labelOf(zone.trim() || 'UTC')

/** The common zones, and those of the user that are not among them. */
export const timeZoneOptions = (...own: string[]): string[] => [
  ...new Set([
    ...COMMON_TIME_ZONES.map(({ zone }) => zone),
    ...own.map((zone) => zone.trim()).filter(Boolean),
  ]),
]
