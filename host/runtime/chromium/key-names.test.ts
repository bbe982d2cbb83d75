/*
 * Checks the events that `keyEvent` makes from key names and modifiers.
 */
import { expect, test } from 'vitest'

import { keyEvent } from './key-names'

test.each([
  ['enter', [], { type: 'keyDown', key: 'Enter', windowsVirtualKeyCode: 13, text: '\r', modifiers: 0 }],
  ['ArrowUp', ['shift'], { type: 'rawKeyDown', key: 'ArrowUp', windowsVirtualKeyCode: 38, modifiers: 8 }],
  ['a', ['control', 'Hyper'], { key: 'a', code: 'KeyA', windowsVirtualKeyCode: 65, modifiers: 2 }],
  ['A', ['meta'], { windowsVirtualKeyCode: 65, modifiers: 4, commands: ['selectAll'] }],
  ['z', ['shift', 'meta'], { modifiers: 12, commands: ['redo'] }],
])('the key %s with %j is known to the engine', (keyCode, modifiers, event) => {
  // The platform is fixed, so the editing commands come out alike on every machine. "Hyper" adds
  // no bit, and shift with meta gives 8 + 4 = 12.
  expect(keyEvent({ type: 'keyDown', keyCode, modifiers }, 'darwin')).toMatchObject(event)
})
