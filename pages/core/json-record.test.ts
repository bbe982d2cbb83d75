/*
 * Checks that `withFewMarks` shortens long runs of combining marks in JSON while the text around
 * them parses back unchanged.
 */
import { expect, it } from 'vitest'
import { withFewMarks } from './json-record'

it.each([
  ['as they are', (text: string) => text],
  ['by their numbers', (text: string) => text.replaceAll('\u0301', String.raw`\u0301`)],
])('leaves a letter its marks, but not thousands of them, spelled %s', (_name, spell) => {
  // Repeated to exceed the length below which nothing is cut. The escaped backslash before "u0301"
  // must not be taken for the start of a mark.
  const others = ['\\u0301 "\\" \n', 'नमस्ते', 'שָׁלוֹם', '👩‍👩‍👧', '\\'].join(' ').repeat(100)
  const read = (name: string): unknown => JSON.parse(withFewMarks(spell(JSON.stringify([name, others]))))
  expect(read('e\u0301')).toEqual(['e\u0301', others])
  expect(read(`e${'\u0301'.repeat(90_000)}f`)).toEqual([`e${'\u0301'.repeat(100)}f`, others])
})
