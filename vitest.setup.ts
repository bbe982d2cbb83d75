/**
 * Test files share their workers, with the packages that these have loaded. What a file leaves behind is cleared here:
 * the next one finds modules of its own, no timer that runs on, and an empty page.
 */
import { afterAll, beforeAll, vi } from 'vitest'

vi.resetModules()
const endTimers = followTimers()
const hasPage = typeof document !== 'undefined'
const endListeners = hasPage ? [window, document].map(followListeners) : []

beforeAll(async () => {
  if (!hasPage) return
  const { configure } = await import('@testing-library/react')
  // Components are given as much time to show something as everything else is.
  configure({ asyncUtilTimeout: 30_000 })
})

afterAll(async () => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.unstubAllEnvs()
  if (hasPage) await clearPage()
  endTimers()
})

async function clearPage(): Promise<void> {
  const { cleanup } = await import('@testing-library/react')
  cleanup()
  for (const end of endListeners) end()
  localStorage.clear()
  sessionStorage.clear()
  document.head.replaceChildren()
  document.body.replaceChildren()
  document.title = ''
  for (const element of [document.documentElement, document.body])
    for (const name of element.getAttributeNames()) element.removeAttribute(name)
  history.replaceState(null, '', '/')
}

/** Answers what ends all timers that have begun since. */
function followTimers(): () => void {
  const { setTimeout, setInterval } = globalThis
  const timers = new Set<NodeJS.Timeout>()
  const follow = <Start extends (...args: never[]) => NodeJS.Timeout>(start: Start) =>
    Object.assign((...args: Parameters<Start>) => {
      const timer = start(...args)
      timers.add(timer)
      return timer
    }, start)
  Object.assign(globalThis, { setTimeout: follow(setTimeout), setInterval: follow(setInterval) })
  return () => {
    for (const timer of timers) clearTimeout(timer)
    Object.assign(globalThis, { setTimeout, setInterval })
  }
}

/** Answers what removes all listeners that have come since. React's own stays: it is set once for all files. */
function followListeners(target: EventTarget): () => void {
  // oxlint-disable-next-line typescript/unbound-method -- called for its target, and put back as it was
  const { addEventListener } = target
  const listeners: Parameters<EventTarget['addEventListener']>[] = []
  target.addEventListener = (...listener: Parameters<EventTarget['addEventListener']>) => {
    if (listener[0] !== 'selectionchange') listeners.push(listener)
    addEventListener.call(target, ...listener)
  }
  return () => {
    for (const listener of listeners) target.removeEventListener(...listener)
    target.addEventListener = addEventListener
  }
}
