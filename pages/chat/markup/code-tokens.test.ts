/*
 * Checks how a tree of coloured spans becomes a flat row of tokens, and how that row is cut, at a
 * place or around long lines. The trees are put together by hand from small helpers, so no grammar
 * has a say in the results. The tokens of the first test go on into splitTokens, whose place
 * counts characters over the whole row.
 */
import type { ElementContent, Root } from 'hast'
import { expect, test } from 'vitest'
import { type CodeToken, inParts, splitTokens, tokensOf } from './code-tokens'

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
  // The first token takes four of the six characters, so the cut falls two into the string, and
  // both halves keep its look.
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

test('a long line comes in parts, apart from the lines around it', () => {
  const line = (length: number): CodeToken[] => Array.from({ length }, (_, at) => [`${at}`, 'hljs-number'])
  const [before, after]: CodeToken[] = [
    ['{\n', ''],
    ['\n}', ''],
  ]
  const lengths = (tokens: CodeToken[]) =>
    inParts(tokens).map(({ isPart, tokens }) => [isPart, tokens.length])
  // The limit counts tokens, and one with a break belongs to neither line: 100 on each side stay
  // whole, while the 101 below give parts of 100 and 1.
  expect(lengths([...line(100), before!, ...line(100)])).toEqual([[false, 201]])
  const code = [...line(3), before!, ...line(101), after!, ...line(2)]
  expect(lengths(code)).toEqual([
    [false, 4],
    [true, 100],
    [true, 1],
    [false, 3],
  ])
  expect(inParts(code).flatMap(({ tokens }) => tokens)).toEqual(code)
})
