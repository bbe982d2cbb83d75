/** Page scripts that list a page's elements and mark them with refs, by which later calls name them. */
import { literal, SHADOW_QUERY_HELPERS } from './find-element'

/**
 * These lists are CSS selectors, joined by commas into a single query, so an element that fits
 * several of them is still listed once. Calling role here, above its declaration, works only
 * because function declarations are hoisted; as a const arrow function it would throw on loading.
 */
const INTERACTIVE = [
  'a[href]',
  'button',
  'input',
  'select',
  'textarea',
  'summary',
  ...['button', 'link', 'textbox', 'checkbox', 'radio', 'combobox', 'menuitem', 'option', 'tab'].map(role),
]
const LABELLED = ['h1', 'h2', 'h3', 'h4', 'label', 'p', 'li', '[aria-label]']
/**
 * A tabindex of -1 is left out, as such an element takes focus only from a script or a click, not
 * from the keyboard.
 */
const READ_INTERACTIVE = [
  ...INTERACTIVE,
  ...['switch', 'searchbox', 'slider'].map(role),
  '[contenteditable="true"]',
  '[tabindex]:not([tabindex="-1"])',
]
const READ_ALL = [...READ_INTERACTIVE, ...LABELLED, 'h5', 'h6', '[aria-labelledby]']
/**
 * Narrower than READ_ALL: an h5, a switch or an element that is merely focusable can appear in a
 * page reading and still not be found by a search.
 */
const FIND = [...INTERACTIVE, '[contenteditable="true"]', ...LABELLED]

/**
 * Matches the explicit attribute only, so native elements such as button need their own entries in
 * the lists.
 */
function role(name: string): string {
  return `[role="${name}"]`
}

/**
 * "viewport" leaves out boxes that lie wholly outside; one that is partly in view stays.
 * "document" lifts only that condition: elements hidden by their own style or without size are
 * skipped in a page reading either way.
 */
export type Scope = 'viewport' | 'document'

/**
 * Each listing wipes the old refs and counts again from ref_1, so a ref is good only until the
 * next reading or search of that page. Rows are sorted before the cut, so the limit keeps those
 * nearest the top. Tops at most 4 pixels apart count as one line: boxes at 100 and 103 are ordered
 * by their left edges. String.raw is needed for the backslashes of the regular expressions, which
 * a plain template would swallow.
 */
const LIST_HELPERS = String.raw`
${SHADOW_QUERY_HELPERS}
function orvelIsHidden(el) {
  const style = el.ownerDocument.defaultView.getComputedStyle(el);
  return style.display === 'none' || style.visibility === 'hidden' || Number(style.opacity) === 0;
}
// The element's box in the top viewport; none for an element without size.
function orvelBox(el, x, y) {
  const box = el.getBoundingClientRect();
  if (box.width < 1 || box.height < 1) return null;
  return { left: box.left + x, top: box.top + y, right: box.right + x, bottom: box.bottom + y, width: box.width, height: box.height };
}
const orvelIsSeen = (el, box, scope) => {
  const isOutside = box.bottom < 0 || box.right < 0 || box.top > innerHeight || box.left > innerWidth;
  return !(scope === 'viewport' && isOutside) && !orvelIsHidden(el);
};
// Lines from top to bottom, each from left to right.
const orvelReadingOrder = (a, b) =>
  Math.abs(a.box.top - b.box.top) > 4 ? a.box.top - b.box.top : a.box.left - b.box.left;
// Gives fresh refs to the elements of which read tells something, and a row to each.
function orvelList(query, most, read) {
  const roots = [...orvelRoots()];
  // In every document and shadow root, or one ref would stand on two elements.
  for (const { root } of roots)
    for (const el of root.querySelectorAll('[data-orvel-ref]')) el.removeAttribute('data-orvel-ref');
  const found = [];
  for (const place of roots)
    for (const el of place.root.querySelectorAll(query)) {
      const box = orvelBox(el, place.x, place.y);
      const told = box && read(el, box, place);
      if (told) found.push({ el, box, ...told });
    }
  const rows = found.sort(orvelReadingOrder).slice(0, Math.ceil(most));
  rows.forEach((row, index) => {
    row.ref = 'ref_' + (index + 1);
    try { row.el.setAttribute('data-orvel-ref', row.ref); } catch {}
  });
  return { rows, truncated: found.length > rows.length };
}
function orvelName(el, attributes, value, length) {
  const attribute = attributes.map((name) => el.getAttribute(name)).find(Boolean);
  return (attribute || value || (el.innerText || el.textContent || '').trim().slice(0, length)).replace(/\s+/g, ' ');
}
`

export interface PageReading {
  url: string
  title: string
  viewport: { width: number; height: number }
  /**
   * A line holds the ref, tag, role, states, name, value and link, leaving out what is empty, as
   * in: ref_3 button[submit] [disabled] "Save". The value of a password field is never written;
   * other values are cut at 120 characters and links at 80.
   */
  pageContent: string
  /**
   * Counts the rows after the cut, so the refs run from ref_1 to this number.
   */
  refMapCount: number
  /**
   * Tells that more elements qualified than maxItems allowed. It says nothing of the later cut
   * that readPage makes in the text.
   */
  truncated: boolean
  scope: Scope
  filter: 'interactive' | 'all'
}

/** Lists the page's elements, one line each; the script's value is a `PageReading`. */
export const PAGE_READ_SCRIPT = (
  filter: PageReading['filter'],
  scope: Scope,
  maxItems: number,
): string => String.raw`(() => {
${LIST_HELPERS}
const query = ${literal((filter === 'all' ? READ_ALL : READ_INTERACTIVE).join(','))};
const scope = ${literal(scope)};

function statesOf(el) {
  const aria = (name) => el.getAttribute('aria-' + name);
  return Object.entries({
    disabled: el.disabled === true || aria('disabled') === 'true' || el.hasAttribute('disabled'),
    checked: el.checked === true || aria('checked') === 'true',
    mixed: aria('checked') === 'mixed',
    expanded: aria('expanded') === 'true',
    collapsed: aria('expanded') === 'false',
    pressed: aria('pressed') === 'true',
    selected: aria('selected') === 'true',
    required: el.required === true || aria('required') === 'true',
    readonly: el.readOnly === true,
    focused: el === document.activeElement,
  }).filter(([, holds]) => holds).map(([word]) => word);
}
function valueOf(el) {
  if (typeof el.value === 'string') return el.type === 'password' ? '' : el.value.slice(0, 120);
  return el.isContentEditable ? el.innerText.trim().slice(0, 120) : '';
}
function lineOf({ el, ref }) {
  const type = (el.getAttribute('type') || '').toLowerCase();
  const states = statesOf(el);
  const value = valueOf(el);
  return [
    ref,
    el.tagName.toLowerCase() + (type && '[' + type + ']'),
    el.getAttribute('role'),
    states.length > 0 && '[' + states.join(',') + ']',
    JSON.stringify(orvelName(el, ['aria-label', 'placeholder', 'name', 'title', 'alt'], '', 80)),
    value && 'value=' + JSON.stringify(value),
    typeof el.href === 'string' && el.href.slice(0, 80),
  ].filter(Boolean).join(' ');
}

const { rows, truncated } = orvelList(query, ${maxItems}, (el, box) => orvelIsSeen(el, box, scope) && {});
return {
  url: location.href,
  title: document.title,
  viewport: { width: innerWidth || 0, height: innerHeight || 0 },
  pageContent: rows.map(lineOf).join('\n'),
  refMapCount: rows.length,
  truncated,
  scope,
  filter: ${literal(filter)},
};
})()`

/**
 * An element matches when either the text or the regex fits its name. The name is the first label
 * attribute that is set, else the field's value unless it is a password, else the element's own
 * text.
 */
export interface FindOptions {
  text?: string
  /**
   * A bare pattern ignores case; one written between slashes has just the flags given. So save
   * finds "Save", while /save/ does not and /save/i does. A pattern that does not compile makes
   * the outcome fail with the compiler's message.
   */
  regex?: string
  /**
   * A fraction is rounded up: 2.5 keeps three rows.
   */
  maxMatches: number
  /**
   * Holds for elements outside shadow roots. In a first-level shadow root only the size counts,
   * and deeper ones are not searched.
   */
  scope: Scope
}

/**
 * Finding nothing is still a success, with a matchCount of 0. Each match carries its ref and its
 * rectangle in the top viewport, and a frame path if it lies in a frame.
 */
export type FindOutcome = { ok: true; [field: string]: unknown } | { ok: false; error?: string }

/** Lists the elements whose name matches; the script's value is a `FindOutcome`. */
export const FIND_SCRIPT = ({ text, regex, maxMatches, scope }: FindOptions): string => String.raw`(() => {
${LIST_HELPERS}
const query = ${literal(FIND.join(','))};
const text = ${literal(text)};
const regex = ${literal(regex)};
const scope = ${literal(scope)};

let pattern = null;
try {
  const [, body, flags] = /^\/(.+)\/([gimsuy]*)$/s.exec(regex ?? '') ?? [];
  if (regex) pattern = body === undefined ? new RegExp(regex, 'i') : new RegExp(body, flags);
} catch (error) {
  return { ok: false, error: 'Invalid regex: ' + error.message };
}
const isMatch = (name) =>
  (text !== null && name.toLowerCase().includes(text.toLowerCase())) || (pattern !== null && name.search(pattern) >= 0);

function nameOf(el) {
  const value = typeof el.value === 'string' && el.type !== 'password' ? el.value : '';
  return orvelName(el, ['aria-label', 'placeholder', 'name', 'title'], value, 120);
}

const { rows, truncated } = orvelList(query, ${maxMatches}, (el, box, { frame, depth }) => {
  // What a component shows of itself is hard to tell from outside: of its elements only the size counts.
  if (depth > 1 || (depth === 0 && !orvelIsSeen(el, box, scope))) return null;
  const name = depth === 0 ? nameOf(el) : el.getAttribute('aria-label') || (el.innerText || '').trim().slice(0, 120);
  return isMatch(name) && { name, frame };
});
return {
  ok: true,
  url: location.href,
  title: document.title,
  query: { text, regex },
  matchCount: rows.length,
  truncated,
  matches: rows.map(({ el, ref, box, name, frame }) => ({
    ref,
    tag: el.tagName.toLowerCase(),
    name,
    ...(frame && { frame }),
    rect: { x: Math.round(box.left), y: Math.round(box.top), w: Math.round(box.width), h: Math.round(box.height) },
  })),
};
})()`
