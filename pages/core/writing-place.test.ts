// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { isPanelInUse, mayTakeFocus, untilTypingPauses } from './writing-place'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  document.body.innerHTML = ''
})

// Each key comes 1000 ms after the last, inside the 1500 ms pause, and restarts the wait. Five
// seconds pass and the promise is still pending. The timer set by the last key then runs out 1500
// ms later.
it('waits with what takes the keyboard until nobody types in the page', async () => {
  const go = vi.fn<() => void>()
  document.body.innerHTML = '<textarea></textarea><button>Save</button>'
  document.querySelector('textarea')!.focus()
  void untilTypingPauses().then(go)
  for (let letter = 0; letter < 5; letter++) {
    await vi.advanceTimersByTimeAsync(1000)
    window.dispatchEvent(new KeyboardEvent('keydown', { key: 'a' }))
  }
  expect(go).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1500)
  expect(go).toHaveBeenCalledOnce()

  // A focused button is no editor, so the promise resolves at once. The clock stands still here,
  // and a wait on the timer would hang the test.
  document.querySelector('button')!.focus()
  await untilTypingPauses()
})

it('counts a field as in use also where a menu or a hint of what lies around it is closed', () => {
  // A closed state rules a field out only below a role that ends in "dialog", and this element has
  // no role.
  document.body.innerHTML = '<aside data-state="closed"><input></aside>'
  document.querySelector('input')!.focus()
  expect(isPanelInUse()).toBe(true)
})

// A closed dialog or menu matches neither what counts as an editor nor what counts as floating, so
// its focus doesn't hold the field back.
it.each([
  ['a button', '<button id="used"></button>', true],
  ['another field', '<input id="used">', false],
  ['a field of a dialog', '<div role="dialog" data-state="open"><input id="used"></div>', false],
  ['that of one that closes', '<div role="dialog" data-state="closed"><input id="used"></div>', true],
  ['an open menu', '<div role="menu" data-state="open" tabindex="-1" id="used"></div>', false],
  ['a menu that closes', '<div role="menu" data-state="closed" tabindex="-1" id="used"></div>', true],
])('knows whether a field may take the focus by itself from %s', (_, place, may) => {
  document.body.innerHTML = `${place}<textarea></textarea>`
  document.querySelector<HTMLElement>('#used')!.focus()
  expect(mayTakeFocus(document.querySelector('textarea')!)).toBe(may)
})
