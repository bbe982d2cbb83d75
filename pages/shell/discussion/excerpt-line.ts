/*
 * Reduces markdown to its first non-blank line, split into text and mention segments, without one
 * leading heading, quote or list mark and without the asterisks and backticks in its text.
 */
import { artifactBlocksToText } from '@/core/markup/artifact-blocks'
import { type MentionSegment, tokenizeMentions } from '@/core/markup/mentions'

const LEADING_MARK = /^(?:#+\s+|>\s*|[-*]\s+)/

/** The first line that says something, without its markdown. */
export function excerptLine(content: string): MentionSegment[] {
  const line = artifactBlocksToText(content)
    .split('\n')
    .find((line) => line.trim() !== '')
  const text = line?.trim().replace(LEADING_MARK, '').trim() ?? ''
  return tokenizeMentions(text).map((segment) =>
    segment.kind === 'text' ? { ...segment, text: segment.text.replaceAll(/[*`]/g, '') } : segment,
  )
}
