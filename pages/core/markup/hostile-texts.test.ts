import { expect, it } from 'vitest'
import { artifactBlocksToMarkdown, artifactBlocksToText, cutPartialArtifact } from './artifact-blocks'
import { fileLinksToMentions } from './links'
import { mentionTokensToMarkdown } from './mention-links'
import { cutPartialMention } from './mentions'
import { collectPiiPlaceholders, piiPlaceholdersToLinks } from './pii'
import { markupToPlainText } from './plain-text'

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
])('reads a long message of %j in no time', async (piece) => {
  const text = `a::b file:c <<d ${piece.repeat(LENGTH / piece.length)}`
  const duration = () => {
    const begun = performance.now()
    for (const operation of operations) operation(text)
    return performance.now() - begun
  }
  // A busy machine may be slow once, but not every time.
  await expect.poll(duration).toBeLessThan(5000)
})
