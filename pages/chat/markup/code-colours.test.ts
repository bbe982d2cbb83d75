import { expect, it, vi } from 'vitest'
import { colourCode } from './code-colours'

const workers: ColouringWorker[] = []

/** Answers at once, in one colour. */
class ColouringWorker extends EventTarget {
  isAtWork = true

  constructor() {
    super()
    workers.push(this)
    // Deferred, because the listeners are attached after the constructor returns.
    queueMicrotask(() => this.answer('ready'))
  }

  private answer(data: unknown) {
    this.dispatchEvent(new MessageEvent('message', { data }))
  }

  postMessage({ code }: { code: string }) {
    queueMicrotask(() => this.answer({ tokens: [[code]] }))
  }

  terminate() {
    this.isAtWork = false
  }
}

it('keeps its worker while code comes in, and none once all has been quiet', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('Worker', ColouringWorker)
  for (const code of ['let a', 'let b', 'let c']) {
    expect(await colourCode('js', code)).toEqual({ tokens: [[code]] })
    // Each pause is shorter than the 300 seconds of rest, but together they exceed it: the worker
    // survives only if new code restarts the timer.
    vi.advanceTimersByTime(200_000)
  }
  expect(workers.map(({ isAtWork }) => isAtWork)).toEqual([true])

  vi.advanceTimersByTime(300_000)
  expect(workers.map(({ isAtWork }) => isAtWork)).toEqual([false])
  expect(await colourCode('js', 'let d')).toEqual({ tokens: [['let d']] })
  expect(workers.map(({ isAtWork }) => isAtWork)).toEqual([false, true])
})
