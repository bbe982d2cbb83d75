/** How steps in the in-app browser and in the user's Chrome are named. */
import { cutText } from '@/core/cut-text'
import { isRecord, type JsonRecord, numberValue, parseJsonRecord, textValue } from '@/core/json-record'
import { lookUp } from '@/core/look-up'
import { actionOf, actionStackTitle, LABEL_LIMIT, shortUrlLabel } from './step-text'
import { normalizeToolName } from './tool-names'

/**
 * Either a fixed text or a function that makes the text from the arguments of the call.
 */
type Label = string | ((call: JsonRecord) => string)

/**
 * A refresh wins over any address. Flags count only as a real `true`, so the text "true" changes
 * nothing.
 */
const navigateLabel = ({ refresh, newTab, url }: JsonRecord): string => {
  if (refresh === true) return 'Refresh page'
  const address = textValue(url)
  if (address) return `${newTab === true ? 'Open tab:' : 'Navigate to'} ${shortUrlLabel(address)}`
  return newTab === true ? 'Open new tab' : 'Navigate'
}

/**
 * What is waited for goes before how long: `text`, then `textGone`, then the time.
 */
const waitLabel = (call: JsonRecord): string => {
  const text = textValue(call.text)
  if (text) return `Wait for “${text}”`
  if (textValue(call.textGone)) return 'Wait for text gone'
  // `timeMs` is in milliseconds and wins over `time`, which is in seconds: a `time` of 1.5 becomes
  // 1500. With neither, the sum is 0 and the step counts as a wait for the page to load.
  const ms = numberValue(call.timeMs) ?? (numberValue(call.time) ?? 0) * 1000
  if (ms <= 0) return 'Wait for load'
  // Rounding to tenths before dividing by 10 keeps one decimal at most: 1240 becomes 12.4, then
  // 12, then "Wait 1.2s". Less than a second stays in milliseconds, as in "Wait 250ms".
  return ms >= 1000 ? `Wait ${Math.round(ms / 100) / 10}s` : `Wait ${Math.round(ms)}ms`
}

/** A chord or a short key is named; anything else may be a whole text. */
const keyboardLabel = (call: JsonRecord): string => {
  const keys = textValue(call.keys)
  // Up to 12 characters pass without a plus, 13 to 24 only with one, and two blanks in a row rule
  // it out. "Ctrl+Shift+Enter" has 16 and is named; "some more words", with 15 and no plus,
  // becomes "Type text".
  const isPress = keys && keys.length <= 24 && !/\s\s/.test(keys) && (keys.length <= 12 || keys.includes('+'))
  return isPress ? `Press ${keys}` : 'Type text'
}

/**
 * In lower case, so that "Back" and "back" are told alike by the labels that compare it.
 */
const directionOf = (call: JsonRecord): string | undefined => textValue(call.direction)?.toLowerCase()

/**
 * A direction other than the two known ones isn't repeated in the label; the general wording
 * stands in for it.
 */
const historyLabel = (call: JsonRecord): string => {
  const direction = directionOf(call)
  return direction === 'forward' || direction === 'back' ? `Go ${direction}` : 'Navigate history'
}

/**
 * The ends of the page read "to top" or "to bottom", the four ways go without "to", and anything
 * else, a missing direction included, is "Scroll page".
 */
const scrollLabel = (call: JsonRecord): string => {
  const direction = directionOf(call) ?? ''
  if (direction === 'top' || direction === 'bottom') return `Scroll to ${direction}`
  return ['up', 'down', 'left', 'right'].includes(direction) ? `Scroll ${direction}` : 'Scroll page'
}

/** Each action with its word in a stack of actions, and its label. */
const ACTIONS: Readonly<Record<string, readonly [word: string, label: Label]>> = {
  list_tabs: ['list', 'List browser tabs'],
  navigate: ['navigate', navigateLabel],
  switch_tab: ['switch', 'Switch tab'],
  close_tabs: [
    'close',
    ({ tabIds }) =>
      Array.isArray(tabIds) && tabIds.length > 1 ? `Close ${tabIds.length} tabs` : 'Close tab',
  ],
  go_back_or_forward: ['history', historyLabel],
  screenshot: ['screenshot', ({ fullPage }) => (fullPage === true ? 'Screenshot page' : 'Screenshot')],
  get_web_content: [
    'content',
    ({ format }) => (textValue(format)?.toLowerCase() === 'html' ? 'Get page HTML' : 'Get page content'),
  ],
  read_page: ['read', 'Read page'],
  click_element: ['click', ({ doubleClick }) => (doubleClick === true ? 'Double-click' : 'Click element')],
  hover: ['hover', 'Hover element'],
  fill_or_select: ['fill', 'Fill form'],
  keyboard: ['type', keyboardLabel],
  scroll: ['scroll', scrollLabel],
  wait: ['wait', waitLabel],
  find_on_page: ['find', 'Find on page'],
  handle_dialog: ['dialog', ({ accept }) => (accept === true ? 'Handle dialog' : 'Dismiss dialog')],
  drag_and_drop: ['drag', 'Drag'],
  file_upload: ['upload', 'Upload file'],
  evaluate: ['eval', 'Evaluate script'],
  network_requests: ['network', 'Network requests'],
  console_messages: ['console', 'Console messages'],
}

/** Tools of the user's Chrome that do what the one of the in-app browser does. */
const CHROME_ACTIONS = [
  'navigate',
  'switch_tab',
  'close_tabs',
  'go_back_or_forward',
  'screenshot',
  'get_web_content',
  'read_page',
  'click_element',
  'hover',
  'fill_or_select',
  'keyboard',
  'scroll',
  'wait',
]

/** Every tool that is one action, with that action. */
const BROWSER_ACTION_ALIASES: ReadonlyMap<string, string> = new Map([
  ...Object.keys(ACTIONS).map((action): [string, string] => [action, action]),
  ['get_windows_and_tabs', 'list_tabs'],
  ...CHROME_ACTIONS.map((action): [string, string] => [`chrome_${action}`, action]),
])

/**
 * Has the plain actions, `get_windows_and_tabs` and the `chrome_` forms, but not "browser" and
 * "chrome" themselves: `browserStepLabel` checks for those two separately.
 */
export const BROWSER_TOOL_NAMES: ReadonlySet<string> = new Set(BROWSER_ACTION_ALIASES.keys())

const actionLabel = (action: string, call: JsonRecord, limit: number): string => {
  // The action goes through the alias map first, so only keys that ACTIONS has itself are looked
  // up in it. A name such as "constructor" turns into the empty key and ends as "Browser".
  const label = ACTIONS[BROWSER_ACTION_ALIASES.get(action) ?? '']?.[1]
  if (label === undefined) return 'Browser'
  // Only computed labels are cut to the limit; fixed ones are returned whole, however small the
  // limit is.
  return typeof label === 'string' ? label : cutText(label(call), limit)
}

/** None for the tools of other families. */
export const browserStepLabel = (
  name: string | null | undefined,
  argumentsText: string | null | undefined,
  limit = LABEL_LIMIT,
): string | undefined => {
  const tool = normalizeToolName(name)
  const isUmbrella = tool === 'browser' || tool === 'chrome'
  if (!isUmbrella && !BROWSER_TOOL_NAMES.has(tool)) return undefined
  // Arguments that yield no record count as empty, so the step still gets the general label of its
  // action.
  const call = parseJsonRecord(argumentsText) ?? {}
  if (!isUmbrella) return actionLabel(tool, call, limit)
  // A stack of several actions is tried first. An action without an entry goes into it under its
  // own name.
  const stack = actionStackTitle('Browser', call, (action) => lookUp(ACTIONS, action)?.[0] ?? action)
  if (stack) return cutText(stack, limit)
  // Under an umbrella tool the details of a single action are read from `args` alone, unlike those
  // of the direct tools, which stand at the top. Without a record there, `{ action: 'wait' }`
  // gives "Wait for load".
  return actionLabel(actionOf(call) ?? '', isRecord(call.args) ? call.args : {}, limit)
}
