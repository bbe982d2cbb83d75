/** The documents that preview frames show. What they hold comes from files, and is trusted with nothing. */

const POLICY: Readonly<Record<string, string>> = {
  'default-src': "'none'",
  'script-src': "'unsafe-inline' 'unsafe-eval' https: http: data: blob:",
  'style-src': "'unsafe-inline' https: http: data:",
  'img-src': 'data: blob: https: http:',
  'font-src': 'data: https: http:',
  'connect-src': 'https: http: ws: wss:',
  'media-src': 'data: blob: https: http:',
  'worker-src': 'blob:',
  'child-src': "'none'",
  'frame-src': "'none'",
  'object-src': "'none'",
  'base-uri': "'none'",
  'form-action': "'none'",
}

/**
 * The sources use single quotes only, so the joined text fits into a `content` attribute with
 * double quotes.
 */
export const PREVIEW_CONTENT_SECURITY_POLICY = Object.entries(POLICY)
  .map(([directive, sources]) => `${directive} ${sources}`)
  .join('; ')

const fragmentDocument = (fragment: string): string => `<!doctype html>
<html>
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<base target="_blank" rel="noopener noreferrer">
</head>
<body>
${fragment}
</body>
</html>`

/**
 * Puts the addition right behind the first match. Undefined says that the tag isn't there, so that
 * a caller can go on to another with `??`.
 */
const insertAfter = (text: string, tag: RegExp, addition: string): string | undefined => {
  const found = tag.exec(text)
  if (!found) return undefined
  const end = found.index + found[0].length
  return text.slice(0, end) + addition + text.slice(end)
}

/**
 * After the name comes either the closing bracket or a space with attributes, so `head` finds
 * `<head>` and `<head lang="en">` but not `<header>`.
 */
const startTag = (name: string): RegExp => new RegExp(String.raw`<${name}(?:\s[^<>]*)?>`, 'i')

/** Undefined for a text that holds nothing. A sealed frame has a policy of its own. */
export function buildHtmlPreviewDocument(content: string, isSealed = false): string | undefined {
  const text = content.trim()
  if (!text) return undefined
  // A text that opens with a doctype or an `html` tag counts as a page; anything else, such as
  // `<p>Hi</p>`, becomes the body of one.
  const whole = /^(?:<!doctype html|<html[\s>])/i.test(text) ? text : fragmentDocument(text)
  if (isSealed) return whole
  const head = `<meta http-equiv="Content-Security-Policy" content="${PREVIEW_CONTENT_SECURITY_POLICY}">`
  // A policy in a `meta` tag governs only what follows it, so it goes to the very start of the
  // head. A page without a head gets one behind its `html` tag.
  return (
    insertAfter(whole, startTag('head'), head) ??
    insertAfter(whole, startTag('html'), `<head>${head}</head>`) ??
    whole
  )
}

const SVG_START = /^<svg[\s>]/i

export function normalizeSvgMarkup(content: string): string {
  // The XML declaration goes only when the drawing follows it directly; with a comment between
  // them the text stays as it is.
  const text = content.trim().replace(/^<\?xml[^>]*\?>\s*(?=<svg[\s>])/i, '')
  // The first four characters are `<svg`, so `<svg width="9">` gets the namespace before its
  // `width`. Only the first 256 characters are searched for one that is already there.
  return SVG_START.test(text) && !text.slice(0, 256).includes('xmlns')
    ? `${text.slice(0, 4)} xmlns="http://www.w3.org/2000/svg"${text.slice(4)}`
    : text
}

/** As images do everywhere, a drawing calls no server. */
export const svgPreviewDocument = (markup: string): string => `<!doctype html>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline' data:; img-src data: blob:; font-src data:">
<style>
html, body { width: 100%; height: 100%; margin: 0; background: transparent }
body { display: flex; align-items: center; justify-content: center }
svg { max-width: 100%; max-height: 100% }
</style>
${markup}`
