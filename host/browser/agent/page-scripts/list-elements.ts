/** Page scripts that list a page's elements and mark them with refs, by which later calls name them. */
import { literal, SHADOW_QUERY_HELPERS } from './find-element'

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
const READ_INTERACTIVE = [
  ...INTERACTIVE,
  ...['switch', 'searchbox', 'slider'].map(role),
  '[contenteditable="true"]',
  '[tabindex]:not([tabindex="-1"])',
]
const READ_ALL = [...READ_INTERACTIVE, ...LABELLED, 'h5', 'h6', '[aria-labelledby]']
const FIND = [...INTERACTIVE, '[contenteditable="true"]', ...LABELLED]

function role(name: string): string {
  return `[role="${name}"]`
}

export type Scope = 'viewport' | 'document'

const LIST_HELPERS = String.raw`
${SHADOW_QUERY_HELPERS}
// Of every document and shadow root, or one ref would stand on two elements.
function orvelClearRefs(roots) {
  for (const { root } of roots)
    for (const el of root.querySelectorAll('[data-orvel-ref]')) el.removeAttribute('data-orvel-ref');
}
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
const orvelIsOutside = (box) =>
  box.bottom < 0 || box.right < 0 || box.top > innerHeight || box.left > innerWidth;
// Lines from top to bottom, each from left to right.
const orvelReadingOrder = (a, b) =>
  Math.abs(a.box.top - b.box.top) > 4 ? a.box.top - b.box.top : a.box.left - b.box.left;
const orvelStamp = (el, number) => {
  const ref = 'ref_' + number;
  try { el.setAttribute('data-orvel-ref', ref); } catch {}
  return ref;
};
const orvelRenderedText = (el) => el.innerText || el.textContent || '';
`

export interface PageReading {
  url: string
  title: string
  viewport: { width: number; height: number }
  pageContent: string
  refMapCount: number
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
const maxItems = ${maxItems};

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
function nameOf(el) {
  const attribute = ['aria-label', 'placeholder', 'name', 'title', 'alt'].map((name) => el.getAttribute(name)).find(Boolean);
  return (attribute || orvelRenderedText(el).trim().slice(0, 80)).replace(/\s+/g, ' ');
}
function valueOf(el) {
  if (typeof el.value === 'string') return el.type === 'password' ? '' : el.value.slice(0, 120);
  return el.isContentEditable ? el.innerText.trim().slice(0, 120) : '';
}
function lineOf(el, ref) {
  const type = (el.getAttribute('type') || '').toLowerCase();
  const states = statesOf(el);
  const value = valueOf(el);
  return [
    ref,
    el.tagName.toLowerCase() + (type && '[' + type + ']'),
    el.getAttribute('role'),
    states.length > 0 && '[' + states.join(',') + ']',
    JSON.stringify(nameOf(el)),
    value && 'value=' + JSON.stringify(value),
    typeof el.href === 'string' && el.href.slice(0, 80),
  ].filter(Boolean).join(' ');
}

const roots = [...orvelRoots()];
orvelClearRefs(roots);
const found = [];
for (const { root, x, y } of roots)
  for (const el of root.querySelectorAll(query)) {
    const box = orvelBox(el, x, y);
    if (!box || (scope === 'viewport' && orvelIsOutside(box)) || orvelIsHidden(el)) continue;
    found.push({ el, box });
  }
const listed = found.sort(orvelReadingOrder).slice(0, maxItems);
return {
  url: location.href,
  title: document.title,
  viewport: { width: innerWidth || 0, height: innerHeight || 0 },
  pageContent: listed.map(({ el }, index) => lineOf(el, orvelStamp(el, index + 1))).join('\n'),
  refMapCount: listed.length,
  truncated: found.length > listed.length,
  scope,
  filter: ${literal(filter)},
};
})()`

export interface FindOptions {
  text?: string
  regex?: string
  maxMatches: number
  scope: Scope
}

export type FindOutcome = { ok: true; [field: string]: unknown } | { ok: false; error?: string }

/** Lists the elements whose name matches; the script's value is a `FindOutcome`. */
export const FIND_SCRIPT = ({ text, regex, maxMatches, scope }: FindOptions): string => String.raw`(() => {
${LIST_HELPERS}
const query = ${literal(FIND.join(','))};
const text = ${literal(text)};
const regex = ${literal(regex)};
const scope = ${literal(scope)};
const maxMatches = ${maxMatches};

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
  const attribute = ['aria-label', 'placeholder', 'name', 'title'].map((name) => el.getAttribute(name)).find(Boolean);
  const value = typeof el.value === 'string' && el.type !== 'password' ? el.value : '';
  return (attribute || value || orvelRenderedText(el).trim().slice(0, 120)).replace(/\s+/g, ' ');
}

const roots = [...orvelRoots()];
orvelClearRefs(roots);
const found = [];
for (const { root, x, y, frame, depth } of roots) {
  if (depth > 1) continue;
  for (const el of root.querySelectorAll(query)) {
    const box = orvelBox(el, x, y);
    // What a component shows of itself is hard to tell from outside: of its elements only the size counts.
    if (!box || (depth === 0 && ((scope === 'viewport' && orvelIsOutside(box)) || orvelIsHidden(el)))) continue;
    const name = depth === 0 ? nameOf(el) : el.getAttribute('aria-label') || (el.innerText || '').trim().slice(0, 120);
    if (isMatch(name)) found.push({ el, box, name, frame });
  }
}
const listed = found.sort(orvelReadingOrder).slice(0, Math.ceil(maxMatches));
return {
  ok: true,
  url: location.href,
  title: document.title,
  query: { text, regex },
  matchCount: listed.length,
  truncated: found.length > listed.length,
  matches: listed.map(({ el, box, name, frame }, index) => ({
    ref: orvelStamp(el, index + 1),
    tag: el.tagName.toLowerCase(),
    name,
    ...(frame && { frame }),
    rect: { x: Math.round(box.left), y: Math.round(box.top), w: Math.round(box.width), h: Math.round(box.height) },
  })),
};
})()`
