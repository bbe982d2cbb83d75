/** How steps on the user's computer are named. */
import { cutText } from '@/core/cut-text'
import { isRecord, type JsonRecord, numberValue, parseJsonRecord, textValue } from '@/core/json-record'
import { lookUp } from '@/core/look-up'
import { actionOf, actionStackTitle, LABEL_LIMIT, titleWords } from './step-text'
import { normalizeToolName } from './tool-names'

const UMBRELLA = 'computer'
/**
 * The underscore belongs to the prefix: a name that merely begins with "computer" is left to other
 * families, and cutting the prefix off "computer_click" leaves exactly "click".
 */
const PREFIX = 'computer_'

type Label = string | ((call: JsonRecord) => string)

/** The words with what the call says of them, else the words alone. */
const withValue =
  (words: string, key: string, otherwise = words) =>
  (call: JsonRecord): string => {
    // With `session` set to "a1", `start_session` reads "Start session a1"; without it, "Start
    // computer session". Where no third argument is given, as for `browser_click`, the words stand
    // alone.
    const value = textValue(call[key])
    return value ? `${words} ${value}` : otherwise
  }

/**
 * The typed text is cut to 24 by itself, before `actionLabel` cuts the whole label, so the closing
 * quote isn't lost to a long text.
 */
const typeLabel =
  (words: string, otherwise: string) =>
  (call: JsonRecord): string => {
    const text = textValue(call.text)
    return text ? `${words} “${cutText(text, 24)}”` : otherwise
  }

const launchLabel = (call: JsonRecord): string => {
  // The order of the keys decides: a bundle id is taken before a name if the call has both.
  const app = ['bundle_id', 'bundleId', 'name', 'app'].map((key) => textValue(call[key])).find(Boolean)
  // Keeps what follows the last dot: "com.example.Notes" becomes "Notes". Without a dot,
  // `lastIndexOf` gives -1, the slice begins at 0 and the name stays whole.
  return app ? `Launch ${app.slice(app.lastIndexOf('.') + 1)}` : 'Launch app'
}

const pointOf = (call: JsonRecord): string | undefined => {
  const x = numberValue(call.x)
  const y = numberValue(call.y)
  // Both coordinates are needed. They are compared with undefined because 0 is a valid one: x 0
  // and y 20.6 give "(0, 21)".
  return x === undefined || y === undefined ? undefined : `(${Math.round(x)}, ${Math.round(y)})`
}

const clickLabel = (call: JsonRecord): string => {
  const index = numberValue(call.element_index)
  // The token wins over the index, and the index over the point. An index of 0 counts too, as
  // "element #0".
  const element = textValue(call.element_token) ?? (index === undefined ? pointOf(call) : `element #${index}`)
  return element ? `Click ${element}` : 'Click'
}

const cursorLabel = (call: JsonRecord): string => {
  const point = pointOf(call)
  return point ? `Agent cursor ${point}` : 'Move agent cursor'
}

const pressLabel = (call: JsonRecord): string => {
  const key = textValue(call.key) ?? textValue(call.text)
  // A key of more than 24 characters isn't shown; the label falls back to "Press key".
  return key && key.length <= 24 ? `Press ${key}` : 'Press key'
}

const hotkeyLabel = ({ keys, combo, text }: JsonRecord): string => {
  // A list such as ["ctrl", "c"] becomes "ctrl+c". If `keys` is empty or no list, `combo` is
  // taken, then `text`.
  const chord =
    Array.isArray(keys) && keys.length > 0 ? keys.join('+') : (textValue(combo) ?? textValue(text))
  return chord ? `Hotkey ${chord}` : 'Hotkey'
}

/**
 * A missing or non-boolean `enabled` doesn't tell which way the cursor was switched, hence the
 * third wording.
 */
const cursorSwitchLabel = ({ enabled }: JsonRecord): string => {
  if (enabled === true) return 'Show agent cursor'
  return enabled === false ? 'Hide agent cursor' : 'Toggle agent cursor'
}

const pointerLabel = (call: JsonRecord): string => {
  const action = textValue(call.action)
  // The action's underscores become blanks: "double_click" gives "Browser double click".
  return action ? `Browser ${action.replaceAll('_', ' ')}` : 'Browser pointer'
}

/**
 * An action needs no entry here: `actionLabel` then makes a title from the words of its name.
 */
const LABELS: Readonly<Record<string, Label>> = {
  launch_app: launchLabel,
  get_window_state: ({ include_screenshot }) =>
    include_screenshot === true ? 'Read window (AX + screen)' : 'Read window',
  screenshot: 'Screenshot desktop',
  get_desktop_state: 'Screenshot desktop',
  list_apps: 'List apps',
  list_windows: 'List windows',
  zoom: 'Zoom region',
  wait: 'Wait',
  bring_to_front: 'Bring to front',
  clipboard_read: 'Read clipboard',
  page: 'Browser page (system)',
  start_session: withValue('Start session', 'session', 'Start computer session'),
  end_session: withValue('End session', 'session', 'End computer session'),
  get_browser_state: 'System browser state',
  browser_click: withValue('Browser click', 'ref'),
  browser_type: typeLabel('Browser type', 'Browser type'),
  browser_navigate: withValue('Browser navigate', 'url'),
  browser_pointer: pointerLabel,
  browser_dialog: withValue('Browser dialog', 'action'),
  set_agent_cursor_enabled: cursorSwitchLabel,
  click: clickLabel,
  type_text: typeLabel('Type', 'Type text'),
  type_text_chars: typeLabel('Type', 'Type text'),
  press_key: pressLabel,
  hotkey: hotkeyLabel,
  move_cursor: cursorLabel,
}

/** Those that say it in other words than their names. */
const COMPUTER_STACK_WORDS: Readonly<Record<string, string>> = {
  get_accessibility_tree: 'AX tree',
  get_window_state: 'read window',
  get_screen_size: 'screen size',
  launch_app: 'launch',
  double_click: 'double-click',
  right_click: 'right-click',
  type_text: 'type',
  type_text_chars: 'type',
  press_key: 'key',
  get_desktop_state: 'screenshot',
  bring_to_front: 'bring front',
  clipboard_read: 'clipboard',
  move_cursor: 'cursor',
  get_browser_state: 'browser state',
  browser_navigate: 'browser nav',
  set_agent_cursor_enabled: 'agent cursor',
}

const actionLabel = (action: string, call: JsonRecord, limit: number): string => {
  // Names come from the tool call, so any text may arrive here. A computed label and a title made
  // from the name are cut to the limit, a fixed label isn't.
  const label = lookUp(LABELS, action)
  if (label === undefined) return cutText(titleWords(action, /_+/), limit)
  return typeof label === 'string' ? label : cutText(label(call), limit)
}

/** None for the tools of other families. */
export const computerStepLabel = (
  name: string | null | undefined,
  argumentsText: string | null | undefined,
  limit = LABEL_LIMIT,
): string | undefined => {
  const tool = normalizeToolName(name)
  if (tool !== UMBRELLA && !tool.startsWith(PREFIX)) return undefined
  const call = parseJsonRecord(argumentsText) ?? {}
  // A tool with the prefix has its arguments at the top of the call, so they are passed on as they
  // are.
  if (tool !== UMBRELLA) return actionLabel(tool.slice(PREFIX.length), call, limit)
  // The table needs only the exceptions: `list_apps` has no entry and becomes "list apps" by
  // itself.
  const wordFor = (action: string) => lookUp(COMPUTER_STACK_WORDS, action) ?? action.replaceAll('_', ' ')
  const stack = actionStackTitle('Computer', call, wordFor)
  if (stack) return cutText(stack, limit)
  const action = actionOf(call)
  if (!action) return 'Computer'
  // `action` must go, since some labels read a member of that name: for `browser_pointer` the
  // label would otherwise be "Browser browser pointer". An `action` within `args` is still read.
  const { action: _action, args, actions: _actions, ...members } = call
  // Details may stand beside the action or within `args`. Where both have the same key, the one in
  // `args` wins, as it is spread last.
  return actionLabel(action, { ...members, ...(isRecord(args) ? args : {}) }, limit)
}
