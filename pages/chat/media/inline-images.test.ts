/*
 * Feeds extractInlineImages a table of messages, each with the text that must remain and the data
 * URLs that must come out, then long repeated pieces that begin like pictures.
 */
import { expect, it } from 'vitest'
import { keepsPace } from '@/core/markup/testing'
import { extractInlineImages } from './inline-images'

/**
 * The 11 characters of the prefix and 220 more make 231, above the 200 that bare data needs. The
 * slice of 150 in the table stays below that and remains text.
 */
const png = `iVBORw0KGgo${'A'.repeat(220)}`
const url = `data:image/png;base64,${png}`

it.each([
  ['a picture in markdown', `See ![a](${url}) here`, 'See  here', [url]],
  ['the same picture twice', `![a](${url})\n${url}`, '', [url]],
  ['bare data', `Look\n${png}`, 'Look', [url]],
  ['data in lines', `${png.slice(0, 100)}\n${png.slice(100)}\n\nThanks`, 'Thanks', [url]],
  ['words after a picture', `${url} and some words`, 'and some words', [url]],
  ['a line of words after a picture', `${url}\nThanks for this`, 'Thanks for this', [url]],
  ['words after its padding', `${url}==Thanks`, 'Thanks', [`${url}==`]],
  [
    'nothing of code',
    `${url}\n\n\n\`\`\`html\n<img src="${url}">\n\n\n<p>\n\`\`\``,
    `\`\`\`html\n<img src="${url}">\n\n\n<p>\n\`\`\``,
    [url],
  ],
  ['short data', png.slice(0, 150), png.slice(0, 150), []],
  ['no picture', ' a  \n\n\n b', ' a  \n\n\n b', []],
])('takes out %s', (_name, text, cleanedText, dataUrls) => {
  expect(extractInlineImages(text)).toEqual({ cleanedText, dataUrls })
})

it.each(['![](data:image/png;base64,', 'data:image/a;base64,A\n', '/9j/', 'iVBORw0KGgo\n'])(
  'looks through a long text of %j in no time',
  (piece) => {
    // repeat drops the fraction of its count, so each text has at most 200,000 characters.
    expect(keepsPace(extractInlineImages, piece.repeat(200_000 / piece.length))).toBe(true)
  },
)
