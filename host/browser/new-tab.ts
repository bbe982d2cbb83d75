/**
 * The page of a tab that has none of its own: a whole document inside a `data:` address, so that it needs
 * neither a network nor a file.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

import { cutText } from '../cut-text'
import { parseUrl } from '../renderer-protocol'
import { WEB_SEARCH } from '../settings'

/**
 * Input for one rendering of the page. The finished address depends on nothing but these three
 * values and constants, so equal options give an equal address, and callers can compare addresses
 * to see whether a page is out of date.
 */
interface NewTabOptions {
  /** A theme without a palette is drawn dark. */
  theme: string
  /** In the order of display. */
  bookmarks: { title: string; url: string }[]
  /** Empty for the fallback mark. */
  logoDataUrl: string
}

/**
 * CSS values that pageStyle writes into the style sheet as they stand. The scheme also goes into
 * the color-scheme meta tag, which tells the browser how to draw its own controls.
 */
interface Palette {
  bg: string
  fg: string
  muted: string
  border: string
  inputBg: string
  primary: string
  ring: string
  chipBg: string
  chipHover: string
  iconBg: string
  scheme: string
}

/**
 * Has its own name because it serves twice: as the "dark" entry and as the fallback for an unknown
 * theme.
 */
const DARK: Palette = {
  bg: '#09090b',
  fg: '#fafafa',
  muted: '#71717a',
  border: '#27272a',
  inputBg: '#18181b',
  primary: '#6366f1',
  ring: 'rgba(99,102,241,0.35)',
  chipBg: '#141416',
  chipHover: '#1c1c1f',
  iconBg: '#27272a',
  scheme: 'dark',
}

/**
 * In a Map a theme called "constructor" finds nothing and gets the fallback; a plain object would
 * return an inherited member for it.
 */
const THEME_VARS = new Map<string, Palette>([
  ['dark', DARK],
  [
    'light',
    {
      bg: '#f4f4f5',
      fg: '#09090b',
      muted: '#71717a',
      border: '#e4e4e7',
      inputBg: '#ffffff',
      primary: '#4f46e5',
      ring: 'rgba(79,70,229,0.22)',
      chipBg: '#ffffff',
      chipHover: '#fafafa',
      iconBg: '#f4f4f5',
      scheme: 'light',
    },
  ],
])

/**
 * Bookmarks beyond this number are left off the page but stay in the profile.
 */
const MAX_TILES = 24
/**
 * Counted in UTF-16 units, as string length is, so an emoji may count as two.
 */
const MAX_TITLE_LENGTH = 42

/** Half a character, as some pages leave at the end of their title, has no place in an address. */
export const buildNewTabUrl = (options: NewTabOptions): string =>
  `data:text/html;charset=utf-8,${encodeURIComponent(buildNewTabHtml(options).replaceAll(/\p{Surrogate}/gu, '\uFFFD'))}`

/**
 * Puts the page together from the palette, the mark, the bookmark section and the script. Text
 * from outside is escaped on its way in, since the result is parsed as HTML.
 */
export function buildNewTabHtml({ theme, bookmarks, logoDataUrl }: NewTabOptions): string {
  // Only the colors fall back to dark; the data-theme attribute still carries the name that was
  // passed in.
  const colors = THEME_VARS.get(theme) ?? DARK
  const mark = logoDataUrl
    ? `<img class="mark" src="${escapeAttr(logoDataUrl)}" alt="Orvel" width="72" height="72" draggable="false">`
    : '<div class="mark initial-mark" aria-hidden="true">O</div>'
  return `<!doctype html>
<html lang="en" data-theme="${escapeAttr(theme)}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="color-scheme" content="${colors.scheme}">
<title>New Tab</title>
<style>${pageStyle(colors)}</style>
</head>
<body>
<main>
${mark}
<h1>New Tab</h1>
<p class="hint">Search the web or enter a URL. This browser keeps its own logins.</p>
<form role="search" autocomplete="off">
<svg viewBox="0 0 24 24" width="18" height="18" fill="none" stroke="currentColor" stroke-width="2" stroke-linecap="round" aria-hidden="true"><circle cx="11" cy="11" r="7"/><path d="m20 20-3.8-3.8"/></svg>
<input name="q" type="text" placeholder="Search or enter URL" aria-label="Search or enter URL" autocomplete="off" spellcheck="false" autofocus>
<button type="submit">Go</button>
</form>
${bookmarkSectionHtml(bookmarks)}
</main>
<script>(${openTyped})(${JSON.stringify(WEB_SEARCH.url).replaceAll('<', '\\u003c')})</script>
</body>
</html>`
}

/** Runs in the page. An address opens in the same tab, and anything else is searched for. */
const openTyped = String.raw`function (searchUrl) {
  var form = document.querySelector('form')
  form.addEventListener('submit', function (event) {
    event.preventDefault()
    var text = form.elements.q.value.trim()
    if (!text) return
    if (/^https?:\/\//i.test(text)) location.href = text
    else if (/^[a-z0-9_-]+(\.[a-z0-9_-]+)+/i.test(text) && !/\s/.test(text)) location.href = 'https://' + text
    else location.href = searchUrl + encodeURIComponent(text)
  })
  form.elements.q.focus()
}`

/**
 * Takes bookmarks from the front of the list, so with 30 of them the last six get no tile.
 */
export function bookmarkSectionHtml(bookmarks: NewTabOptions['bookmarks']): string {
  // Without bookmarks even the heading is left out, so the page ends with the search form.
  if (bookmarks.length === 0) return ''
  const tiles = bookmarks.slice(0, MAX_TILES).map(tileHtml).join('\n')
  return `<section aria-label="Bookmarks"><h2>Bookmarks</h2><div class="tiles">\n${tiles}\n</div></section>`
}

function tileHtml(bookmark: { title: string; url: string }): string {
  // The address stands in for an empty title, and the word "Bookmark" when both are empty.
  const title = (bookmark.title || bookmark.url || 'Bookmark').trim()
  const target = bookmark.url.trim()
  // Text that does not parse as an address is shown whole in place of the host. An address without
  // a host, such as a data: one, gives an empty string here, which the next line allows for.
  const host = parseUrl(target)?.hostname.replace(/^www\./, '') ?? target
  // Reads a whole code point, since the first UTF-16 unit of an emoji would be only half a
  // character. The bullet keeps the string from being empty, so codePointAt has something to
  // return.
  const initial = String.fromCodePoint((host || title || '•').codePointAt(0)!).toUpperCase()
  // The three characters taken off leave room for the ellipsis: 43 become 39 and "…", while 42
  // stay as they are. The cut is made before escaping, so it cannot fall inside an entity such as
  // &amp;.
  const shown = title.length > MAX_TITLE_LENGTH ? `${cutText(title, MAX_TITLE_LENGTH - 3)}…` : title
  return (
    `<a href="${escapeAttr(target)}" title="${escapeAttr(target)}"><span class="initial">${escapeHtml(initial)}</span>` +
    `<span class="text"><span class="title">${escapeHtml(shown)}</span><span class="host">${escapeHtml(host)}</span></span></a>`
  )
}

/**
 * The ampersand is among them so that a title that reads "&lt;" appears just so and not as "<".
 */
const ESCAPES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
}

/**
 * One pass over the text, so the ampersands that the replacements bring in are not escaped again.
 * The pattern and the keys of ESCAPES must list the same signs: one that is only in the pattern
 * would pass through unchanged.
 */
const escapeHtml = (text: string): string => text.replace(/[&<>"']/g, (sign) => ESCAPES[sign] ?? sign)

/**
 * The backtick comes last: replaced before escapeHtml ran, its "&#96;" would turn into
 * "&amp;#96;".
 */
const escapeAttr = (text: string): string => escapeHtml(text).replaceAll('`', '&#96;')

/**
 * The colors go in unescaped, because entities are not decoded inside a style element. They must
 * therefore come from the palettes above and not from outside.
 */
const pageStyle = (colors: Palette) => `
:root { color-scheme: ${colors.scheme}; }
* { box-sizing: border-box; }
body { margin: 0; background: ${colors.bg}; color: ${colors.fg}; font: 14px/1.45 system-ui, -apple-system, 'Segoe UI', sans-serif; }
main { max-width: 560px; margin: 0 auto; padding: clamp(3.5rem, 14vh, 7rem) 20px 3rem; text-align: center; }
.mark { display: block; width: 72px; height: 72px; margin: 0 auto 1.25rem; object-fit: contain; user-select: none; }
.initial-mark { border-radius: 18px; background: linear-gradient(135deg, ${colors.primary}, #8b5cf6); color: #fff; font-size: 36px; font-weight: 700; line-height: 72px; }
h1 { margin: 0; font-size: 22px; font-weight: 600; letter-spacing: -0.01em; }
.hint { margin: 0.4rem 0 1.75rem; color: ${colors.muted}; }
form { display: flex; align-items: center; height: 46px; padding-left: 14px; overflow: hidden; border: 1px solid ${colors.border}; border-radius: 12px; background: ${colors.inputBg}; transition: border-color 120ms, box-shadow 120ms; }
form:focus-within { border-color: ${colors.primary}; box-shadow: 0 0 0 3px ${colors.ring}; }
svg { flex: none; color: ${colors.muted}; }
input { flex: 1; min-width: 0; height: 100%; padding: 0 12px; border: 0; outline: 0; background: none; color: ${colors.fg}; font: inherit; font-size: 15px; }
input::placeholder { color: ${colors.muted}; opacity: 1; }
button { height: 100%; padding: 0 18px; border: 0; border-left: 1px solid ${colors.border}; background: none; color: ${colors.fg}; font: inherit; font-weight: 600; cursor: pointer; }
button:hover, button:focus-visible { outline: 0; color: ${colors.primary}; }
section { max-width: 640px; margin: 2.75rem auto 0; text-align: left; }
h2 { margin: 0 0 0.6rem; color: ${colors.muted}; font-size: 11px; font-weight: 600; letter-spacing: 0.08em; text-transform: uppercase; }
.tiles { display: grid; grid-template-columns: repeat(auto-fill, minmax(160px, 1fr)); gap: 8px; }
a { display: flex; align-items: center; gap: 10px; min-width: 0; padding: 9px 10px; border: 1px solid ${colors.border}; border-radius: 10px; background: ${colors.chipBg}; color: inherit; text-decoration: none; transition: border-color 120ms, background 120ms; }
a:hover, a:focus-visible { outline: 0; border-color: ${colors.primary}; background: ${colors.chipHover}; }
.initial { flex: none; width: 28px; height: 28px; border-radius: 7px; background: ${colors.iconBg}; color: ${colors.primary}; font-weight: 600; line-height: 28px; text-align: center; }
.text { display: grid; min-width: 0; }
.title, .host { overflow: hidden; text-overflow: ellipsis; white-space: nowrap; }
.title { font-size: 13px; }
.host { color: ${colors.muted}; font-size: 11px; }
@media (prefers-reduced-motion: reduce) { * { transition: none !important; } }
`

/**
 * The folder of packaged resources counts only outside development, and only when it is not empty.
 */
interface LogoSearch {
  resourcesPath: string
  isDev: boolean
  theme: string
}

const SQUARE_500 = 'logo-sq-transparent-500.png'
const SQUARE_150 = 'logo-sq-transparent-150.png'

/** The first logo that stands below the folder, for the theme. */
export function resolveLogoPath(root: string, { resourcesPath, isDev, theme }: LogoSearch): string | null {
  // Order is preference: both square logos, which suit either theme, come before the ones drawn
  // for a dark or a light background.
  const names = [SQUARE_500, SQUARE_150]
  if (theme === 'light') names.push('logo-full-black.png')
  else names.push('logo-sq-white-150.png', 'logo-full-white.png')
  // Each name is tried in "public" and then in "dist" before the next name, so the large logo in
  // "dist" wins over the small one in "public".
  const candidates = names.flatMap((name) => [join(root, 'public', name), join(root, 'dist', name)])
  // Packaged resources come last, so a logo below the root is preferred to them.
  if (!isDev && resourcesPath)
    candidates.push(join(resourcesPath, SQUARE_500), join(resourcesPath, SQUARE_150))
  // Null tells the caller to go on with its next root.
  return candidates.find((path) => existsSync(path)) ?? null
}

/** Empty when there is no such file. */
export function logoDataUrlFromPath(path: string | null): string {
  // A search that found nothing ends here, and the empty string makes buildNewTabHtml draw its
  // letter mark.
  if (!path) return ''
  try {
    return `data:image/png;base64,${readFileSync(path, 'base64')}`
  } catch {
    return '' // the page then shows the fallback mark
  }
}

/** Every folder in which a development run or an installed application may keep its logos. */
export const logoRoots = (appRoot: string): string[] =>
  [
    process.cwd(),
    join(process.cwd(), 'frontend'),
    appRoot,
    join(appRoot, '..'),
    join(appRoot, '..', '..'),
    join(appRoot, '..', 'public'),
  ].flatMap((root) => [root, join(root, '..')])
