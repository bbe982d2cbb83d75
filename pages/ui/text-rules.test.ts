import { expect, test } from 'vitest'
import { avatarColor } from '@/core/theme/avatar-color'
import { isMainSurfaceRoute } from './page-layout'
import { stripMarkdown } from './strip-markdown'

test.each([
  ['**Bold**, *italic*, __strong__, _soft_ and ~~gone~~', 'Bold, italic, strong, soft and gone'],
  ['snake_case_words and __init__py', 'snake_case_words and __init__py'],
  ['## Title\n- run `npm test`', 'Title\n- run npm test'],
  ['see [the log](https://logs.example/1) ![chart](c.png)', 'see the log !chart'],
  ['[x] done, [see](a)', '[x] done, see'],
  ['2 * 3\n4 * 5', '2 * 3\n4 * 5'],
])('%j is previewed as %j', (markdown, plain) => expect(stripMarkdown(markdown)).toBe(plain))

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
