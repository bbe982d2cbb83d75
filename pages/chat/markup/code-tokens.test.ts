import type { ElementContent, Root } from 'hast'
import { expect, test } from 'vitest'
import { splitTokens, tokensOf } from './code-tokens'

const span = (look: string, ...children: ElementContent[]): ElementContent => ({
  type: 'element',
  tagName: 'span',
  properties: { className: [look] },
  children,
})
const text = (value: string): ElementContent => ({ type: 'text', value })
const root = (...children: ElementContent[]): Root => ({ type: 'root', children })

test('parts in each other become a row, each in the colour of the innermost that has one', () => {
  const colours = tokensOf(
    root(
      text('a\nb '),
      span(
        'hljs-string',
        text('"x'),
        span('hljs-subst', text('\n${'), span('hljs-number', text('1'))),
        text('}"'),
      ),
    ),
  )
  expect(colours).toEqual({
    tokens: [
      ['a\nb ', ''],
      ['"x\n${', 'hljs-string'],
      ['1', 'hljs-number'],
      ['}"', 'hljs-string'],
    ],
    // The break inside the string is no end of a line for which nothing is open.
    settled: 2,
  })
  expect(splitTokens(colours.tokens, 6)).toEqual([
    [
      ['a\nb ', ''],
      ['"x', 'hljs-string'],
    ],
    [
      ['\n${', 'hljs-string'],
      ['1', 'hljs-number'],
      ['}"', 'hljs-string'],
    ],
  ])
})

test('code may be nested as deep as its writer likes', () => {
  let nested = text('x')
  for (let depth = 0; depth < 50_000; depth++) nested = span('hljs-params', nested)
  expect(tokensOf(root(nested)).tokens).toEqual([['x', '']])
})
