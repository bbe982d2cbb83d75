/** The text of agents as it arrives holds marks of the machinery behind it, which nobody should read. */
import { PENDING_REPLY_MARKER } from '../message/message-status'

const USAGE_FOOTER = /(?:^|\n)[^\S\n]*Usage reported \(\d+ in \/ \d+ out\)\s*$/i
const USAGE_FAILURE_FOOTER = /(?:^|\n)[^\S\n]*Failed to report token usage\s*$/i
/** Longer than any footer: an answer that streams in is looked through again with every piece. */
const FOOTER_REACH = 200

const THINK_TAG = /<\/?(?:mm:)?think(?:\s[^<>]*)?>/gi
const UNFINISHED_THINK_TAG = /<\/?(?:mm:)?thin(?:k(?:\s[^<>]*)?)?$/i
const TRUNCATION_TAIL = /\n?\.\.\.\[truncated \d+ chars\]$/

export const isTruncated = (text: string): boolean => TRUNCATION_TAIL.test(text.trimEnd())

export function stripUsageFooter(text: string): string {
  const reach = Math.max(0, text.length - FOOTER_REACH)
  const tail = text.slice(reach)
  if (!/usage/i.test(tail)) return text
  const kept = tail.replace(USAGE_FOOTER, '').replace(USAGE_FAILURE_FOOTER, '')
  return kept === tail ? text : text.slice(0, reach) + kept
}

const stripThinkTags = (text: string): string => (text.includes('<') ? text.replace(THINK_TAG, '') : text)

const afterPendingMarker = (text: string): string => {
  if (!text.includes(PENDING_REPLY_MARKER)) return text
  const trimmed = text.trim()
  return trimmed.startsWith(PENDING_REPLY_MARKER) ? trimmed.slice(PENDING_REPLY_MARKER.length) : text
}

/** What of an agent's text is meant for people. While it grows, the next piece may finish a tag that has begun. */
export const cleanGrowingText = (text: string): string =>
  stripThinkTags(stripUsageFooter(afterPendingMarker(text)))

export const cleanAgentText = (text: string): string =>
  cleanGrowingText(text).replace(UNFINISHED_THINK_TAG, '')

/** A piece that arrived twice, or late, leaves words behind the end that the text holds already. */
const hasEchoBehind = (streamed: string, final: string): boolean =>
  final.includes(streamed.slice(final.length).trim())

/** Of what streamed in and what the agent says at its end that it wrote, the one that holds more. */
export function betterAgentText(streamedText: string, finalText: string): string {
  const streamed = stripUsageFooter(streamedText).trimEnd()
  const final = stripUsageFooter(finalText).trimEnd()
  if (!final || !streamed) return final || streamed
  if (isTruncated(final)) return streamed.length >= final.length ? streamed : final
  if (streamed.length > final.length && streamed.endsWith(final)) return final
  return streamed.startsWith(final) && !hasEchoBehind(streamed, final) ? streamed : final
}
