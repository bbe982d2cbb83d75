/** The tools that look at a page without changing it, but for the refs that they leave on its elements. */
import type { AgentTarget } from '../agent-automation'
import { bool, clamp, num, str } from './arguments'
import {
  FIND_SCRIPT,
  PAGE_READ_SCRIPT,
  type FindOutcome,
  type PageReading,
  type Scope,
} from './page-scripts/list-elements'
import {
  CONTENT_SCRIPT,
  EVALUATE_SCRIPT,
  TEXT_PROBE_SCRIPT,
  type ContentOutcome,
  type EvaluateOutcome,
} from './page-scripts/page-content'
import { sleep, succeed, type ToolSession } from './tool-session'
import {
  DEFAULT_LOAD_TIMEOUT_MS,
  MAX_CONTENT_CHARS,
  MAX_SCREENSHOT_CHARS,
  MAX_WAIT_MS,
  okImage,
  okText,
  truncate,
  type McpToolResult,
  type ToolArguments,
} from './answers'

const LONGEST_EXPRESSION = 12_000
/**
 * Applied inside the page, before the result is handed back. A result over the limit comes as the
 * first part of its JSON text, not as a value, with truncated set.
 */
const MAX_RESULT_CHARS = 40_000
/**
 * Text that appears and vanishes between two probes goes unnoticed.
 */
const TEXT_POLL_MS = 200

export async function screenshot(session: ToolSession, args: ToolArguments): Promise<McpToolResult> {
  const { base64, mimeType, tabId } = succeed(
    await session.browser.agent.captureTabScreenshot(
      session.resolveDefaultProfileId(args),
      session.tabId(args),
      {
        fullPage: bool(args.fullPage),
        selector: str(args.selector),
      },
    ),
  )
  // Refused rather than cut, as text is elsewhere, because part of an image is of no use. Base64
  // takes four characters for every three bytes, so the limit on the image itself is about a
  // quarter lower.
  if (base64.length > MAX_SCREENSHOT_CHARS)
    throw new Error(
      `Screenshot too large (${base64.length} base64 chars, limit ${MAX_SCREENSHOT_CHARS}). ` +
        'Try without fullPage, pass a narrower selector, or use get_web_content / read_page.',
    )
  return okImage({ mimeType, base64, tabId })
}

/**
 * The selector is looked up in the top document only; unlike the tools that take refs, this one
 * does not go into frames or shadow roots.
 */
export async function getWebContent(session: ToolSession, args: ToolArguments): Promise<McpToolResult> {
  const format = str(args.format) === 'html' ? 'html' : 'text'
  const script = CONTENT_SCRIPT(format, str(args.selector))
  const { url, title, content } = await session.run<ContentOutcome>(
    { profileId: session.resolveDefaultProfileId(args), tabId: session.tabId(args) },
    script,
    'Failed to extract content',
  )
  return okText({ success: true, url, title, format, content: truncate(content, MAX_CONTENT_CHARS) })
}

export async function readPage(session: ToolSession, args: ToolArguments): Promise<McpToolResult> {
  const filter = str(args.filter) === 'all' ? 'all' : 'interactive'
  // Without a number 200 elements are listed; 5 is raised to 20, and 1000 lowered to 400.
  const maxItems = clamp(Math.floor(num(args.maxItems) ?? 200), 20, 400)
  // Resolved once, so that the reading and the loading state below speak of the same tab.
  const target = session.resolveTarget(args)
  const page = await session.evaluate<PageReading>(
    target,
    PAGE_READ_SCRIPT(filter, readScope(args, filter), maxItems),
  )
  return okText({
    success: true,
    url: page.url,
    title: page.title,
    isLoading: session.pageState(target).isLoading,
    viewport: page.viewport,
    refMapCount: page.refMapCount,
    truncated: page.truncated,
    scope: page.scope,
    filter: page.filter,
    pageContent: truncate(page.pageContent, MAX_CONTENT_CHARS),
  })
}

/**
 * "all" means the same as "document" here. Without a known scope the filter decides: interactive
 * elements are listed from the viewport, all elements from the whole document.
 */
function readScope(args: ToolArguments, filter: PageReading['filter']): Scope {
  const scope = str(args.scope)?.toLowerCase()
  if (scope === 'document' || scope === 'all') return 'document'
  return scope === 'viewport' || filter === 'interactive' ? 'viewport' : 'document'
}

export async function findOnPage(session: ToolSession, args: ToolArguments): Promise<McpToolResult> {
  const [text, regex] = [str(args.text), str(args.regex)]
  if (!text && !regex) throw new Error('find_on_page requires text or regex')
  const maxMatches = clamp(num(args.maxMatches) ?? 20, 1, 50)
  // Whatever is not "document" means the viewport, also "all", which readScope takes for the
  // document.
  const scope = str(args.scope) === 'document' ? 'document' : 'viewport'
  const target = session.resolveTarget(args)
  const script = FIND_SCRIPT({ text, regex, maxMatches, scope })
  const found = await session.run<FindOutcome>(target, script, 'find_on_page failed')
  return okText({ success: true, ...found, tabId: target.tabId })
}

export async function evaluate(session: ToolSession, args: ToolArguments): Promise<McpToolResult> {
  const expression = str(args.expression) ?? str(args.code) ?? str(args.script)
  if (!expression)
    throw new Error('evaluate requires expression — pass {"action":"evaluate","args":{"expression":"…"}}')
  if (expression.length > LONGEST_EXPRESSION)
    throw new Error(`evaluate: expression too long (max ${LONGEST_EXPRESSION} chars)`)
  const target = session.resolveTarget(args)
  // Compiles the expression in this process without running it, so a syntax error throws here,
  // before anything is sent to the page.
  const script = EVALUATE_SCRIPT(expression, MAX_RESULT_CHARS)
  // The script sets truncated only when it has cut something, hence the default.
  const { result, truncated = false } = await session.run<EvaluateOutcome>(target, script, 'evaluate failed')
  return session.done(target, { result, truncated })
}

/**
 * Waits for the load, then a fixed pause, then a text, one after the other. The timeout counts
 * anew for the load and for the text: with a timeoutMs of 5000 and a timeMs of 2000, all three
 * together may take about 12 seconds.
 */
export async function wait(session: ToolSession, args: ToolArguments): Promise<McpToolResult> {
  const target = session.resolveTarget(args)
  const [text, textGone] = [str(args.text), str(args.textGone)]
  // The time argument is in seconds, and timeMs wins over it: a time of 1.5 becomes 1500.
  const delay = num(args.timeMs) ?? (num(args.time) === undefined ? undefined : num(args.time)! * 1000)
  const hasOtherCriterion = delay !== undefined || text !== undefined || textGone !== undefined
  // A call that names nothing to wait for waits for the load. With load set to false and nothing
  // else given, it returns at once, successful and with matched null.
  const waitsForLoad =
    args.load === true ||
    str(args.until)?.toLowerCase() === 'load' ||
    (!hasOtherCriterion && args.load !== false)
  const timeoutMs = clamp(num(args.timeoutMs) ?? DEFAULT_LOAD_TIMEOUT_MS, 500, MAX_WAIT_MS)

  const start = performance.now()
  const matched: string[] = []
  let timedOut = false
  if (waitsForLoad) {
    const state = await session.browser.agent.waitForTabLoad(target.profileId, target.tabId, { timeoutMs })
    if (state.success && state.timedOut) timedOut = true
    matched.push('load')
  }
  const pause = clamp(Math.floor(delay ?? 0), 0, MAX_WAIT_MS)
  if (pause > 0) {
    await sleep(pause)
    matched.push('time')
  }
  // Only one text is waited for: when both are given, it is the one that should appear.
  const needle = text ?? textGone
  if (needle) {
    if (!(await waitForText(session, target, needle, text !== undefined, timeoutMs))) timedOut = true
    matched.push(text ? 'text' : 'textGone')
  }
  // The matched field lists the waits that were gone through, also one that ran out of time;
  // success and timedOut tell how they ended.
  return session.done(target, {
    success: !timedOut,
    timedOut,
    waitedMs: Math.round(performance.now() - start),
    matched: matched.join('+') || null,
  })
}

/**
 * Resolves to true as soon as the presence of the text equals isWanted, and to false once the time
 * is up; it does not throw for a timeout.
 */
async function waitForText(
  session: ToolSession,
  { page }: AgentTarget,
  needle: string,
  isWanted: boolean,
  timeoutMs: number,
): Promise<boolean> {
  const deadline = performance.now() + timeoutMs
  // Checked only between probes, so the last probe and pause may run somewhat past the deadline.
  while (performance.now() < deadline) {
    const probe = await session.browser.agent.evaluateInPage(page, TEXT_PROBE_SCRIPT(needle))
    // A failed probe counts as no answer in either direction; otherwise a page that cannot be read
    // would pass for one from which the text has gone.
    if (probe.success && probe.result === isWanted) return true
    await sleep(TEXT_POLL_MS)
  }
  return false
}
