/*
 * Runs visit over a table of a history, a page and a kind of navigation, and compares the whole
 * history that results.
 */
import { expect, it } from 'vitest'
import { type History, visit } from './navigation-history'

/**
 * Each letter is a page: abc at 1 has visited a, b and c and stands at b.
 */
const history = (stack: string, index: number): History => ({ stack: stack.split(''), index })

// In abab at 3 the search runs backwards from 2, so a is found there and not at 0. In the last row
// only a is kept before the replaced b, and since it equals the new page nothing is added.
it.each<[string, History, string, Parameters<typeof visit>[2], History]>([
  ['a new page follows the current one', history('ab', 1), 'c', 'PUSH', history('abc', 2)],
  ['a new page drops what lay ahead', history('abc', 1), 'd', 'PUSH', history('abd', 2)],
  ['the current page again changes nothing', history('abc', 1), 'b', 'PUSH', history('abc', 1)],
  ['the browser’s back finds the nearest visit', history('abab', 3), 'a', 'POP', history('abab', 2)],
  ['the browser’s forward finds the next one', history('abca', 1), 'a', 'POP', history('abca', 0)],
  ['and looks ahead when there is none before', history('abc', 0), 'c', 'POP', history('abc', 2)],
  ['a page from before the history is a new one', history('ab', 0), 'z', 'POP', history('az', 1)],
  ['a redirect leaves no page that leads on again', history('ab', 1), 'c', 'REPLACE', history('ac', 1)],
  ['nor the same page twice', history('ab', 1), 'a', 'REPLACE', history('a', 0)],
])('%s', (_case, before, key, type, after) => {
  expect(visit(before, key, type)).toEqual(after)
})
