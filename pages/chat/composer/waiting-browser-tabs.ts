/** Tabs of the in-app browser that wait to be mentioned in the message that is being written. */
import type { BrowserTabRef } from '@/core/markup/browser-tabs'
import { createAtomStore } from '@/core/stores/atom-store'

interface WaitingBrowserTabs {
  browserTabs: readonly BrowserTabRef[]
  /** Rises with every tab, and calls the composer. */
  focusNonce: number
}

export const composerBrowserTabStore = createAtomStore<WaitingBrowserTabs>(() => ({
  browserTabs: [],
  focusNonce: 0,
}))

export const pushBrowserTabToComposer = (tab: BrowserTabRef): void =>
  composerBrowserTabStore.setState(({ browserTabs, focusNonce }) => ({
    browserTabs: [...browserTabs, tab],
    focusNonce: focusNonce + 1,
  }))

export function consumeBrowserTabs(): readonly BrowserTabRef[] {
  const { browserTabs } = composerBrowserTabStore.getState()
  if (browserTabs.length > 0) composerBrowserTabStore.setState({ browserTabs: [] })
  return browserTabs
}
