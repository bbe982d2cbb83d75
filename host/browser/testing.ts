/** The in-app browser on a runtime in memory, as the page of the main window has it. */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { onTestFinished, vi } from 'vitest'

import type { TestGuestView } from '../runtime/testing-guests'
import { freePort, pageBridge, testHost } from '../testing'
import { disposeBrowserIpc, registerBrowserIpc } from './browser-ipc'

export async function openBrowser({ store, platform }: { store?: object; platform?: 'darwin' } = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'orvel-browser-'))
  vi.spyOn(console, 'log').mockReturnValue() // the main window tells what it loads
  const storePath = join(folder, 'browser-profiles.json')
  if (store) writeFileSync(storePath, JSON.stringify(store))
  const host = await testHost({
    facts: { userDataPath: folder, homePath: folder, ...(platform && { platform }) },
    env: { ORVEL_TOOL_SERVER_PORT: String(await freePort()) },
  })
  const browser = registerBrowserIpc(host)
  host.mainWindow.createWindow()
  const window = host.runtime.windows()[0]!
  onTestFinished(() => {
    disposeBrowserIpc(host)
    rmSync(folder, { recursive: true })
  })
  const { received } = window.page.mainFrame
  return {
    host,
    browser,
    window,
    bridge: pageBridge(window).browser,
    readStore: () => JSON.parse(readFileSync(storePath, 'utf8')),
    /** What has been pushed since the last look: each name with its only value. */
    pushes: () =>
      received.splice(0).map(({ name, values }) => [name.replace('browser.', ''), values[0]] as const),
    /** The default profile, open and seen, with its first tab. */
    open: async () => {
      browser.viewport.setViewportBounds({ x: 10, y: 20, width: 800, height: 600 })
      const opened = browser.openProfile(
        (browser.profiles.ensureDefaultProfile() as { profileId: string }).profileId,
      )
      if (!opened.success) throw new Error(opened.error)
      const [tab] = opened.tabs
      const profileId = opened.profile.id
      received.splice(0)
      return { profileId, tabId: tab!.id, view: viewOf(profileId, tab!.id) }
    },
    viewOf,
  }

  function viewOf(profileId: string, tabId: string): TestGuestView {
    const shown = browser.tabs.getTab(profileId, tabId)?.view
    return host.runtime.guests.views.find((view) => view === shown)!
  }
}
