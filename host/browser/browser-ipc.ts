/** The in-app browser behind the bridge's `browser` family. */
import type { RequestAnswer, RequestArgs, RequestName } from '../bridge'
import type { Host } from '../host'
import { startBrowserAgentHost } from './agent'
import type { Sender } from '../runtime/runtime'
import { BrowserManager } from './browser-manager'

type BrowserRequest = Extract<RequestName, `browser.${string}`>

/**
 * Asks for a handler for each request name that begins with browser., so a name added to the
 * bridge without one here fails to compile. The & object takes undefined out of an optional
 * argument, which lets the handlers destructure it directly.
 */
type Handlers = {
  [Name in BrowserRequest]: (
    given: RequestArgs<Name>[0] & object,
    sender: Sender,
  ) => RequestAnswer<Name> | Promise<RequestAnswer<Name>>
}

/**
 * Builds the manager, then the agent host that works on it, and connects the handlers last, when
 * both are there to answer. A second call returns the existing manager and registers nothing
 * twice.
 */
export function registerBrowserIpc(host: Host): BrowserManager {
  if (host.browser) return host.browser
  host.browser = new BrowserManager(host)
  host.browserAgents = startBrowserAgentHost(host.browser)
  const handlers = requestHandlers(host)
  for (const name of Object.keys(handlers) as BrowserRequest[]) {
    // Object.keys loses the link between a name and its own argument type, so the cast treats the
    // handlers alike. Handlers has already checked each pair.
    const handle = handlers[name] as (given: object, sender: Sender) => RequestAnswer<typeof name>
    // A request sent without an argument gets an empty object, since destructuring undefined would
    // throw before the handler's own code runs.
    host.bridge.trustedHandle(name, (sender, given?: object) => handle(given ?? {}, sender))
  }
  return host.browser
}

/**
 * The agents stop before the browser they drive is disposed. Clearing the fields makes a repeated
 * call do nothing, and makes later requests find no browser.
 */
export function disposeBrowserIpc(host: Host): void {
  host.browserAgents?.stop()
  host.browserAgents = null
  host.browser?.dispose()
  host.browser = null
}

function requestHandlers(host: Host): Handlers {
  /** Looked up for each request: a request may come while the application ends. */
  const browser = () => {
    // Thrown rather than returned as a failure, so the caller's promise rejects. The handlers can
    // still be called after disposeBrowserIpc has cleared the host's fields.
    if (!host.browser) throw new Error('The browser has ended.')
    return host.browser
  }
  return {
    'browser.showAccount'({ account }, { page }) {
      // The window of a call has an account of its own, and no browser.
      if (page === host.mainWindow.current()?.page) browser().showAccount(account)
    },
    // The agents are told first, so that their tool calls for this account end before its profiles
    // are taken away. The answer waits until the browser has finished forgetting.
    async 'browser.forgetAccount'({ account }) {
      host.browserAgents?.forget(account)
      await browser().forgetAccount(account)
    },
    'browser.listProfiles': () => browser().profiles.listProfiles(),
    'browser.ensureDefaultProfile': () => browser().profiles.ensureDefaultProfile(),
    'browser.openProfile': ({ profileId }) => {
      // The default profile is made sure of even when an id is given, because it is what an
      // unknown id falls back to. If there is none to be had, its failure is the answer.
      const fallback = browser().profiles.ensureDefaultProfile()
      if (!fallback.success) return fallback
      // An unknown profile is no error: the default one opens.
      return browser().openProfile(browser().profiles.resolveProfileId(profileId) ?? fallback.profileId)
    },
    'browser.closeProfile': ({ profileId }) => browser().closeProfile(profileId),
    'browser.listTabs': ({ profileId }) => browser().tabs.listTabs(profileId),
    'browser.createTab': ({ profileId, url }) => browser().tabs.createTab(profileId, url),
    'browser.closeTab': ({ profileId, tabId }) => browser().tabs.closeTab(profileId, tabId),
    'browser.activateTab': ({ profileId, tabId }) => browser().tabs.activateTab(profileId, tabId),
    'browser.navigate': ({ profileId, tabId, url }) => browser().tabs.navigate(profileId, tabId, url),
    'browser.goBack': ({ profileId, tabId }) => browser().tabs.goBack(profileId, tabId),
    'browser.goForward': ({ profileId, tabId }) => browser().tabs.goForward(profileId, tabId),
    'browser.reload': ({ profileId, tabId }) => browser().tabs.reload(profileId, tabId),
    'browser.setViewportBounds': (bounds) => browser().viewport.setViewportBounds(bounds),
    'browser.hideViewport': ({ profileId }) => browser().viewport.hideViewport(profileId),
    'browser.showViewport': () => browser().viewport.showViewport(),
    'browser.captureViewportFreeze': ({ profileId }) => browser().viewport.captureViewportFreeze(profileId),
    'browser.setOverlaySuppressed': ({ suppressed }) => browser().viewport.setOverlaySuppressed(suppressed),
    'browser.popupMenu': (menu) => browser().menus.popupMenu(menu),
    'browser.findInPage': ({ profileId, tabId, text, ...options }) =>
      browser().commands.findInPage(profileId, tabId, text, options),
    'browser.stopFindInPage': ({ profileId, tabId }) => browser().commands.stopFindInPage(profileId, tabId),
    'browser.setZoom': ({ profileId, tabId, factor }) => browser().commands.setZoom(profileId, tabId, factor),
    'browser.adjustZoom': ({ profileId, tabId, delta }) =>
      browser().commands.adjustZoom(profileId, tabId, delta),
    'browser.openDevTools': ({ profileId, tabId }) => browser().commands.openDevTools(profileId, tabId),
    'browser.listBookmarks': ({ profileId }) => browser().bookmarks.listBookmarks(profileId),
    'browser.addBookmark': ({ profileId, ...input }) => browser().bookmarks.addBookmark(profileId, input),
    'browser.removeBookmark': ({ profileId, bookmarkId }) =>
      browser().bookmarks.removeBookmark(profileId, bookmarkId),
    'browser.getPermissions': ({ profileId }) => browser().permissions.getPermissions(profileId),
    'browser.setPermission': ({ profileId, key, decision }) =>
      browser().permissions.setPermission(profileId, key, decision),
    'browser.listDownloads': ({ profileId }) => browser().downloads.listDownloads(profileId),
    'browser.cancelDownload': ({ downloadId }) => browser().downloads.cancelDownload(downloadId),
    'browser.showDownloadInFolder': ({ downloadId }) => browser().downloads.showDownloadInFolder(downloadId),
    'browser.openDownload': ({ downloadId }) => browser().downloads.openDownload(downloadId),
    'browser.clearCompletedDownloads': ({ profileId }) =>
      browser().downloads.clearCompletedDownloads(profileId),
    'browser.openTabInWindow': ({ profileId, tabId }) => browser().commands.openTabInWindow(profileId, tabId),
    'browser.openExternalUrl': ({ url }) => browser().commands.openExternalUrl(url),
    'browser.openUrlInProfile': ({ url }) => browser().commands.openUrlInProfile(url),
    'browser.getMcpInfo': () => host.browserAgents?.getInfo() ?? null,
    'browser.setAgentContext': (given) => {
      // With no agent host running this is an ordinary failure result, unlike the handlers that go
      // through browser() and throw.
      const service = host.browserAgents?.service
      if (!service) return { success: false, error: 'Browser agent host not running' }
      // The changes are made on a copy and reach the service in one setContext call.
      const context = { ...service.getContext() }
      // Null clears a field, and one that is not given stays.
      if (given.defaultTabId !== undefined) context.defaultTabId = given.defaultTabId
      // Compared with undefined and not by truth, so { defaultProfileId: null } gets through and
      // clears the profile, while the tab stays as it was.
      if (given.defaultProfileId !== undefined) context.defaultProfileId = given.defaultProfileId
      service.setContext(context)
      // Read back from the service, so the caller sees the context that is now in force.
      return { success: true, context: service.getContext() }
    },
    'browser.setNewTabTheme': ({ theme }) => browser().newTab.setNewTabTheme(theme ?? 'system'),
  }
}
