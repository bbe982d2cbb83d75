/**
 * How page scripts reach an element. They are kept as text: a function turned into text would name helpers
 * that the bundler renames, and the page has none of them. Each value is written in as a JSON literal.
 */

/**
 * Opens every script that looks for elements. A plain query stops at shadow roots and frames, so the walk
 * goes through them: first a document's own tree, then its open shadow roots, then its frames.
 */
export const SHADOW_QUERY_HELPERS = String.raw`
// x and y: the place of the root's document in the top viewport.
function* orvelRoots(doc = document, x = 0, y = 0, frame = '') {
  yield* orvelTrees({ root: doc, x, y, frame, depth: 0 });
  let count = 0;
  for (const el of doc.querySelectorAll('iframe')) {
    count++;
    let inner = null;
    try { inner = el.contentDocument; } catch {}
    if (!inner) continue;
    const box = el.getBoundingClientRect();
    yield* orvelRoots(inner, x + box.left, y + box.top, (frame && frame + '/') + 'iframe[' + count + ']');
  }
}
function* orvelTrees(place) {
  yield place;
  for (const host of place.root.querySelectorAll('*'))
    if (host.shadowRoot) yield* orvelTrees({ ...place, root: host.shadowRoot, depth: place.depth + 1 });
}
function orvelWalkFind(match) {
  for (const { root, x, y } of orvelRoots()) {
    let el = null;
    try { el = match(root); } catch {}
    if (el) return { el, x, y };
  }
  return null;
}
function orvelFindByRef(ref) {
  if (!/^ref_\d+$/.test(ref || '')) return null;
  return orvelWalkFind((root) => root.querySelector('[data-orvel-ref="' + ref + '"]'))?.el ?? null;
}
function orvelFindBySelector(selector) {
  return selector ? (orvelWalkFind((root) => root.querySelector(selector))?.el ?? null) : null;
}
function orvelCenter(el) {
  const box = el.getBoundingClientRect();
  if (box.width < 1 || box.height < 1) return null;
  let x = box.left + box.width / 2;
  let y = box.top + box.height / 2;
  // Scrolling an element into view also moves the frames around it, so they are measured now.
  for (let frame = el.ownerDocument.defaultView?.frameElement; frame; frame = frame.ownerDocument.defaultView?.frameElement) {
    const around = frame.getBoundingClientRect();
    // A frame may be shown in another size than it has.
    x = around.left + x * (around.width / frame.offsetWidth || 1);
    y = around.top + y * (around.height / frame.offsetHeight || 1);
  }
  return { x: Math.round(x), y: Math.round(y) };
}
function orvelResolveCenter(ref, selector) {
  const el = orvelFindByRef(ref) ?? orvelFindBySelector(selector);
  if (!el) return null;
  try { el.scrollIntoView({ block: 'center', inline: 'center', behavior: 'instant' }); } catch {}
  const center = orvelCenter(el);
  if (!center) return { error: 'Element has zero size after scrollIntoView' };
  // A field is also disabled by the group around it.
  const disabled = el.disabled === true || el.matches(':disabled') || el.getAttribute('aria-disabled') === 'true';
  return { el, ...center, tag: el.tagName.toLowerCase(), type: el.type, disabled, readOnly: el.readOnly === true };
}
`

/** What a tool points at: an element by its ref or a selector, or a point of the viewport. */
export interface Designation {
  ref?: string
  selector?: string
  x?: unknown
  y?: unknown
}

/** Where trusted input has to go. */
export interface ResolvedElement {
  ok: boolean
  via?: 'ref' | 'selector' | 'coordinates'
  tag?: string
  /** Of a form control, as the next one. */
  type?: string
  readOnly?: boolean
  x?: number
  y?: number
  disabled?: boolean
  error?: string
}

export const literal = (value: unknown): string => JSON.stringify(value ?? null)

/** Scrolls the element into view and focuses it; the script's value is a `ResolvedElement`. */
export function RESOLVE_TARGET_SCRIPT({ ref, selector, x, y }: Designation): string {
  const hasPoint = x !== undefined && x !== null && y !== undefined && y !== null
  return String.raw`(() => {
${SHADOW_QUERY_HELPERS}
const ref = ${literal(ref)};
const selector = ${literal(selector)};
const point = ${literal(hasPoint ? { x, y } : null)};
if (ref || selector) {
  const found = orvelResolveCenter(ref, selector);
  if (!found) {
    const error = ref
      ? 'ref not found: ' + ref + ' — call read_page again (DOM may have changed)'
      : 'selector not found: ' + selector;
    return { ok: false, error };
  }
  if (found.error) return { ok: false, error: found.error };
  const { el, ...place } = found;
  try { el.focus?.({ preventScroll: true }); } catch { try { el.focus(); } catch {} }
  return { ok: true, via: ref ? 'ref' : 'selector', ...place };
}
if (!point) return { ok: false, error: 'Provide ref, selector, or coordinates' };
const top = document.elementFromPoint(point.x, point.y) ?? document.body;
return { ok: true, via: 'coordinates', tag: top?.tagName.toLowerCase(), x: Math.round(point.x), y: Math.round(point.y) };
})()`
}
