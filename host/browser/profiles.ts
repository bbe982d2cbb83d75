/** The browser's profiles: whose they are, which one is active, and when the store is written. */
import { randomUUID } from 'node:crypto'

import type { BrowserProfileSummary, OperationResult } from '../bridge'
import type { BrowserManager } from './browser-manager'
import {
  loadProfileStore,
  mostRecent,
  normalizeIsDefaultFlags,
  profileStorePath,
  repairRecord,
  saveProfileStore,
} from './profile-store'
import {
  type BrowserLiveProfile,
  type BrowserProfileRecord,
  DEFAULT_COLORS,
  DEFAULT_HOME_URL,
  defaultPermissions,
  isNewTabUrl,
  MAX_PROFILES,
  normalizeNavigateUrl,
  partitionForProfile,
  STORED_NEW_TAB,
} from './types'

/**
 * Each further change starts this wait again, up to the limit below.
 */
const PERSIST_DELAY_MS = 400
/** A site may change its title without end. */
const LONGEST_PERSIST_DELAY_MS = 5000

/**
 * Shared by the methods that take an id, so callers see one and the same failure.
 */
export const profileNotFound = { success: false, error: 'Profile not found' } as const

/**
 * Joins the stored record of each profile with its live tabs. Methods that take an account use the
 * one shown unless told otherwise, and each account has its own default. Whoever changes a record
 * must call schedulePersist, or the change waits in memory for some later save.
 */
export class Profiles {
  /** In the order in which they were loaded or created. */
  readonly byId = new Map<string, BrowserLiveProfile>()
  activeProfileId: string | null = null
  /** Whom the application shows; none while nobody is signed in. What names no profile means that of this account. */
  account: string | undefined
  /** Those that are gone but for what their sites have kept. */
  readonly removed = new Set<BrowserProfileRecord>()
  readonly #storePath: string
  #persistTimer: NodeJS.Timeout | undefined
  /**
   * Time of the first change since the last write; undefined while nothing waits.
   */
  #unsavedSince: number | undefined

  /**
   * Removed records are set aside unrepaired, so that they never appear as profiles; the others
   * are repaired before anything reads them.
   */
  constructor({ host }: Pick<BrowserManager, 'host'>) {
    this.#storePath = profileStorePath(host.runtime.facts.userDataPath)
    for (const record of loadProfileStore(this.#storePath))
      if (record.isRemoved) this.removed.add(record)
      else this.#add(repairRecord(record))
    const accounts = new Set(this.#records().map(({ account }) => account))
    // A filter and not "some", because the call also corrects the flags: "some" would stop at the
    // first account that needed it. Profiles without an owner count as one account here.
    const repaired = [...accounts].filter((account) => normalizeIsDefaultFlags(this.#recordsOf(account)))
    if (repaired.length > 0) this.persistNow()
  }

  /** A profile without an owner goes to the first account that comes: before, all accounts had that one. */
  show(account: string | undefined): void {
    this.account = account
    // The active profile may belong to the account shown before.
    this.activeProfileId = null
    const ownerless = account === undefined ? [] : this.#recordsOf(undefined)
    if (ownerless.length === 0) return
    // Must be asked before the loop, after which the adopted profiles would count as the account's
    // own.
    const hasOwn = this.#recordsOf(account).length > 0
    // An adopted default keeps its flag only where the account had no profile yet; otherwise the
    // account could end up with two defaults.
    for (const record of ownerless) Object.assign(record, { account, isDefault: record.isDefault && !hasOwn })
    this.schedulePersist(true)
  }

  get(id: string | null | undefined): BrowserLiveProfile | undefined {
    // A missing id becomes the empty string, so the null of resolveProfileId can be passed
    // straight in.
    return this.byId.get(id ?? '')
  }

  get active(): BrowserLiveProfile | undefined {
    return this.get(this.activeProfileId)
  }

  /** The default first, then the most recently active. */
  listProfiles(account = this.account): BrowserProfileSummary[] {
    return this.#recordsOf(account)
      .toSorted((a, b) => Number(b.isDefault) - Number(a.isDefault) || b.lastActiveAt - a.lastActiveAt)
      .map(toPublicProfile)
  }

  /** An empty id and "default" mean the profile that the interface and the agents open. */
  resolveProfileId(profileId?: string | null, account = this.account): string | null {
    const wanted = (profileId ?? '').trim()
    if (wanted && wanted.toLowerCase() !== 'default') {
      const known = this.get(wanted)
      // The id of another account's profile gives null, as an unknown one does, and not the
      // default in its place.
      return known && known.record.account === account ? wanted : null
    }
    // Without a marked default the first in the list serves, which is then the most recently
    // active. Null means that the account has no profile.
    return this.getDefaultProfileId(account) ?? this.listProfiles(account)[0]?.id ?? null
  }

  getDefaultProfileId(account = this.account): string | null {
    return this.#recordsOf(account).find(({ isDefault }) => isDefault)?.id ?? null
  }

  ensureDefaultProfile(
    account = this.account,
  ): OperationResult<{ profileId: string; profile: BrowserProfileSummary }> {
    // An existing profile is returned even when none is marked as default; one is created only for
    // an account without any.
    const known = this.get(this.resolveProfileId('', account))
    if (known) return { success: true, profileId: known.record.id, profile: toPublicProfile(known.record) }
    const created = this.createProfile({ name: 'Default' }, account)
    return created.success ? { ...created, profileId: created.profile.id } : created
  }

  createProfile(
    input: { name: string; color?: string; homeUrl?: string },
    account = this.account,
  ): OperationResult<{ profile: BrowserProfileSummary }> {
    // The limit holds for each account by itself, and removed profiles no longer count.
    if (this.#recordsOf(account).length >= MAX_PROFILES)
      return { success: false, error: 'Only one browser profile is supported' }
    const name = (input.name ?? '').trim()
    if (!name) return { success: false, error: 'Name is required' }
    const id = randomUUID()
    const now = Date.now()
    // Null for text that leads nowhere. That and a new-tab address both become DEFAULT_HOME_URL
    // below.
    const homeUrl = normalizeNavigateUrl(input.homeUrl)
    // Without a chosen color the palette is walked in turn, by the number of profiles of all
    // accounts together. The first profile of an account becomes its default.
    const record: BrowserProfileRecord = {
      id,
      name,
      color: input.color?.trim() || (DEFAULT_COLORS[this.byId.size % DEFAULT_COLORS.length] ?? ''),
      partition: partitionForProfile(id),
      homeUrl: homeUrl && !isNewTabUrl(homeUrl) ? homeUrl : DEFAULT_HOME_URL,
      createdAt: now,
      updatedAt: now,
      lastActiveAt: now,
      isDefault: this.getDefaultProfileId(account) === null,
      account,
      savedTabs: [],
      bookmarks: [],
      permissions: defaultPermissions(),
    }
    this.#add(record)
    this.schedulePersist()
    return { success: true, profile: toPublicProfile(record) }
  }

  setDefaultProfile(id: string): OperationResult<{ profile: BrowserProfileSummary }> {
    const profile = this.get(id)
    if (!profile) return profileNotFound
    // Setting and clearing in one pass leaves a single default in this account and touches no
    // other.
    for (const record of this.#recordsOf(profile.record.account)) record.isDefault = record.id === id
    return this.#changed(profile.record)
  }

  renameProfile(id: string, newName: string): OperationResult<{ profile: BrowserProfileSummary }> {
    const profile = this.get(id)
    if (!profile) return profileNotFound
    const name = (newName ?? '').trim()
    if (!name) return { success: false, error: 'Name is required' }
    profile.record.name = name
    return this.#changed(profile.record)
  }

  /** One of the account's others takes the place of a default that is removed. */
  remove({ record }: BrowserLiveProfile): BrowserProfileRecord {
    const { id, partition, account } = record
    // Has to come before the search for an heir, which could otherwise pick the profile that is
    // being removed.
    this.byId.delete(id)
    // Name, bookmarks and tabs are dropped; the id and the partition remain, so that the site data
    // can still be found after a restart. The caller receives the very object that is in the set,
    // which it needs to delete it from there.
    const removed = { id, partition, isRemoved: true } as BrowserProfileRecord
    this.removed.add(removed)
    const heir = mostRecent(this.#recordsOf(account))
    if (heir && this.getDefaultProfileId(account) === null) heir.isDefault = true
    this.schedulePersist(true)
    return removed
  }

  /** Several changes within a short while are written once. */
  schedulePersist(immediate = false): void {
    clearTimeout(this.#persistTimer)
    // Keeps the time of the first unsaved change, however many follow.
    this.#unsavedSince ??= Date.now()
    // What is left of the longest delay. With changes still coming 4800 ms after the first, 200 ms
    // remain, and the timer takes those instead of 400.
    const rest = this.#unsavedSince + LONGEST_PERSIST_DELAY_MS - Date.now()
    if (immediate) this.persistNow()
    else this.#persistTimer = setTimeout(() => this.persistNow(), Math.min(rest, PERSIST_DELAY_MS))
  }

  persistNow(): void {
    clearTimeout(this.#persistTimer)
    // The next change starts a new period of waiting.
    this.#unsavedSince = undefined
    // A profile without open tabs keeps the saved tabs it has. Otherwise a save soon after the
    // start would replace them with an empty list.
    for (const profile of this.byId.values()) if (profile.tabs.size > 0) snapshotTabsToRecord(profile)
    // Removed records are written too, or the next start would no longer know of their partitions.
    saveProfileStore(this.#storePath, [...this.#records(), ...this.removed])
  }

  #recordsOf(owner: string | undefined): BrowserProfileRecord[] {
    return this.#records().filter(({ account }) => account === owner)
  }

  #records(): BrowserProfileRecord[] {
    return [...this.byId.values()].map(({ record }) => record)
  }

  /**
   * The saved tabs stay in the record; nothing is opened here.
   */
  #add(record: BrowserProfileRecord) {
    this.byId.set(record.id, { record, tabs: new Map(), viewportVisible: false })
  }

  #changed(record: BrowserProfileRecord) {
    record.updatedAt = Date.now()
    this.schedulePersist()
    return { success: true, profile: toPublicProfile(record) } as const
  }
}

export function toPublicProfile(record: BrowserProfileRecord): BrowserProfileSummary {
  // Names what must not leave the record. Every other field passes through, unknown ones from the
  // store included, so a new private field has to be added here.
  const { savedTabs: _, permissions: __, account: ___, bookmarks, ...summary } = record
  return { ...summary, bookmarkCount: bookmarks.length }
}

/** A new-tab page is stored by its name: its address carries the whole page. */
export function snapshotTabsToRecord({ record, tabs }: BrowserLiveProfile): void {
  record.savedTabs = [...tabs.values()].map(({ state: { id, url, title, isActive } }) => ({
    id,
    url: isNewTabUrl(url) ? STORED_NEW_TAB : url,
    title,
    isActive,
  }))
  record.updatedAt = Date.now()
}
