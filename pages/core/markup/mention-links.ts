/** Mentions as markdown links, and back from a link's address to what was mentioned. */
import { shownFileName } from './shown-file-name'
import { mayHoldMarkup } from './entities'
import { decodePercentEscapes, markdownLink } from './links'
import { mentionLabel, pageMention, type MentionLookups } from './mention-labels'
import { isBareWord, isBroadcastScope, mentionTarget, replaceMentions } from './mentions'
import type { Bare, BroadcastScope, MentionTarget, MentionToken } from './mentions'

export type MentionHref = MentionTarget | { type: Bare } | { type: 'broadcast'; scope: BroadcastScope }

/**
 * The address carries what the token holds, percent-encoded, and the label what a reader sees, so
 * parseMentionHref depends on the address alone.
 */
const mentionToMarkdown = (token: MentionToken, lookups: MentionLookups): string => {
  const label = mentionLabel(token, lookups)
  const link = (value: string): string => markdownLink(label, `mention:${token.type}:`, value)
  switch (token.type) {
    case 'file': {
      const path = shownFileName(token.path)
      return markdownLink(`@${path.replace(/^\/+/, '') || path}`, 'file:', token.path)
    }
    case 'orvel':
    case 'chrome':
    case 'build_canvas':
      return markdownLink(label, `mention:${token.type}`)
    case 'broadcast':
      return markdownLink(label, `mention:${token.id}`)
    case 'skill':
      return link(token.slug)
    case 'connection':
      // Joined before encoding, so "slack:c1" becomes "slack%3Ac1", which mentionTarget splits
      // again once it is decoded.
      return link(token.provider ? `${token.provider}:${token.id}` : token.id)
    case 'browser_tab':
      return link(token.encoded)
    case 'page':
      // An id that pageMention doesn't find yields plain text, not a link.
      return pageMention(token.id) ? link(token.id) : label
    default:
      return link(token.id)
  }
}

export const mentionTokensToMarkdown = (text: string, lookups: MentionLookups = {}): string =>
  mayHoldMarkup(text) ? replaceMentions(text, (token) => mentionToMarkdown(token, lookups)) : text

export const parseMentionHref = (href: string): MentionHref | null => {
  const rest = /^mention:([^]*)$/.exec(href)?.[1]
  if (rest === undefined) return null
  if (isBareWord(rest)) return { type: rest }
  if (isBroadcastScope(rest)) return { type: 'broadcast', scope: rest }
  const colon = rest.indexOf(':')
  // Without a colon this slices from 0, which is harmless, since the test for colon > 0 turns
  // "user" down, as it does ":x".
  const value = decodePercentEscapes(rest.slice(colon + 1))
  return colon > 0 && value ? mentionTarget(rest.slice(0, colon), value) : null
}
