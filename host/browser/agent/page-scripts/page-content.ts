/** Page scripts that read text, and one that runs what an agent wrote. */
import { compileFunction } from 'node:vm'

import { literal } from './find-element'

export type ContentOutcome =
  | { ok: true; url: string; title: string; content: string }
  | { ok: false; error: string }

/** The script's value is a `ContentOutcome`. */
export const CONTENT_SCRIPT = (format: 'text' | 'html', selector?: string): string => String.raw`(() => {
const selector = ${literal(selector)};
const root = selector === null ? document.body : document.querySelector(selector);
if (!root) return { ok: false, error: selector === null ? 'No body' : 'Selector not found' };
const content = ${format === 'html'}
  ? root.innerHTML || ''
  : (root.innerText ?? root.textContent ?? '').replace(/\n{3,}/g, '\n\n').trim();
return { ok: true, url: location.href, title: document.title, content };
})()`

/** Whether the page shows the text, with every run of white space as one space. */
export const TEXT_PROBE_SCRIPT = (needle: string): string => String.raw`(() => {
const body = document.body;
return (body?.innerText || body?.textContent || '').replace(/\s+/g, ' ').includes(${literal(needle)});
})()`

export type EvaluateOutcome =
  | { ok: true; result: unknown; truncated?: boolean }
  | { ok: false; error?: string }

/**
 * The script's value is an `EvaluateOutcome`: plain data, however much the expression yields. The expression is a part
 * of the script, as many sites let nothing compile text in their pages. So it is compiled here first, which throws the
 * compiler's message, also for a text that would end its function and go on behind it.
 */
export function EVALUATE_SCRIPT(expression: string, maxChars: number): string {
  const body = `"use strict"; return (${expression}\n)`
  compileFunction(body)
  return String.raw`((run, runAndCall) => {
const isElement = (value) => value !== null && typeof value === 'object' && value.nodeType === 1;
function toPlain(key, value) {
  if (typeof value === 'function') return '[Function]';
  if (typeof value === 'bigint') return String(value);
  if (isElement(value)) return { tag: value.tagName.toLowerCase(), id: value.id || undefined };
  return value;
}
function serialize(value) {
  try {
    return JSON.stringify(value, toPlain) ?? 'null';
  } catch {
    return JSON.stringify(String(value));
  }
}
try {
  let value;
  try { value = run(); } catch { value = runAndCall(); }
  if (value && typeof value.then === 'function')
    return { ok: false, error: 'evaluate does not support Promises — return a sync value' };
  const json = serialize(value);
  return json.length > ${maxChars}
    ? { ok: true, truncated: true, result: json.slice(0, ${maxChars}) }
    : { ok: true, result: JSON.parse(json) };
} catch (error) {
  return { ok: false, error: error?.message ?? String(error) };
}
})(function () { ${body} }, function () { ${body}() })`
}

export interface ResourceTimingRow {
  url: string
  initiatorType: string
  durationMs: number
  transferSize: number
  startTime: number
  source: 'performance'
}

/** The newest resources that the page has loaded, oldest first. */
export const RESOURCES_SCRIPT = (maxItems: number, withStatic: boolean): string => String.raw`(() => {
const isStatic = /\.(js|css|png|jpg|jpeg|gif|svg|webp|woff|woff2|ttf|ico|map)(\?|$)/i;
const rows = [];
for (const entry of performance.getEntriesByType('resource').reverse()) {
  if (rows.length >= ${maxItems}) break;
  if (!${withStatic} && isStatic.test(entry.name)) continue;
  rows.push({
    url: entry.name,
    initiatorType: entry.initiatorType,
    durationMs: Math.round(entry.duration),
    transferSize: entry.transferSize,
    startTime: Math.round(entry.startTime),
    source: 'performance',
  });
}
return { pageUrl: location.href, rows: rows.reverse() };
})()`
