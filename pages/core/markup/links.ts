/** Markdown links with the system's own prefixes: project files, mentions, artifacts, personal data. */
import { outsideCode } from './code-spans'
import { decodeMarkupEntities } from './entities'

const APP_PREFIXES = ['file:', 'mention:', 'artifact:', 'pii:']

export const escapeLinkText = (text: string): string => text.replaceAll(/[\\[\]]/g, String.raw`\$&`)

/** A reply that streams may end in half a character, which has no encoding. */
export const encodeMarkupId = (id: string): string =>
  encodeURIComponent(id.replaceAll(/\p{Surrogate}/gu, '\uFFFD'))

/** A parenthesis would end the link's address. */
export const markdownLink = (label: string, prefix: string, id = ''): string =>
  `[${escapeLinkText(label)}](${prefix}${encodeMarkupId(id).replaceAll('(', '%28').replaceAll(')', '%29')})`

export const isAppLinkHref = (href: string): boolean => APP_PREFIXES.some((prefix) => href.startsWith(prefix))

/** Own links and inline pictures pass; every other address is the renderer's own check's to judge. */
export const transformExternalHref = (href: string, transform: (href: string) => string): string =>
  isAppLinkHref(href) || href.startsWith('data:image/') ? href : transform(href)

/** What ends the sentence isn't part of the path. */
const BARE_FILE = /(?<![\w./(<[-])file:([^\s<>)\],"']*[^\s<>)\],"'.:;!?])/g
const ARTIFACT = '<<artifact:'
const ARTIFACT_END = '<</artifact>>'

const bareFilesToMentions = (text: string): string =>
  outsideCode(text, (prose) => prose.replaceAll(BARE_FILE, '<<file:$1>>'))

/**
 * Bare references become tokens; the targets of links, existing tokens, code and artifacts stay as they are, and so
 * does a longer word that ends like one ("Makefile:12").
 */
export const fileLinksToMentions = (text: string): string => {
  const decoded = decodeMarkupEntities(text)
  if (!decoded.includes('file:')) return decoded
  let result = ''
  let written = 0
  for (let start = 0; start >= 0;) {
    start = decoded.indexOf(ARTIFACT, written)
    result += bareFilesToMentions(decoded.slice(written, start < 0 ? undefined : start))
    if (start < 0) break
    const closing = decoded.indexOf(ARTIFACT_END, start)
    const end = closing < 0 ? decoded.length : closing + ARTIFACT_END.length
    result += decoded.slice(start, end)
    written = end
  }
  return result
}

export const decodePercentEscapes = (text: string): string => {
  if (!/%[\da-f]{2}/i.test(text)) return text
  try {
    return decodeURIComponent(text)
  } catch {
    // Not an encoding after all: the text was meant as it stands.
    return text
  }
}

export const filePathFromHref = (href: string): string | null => {
  if (!href.startsWith('file:')) return null
  return decodePercentEscapes(href.slice('file:'.length).replace(/^\/+/, '').trim()) || null
}

export {
  isAppLinkHref as isMarkupHref,
  markdownLink as mentionLink,
  transformExternalHref as markupUrlTransform,
}
