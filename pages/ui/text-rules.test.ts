/*
 * Checks rules about text, routes and colours on plain values, without rendering anything. Most of
 * it is tables of an input and the exact result, where each row becomes a test of its own, named
 * after its values. One block asks instead whether previews of very long texts keep pace.
 */
import { expect, test } from 'vitest'
import { avatarColor } from '@/core/theme/avatar-color'
import { keepsPace } from '@/core/markup/testing'
import { isMainSurfaceRoute } from './page-layout'
import { previewText, stripMarkdown } from './preview-text'

// The rows also pin what has to survive: underscores within words, the `!` of an image, a checkbox
// before a link, and single stars on two lines, which must not pair up across the break.
test.each([
  ['**Bold**, *italic*, __strong__, _soft_ and ~~gone~~', 'Bold, italic, strong, soft and gone'],
  ['snake_case_words and __init__py', 'snake_case_words and __init__py'],
  ['## Title\n- run `npm test`', 'Title\n- run npm test'],
  ['see [the log](https://logs.example/1) ![chart](c.png)', 'see the log !chart'],
  ['[x] done, [see](a)', '[x] done, see'],
  ['2 * 3\n4 * 5', '2 * 3\n4 * 5'],
])('%j is previewed as %j', (markdown, plain) => expect(stripMarkdown(markdown)).toBe(plain))

// A text may be cut off anywhere, so marks that never close have to go as well, while pipes and
// stars in ordinary prose stay.
test.each([
  [
    'Two:\n| Country | Now |\n|---|:-:|\n| Estonia | 22 % |\n| Slovakia | 23 %, bo',
    'Two:\nCountry · Now\nEstonia · 22 %\nSlovakia · 23 %, bo',
  ],
  ['```js\nrun()\n```\n> a quote\n\n---\n- an item<br>', 'run()\na quote\n\n- an item '],
  ['See **the res', 'See the res'],
  ['See `npm te', 'See npm te'],
  ['See [the log](https://logs.exa', 'See the log'],
  ['|x| = 5, a | b and 2 ** 3', '|x| = 5, a | b and 2 ** 3'],
])('what begins as %j is previewed as %j', (markdown, plain) => expect(previewText(markdown)).toBe(plain))

// Long runs of markers are where a backtracking pattern can become quadratic. Dividing by the
// length keeps the texts about equally long: `[a](` is repeated 50,000 times.
test.each(['[a](', ' _a', '__a ', '| ', '> ', '](', '`'])('previews a long text of %j in no time', (piece) =>
  expect(keepsPace(previewText, piece.repeat(200_000 / piece.length))).toBe(true),
)

test.each([
  ['/', true],
  ['/p/1/new', true],
  ['/threads/1', true],
  ['/topics/1', true],
  ['/flows', true],
  ['/flows/1', false],
  ['/settings', true],
  ['/settings/help', true],
  ['/skills', false],
  ['/skills/review', true],
  ['/dms/1', false],
  ['/notifications', false],
  ['/canvas/1', false],
])('the route %s stands on the main surface: %s', (path, expected) =>
  expect(isMainSurfaceRoute(path)).toBe(expected),
)

test.each([
  ['abc', 'hsl(90, 52%, 48%)'],
  ['', 'hsl(120, 42%, 36%)'],
])('the colour of “%s” is %s', (text, colour) => expect(avatarColor(text)).toBe(colour))
