/** The tools that look behind a page. Nothing is recorded before a call asks for it. */
import { runInNewContext } from 'node:vm'

import { bool, clamp, num, readPattern, str } from './arguments'
import { RESOURCES_SCRIPT, type ResourceTimingRow } from './page-scripts/page-content'
import { succeed, type ToolSession } from './tool-session'
import { okText, type McpToolResult, type ToolArguments } from './answers'

const LONGEST_WINDOW_MS = 30_000
const MAX_MESSAGES = 200
const FILTER_LIMIT_MS = 1_000

/**
 * 'debug' has no entry: like an absent or unknown level it falls back to -1 in consoleMessages,
 * the lowest level there is. undefined is allowed as a key so that the result of str can be looked
 * up directly.
 */
const LEVELS: ReadonlyMap<string | undefined, number> = new Map([
  ['error', 2],
  ['warning', 1],
  ['info', 0],
  ['log', 0],
])

export async function consoleMessages(session: ToolSession, args: ToolArguments): Promise<McpToolResult> {
  const { profileId, tabId } = session.resolveTarget(args)
  // An absent value gives 3000, 45000 becomes 30000, and -5 becomes 0, which takes the early
  // answer below without starting a capture.
  const collectMs = clamp(num(args.collectMs) ?? 3000, 0, LONGEST_WINDOW_MS)
  if (collectMs === 0)
    return okText({
      success: true,
      messages: [],
      note: 'Pass collectMs > 0 to capture console messages (not retained without a window).',
      tabId,
    })
  const leastLevel = LEVELS.get(str(args.level)?.toLowerCase()) ?? -1
  const captured = succeed(await session.browser.agent.collectConsoleMessages(profileId, tabId, collectMs))
  // Filtering comes before the cut, so messages below the asked level don't use up the 200 places.
  const messages = captured.messages.filter(({ level }) => level >= leastLevel).slice(0, MAX_MESSAGES)
  return okText({ success: true, collectMs, messages, tabId })
}

export async function networkRequests(session: ToolSession, args: ToolArguments): Promise<McpToolResult> {
  const target = session.resolveTarget(args)
  const { profileId, tabId } = target
  // Read before the page is asked for anything, so a malformed pattern fails at once and not after
  // a capture of up to 30 seconds.
  const filter = readFilter(str(args.filter))
  const maxItems = clamp(num(args.maxItems) ?? 100, 1, 300)
  const collectMs = clamp(num(args.collectMs) ?? 0, 0, LONGEST_WINDOW_MS)
  // These rows are read before the live window opens, so requests made during the window can show
  // up under live but not under performance.
  const page = await session.evaluate<{ pageUrl?: string; rows?: ResourceTimingRow[] } | null>(
    target,
    RESOURCES_SCRIPT(maxItems, bool(args.static)),
  )
  const live =
    collectMs > 0 ? await session.browser.agent.collectNetworkLive(profileId, tabId, collectMs) : null
  return okText({
    success: true,
    pageUrl: page?.pageUrl,
    performance: filter(page?.rows ?? []).slice(0, maxItems),
    live: filter(live?.success ? live.requests : []),
    note: live
      ? `Live CDP events collected for ${collectMs}ms.`
      : 'Pass collectMs to capture in-flight requests via debugger while waiting.',
    tabId,
  })
}

/**
 * Returns a generic function because the same filter runs over two kinds of row, the page's
 * timings and the live requests.
 */
function readFilter(text: string | undefined): <Row extends { url?: string }>(rows: Row[]) => Row[] {
  if (!text) return (rows) => rows
  let pattern: RegExp
  try {
    pattern = readPattern(text)
  } catch (error) {
    throw new Error(`Invalid filter regex: ${(error as Error).message}`, { cause: error })
  }
  return (rows) => {
    // Keeps one entry for each row, with '' for a missing url, since the places found are matched
    // to the rows by index.
    const urls = rows.map(({ url = '' }) => url)
    const places = searchAll(urls, pattern)
    return rows.filter((_, index) => places[index]! >= 0)
  }
}

/** Some patterns take years on an address that a page made for them, and would take the host with them. */
function searchAll(urls: string[], pattern: RegExp): number[] {
  try {
    // The whole list is searched in one run, so all urls share the limit of 1000 ms. search starts
    // each url from its beginning, so a g flag carries no position over from one url to the next.
    return runInNewContext(
      'urls.map((url) => url.search(pattern))',
      { urls, pattern },
      { timeout: FILTER_LIMIT_MS },
    )
  } catch (error) {
    throw new Error('Invalid filter regex: it takes too long', { cause: error })
  }
}
