/** The browser's profiles: which there are, which one is active, and when the store is written. */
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

const PERSIST_DELAY_MS = 400

export const profileNotFound = { success: false, error: 'Profile not found' } as const

export class Profiles {
  /** In the order in which they were loaded or created. */
  readonly byId = new Map<string, BrowserLiveProfile>()
  activeProfileId: string | null = null
  readonly #storePath: string
  #persistTimer: NodeJS.Timeout | undefined

  constructor({ host }: Pick<BrowserManager, 'host'>) {
    this.#storePath = profileStorePath(host.runtime.facts.userDataPath)
    for (const record of loadProfileStore(this.#storePath)) this.#add(repairRecord(record))
    if (normalizeIsDefaultFlags(this.#records())) this.persistNow()
  }

  get(id: string | null | undefined): BrowserLiveProfile | undefined {
    return this.byId.get(id ?? '')
  }

  get active(): BrowserLiveProfile | undefined {
    return this.get(this.activeProfileId)
  }

  /** The default first, then the most recently active. */
  listProfiles(): BrowserProfileSummary[] {
    return this.#records()
      .toSorted((a, b) => Number(b.isDefault) - Number(a.isDefault) || b.lastActiveAt - a.lastActiveAt)
      .map(toPublicProfile)
  }

  /** An empty id and "default" mean the profile that the interface and the agents open. */
  resolveProfileId(profileId?: string | null): string | null {
    const wanted = (profileId ?? '').trim()
    if (wanted && wanted.toLowerCase() !== 'default') return this.byId.has(wanted) ? wanted : null
    return this.getDefaultProfileId() ?? this.activeProfileId ?? this.listProfiles()[0]?.id ?? null
  }

  getDefaultProfileId(): string | null {
    return this.#records().find(({ isDefault }) => isDefault)?.id ?? null
  }

  ensureDefaultProfile(): OperationResult<{ profileId: string; profile: BrowserProfileSummary }> {
    const known = this.get(this.resolveProfileId())
    if (known) return { success: true, profileId: known.record.id, profile: toPublicProfile(known.record) }
    const created = this.createProfile({ name: 'Default' })
    return created.success ? { ...created, profileId: created.profile.id } : created
  }

  createProfile(input: {
    name: string
    color?: string
    homeUrl?: string
  }): OperationResult<{ profile: BrowserProfileSummary }> {
    if (this.byId.size >= MAX_PROFILES)
      return { success: false, error: 'Only one browser profile is supported' }
    const name = (input.name ?? '').trim()
    if (!name) return { success: false, error: 'Name is required' }
    const id = randomUUID()
    const now = Date.now()
    const homeUrl = normalizeNavigateUrl(input.homeUrl)
    const record: BrowserProfileRecord = {
      id,
      name,
      color: input.color?.trim() || (DEFAULT_COLORS[this.byId.size % DEFAULT_COLORS.length] ?? ''),
      partition: partitionForProfile(id),
      homeUrl: homeUrl && !isNewTabUrl(homeUrl) ? homeUrl : DEFAULT_HOME_URL,
      createdAt: now,
      updatedAt: now,
      lastActiveAt: now,
      isDefault: this.getDefaultProfileId() === null,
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
    for (const record of this.#records()) record.isDefault = record.id === id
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

  /** One of the others takes the place of a default that is removed. */
  remove(id: string): void {
    this.byId.delete(id)
    const heir = mostRecent(this.#records())
    if (heir && this.getDefaultProfileId() === null) heir.isDefault = true
  }

  /** Several changes within a short while are written once. */
  schedulePersist(immediate = false): void {
    if (this.active && this.active.tabs.size > 0) snapshotTabsToRecord(this.active)
    clearTimeout(this.#persistTimer)
    if (immediate) this.persistNow()
    else this.#persistTimer = setTimeout(() => this.persistNow(), PERSIST_DELAY_MS)
  }

  persistNow(): void {
    clearTimeout(this.#persistTimer)
    saveProfileStore(this.#storePath, this.#records())
  }

  #records(): BrowserProfileRecord[] {
    return [...this.byId.values()].map(({ record }) => record)
  }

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
  const { savedTabs: _, permissions: __, bookmarks, ...summary } = record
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
