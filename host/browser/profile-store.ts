/** The one file that keeps every browser profile. */
import { copyFileSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

import { LEGACY_DEFAULT_HOME_URL } from '../settings'
import { type BrowserProfileRecord, DEFAULT_HOME_URL, defaultPermissions, partitionForProfile } from './types'

const STORE_VERSION = 1

export const profileStorePath = (userDataPath: string): string => join(userDataPath, 'browser-profiles.json')

/** Without its record a profile has lost its bookmarks, and every site that it was signed in to. */
const copyOf = (path: string) => `${path}.copy`

/** Never fails: in place of a damaged store its copy holds, and without a readable one there are no profiles. */
export const loadProfileStore = (path: string): BrowserProfileRecord[] =>
  readStore(path) ?? readStore(copyOf(path)) ?? []

function readStore(path: string): BrowserProfileRecord[] | null {
  let store: unknown
  try {
    store = JSON.parse(readFileSync(path, 'utf8'))
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT')
      console.error('[browser] failed to load profile store', error)
    return null
  }
  if (!isRecord(store) || !Array.isArray(store.profiles)) return null
  return store.profiles.filter(
    (profile): profile is BrowserProfileRecord =>
      isRecord(profile) && typeof profile.id === 'string' && typeof profile.partition === 'string',
  )
}

/** Never fails: the records stay in memory, and the next save writes them again. */
export function saveProfileStore(path: string, profiles: BrowserProfileRecord[]): void {
  const draft = `${path}.new`
  try {
    mkdirSync(dirname(path), { recursive: true })
    // A write that is cut off leaves the old store whole.
    writeFileSync(draft, JSON.stringify({ version: STORE_VERSION, profiles }, null, 2), { flush: true })
    renameSync(draft, path)
    copyFileSync(path, copyOf(path))
  } catch (error) {
    console.error('[browser] failed to save profile store', error)
  }
}

/** Completes a record of an earlier version in place, so that all else in it survives the next save. */
export function repairRecord(record: BrowserProfileRecord): BrowserProfileRecord {
  record.partition ||= partitionForProfile(record.id)
  if (!Array.isArray(record.savedTabs)) record.savedTabs = []
  if (!Array.isArray(record.bookmarks)) record.bookmarks = []
  record.permissions ??= defaultPermissions()
  if (typeof record.isDefault !== 'boolean') record.isDefault = false
  if (`${record.homeUrl}/`.replace(/\/\/$/, '/') === LEGACY_DEFAULT_HOME_URL)
    record.homeUrl = DEFAULT_HOME_URL
  return record
}

/** Leaves exactly one default among the records; answers whether it had to change any. */
export function normalizeIsDefaultFlags(records: BrowserProfileRecord[]): boolean {
  const marked = records.filter((record) => record.isDefault)
  if (records.length === 0 || marked.length === 1) return false
  const chosen = mostRecent(marked.length > 0 ? marked : records)
  for (const record of records) record.isDefault = record === chosen
  return true
}

/** The first of them among equal times. */
export const mostRecent = (records: BrowserProfileRecord[]): BrowserProfileRecord | undefined =>
  records.toSorted((a, b) => b.lastActiveAt - a.lastActiveAt)[0]

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
