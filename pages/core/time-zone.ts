/** The IANA id of the machine's zone. */
export const detectTimeZone = (): string => Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC'

/** Whether this machine knows the zone. */
export function isTimeZone(zone: string): boolean {
  try {
    return Boolean(new Intl.DateTimeFormat(undefined, { timeZone: zone }))
  } catch {
    return false
  }
}

export const timezoneHeaders = (): { 'X-Timezone': string } => ({ 'X-Timezone': detectTimeZone() })

let installedResolver: () => string | null | undefined = detectTimeZone

/** Says which zone the user has chosen; a blank answer stands for the machine's own. */
export const setUserTimeZoneResolver = (resolver: () => string | null | undefined): void => {
  installedResolver = resolver
}

export const resolveTimeZone = (zone?: string | null): string => zone?.trim() || detectTimeZone()

export const userTimeZone = (): string => resolveTimeZone(installedResolver())
