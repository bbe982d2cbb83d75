/*
 * Compares the repaired text with the exact text expected, for tables that need repair and for
 * those that must come back unchanged: a sound one, two in a row, a single row and one in fenced
 * code.
 */
import { expect, it } from 'vitest'
import { keepsPace } from '@/core/markup/testing'
import { normalizeMarkdownTables } from './normalize-tables'

it.each([
  ['without a separator', '| a | b |\n| c | d |', '| a | b |\n| --- | --- |\n| c | d |'],
  [
    'with grid borders',
    '+---+---+\n| a | b |\n+===+===+\n| c | d |\n+---+---+',
    '| a | b |\n| --- | --- |\n| c | d |',
  ],
  [
    'with rows apart',
    '| a | b |\n\n| --- | --- |\n\n| c | d |\n\nEnd',
    '| a | b |\n| --- | --- |\n| c | d |\n\nEnd',
  ],
  ['that is sound', 'One\n| a |\n| - |\n| b |', 'One\n| a |\n| - |\n| b |'],
  [
    'without a separator but with a bar in a cell',
    '| a \\| b | c |\n| d | e |',
    '| a \\| b | c |\n| --- | --- |\n| d | e |',
  ],
  [
    'that another one follows',
    '| a |\n| - |\n| b |\n\n| c | d |\n| - | - |',
    '| a |\n| - |\n| b |\n\n| c | d |\n| - | - |',
  ],
  ['of one row', 'x\n| a | b |\ny', 'x\n| a | b |\ny'],
  ['in code', '```\n+---+\n| a |\n+---+\n| b |\n```', '```\n+---+\n| a |\n+---+\n| b |\n```'],
])('repairs a table %s', (_name, text, expected) => {
  expect(normalizeMarkdownTables(text)).toBe(expected)
})

it('looks for tables among empty lines without delay', () => {
  // The indent before a bar may not run across line breaks, or each empty line would have the
  // search look through all that follow.
  expect(keepsPace(normalizeMarkdownTables, '\n'.repeat(100_000))).toBe(true)
})
