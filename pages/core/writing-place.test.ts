// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { isPanelInUse, untilTypingPauses } from './writing-place'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  document.body.innerHTML = ''
})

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

  document.querySelector('button')!.focus()
  await untilTypingPauses()
})

it('counts a field as in use also where a menu or a hint of what lies around it is closed', () => {
  document.body.innerHTML = '<aside data-state="closed"><input></aside>'
  document.querySelector('input')!.focus()
  expect(isPanelInUse()).toBe(true)
})
