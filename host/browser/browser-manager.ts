/**
 * The in-app browser: one object for the host, which each of its subjects gets and finds its neighbours on. The
 * pages and the agents' tools work on the same tabs.
 */
import type { BrowserProfileSummary, BrowserTabState, OperationResult, PushName, PushValues } from '../bridge'
import type { Host } from '../host'
import { openExternalIfAllowed } from '../windows/navigation'
import type { DesktopWindow } from '../runtime/runtime'
import { AgentAutomation } from './agent-automation'
import { Bookmarks } from './bookmarks'
import { Commands } from './commands'
import { Downloads } from './downloads'
import { Menus } from './menus'
import { NewTabPages } from './new-tab-pages'
import { profileNotFound, Profiles, snapshotTabsToRecord, toPublicProfile } from './profiles'
import { SitePermissions } from './site-permissions'
import { Tabs } from './tabs'
import { type BrowserLiveProfile, type BrowserProfileRecord, isNewTabUrl, STORED_NEW_TAB } from './types'
import { Viewport } from './viewport'

export class BrowserManager {
  readonly profiles: Profiles
  readonly tabs = new Tabs(this)
  readonly viewport = new Viewport(this)
  readonly bookmarks = new Bookmarks(this)
  readonly commands = new Commands(this)
  readonly menus = new Menus(this)
  readonly downloads = new Downloads(this)
  readonly permissions = new SitePermissions(this)
  readonly agent = new AgentAutomation(this)
  readonly newTab: NewTabPages
  /** The partitions that have their rules. */
  readonly #wired = new Set<string>()

  constructor(readonly host: Host) {
    this.profiles = new Profiles(this)
    this.newTab = new NewTabPages(this)
    // The application has ended before they were empty.
    for (const record of this.profiles.removed) void this.#empty(record)
  }

  getMainWindow(): DesktopWindow | null {
    return this.host.mainWindow.current()
  }

  /** To the main window's page alone, and lost without one: the pages read the state anew when they open. */
  push<Name extends Extract<PushName, `browser.${string}`>>(name: Name, ...values: PushValues<Name>): void {
    this.host.bridge.push(this.getMainWindow(), name, ...values)
  }

  openInSystemBrowser(url: string): void {
    openExternalIfAllowed(this.host.runtime, url)
  }

  /** Every page of a partition, in whatever window, goes by the rules of its profile. */
  wireSession(profileId: string, partition: string): void {
    if (this.#wired.has(partition)) return
    this.#wired.add(partition)
    this.downloads.wireDownloads(profileId, partition)
    this.permissions.wirePermissions(profileId, partition)
  }

  /**
   * Each account has sites of its own, and its agents go on there. Nothing of them shows but while the application
   * shows the account.
   */
  showAccount(account: string | undefined): void {
    const { profiles, viewport, host } = this
    if (account === profiles.account) return
    viewport.hideViewport()
    profiles.show(account)
    for (const { record } of profiles.byId.values())
      host.runtime.guests.partition(record.partition).showWindows(record.account === account)
  }

  isShown(profileId: string): boolean {
    const profile = this.profiles.get(profileId)
    return profile !== undefined && profile.record.account === this.profiles.account
  }

  /** It is signed out, and leaves nothing here. */
  async forgetAccount(account: string): Promise<void> {
    const own = [...this.profiles.byId.values()].filter(({ record }) => record.account === account)
    await Promise.all(own.map(({ record }) => this.deleteProfile(record.id)))
  }

  /** Asks the pages to show the browser, so that no bare view ever stands in the window. */
  requestOpenPanel(profileId: string): void {
    const id = profileId.trim()
    if (id) this.push('browser.onOpenPanel', { profileId: id })
  }

  /** That of an account which the application doesn't show opens where nobody sees it, for its agents. */
  openProfile(
    profileId: string,
  ): OperationResult<{ profile: BrowserProfileSummary; tabs: BrowserTabState[] }> {
    const { profiles } = this
    const profile = profiles.get(profileId)
    if (!profile) return profileNotFound
    const { record, tabs } = profile
    record.lastActiveAt = record.updatedAt = Date.now()
    const isShown = this.isShown(profileId)
    if (isShown) this.#activate(profile)
    if (tabs.size === 0) this.#restoreTabs(profile)
    if (isShown) this.#showPanel(profile)
    profiles.schedulePersist()
    return { success: true, profile: toPublicProfile(record), tabs: this.tabs.listTabs(profileId) }
  }

  #activate(profile: BrowserLiveProfile) {
    const { profiles, viewport } = this
    const previous = profiles.active
    if (previous && previous !== profile) {
      viewport.detachAllViews(previous.record.id)
      previous.viewportVisible = false
    }
    profiles.activeProfileId = profile.record.id
  }

  #showPanel(profile: BrowserLiveProfile) {
    this.requestOpenPanel(profile.record.id)
    profile.viewportVisible = this.viewport.hasRoom
    this.viewport.applyVisibility()
  }

  #restoreTabs({ record }: BrowserLiveProfile) {
    const saved = record.savedTabs.filter(({ url }) => url)
    const restored = saved.flatMap(({ id, url, title, isActive }) => {
      const address = url === STORED_NEW_TAB ? undefined : url
      const tab = this.tabs.createTabInternal(record.id, { url: address, id, title, activate: false })
      return tab ? [{ id: tab.state.id, isActive }] : []
    })
    const active = restored.find(({ isActive }) => isActive) ?? restored[0]
    if (active) this.tabs.activateTabInternal(record.id, active.id)
    else
      this.tabs.createTabInternal(record.id, {
        url: isNewTabUrl(record.homeUrl) ? undefined : record.homeUrl,
        activate: true,
      })
  }

  /** The profile stays, with the tabs that it had. */
  closeProfile(profileId: string): OperationResult {
    const { profiles, viewport } = this
    const profile = profiles.get(profileId)
    if (!profile) return profileNotFound
    viewport.overlaySuppressCount = 0
    if (profile.tabs.size > 0) snapshotTabsToRecord(profile)
    this.#destroyTabs(profile)
    if (profiles.activeProfileId === profileId) profiles.activeProfileId = null
    profiles.schedulePersist(true)
    return { success: true }
  }

  /** With all that its sites have kept. */
  async deleteProfile(profileId: string): Promise<OperationResult> {
    const { profiles, viewport, downloads } = this
    const profile = profiles.get(profileId)
    if (!profile) return profileNotFound
    if (profiles.activeProfileId === profileId) {
      viewport.hideViewport(profileId)
      profiles.activeProfileId = null
    }
    this.#destroyTabs(profile)
    downloads.forget(profileId)
    await this.#empty(profiles.remove(profile))
    return { success: true }
  }

  /** Where this fails, or the application ends before, the next start does it. */
  async #empty(removed: BrowserProfileRecord) {
    const { profiles, host } = this
    try {
      await host.runtime.guests.partition(removed.partition).clearStorageData()
    } catch (error) {
      console.error('[browser] clearStorageData failed', error)
      return
    }
    profiles.removed.delete(removed)
    profiles.schedulePersist(true)
  }

  #destroyTabs(profile: BrowserLiveProfile) {
    for (const tab of profile.tabs.values()) this.viewport.destroyTabView(tab)
    profile.tabs.clear()
    profile.viewportVisible = false
  }

  /** Detaches every browser view from the main window that was destroyed. */
  onMainWindowGone(): void {
    this.viewport.onMainWindowGone()
  }

  dispose(): void {
    const { profiles, commands } = this
    profiles.persistNow()
    for (const profile of profiles.byId.values()) this.#destroyTabs(profile)
    // Each leaves the list as it closes.
    for (const window of commands.popoutWindows) window.destroy()
  }
}
