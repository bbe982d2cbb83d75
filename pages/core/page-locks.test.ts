/*
 * Pins down what the locks do when the browser has none or rejects every request, and that failed
 * work is not run again. Each case replaces the global `navigator` before it calls, which suffices
 * because the locks are looked up anew at every call.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { isLockHeld, shareLock, withLock } from './page-locks'

afterEach(() => vi.unstubAllGlobals())

const refuse = async () => {
  throw new DOMException('Access to the Locks API is denied in this context.', 'SecurityError')
}

describe.each([
  ['has no locks', undefined],
  ['refuses them', { request: refuse, query: refuse }],
])('a browser that %s', (_case, locks) => {
  it('lets one after the other work within the page, and keeps nobody waiting', async () => {
    vi.stubGlobal('navigator', { locks })
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    const steps: string[] = []
    // The await between the two steps leaves room for other work to slip in, so an overlap would
    // show in `steps`.
    const work = (name: string, failure?: Error) => async () => {
      steps.push(`${name} begins`)
      await Promise.resolve()
      steps.push(`${name} ends`)
      if (failure) throw failure
      return name
    }
    const failure = new Error('Unreadable')
    // Both are called before either is awaited: the second has to queue behind the first, and the
    // first's failure must not hold it up.
    const [first, second] = [withLock('flow', work('first', failure)), withLock('flow', work('second'))]
    await expect(first).rejects.toBe(failure)
    expect(await second).toBe('second')
    expect(steps).toEqual(['first begins', 'first ends', 'second begins', 'second ends'])
    await shareLock('seen')
    expect(await isLockHeld('seen')).toBe(false)
  })
})

it('work that fails under a lock is not done twice', async () => {
  // This lock manager does run the work, so the rejection comes from the work itself. `withLock`
  // must then answer with the promise already begun, since falling back to the page's own queue
  // would call `work` again.
  vi.stubGlobal('navigator', { locks: { request: (_name: string, work: () => unknown) => work() } })
  const work = vi.fn(refuse)
  await expect(withLock('flow', work)).rejects.toThrow('denied')
  expect(work).toHaveBeenCalledOnce()
})
