/** Keeps the open new-tab pages in the theme of the application and at their profile's bookmarks. */
import type { BrowserManager } from './browser-manager'
import { buildNewTabUrl, logoDataUrlFromPath, logoRoots, resolveLogoPath } from './new-tab'
import { isNewTabUrl, NEW_TAB_TITLE } from './types'

export class NewTabPages {
  /** "light" or "dark". */
  newTabTheme: string
  /** The pages have chosen the theme, so the system's no longer counts. */
  themePinned = false
  readonly #logoByTheme = new Map<string, string>()

  constructor(private readonly browser: BrowserManager) {
    this.newTabTheme = this.#systemTheme()
    browser.host.runtime.system.onThemeChange(() => {
      const theme = this.#systemTheme()
      if (this.themePinned || theme === this.newTabTheme) return
      this.newTabTheme = theme
      this.refreshAllNewTabPages()
    })
  }

  setNewTabTheme(theme: string): { success: true } {
    this.themePinned = theme !== 'system'
    this.newTabTheme = this.themePinned ? theme : this.#systemTheme()
    this.refreshAllNewTabPages()
    return { success: true }
  }

  newTabUrlForProfile(profileId: string): string {
    const bookmarks = this.browser.profiles.get(profileId)?.record.bookmarks ?? []
    return buildNewTabUrl({
      theme: this.newTabTheme,
      bookmarks: bookmarks.map(({ title, url }) => ({ title, url })),
      logoDataUrl: this.#logo(this.newTabTheme),
    })
  }

  refreshAllNewTabPages(): void {
    for (const id of this.browser.profiles.byId.keys()) this.refreshNewTabPages(id)
  }

  refreshNewTabPages(profileId: string): void {
    const tabs = [...(this.browser.profiles.get(profileId)?.tabs.values() ?? [])].filter(
      ({ state, view, isLeaving }) => isNewTabUrl(state.url) && !isLeaving && !view.page.isDestroyed(),
    )
    if (tabs.length === 0) return
    const url = this.newTabUrlForProfile(profileId)
    for (const tab of tabs) {
      // Loaded anew, it would lose what the user is typing into it.
      if (tab.state.url === url) continue
      Object.assign(tab.state, { url, title: NEW_TAB_TITLE })
      tab.view.page.loadURL(url)
      this.browser.tabs.pushTab(tab)
    }
  }

  #systemTheme() {
    return this.browser.host.runtime.system.shouldUseDarkColors() ? 'dark' : 'light'
  }

  /** Looked for once a theme, also when there is none. */
  #logo(theme: string): string {
    const known = this.#logoByTheme.get(theme)
    if (known !== undefined) return known
    const { isDev, runtime } = this.browser.host
    const search = { isDev, theme, resourcesPath: runtime.facts.resourcesPath }
    let path: string | null = null
    for (const root of logoRoots(runtime.facts.appRoot)) path ??= resolveLogoPath(root, search)
    const logo = logoDataUrlFromPath(path)
    this.#logoByTheme.set(theme, logo)
    return logo
  }
}
