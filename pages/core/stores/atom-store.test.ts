// @vitest-environment happy-dom
import { act, renderHook } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import { AtomRegistryProvider } from '../atom-registry'
import { createAtomStore, withPersist } from './atom-store'

interface Panel {
  width: number
  open: boolean
  toggle: () => void
}
/**
 * Each call makes a store with an atom of its own, so tests share no state.
 */
const panel = (open = true) =>
  createAtomStore<Panel>()((setState, getState) => ({
    width: 320,
    open,
    toggle: () => setState({ open: !getState().open }),
  }))
/**
 * Only `open` is saved; `width` has to come from the creator each time.
 */
const savedPanel = () =>
  createAtomStore(
    withPersist<Panel>(
      (setState) => ({ width: 320, open: true, toggle: () => setState(({ open }) => ({ open: !open })) }),
      { name: 'panel', version: 2, partialize: ({ open }) => ({ open }) },
    ),
  )

// A store reads the storage as it is made, so leftovers of one test would change the start of the
// next.
beforeEach(() => localStorage.clear())

test('a change is merged and told once, and no change is told to nobody', () => {
  const store = panel()
  const listener = vi.fn()
  const stop = store.subscribe(listener)
  const before = store.getState()
  // Giving back the same object ends `setState` before the atom is touched.
  store.setState((state) => state)
  before.toggle()
  // A single call, with the new state and the previous one: the update above it was not told.
  expect(listener.mock.calls).toEqual([[{ ...before, open: false }, before]])
  stop()
  // With `replace`, nothing is merged: `open` and `toggle` are gone.
  store.setState({ width: 1 }, true)
  expect(store.getState()).toEqual({ width: 1 })
  // Updates build new records, so the initial one is still the same object.
  expect(store.getInitialState()).toBe(before)
  expect(listener).toHaveBeenCalledOnce()
})

test('a screen is redrawn for what it has selected only', () => {
  const store = panel()
  const drawn = vi.fn((open: boolean) => open)
  const { result } = renderHook(() => drawn(store(({ open }) => open)), { wrapper: AtomRegistryProvider })
  // `width` is not what the hook selects, so the component is not drawn again.
  act(() => store.setState({ width: 400 }))
  expect(drawn).toHaveBeenCalledOnce()
  act(() => store.getState().toggle())
  expect(result.current).toBe(false)
})

test('what was saved comes back in the next store of that name', () => {
  savedPanel().getState().toggle()
  expect(localStorage.getItem('panel')).toBe('{"state":{"open":false},"version":2}')
  const store = savedPanel()
  // `open` was read from the storage, while `width` was never saved and is the creator's.
  expect(store.getState()).toMatchObject({ open: false, width: 320 })

  // Written without a version, and read all the same: what comes back is taken from `state` alone.
  localStorage.setItem('panel', '{"state":{"open":true}}')
  store.persist.rehydrate()
  expect(store.getState().open).toBe(true)
  store.persist.clearStorage()
  expect(localStorage).toHaveLength(0)
})

// Text cut short, a list as the state, a bare text, null, and a record without a state: each
// leaves the creator's values.
test.each(['{"state":{"open":fal', '{"state":[1]}', '"text"', 'null', '{}'])(
  'damaged storage counts as none: %s',
  (text) => {
    localStorage.setItem('panel', text)
    expect(savedPanel().getState()).toMatchObject({ open: true, width: 320 })
  },
)

test('a storage that refuses keeps nobody from working', () => {
  // Refuses a single write, so that later tests have a working storage again.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementationOnce(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  const store = savedPanel()
  store.getState().toggle()
  // The atom is set before the storage is written, so the change holds even when saving fails.
  expect(store.getState().open).toBe(false)
})
