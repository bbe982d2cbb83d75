/*
 * Runs the markup operations over long texts made of one repeated piece, such as openings that
 * never close, to catch a scan whose time grows much faster than its input. Results are ignored;
 * only the pace counts.
 */
import { expect, it } from 'vitest'
import { artifactBlocksToMarkdown, artifactBlocksToText, cutPartialArtifact } from './artifact-blocks'
import { fileLinksToMentions } from './links'
import { mentionTokensToMarkdown } from './mention-links'
import { cutPartialMention } from './mentions'
import { collectPiiPlaceholders, piiPlaceholdersToLinks } from './pii'
import { markupToPlainText } from './plain-text'
import { keepsPace } from './testing'

const LENGTH = 200_000

const operations = [
  fileLinksToMentions,
  artifactBlocksToMarkdown,
  artifactBlocksToText,
  cutPartialArtifact,
  cutPartialMention,
  markupToPlainText,
  (text: string) => mentionTokensToMarkdown(text),
  (text: string) => piiPlaceholdersToLinks(text, {}),
  (text: string) => collectPiiPlaceholders([text]),
]

it.each([
  '<<',
  '>',
  '<<artifact:',
  '<<artifact:a b="',
  '<<artifact:a file="b">>',
  '<<artifact:a b="c" ',
  '<<user:a>',
  '<<a::',
  '<<a',
  'file:',
  '`a``b',
  '```~~~ ',
  '&lt;&lt;',
  '[',
  ' ',
])('reads a long message of %j in no time', (piece) => {
  const readAll = (text: string) => {
    for (const operation of operations) operation(text)
  }
  // The start of the text contains "file:", without which `fileLinksToMentions` would return
  // before its scan. `repeat` drops the fraction of a count: 11 characters go in 18,181 times.
  expect(keepsPace(readAll, `a::b file:c <<d ${piece.repeat(LENGTH / piece.length)}`)).toBe(true)
})
