// @vitest-environment happy-dom
import { act, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createEditSaver } from './saved-edit'
import { useEditSaver } from './use-edit-saver'

/** A place to save texts to, which answers when the test says so. */
function shelf() {
  const saves: { text: string; end: (failure?: Error) => Promise<void> }[] = []
  const save = (text: string) =>
    new Promise<void>((resolve, reject) => {
      const end = async (failure?: Error) => {
        if (failure) reject(failure)
        else resolve()
        // Lets the saver's promise continuations run, so that a test sees the state after the
        // answer as soon as `end` resolves.
        await vi.advanceTimersByTimeAsync(0)
      }
      saves.push({ text, end })
    })
  return { saves, save, texts: () => saves.map(({ text }) => text) }
}

beforeEach(() => vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('saves after a pause, one at a time, and the newest last', async () => {
  const { saves, save, texts } = shelf()
  const saver = createEditSaver({ save, delay: 500 })
  saver.edit('a')
  await vi.advanceTimersByTimeAsync(499)
  // Restarts the pause at 499 ms, so "ab" goes out at 999 ms and "a" never does.
  saver.edit('ab')
  await vi.advanceTimersByTimeAsync(499)
  expect(texts()).toEqual([])
  await vi.advanceTimersByTimeAsync(1)
  saver.edit('abc')
  await vi.advanceTimersByTimeAsync(500)
  saver.edit('abcd')
  await vi.advanceTimersByTimeAsync(500)
  // The pauses after "abc" and "abcd" are both over, but their flushes wait for "ab". Once that
  // ends, the first of them sends the newest draft and the other joins it, so "abc" is skipped.
  expect(texts()).toEqual(['ab'])
  expect(saver.getState()).toEqual({ draft: 'abcd', isSaving: true })
  await saves[0]!.end()
  expect(texts()).toEqual(['ab', 'abcd'])
  await saves[1]!.end()
  // `toEqual` ignores members that are undefined, so this also says that draft and failure are
  // gone.
  expect(saver.getState()).toEqual({ isSaving: false })
})

it('keeps what could not be saved and says why, until another try succeeds', async () => {
  const { saves, save } = shelf()
  const saver = createEditSaver({ save })
  saver.edit('a')
  // Without a delay the edit has already started the save; this flush joins it and sends nothing
  // itself. The second flush below finds none running and sends the same draft again.
  const first = saver.flush()
  await saves[0]!.end(new Error('No room left'))
  expect(await first).toBe(false)
  expect(saver.getState()).toEqual({ draft: 'a', isSaving: false, failure: 'No room left' })
  const second = saver.flush()
  await saves[1]!.end()
  expect(await second).toBe(true)
  expect(saver.getState()).toEqual({ isSaving: false })
})

it('saves nothing against which a check speaks, and waits for none when the page closes', async () => {
  const { save, texts } = shelf()
  // The first check refuses and any later one never answers, so "b" can only reach the shelf by
  // way of the closing page, which skips the check.
  const check = vi
    .fn<(text: string) => Promise<void>>()
    .mockRejectedValueOnce(new Error('Changed elsewhere'))
    .mockReturnValue(new Promise(() => {}))
  const saver = createEditSaver({ save, check })
  saver.edit('a')
  expect(await saver.flush()).toBe(false)
  expect(saver.getState()).toEqual({ draft: 'a', isSaving: false, failure: 'Changed elsewhere' })
  saver.edit('b')
  window.dispatchEvent(new Event('pagehide'))
  expect(texts()).toEqual(['b'])
  // Takes the saver out of the module's set of unsaved ones, or the `pagehide` of a later test
  // would send "b" again.
  saver.discard()
})

it('does not try a refused choice again, which shows as it was before', async () => {
  const { saves, save } = shelf()
  const saver = createEditSaver({ save, forgetsRefused: true })
  saver.edit('red')
  saver.edit('blue')
  await saves[0]!.end(new Error('No red'))
  // Matched loosely because the failure of "red" stays in the state while "blue" is being saved.
  // The refusal of "red" leaves the draft alone, since a newer edit has replaced it.
  expect(saver.getState()).toMatchObject({ draft: 'blue', isSaving: true })
  const outcome = saver.flush()
  await saves[1]!.end(new Error('No blue'))
  expect(await outcome).toBe(false)
  expect(saver.getState()).toEqual({ isSaving: false, failure: 'No blue' })
  // True here means that nothing is left to save, not that "blue" was accepted: the refused edit
  // counts as settled, so no third save starts.
  expect([await saver.flush(), saves.length]).toEqual([true, 2])
})

it('answers a flush for what was edited until then', async () => {
  const { saves, save, texts } = shelf()
  const saver = createEditSaver({ save, delay: 500 })
  expect(await saver.flush()).toBe(true)
  saver.edit('a')
  const first = saver.flush()
  saver.edit('ab')
  const second = saver.flush()
  await saves[0]!.end(new Error('busy'))
  // The second flush covers a newer edit than the one under way, so it goes on to send "ab" even
  // though "a" has failed. The first flush answers for "a" alone.
  expect(texts()).toEqual(['a', 'ab'])
  saver.edit('abc')
  await saves[1]!.end()
  expect(await Promise.all([first, second])).toEqual([false, true])
  // "abc" came after "ab" was sent, so that success leaves it as the draft, with its timer pending
  // until the discard clears it.
  expect(saver.getState()).toEqual({ draft: 'abc', isSaving: false })
  saver.discard()
  await vi.advanceTimersByTimeAsync(1000)
  expect([texts().length, saver.getState()]).toEqual([2, { isSaving: false }])
})

it('sends what is left when the page closes, without waiting for an earlier save', () => {
  const { save, texts } = shelf()
  const saver = createEditSaver({ save, delay: 500 })
  saver.edit('a')
  void saver.flush()
  window.dispatchEvent(new Event('pagehide'))
  // The save under way already holds the newest edit and there is no check, so closing sends
  // nothing twice.
  expect(texts()).toEqual(['a'])
  saver.edit('ab')
  window.dispatchEvent(new Event('pagehide'))
  expect(texts()).toEqual(['a', 'ab'])
})

it('shows one draft everywhere, and a failed one again when the user comes back', async () => {
  const { saves, save } = shelf()
  const show = (key: string) => renderHook(() => useEditSaver(key, { save, delay: 500 }))
  const views = [show('note'), show('note')]
  const other = show('other')
  act(() => views[0]!.result.current.edit('a'))
  expect([views[1]!.result.current.draft, other.result.current.draft]).toEqual(['a', undefined])
  for (const { unmount } of views) unmount()
  // No time has passed since the edit, so this save exists only because unmounting the views sent
  // the draft before its 500 ms were over.
  await saves[0]!.end(new Error('offline'))
  const again = show('note')
  expect(again.result.current).toMatchObject({ draft: 'a', failure: 'offline' })
  act(() => again.result.current.discard())
})
