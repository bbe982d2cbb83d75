/** Page scripts that focus, fill and scroll. */
import { literal, SHADOW_QUERY_HELPERS } from './find-element'

/** The keys that follow go to the element. */
export const FOCUS_SCRIPT = (ref?: string, selector?: string): string => String.raw`(() => {
${SHADOW_QUERY_HELPERS}
const el = orvelFindByRef(${literal(ref)}) ?? orvelFindBySelector(${literal(selector)});
el?.focus?.();
})()`

/**
 * The script looks for the ref first and falls back to the selector. It scrolls the element into
 * view, focuses it, sets the value and then fires input and change, both bubbling, so that
 * listeners further up the page hear of it too. For a select, the value may be an option's value
 * or its visible text: "Germany" picks the option whose value is "de".
 */
export interface FillOutcome {
  ok: boolean
  /**
   * Tells which way was taken: "select", "input", "textarea", or the tag of an editable element,
   * such as "div".
   */
  via?: string
  /**
   * Set when no element was found, when it is neither a form field nor editable, or when the field
   * dropped the value: a number field given "abc" reads back as empty. That last check comes after
   * the events, so the page has already heard of the change. Filling with an empty value clears
   * the field and is no error.
   */
  error?: string
}

/** The script's value is a `FillOutcome`. */
export const FILL_SCRIPT = (
  ref: string | undefined,
  selector: string | undefined,
  value: string,
): string => String.raw`(() => {
${SHADOW_QUERY_HELPERS}
const ref = ${literal(ref)};
const value = ${literal(value)};
const el = orvelFindByRef(ref) ?? orvelFindBySelector(${literal(selector)});
if (!el) {
  const error = ref ? 'ref not found: ' + ref + ' — call read_page again (DOM may have changed)' : 'selector not found';
  return { ok: false, error };
}
el.scrollIntoView({ block: 'center', inline: 'center' });
el.focus?.();
const tag = el.tagName.toLowerCase();
const tell = () => {
  for (const name of ['input', 'change']) el.dispatchEvent(new Event(name, { bubbles: true }));
};
if (tag === 'select') {
  el.value = value;
  const option = [...el.options].find((one) => one.value === value || one.text === value);
  if (option) el.value = option.value;
  tell();
  return { ok: true, via: 'select' };
}
if (tag === 'input' || tag === 'textarea') {
  // Frameworks watch the element's own property, and would take the value for one that they know already.
  const { HTMLInputElement, HTMLTextAreaElement } = el.ownerDocument.defaultView;
  const type = tag === 'input' ? HTMLInputElement : HTMLTextAreaElement;
  Object.getOwnPropertyDescriptor(type.prototype, 'value').set.call(el, value);
} else if (el.isContentEditable) el.textContent = value;
else return { ok: false, error: 'Element is not fillable' };
tell();
if (value && el.value === '') return { ok: false, error: 'A field of type ' + el.type + ' does not take this value' };
return { ok: true, via: tag };
})()`

/**
 * A position wins over the deltas, and a ref over the selector. Unlike filling, a ref that is not
 * found fails at once, without trying the selector. With an element but no position, and both
 * deltas smaller than 1, the element itself is brought into view instead.
 */
interface ScrollOptions {
  deltaX: number
  deltaY: number
  /**
   * Moves only vertically and keeps the horizontal place. For "bottom" the goal is the scroll
   * height less the visible height: 3000 less 800 gives 2200, and never below 0.
   */
  position: 'top' | 'bottom' | null
  /**
   * Names where the search for something scrollable starts. It climbs the parents to the first one
   * whose overflow allows scrolling and whose content exceeds it by more than one pixel; if there
   * is none, the page scrolls.
   */
  ref?: string
  selector?: string
}

/**
 * Has two successful shapes. Bringing an element into view gives its rectangle and no distances;
 * scrolling a container or the page gives the distances and the viewport.
 */
export interface ScrollOutcome {
  ok: boolean
  /**
   * The measured difference, not the wish: asking for 500 where 120 are left gives 120, and 0
   * means that the end was reached already. The scripts scroll with instant behaviour because a
   * smooth scroll would still be under way when the place is read.
   */
  scrolledX?: number
  scrolledY?: number
  viewport?: { width: number; height: number }
  error?: string
  /**
   * Lets the script add fields that depend on the way taken, such as via, position, scrollX or
   * elementRect.
   */
  [field: string]: unknown
}

/** The script's value is a `ScrollOutcome`, which tells how far something really moved. */
export const SCROLL_SCRIPT = ({
  deltaX,
  deltaY,
  position,
  ref,
  selector,
}: ScrollOptions): string => String.raw`(() => {
${SHADOW_QUERY_HELPERS}
const deltaX = ${literal(deltaX)};
const deltaY = ${literal(deltaY)};
const position = ${literal(position)};
const ref = ${literal(ref)};
const selector = ${literal(selector)};

const page = document.scrollingElement ?? document.documentElement ?? document.body;
function canScroll(el) {
  const { overflowX, overflowY } = getComputedStyle(el);
  const scrolls = (overflow) => ['auto', 'scroll', 'overlay'].includes(overflow);
  return (
    (scrolls(overflowY) && el.scrollHeight > el.clientHeight + 1) ||
    (scrolls(overflowX) && el.scrollWidth > el.clientWidth + 1)
  );
}
function containerOf(el) {
  const { body, documentElement } = el.ownerDocument;
  for (let one = el; one && one !== body && one !== documentElement; one = one.parentElement) if (canScroll(one)) return one;
  return page;
}

const named = ref ? orvelFindByRef(ref) : orvelFindBySelector(selector);
if ((ref || selector) && !named)
  return { ok: false, error: ref ? 'ref not found: ' + ref : 'selector not found: ' + selector };
if (named && !position && Math.abs(deltaX) < 1 && Math.abs(deltaY) < 1) {
  named.scrollIntoView({ block: 'center', inline: 'nearest', behavior: 'instant' });
  const { x, y, width, height } = named.getBoundingClientRect();
  const elementRect = { x: Math.round(x), y: Math.round(y), w: Math.round(width), h: Math.round(height) };
  return { ok: true, via: 'scrollIntoView', ...(ref && { ref }), scrollX, scrollY, elementRect };
}

const target = named ? containerOf(named) : page;
const before = { x: target.scrollLeft, y: target.scrollTop };
if (position) {
  const end = Math.max(0, target.scrollHeight - target.clientHeight);
  target.scrollTo({ left: before.x, top: position === 'top' ? 0 : end, behavior: 'instant' });
} else {
  target.scrollBy({ left: deltaX, top: deltaY, behavior: 'instant' });
  // Lists that draw only what is in view listen for the wheel.
  const center = { clientX: Math.round(innerWidth / 2), clientY: Math.round(innerHeight / 2) };
  const receiver = named ?? document.elementFromPoint(center.clientX, center.clientY) ?? target;
  try {
    receiver.dispatchEvent(new WheelEvent('wheel', { bubbles: true, cancelable: true, deltaMode: 0, deltaX, deltaY, ...center }));
  } catch {}
}
return {
  ok: true,
  via: ref ? 'ref' : selector ? 'selector' : 'page',
  ...(position && { position }),
  deltaX: position ? 0 : deltaX,
  deltaY: position ? 0 : deltaY,
  scrolledX: target.scrollLeft - before.x,
  scrolledY: target.scrollTop - before.y,
  scrollX: target.scrollLeft,
  scrollY: target.scrollTop,
  viewport: { width: innerWidth, height: innerHeight },
};
})()`

/**
 * Each end is found by its ref, or else by its selector; if either is missing, the script gives
 * null. It first tries the page as it is, then scrolls the first end into view, then centres the
 * midpoint of both. With a viewport 800 high and centres at 200 and 900, the last step scrolls by
 * (200 + 900 - 800) / 2 = 150, which puts them at 50 and 750.
 */
interface DragEnd {
  /**
   * Must have the form ref_12; anything else counts as no ref, and the selector is tried.
   */
  ref?: string
  selector?: string
}

/**
 * Bringing one end of a drag into view moves the other. The script's value is both centres as they are now,
 * once both show; nothing when the page has no place where they do.
 */
export const DRAG_ENDS_SCRIPT = (from: DragEnd, to: DragEnd): string => String.raw`(() => {
${SHADOW_QUERY_HELPERS}
const find = ({ ref, selector }) => orvelFindByRef(ref) ?? orvelFindBySelector(selector);
const ends = [find(${literal(from)}), find(${literal(to)})];
if (!ends[0] || !ends[1]) return null;

function isInView(el) {
  const box = el.getBoundingClientRect();
  const [x, y] = [box.left + box.width / 2, box.top + box.height / 2];
  const { body, documentElement } = el.ownerDocument;
  for (let around = el.parentElement; around && around !== body && around !== documentElement; around = around.parentElement) {
    const clip = around.getBoundingClientRect();
    const isInside = x >= clip.left && x <= clip.right && y >= clip.top && y <= clip.bottom;
    if (!isInside && getComputedStyle(around).overflow !== 'visible') return false;
  }
  const center = orvelCenter(el);
  return center && center.x >= 0 && center.y >= 0 && center.x < innerWidth && center.y < innerHeight;
}
const ways = [
  () => {},
  () => ends[0].scrollIntoView({ block: 'nearest', inline: 'nearest', behavior: 'instant' }),
  () => {
    const [a, b] = ends.map(orvelCenter);
    if (a && b) scrollBy({ left: (a.x + b.x - innerWidth) / 2, top: (a.y + b.y - innerHeight) / 2, behavior: 'instant' });
  },
];
for (const scroll of ways) {
  scroll();
  if (ends.every(isInView)) return { start: orvelCenter(ends[0]), end: orvelCenter(ends[1]) };
}
return null;
})()`
