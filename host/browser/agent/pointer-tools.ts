/** The tools that use a page as a person would: with the mouse, in forms and in dialogs. */
import type { AgentTarget } from '../agent-automation'
import { bool, clamp, num, pointXY, str, type Point } from './arguments'
import { DRAG_ENDS_SCRIPT, FILL_SCRIPT, type FillOutcome } from './page-scripts/act-on-element'
import { RESOLVE_TARGET_SCRIPT, type Designation, type ResolvedElement } from './page-scripts/find-element'
import { sleep, succeed, type ToolSession } from './tool-session'
import { okText, type McpToolResult, type ToolArguments } from './answers'

/**
 * An element whose x and y are known to be numbers. locate casts to this type only after its
 * check, so callers can hand both straight to the mouse calls.
 */
type FoundElement = ResolvedElement & Point

/** Brings an element into view and answers its centre. */
async function locate(
  session: ToolSession,
  target: AgentTarget,
  designation: Designation,
  notFound: string,
): Promise<FoundElement> {
  const found = await session.run<ResolvedElement>(target, RESOLVE_TARGET_SCRIPT(designation), notFound)
  // The page's own scripts may have changed what this one works with.
  if (typeof found.x !== 'number' || typeof found.y !== 'number') throw new Error(notFound)
  return found as FoundElement
}

/**
 * Takes a ref, a selector or a complete pair of coordinates, and throws when none of them is
 * there. Half a pair does not count: `coordinates: { x: 1 }` alone is refused.
 */
function readDesignation(args: ToolArguments): Designation {
  const [ref, selector] = [str(args.ref), str(args.selector)]
  const { x, y } = (args.coordinates ?? {}) as Partial<Point>
  // Tests for absence rather than falsiness, because 0 is a valid coordinate: `{ x: 0, y: 0 }` is
  // the top left corner.
  const isMissing = (value: unknown) => value === undefined || value === null
  if (!ref && !selector && (isMissing(x) || isMissing(y)))
    throw new Error('Provide ref, selector, or coordinates')
  return { ref, selector, x, y }
}

/**
 * The designation is read before the tab is resolved, so a call that names nothing to click fails
 * without touching any tab. The other order would resolve a tab for a call that cannot succeed.
 */
export async function clickElement(session: ToolSession, args: ToolArguments): Promise<McpToolResult> {
  const designation = readDesignation(args)
  const target = session.resolveTarget(args)
  const { via, tag, x, y, disabled } = await locate(session, target, designation, 'Click target not found')
  // Must come before the click: browsers give a disabled form control no click event, so the agent
  // would be told of a click that did nothing.
  if (disabled) throw new Error(`Element is disabled (${via || 'target'}); cannot click`)
  await sleep(30) // for what moves after the scroll
  const clickCount = bool(args.doubleClick) ? 2 : 1
  succeed(session.browser.agent.sendTrustedClick(target.profileId, target.tabId, x, y, { clickCount }))
  await sleep(40) // for what the click sets off
  return session.done(target, { via, tag, input: 'trusted', x, y })
}

/**
 * Works as clickElement does, but leaves `disabled` unread: the pointer may rest on a disabled
 * element.
 */
export async function hover(session: ToolSession, args: ToolArguments): Promise<McpToolResult> {
  const designation = readDesignation(args)
  const target = session.resolveTarget(args)
  const { via, tag, x, y } = await locate(session, target, designation, 'Hover target not found')
  await sleep(20)
  succeed(session.browser.agent.sendTrustedHover(target.profileId, target.tabId, x, y))
  return session.done(target, { via, tag, input: 'trusted', x, y })
}

/** These inputs take a value, but no typed text. */
const PICKERS: ReadonlySet<unknown> = new Set([
  'date',
  'time',
  'datetime-local',
  'month',
  'week',
  'color',
  'range',
])

/**
 * Fills a field in one of two ways. Fields that take typed text get real input through typeOver.
 * Selects, the PICKERS and fields where typeOver answers false get their value from FILL_SCRIPT.
 * The `input` of the answer tells which way was taken, 'trusted' or 'dom'.
 */
export async function fillOrSelect(session: ToolSession, args: ToolArguments): Promise<McpToolResult> {
  // Asks whether the key is there, not whether it is truthy, so that `value: ''` passes as a
  // value.
  if (!('value' in args)) throw new Error('value is required')
  const value = typeof args.value === 'string' ? args.value : ''
  const [ref, selector] = [str(args.ref), str(args.selector)]
  if (!ref && !selector) throw new Error('Provide ref or selector')
  const target = session.resolveTarget(args)
  // The handler always throws again, so `found` is set from here on. Only a "not found" for a ref
  // gains the advice to call read_page; a wrong selector or another failure keeps its own message.
  const found = await locate(session, target, { ref, selector }, 'Fill target not found').catch(
    ({ message }: Error) => {
      const isStale = ref && /not found/i.test(message)
      throw new Error(
        isStale ? `${message} — call read_page again (ref may be stale after DOM change)` : message,
      )
    },
  )
  // Both checks stand before either way of filling, because a script can set the value of a
  // disabled or read-only field without the page objecting.
  if (found.disabled) throw new Error('Element is disabled; cannot fill')
  if (found.readOnly) throw new Error('Element is read-only; cannot fill')

  // A textarea or an input of type 'email' is typed into; a 'date' or 'range' input goes to the
  // script, since inserted text does not set its value.
  const typesText = found.tag !== 'select' && !PICKERS.has(found.type)
  if (typesText && (await typeOver(session, target, found, value)))
    return session.done(target, { via: ref ? 'ref' : 'selector', tag: found.tag, input: 'trusted' })

  const { ok, via } = await session.run<FillOutcome>(target, FILL_SCRIPT(ref, selector, value), 'Fill failed')
  return session.done(target, { ok, via, input: 'dom' })
}

/** Selects all that the field holds and puts the text in its place. False when the page takes no such input. */
async function typeOver(
  { browser }: ToolSession,
  { profileId, tabId, page }: AgentTarget,
  { x, y }: Point,
  text: string,
): Promise<boolean> {
  // Gives the field the focus. The key events and the inserted text go to whatever has it, so
  // without this click they would land elsewhere in the page.
  browser.agent.sendTrustedClick(profileId, tabId, x, y)
  await sleep(30)
  try {
    // Select all is Cmd+A on macOS and Ctrl+A elsewhere.
    const modifiers = [process.platform === 'darwin' ? 'meta' : 'control']
    page.sendInputEvent({ type: 'keyDown', keyCode: 'A', modifiers })
    page.sendInputEvent({ type: 'keyUp', keyCode: 'A', modifiers })
    // The insertion replaces the selection made by the keys above, so the old content goes and the
    // new text arrives in one step, without a key event for each character.
    await browser.agent.cdpSend(page, 'Input.insertText', { text })
    return true
  } catch (error) {
    // Not thrown on: the false below sends fillOrSelect to FILL_SCRIPT instead.
    console.warn('[browser] trusted fill failed, DOM fallback', error)
    return false
  }
}

export async function handleDialog(session: ToolSession, args: ToolArguments): Promise<McpToolResult> {
  // Only a literal false dismisses the dialog; a missing `accept` accepts it.
  const accept = args.accept !== false
  // Takes the first spelling that holds a string, an empty one included. With neither, the answer
  // reports null while the dialog is sent ''.
  const promptText = [args.promptText, args.prompt_text].find((one) => typeof one === 'string') ?? null
  const { page, tabId } = session.resolveTarget(args)
  try {
    // An open dialog blocks the page's scripts, so it has to be answered through the debugger and
    // not by a script in the page.
    await session.browser.agent.cdpSend(page, 'Page.handleJavaScriptDialog', {
      accept,
      promptText: promptText ?? '',
    })
  } catch (error) {
    if (error instanceof Error) throw error
    throw new Error('handle_dialog failed — is a JS dialog open?', { cause: error })
  }
  return okText({ success: true, accept, promptText, via: 'debugger', tabId })
}

/**
 * The order of the names is their rank. With fromRef 'r2' and sourceRef 'r3' the result is 'r2'; a
 * value that `read` turns down as undefined leaves the turn to the next name.
 */
const firstOf = <Value>(
  args: ToolArguments,
  names: string[],
  read: (value: unknown) => Value | undefined,
): Value | undefined => names.map((name) => read(args[name])).find((value) => value !== undefined)

/** One end of a drag, under all the names that agents give it. */
function readEnd(
  args: ToolArguments,
  names: Record<'x' | 'y', string> & Record<'refs' | 'selectors' | 'points', string[]>,
) {
  // The separate numbers outrank a point, but only as a pair: startX 10 without startY is ignored,
  // and `start: { x: 5, y: 6 }` is used.
  const [x, y] = [num(args[names.x]), num(args[names.y])]
  return {
    ref: firstOf(args, names.refs, str),
    selector: firstOf(args, names.selectors, str),
    point: x !== undefined && y !== undefined ? { x, y } : firstOf(args, names.points, pointXY),
  }
}

export async function dragAndDrop(session: ToolSession, args: ToolArguments): Promise<McpToolResult> {
  const target = session.resolveTarget(args)
  const from = readEnd(args, {
    x: 'startX',
    y: 'startY',
    refs: ['startRef', 'fromRef', 'sourceRef'],
    selectors: ['startSelector', 'fromSelector'],
    points: ['start', 'from', 'startCoordinates', 'startPoint'],
  })
  const to = readEnd(args, {
    x: 'endX',
    y: 'endY',
    refs: ['endRef', 'toRef', 'targetRef'],
    selectors: ['endSelector', 'toSelector'],
    points: ['end', 'to', 'endCoordinates', 'endPoint'],
  })
  const { start, end } = await locateEnds(session, target, from, to)
  // An end that was given neither an element nor a point comes back undefined and is caught here,
  // before the mouse moves.
  if (!start || !end)
    throw new Error(
      'drag_and_drop requires start/end points via startRef+endRef, startSelector+endSelector, ' +
        'startX/startY+endX/endY, or start/end: {x,y}',
    )
  // Without a number 12 steps are taken; 1 is raised to 2 and 100 is cut to 40.
  const steps = clamp(num(args.steps) ?? 12, 2, 40)
  await sleep(20)
  succeed(
    session.browser.agent.sendTrustedDrag(
      target.profileId,
      target.tabId,
      start.x,
      start.y,
      end.x,
      end.y,
      steps,
    ),
  )
  await sleep(40)
  return session.done(target, { input: 'trusted', start, end })
}

type DragEnd = ReturnType<typeof readEnd>

/**
 * A point is used as given, and an element is brought into view and measured. When both ends are
 * elements, the two are measured again together at the end.
 */
async function locateEnds(
  session: ToolSession,
  target: AgentTarget,
  from: DragEnd,
  to: DragEnd,
): Promise<{ start?: Point; end?: Point }> {
  const resolve = async ({ ref, selector, point }: DragEnd, which: string) => {
    // An element outranks a point given for the same end.
    if (!ref && !selector) return point
    const notFound = `drag_and_drop: ${which} target not found`
    const { x, y } = await locate(session, target, { ref, selector }, notFound)
    return { x, y }
  }
  // One after the other, because each lookup may scroll the same page.
  const start = await resolve(from, 'start')
  const end = await resolve(to, 'end')
  const isElement = ({ ref, selector }: DragEnd) => Boolean(ref || selector)
  if (!isElement(from) || !isElement(to)) return { start, end }
  // Bringing the end into view has moved the start.
  const both = await session.evaluate<{ start: Point; end: Point } | null>(target, DRAG_ENDS_SCRIPT(from, to))
  if (!both) throw new Error('drag_and_drop: start target not found')
  return both
}

export async function fileUpload(session: ToolSession, args: ToolArguments): Promise<McpToolResult> {
  // `path` is looked at only when `paths` is null or missing.
  const paths = readPaths(args.paths ?? args.path)
  if (paths.length === 0) throw new Error('file_upload requires paths: string[] (absolute local file paths)')
  const [ref, selector] = [str(args.ref), str(args.selector)]
  const target = session.resolveTarget(args)
  // Escapes quotes and backslashes so that the ref stays inside the quoted attribute value: `a"b`
  // becomes `a\"b`.
  const refSelector = ref && `[data-orvel-ref="${ref.replace(/["\\]/g, '\\$&')}"]`
  // A selector outranks a ref, and with neither the first file input is meant.
  const input = selector ?? refSelector ?? 'input[type="file"]'
  // Only shows the field: where it cannot be found, the page's first file field is taken.
  if (ref || selector) {
    const { profileId, tabId } = target
    const shown = await session.browser.agent.evaluateInTab(
      profileId,
      tabId,
      RESOLVE_TARGET_SCRIPT({ ref, selector }),
    )
    // With a ref, a failed evaluation ends the call here; with a selector alone the upload is
    // tried all the same.
    if (ref) succeed(shown)
  }
  succeed(await session.browser.agent.setFileInputFiles(target.profileId, target.tabId, input, paths))
  return session.done(target, { paths, selector: input })
}

/**
 * Drops entries that are not usable strings, so `[' ']` becomes an empty list, which fileUpload
 * refuses. A single string becomes a list of one.
 */
function readPaths(value: unknown): string[] {
  if (Array.isArray(value)) return value.filter((path) => str(path) !== undefined)
  const path = str(value)
  return path ? [path] : []
}
