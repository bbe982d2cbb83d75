/*
 * Checks that a Latin letter counts as written, wherever its key lies, while 'л' falls back to its
 * key's code.
 */
import { expect, test } from 'vitest'
import { shortcutLetter } from './shortcut-letter'

test.each([
  ['an English keyboard', 'K', 'KeyK', 'k'],
  ['a Russian one', 'л', 'KeyK', 'k'],
  ['a French one, on which other keys have the letters', 'z', 'KeyW', 'z'],
])('is what %s writes', (_keyboard, key, code, letter) => expect(shortcutLetter({ key, code })).toBe(letter))
