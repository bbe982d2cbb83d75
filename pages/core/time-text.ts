import { detectTimeZone } from './api/time-zone'

let zoneOfUser: () => string | null | undefined = detectTimeZone

export const resolveTimeZone = (zone?: string | null): string => zone?.trim() || detectTimeZone()

export const userTimeZone = (): string => resolveTimeZone(zoneOfUser())

export const setUserTimeZoneResolver = (resolver: () => string | null | undefined): void => {
  zoneOfUser = resolver
}
