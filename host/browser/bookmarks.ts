/*
 * Keeps the bookmarks of a browser profile inside that profile's record. Reading sorts a copy,
 * while adding and removing look the profile up, check, change the record and end in one common
 * step that stamps the record, has it written, and tells the pages and the new-tab pages. A
 * refusal comes back as a result, before the record has changed.
 */
import { randomUUID } from 'node:crypto'

import type { BrowserBookmark, OperationResult } from '../bridge'
import { failure } from '../failure'
import type { BrowserManager } from './browser-manager'
import { profileNotFound } from './profiles'
import {
  type BrowserLiveProfile,
  isNewTabUrl,
  MAX_BOOKMARKS_PER_PROFILE,
  normalizeNavigateUrl,
} from './types'

export class Bookmarks {
  constructor(private readonly browser: BrowserManager) {}

  /** The newest first. */
  listBookmarks(profileId: string): BrowserBookmark[] {
    // An unknown profile reads as an empty list, not as a failure.
    const bookmarks = this.browser.profiles.get(profileId)?.record.bookmarks ?? []
    return bookmarks.toSorted((a, b) => b.createdAt - a.createdAt)
  }

  /** The active tab's page, unless an address is given. */
  addBookmark(
    profileId: string,
    input: { url?: string; title?: string },
  ): OperationResult<{ bookmark: BrowserBookmark; bookmarks: BrowserBookmark[] }> {
    const profile = this.browser.profiles.get(profileId)
    if (!profile) return profileNotFound
    const { bookmarks } = profile.record
    if (bookmarks.length >= MAX_BOOKMARKS_PER_PROFILE)
      return failure(`Maximum of ${MAX_BOOKMARKS_PER_PROFILE} bookmarks reached`)
    const active = [...profile.tabs.values()].find(({ state }) => state.isActive)?.state
    const url = normalizeNavigateUrl(input.url || active?.url) ?? active?.url
    if (!url || isNewTabUrl(url)) return failure('Nothing to bookmark')
    if (bookmarks.some((known) => known.url === url)) return failure('Already bookmarked')
    // A title of blanks passes the || and is trimmed to nothing, so the last fallback makes it the
    // address.
    const title = (input.title || active?.title || url).trim() || url
    const bookmark = { id: randomUUID(), url, title, createdAt: Date.now() }
    bookmarks.push(bookmark)
    return { success: true, bookmark, bookmarks: this.#changed(profile) }
  }

  removeBookmark(profileId: string, bookmarkId: string): OperationResult<{ bookmarks: BrowserBookmark[] }> {
    const profile = this.browser.profiles.get(profileId)
    if (!profile) return profileNotFound
    const { record } = profile
    const kept = record.bookmarks.filter(({ id }) => id !== bookmarkId)
    if (kept.length === record.bookmarks.length) return failure('Bookmark not found')
    record.bookmarks = kept
    return { success: true, bookmarks: this.#changed(profile) }
  }

  /**
   * Call this after the record has changed: the list it sends and returns is read back from there.
   */
  #changed({ record }: BrowserLiveProfile): BrowserBookmark[] {
    record.updatedAt = Date.now()
    this.browser.profiles.schedulePersist(true)
    const bookmarks = this.listBookmarks(record.id)
    this.browser.push('browser.onBookmarksUpdated', { profileId: record.id, bookmarks })
    this.browser.newTab.refreshNewTabPages(record.id)
    return bookmarks
  }
}
