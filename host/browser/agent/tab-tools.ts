/** The tools that find, open and steer tabs. */
import type { BrowserTabState } from '../../bridge'
import { bool, clamp, num, str } from './arguments'
import { succeed, type TabPageState, type ToolSession } from './tool-session'
import {
  DEFAULT_LOAD_TIMEOUT_MS,
  DEFAULT_TAB_LIMIT,
  MAX_TAB_LIMIT,
  MAX_WAIT_MS,
  okText,
  type McpToolResult,
  type ToolArguments,
} from './answers'

export function listTabs(session: ToolSession, args: ToolArguments): McpToolResult {
  const { browser, context } = session
  const { profileId } = succeed(session.ensureProfile())
  succeed(browser.openProfile(profileId))
  // Replaces the profile alone; the remembered tab stays, so listing does not change which tab
  // later calls mean.
  session.context = { ...context, defaultProfileId: profileId }

  // Rounded down after the clamp, which cannot fall below 1: 0 gives 1, and 1.9 gives 1.
  const limit = Math.floor(clamp(num(args.limit) ?? DEFAULT_TAB_LIMIT, 1, MAX_TAB_LIMIT))
  const all = browser.tabs.listTabs(profileId)
  // The active tab is moved to the front before the cut, so that a small limit cannot drop it. The
  // others keep the browser's order.
  const rows = [...all.filter((tab) => tab.isActive), ...all.filter((tab) => !tab.isActive)].slice(0, limit)
  return okText({
    tabCount: all.length,
    tabs: rows.map(rowOf),
    activeTabId: rows[0]?.id ?? null,
    ...(rows.length < all.length && {
      truncated: true,
      returned: rows.length,
      note: `Showing ${rows.length} of ${all.length} tabs (active first). Raise \`limit\` if you need more.`,
    }),
  })
}

const rowOf = ({ id, url, title, isActive, isLoading }: BrowserTabState) => ({
  tabId: id,
  url,
  title,
  active: isActive,
  isLoading,
})

/**
 * Opens a new tab or steers an existing one, then reports what the tab shows. `refresh` outranks
 * `url` when an existing tab is steered.
 */
export async function navigate(session: ToolSession, args: ToolArguments): Promise<McpToolResult> {
  const { browser } = session
  const refresh = bool(args.refresh)
  const url = str(args.url)
  // `waitForLoad: false` outranks whatever waitUntil says.
  const waitUntil = args.waitForLoad === false ? 'none' : readWaitUntil(args)
  const timeoutMs = clamp(num(args.timeoutMs) ?? DEFAULT_LOAD_TIMEOUT_MS, 500, MAX_WAIT_MS)
  // Checked before the profile is opened, so a call without an address opens nothing.
  if (!url && !refresh) throw new Error('url is required unless refresh=true')

  const profileId = session.resolveDefaultProfileId(args)
  if (!profileId) throw new Error('No browser profile available')
  succeed(browser.openProfile(profileId))

  if (bool(args.newTab)) {
    const { tab } = succeed(browser.tabs.createTab(profileId, refresh ? undefined : url))
    // Set before the wait, so the new tab is remembered even if its load fails or takes too long.
    session.context = { defaultProfileId: profileId, defaultTabId: tab.id }
    // The url is taken out of the state so that spreading the rest cannot overwrite the fallback
    // to `tab.url` with an empty one.
    const { url: shown, ...state } = await loadState(session, profileId, tab.id, waitUntil, timeoutMs)
    return okText({
      success: true,
      tabId: tab.id,
      url: shown || tab.url,
      action: 'newTab',
      waitUntil,
      ...state,
    })
  }

  const target = succeed(browser.agent.resolveAgentTarget(profileId, session.tabId(args)))
  const { tabId } = target
  succeed(
    refresh
      ? browser.tabs.reload(target.profileId, tabId)
      : browser.tabs.navigate(target.profileId, tabId, url ?? ''),
  )
  // Reached only when the browser has taken the navigation: a refused address leaves the context
  // as it was.
  session.context = { defaultProfileId: target.profileId, defaultTabId: tabId }
  const { url: shown, ...state } = await loadState(session, target.profileId, tabId, waitUntil, timeoutMs)
  return okText({
    success: true,
    tabId,
    action: refresh ? 'refresh' : 'navigate',
    waitUntil,
    url: shown || url || target.url,
    ...state,
  })
}

export function switchTab(session: ToolSession, args: ToolArguments): McpToolResult {
  // Without this check resolveTarget would settle for the default tab, and a call that names none
  // would seem to have switched.
  if (!str(args.tabId)) throw new Error('tabId is required')
  const { profileId, tabId } = session.resolveTarget(args)
  succeed(session.browser.tabs.activateTab(profileId, tabId))
  session.context = { defaultProfileId: profileId, defaultTabId: tabId }
  return okText({ success: true, tabId })
}

/**
 * One id that fails does not stop the rest: each failure becomes a line in `errors`, and `success`
 * is true only when there is none.
 */
export function closeTabs(session: ToolSession, args: ToolArguments): McpToolResult {
  const { browser } = session
  const ids = Array.isArray(args.tabIds) ? args.tabIds.filter((id) => typeof id === 'string') : []
  if (ids.length === 0) throw new Error('tabIds is required')
  const chosen = session.resolveDefaultProfileId(args)
  const closed: string[] = []
  const errors: string[] = []
  for (const id of ids) {
    // Not passed through succeed, which would throw and lose the list of the tabs already closed.
    const target = browser.agent.resolveAgentTarget(chosen, id)
    // Never the tab that an unknown id leads to.
    const outcome = target.success ? browser.tabs.closeTab(target.profileId, id) : target
    if (outcome.success) closed.push(id)
    else errors.push(`${id}: ${outcome.error}`)
  }
  return okText({ success: errors.length === 0, closed, errors })
}

export async function goBackOrForward(session: ToolSession, args: ToolArguments): Promise<McpToolResult> {
  const direction = str(args.direction)
  // Exact in its letters: 'Back' is refused, unlike waitUntil, which takes any case.
  if (direction !== 'back' && direction !== 'forward')
    throw new Error('direction must be "back" or "forward"')
  const { browser } = session
  const { profileId, tabId } = session.resolveTarget(args)
  succeed(
    direction === 'back' ? browser.tabs.goBack(profileId, tabId) : browser.tabs.goForward(profileId, tabId),
  )
  // Takes no timeoutMs from the call; the default bounds this wait.
  const state = await loadState(session, profileId, tabId, readWaitUntil(args), DEFAULT_LOAD_TIMEOUT_MS)
  return okText({ success: true, direction, tabId, ...state })
}

/**
 * Anything but 'none' means 'load', a missing or misspelt value included.
 */
const readWaitUntil = (args: ToolArguments): 'load' | 'none' =>
  str(args.waitUntil)?.toLowerCase() === 'none' ? 'none' : 'load'

/** What the tab shows, after its load unless nobody waits for it. Nothing when the tab has gone. */
async function loadState(
  session: ToolSession,
  profileId: string,
  tabId: string,
  waitUntil: 'load' | 'none',
  timeoutMs: number,
): Promise<Partial<TabPageState & { timedOut: boolean }>> {
  if (waitUntil === 'none') return session.pageState({ profileId, tabId })
  const state = await session.browser.agent.waitForTabLoad(profileId, tabId, { timeoutMs })
  // Empty rather than an error, so that navigate falls back to the address it knows.
  if (!state.success) return {}
  // Picks the fields one by one to keep `success` out: callers spread this state after their own.
  const { url, title, isLoading, timedOut } = state
  return { url, title, isLoading, timedOut }
}
