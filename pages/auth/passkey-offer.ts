/** When to offer a passkey to somebody who signs in with a password, and how often they said no. */
import { readStored, readStoredRecord, writeStored, writeStoredValue } from '@/core/page-storage'

const PENDING_KEY = 'orvel_passkey_offer_pending'
const recordKey = (accountId: string) => `orvel_passkey_offer:${accountId}`

const MOST_SKIPS = 3
const PAUSE = 30 * 24 * 3_600_000

interface PasskeyOfferRecord {
  /** How often the offer was turned down since the count last began. */
  skips: number
  /** Milliseconds since the epoch. */
  lastSkipAt: number
  optedOut: boolean
}

export function readPasskeyOfferRecord(accountId: string): PasskeyOfferRecord {
  const { skips, lastSkipAt, optedOut } = accountId
    ? readStoredRecord('localStorage', recordKey(accountId))
    : {}
  return { skips: countOf(skips), lastSkipAt: countOf(lastSkipAt), optedOut: optedOut === true }
}

const countOf = (value: unknown) => (typeof value === 'number' && value >= 0 ? value : 0)

function updateRecord(accountId: string, changes: Partial<PasskeyOfferRecord>): PasskeyOfferRecord {
  const record = { ...readPasskeyOfferRecord(accountId), ...changes }
  if (accountId) writeStoredValue('localStorage', recordKey(accountId), record)
  return record
}

/** After the most skips in a row the offer rests; then the count begins anew. */
const isPauseOver = ({ lastSkipAt }: PasskeyOfferRecord, now: number) => now - lastSkipAt >= PAUSE

export function shouldOfferPasskey(
  accountId: string,
  hasPasskey: boolean,
  isSupported: boolean,
  now = Date.now(),
): boolean {
  if (!accountId || hasPasskey || !isSupported) return false
  const record = readPasskeyOfferRecord(accountId)
  return !record.optedOut && (record.skips < MOST_SKIPS || isPauseOver(record, now))
}

export function recordPasskeyOfferSkip(accountId: string, now = Date.now()): PasskeyOfferRecord {
  const record = readPasskeyOfferRecord(accountId)
  const beginsAnew = record.skips >= MOST_SKIPS && isPauseOver(record, now)
  return updateRecord(accountId, { skips: beginsAnew ? 1 : record.skips + 1, lastSkipAt: now })
}

export const optOutOfPasskeyOffer = (accountId: string): PasskeyOfferRecord =>
  updateRecord(accountId, { optedOut: true })

export const clearPasskeyOffer = (accountId: string): void =>
  writeStored('localStorage', recordKey(accountId), null)

// The pending offer: the sign-in page leaves it, and the card takes it up on the next page.

export const setPendingPasskeyOffer = (accountId: string): void =>
  writeStored('localStorage', PENDING_KEY, accountId)

export const readPendingPasskeyOffer = (): string | null => readStored('localStorage', PENDING_KEY) || null

export const clearPendingPasskeyOffer = (): void => writeStored('localStorage', PENDING_KEY, null)
