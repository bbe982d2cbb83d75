/** The tools that type and scroll. */
import type { GuestPage } from '../../runtime/guests'
import { num, str } from './arguments'
import { FOCUS_SCRIPT, SCROLL_SCRIPT, type ScrollOutcome } from './page-scripts/act-on-element'
import type { ToolSession } from './tool-session'
import { okText, type McpToolResult, type ToolArguments } from './answers'

/**
 * Anchored at both ends: "Enter" is a key press, while "Enter your name" is text to type.
 */
const SINGLE_KEY = /^(Enter|Tab|Escape|Backspace|Delete|Home|End|PageUp|PageDown|Arrow\w+)$/i

const MODIFIERS: ReadonlyMap<string, string> = new Map([
  ['cmd', 'meta'],
  ['meta', 'meta'],
  ['command', 'meta'],
  ['ctrl', 'control'],
  ['control', 'control'],
  ['alt', 'alt'],
  ['option', 'alt'],
  ['shift', 'shift'],
])

/**
 * The focus script is awaited before any key is sent, because the input events carry no element
 * and land wherever the focus is by then.
 */
export async function keyboard(session: ToolSession, args: ToolArguments): Promise<McpToolResult> {
  const keys = str(args.keys) ?? str(args.key)
  if (!keys) throw new Error('keys (or key) is required')
  const target = session.resolveTarget(args)
  const [ref, selector] = [str(args.ref), str(args.selector)]
  // Without such an element the keys go to whatever has the focus.
  if (ref || selector)
    await session.browser.agent.evaluateInTab(target.profileId, target.tabId, FOCUS_SCRIPT(ref, selector))

  const isChord = keys.includes('+') || SINGLE_KEY.test(keys)
  if (isChord) pressChord(target.page, keys)
  else typeText(target.page, keys)
  // For typed text the answer gives the length in UTF-16 units, not the text itself.
  return session.done(target, isChord ? { action: 'key', keys } : { action: 'type', length: keys.length })
}

/**
 * The last part is the key and those before it are modifiers: "Cmd + Shift+p" gives key "p" with
 * modifiers "meta" and "shift". A modifier without an entry in MODIFIERS is passed on as written.
 */
export function parseChord(text: string): { key: string; modifiers: string[] } {
  const parts = text
    .split('+')
    .map((part) => part.trim())
    .filter(Boolean)
  // "+" alone leaves no parts after the empty ones are dropped, so the key falls back to the text
  // itself.
  const key = parts.pop() ?? text
  return { key, modifiers: parts.map((part) => MODIFIERS.get(part.toLowerCase()) ?? part) }
}

function pressChord(page: GuestPage, text: string): void {
  const { key, modifiers } = parseChord(text)
  page.sendInputEvent({ type: 'keyDown', keyCode: key, modifiers })
  page.sendInputEvent({ type: 'keyUp', keyCode: key, modifiers })
}

function typeText(page: GuestPage, text: string): void {
  // Iterating a string goes by code point, so an emoji made of two UTF-16 units is sent as one
  // character and not as two halves.
  for (const character of text) {
    if (character === '\n') pressChord(page, 'Enter')
    else page.sendInputEvent({ type: 'char', keyCode: character })
  }
}

const DIRECTIONS = ['up', 'down', 'left', 'right'] as const

export async function scroll(session: ToolSession, args: ToolArguments): Promise<McpToolResult> {
  const target = session.resolveTarget(args)
  const [ref, selector] = [str(args.ref), str(args.selector)]
  const given = str(args.direction)?.toLowerCase()
  let [deltaX, deltaY] = [num(args.deltaX) ?? 0, num(args.deltaY) ?? 0]
  const hasDeltas = deltaX !== 0 || deltaY !== 0
  // Deltas win over a direction: with deltaY 50 and direction "top" the page scrolls by 50 and
  // doesn't jump.
  const position = !hasDeltas && (given === 'top' || given === 'bottom') ? given : null

  if (!hasDeltas && !position) {
    // With a ref or selector and no usable direction, both deltas stay 0 and the script gets the
    // element alone. Without one, the default is down.
    const direction = DIRECTIONS.find((one) => one === given) ?? (ref || selector ? null : 'down')
    if (direction) {
      const isSideways = direction === 'left' || direction === 'right'
      // The direction alone decides the sign: amount -300 with "up" becomes 300 here and -300 in
      // the next step. An amount of 0 counts as not given.
      const amount = Math.abs(num(args.amount) ?? 0) || (await defaultAmount(session, target, isSideways))
      const delta = direction === 'up' || direction === 'left' ? -amount : amount
      if (isSideways) deltaX = delta
      else deltaY = delta
    }
  }
  const script = SCROLL_SCRIPT({ deltaX, deltaY, position, ref, selector })
  const outcome = await session.run<ScrollOutcome>(target, script, 'Scroll failed')
  // A jump to the top or bottom that moves nothing is accepted as it is, since the page may
  // already be there.
  if (!position && !hasMoved(outcome)) turnWheel(target.page, outcome, deltaX, deltaY)
  return okText({ success: true, tabId: target.tabId, ...outcome })
}

/** Most of what the page shows. */
async function defaultAmount(
  { browser }: ToolSession,
  { profileId, tabId }: { profileId: string; tabId: string },
  isSideways: boolean,
): Promise<number> {
  const probe = await browser.agent.evaluateInTab(profileId, tabId, isSideways ? 'innerWidth' : 'innerHeight')
  const size = probe.success ? num(probe.result) : undefined
  // A viewport 900 pixels high gives 720, one of 100 gives 120 instead of 80, and a failed probe
  // gives 480.
  return Math.max(120, size && size > 0 ? Math.round(size * 0.8) : 480)
}

const hasMoved = ({ scrolledX = 0, scrolledY = 0 }: ScrollOutcome): boolean =>
  Math.abs(scrolledX) >= 1 || Math.abs(scrolledY) >= 1

/** Canvases and scrollers of a page's own respond to the real wheel alone. */
function turnWheel(page: GuestPage, { viewport }: ScrollOutcome, deltaX: number, deltaY: number): void {
  // Covers the call with just a ref or selector, where there is no distance to turn the wheel by.
  if (Math.abs(deltaX) < 1 && Math.abs(deltaY) < 1) return
  // Aims at the middle of the viewport: a width of 1280 gives 640, and an unknown width counts as
  // 800 and gives 400.
  const middle = (size: number) => Math.round(Math.max(2, size) / 2)
  try {
    // An error thrown here is only logged, so scroll still answers with the outcome of its script.
    page.sendInputEvent({
      type: 'mouseWheel',
      x: middle(viewport?.width || 800),
      y: middle(viewport?.height || 600),
      deltaX: Math.round(deltaX),
      deltaY: Math.round(deltaY),
    })
  } catch (error) {
    console.warn('[browser-agent] scroll wheel fallback failed', (error as Error).message)
  }
}
