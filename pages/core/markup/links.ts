/** Markdown links with the system's own prefixes: project files, mentions, artifacts, personal data. */
import { decodeMarkupEntities } from './entities'

const APP_PREFIXES = ['file:', 'mention:', 'artifact:', 'pii:']

export const escapeLinkText = (text: string): string => text.replaceAll(/[\\[\]]/g, String.raw`\$&`)

/** A reply that streams may end in half a character, which has no encoding. */
export const encodeMarkupId = (id: string): string =>
  encodeURIComponent(id.replaceAll(/\p{Surrogate}/gu, '\uFFFD'))

export const markdownLink = (label: string, prefix: string, id = ''): string =>
  `[${escapeLinkText(label)}](${prefix}${encodeMarkupId(id)})`

export const isAppLinkHref = (href: string): boolean => APP_PREFIXES.some((prefix) => href.startsWith(prefix))

/** Own links and inline pictures pass; every other address is the renderer's own check's to judge. */
export const transformExternalHref = (href: string, transform: (href: string) => string): string =>
  isAppLinkHref(href) || href.startsWith('data:image/') ? href : transform(href)

/**
 * Bare references become tokens; the targets of links and existing tokens stay as they are, and so does a longer
 * word that ends like one ("Makefile:12").
 */
export const fileLinksToMentions = (text: string): string =>
  decodeMarkupEntities(text).replaceAll(/(?<![\w<([])file:([^\s<>)\],"']+)/g, '<<file:$1>>')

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
