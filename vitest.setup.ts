/**
 * The unit test files of a worker share one page, and the packages that it has loaded: loading them anew for each file
 * would take most of a run. In return, each file clears here what the next one would trip over.
 */
import { cpus } from 'node:os'

import type { Window } from 'happy-dom'
import { afterAll, afterEach, beforeAll, expect, vi } from 'vitest'

// Our own modules keep stores, caches and accounts. Each file loads them anew.
vi.resetModules()

const hasPage = typeof document !== 'undefined'
const pageAddress = hasPage ? location.href : ''
const endTimers = followTimers()
const joinChannels = separateChannels()
const { waitFor } = vi
const { poll } = expect
/** How long a machine at rest may take for what a test waits for. */
let patience = 10_000
/** A file that has failed needn't be sure of the rest. */
const AFTER_FAILURE_MS = 2000
/** Then it is no longer the machine. */
const LONGEST_SEARCH_MS = 50_000
// Unless told otherwise, it gives up after a second.
vi.waitFor = (check, options) =>
  options ? waitFor(check, options) : searchPatiently(() => waitFor(check, patience))
expect.poll = (...given) => patientMatchers(() => poll(...given)) as ReturnType<typeof poll>
const { setImmediate } = globalThis
const clock = performance.now.bind(performance)
let forgetPatience = () => {}
const endListeners = hasPage ? [window, document].map(followListeners) : []

beforeAll(async () => {
  if (!hasPage) return
  const { configure, getConfig } = await import('@testing-library/react')
  const before = getConfig()
  configure({
    asyncUtilTimeout: patience,
    // Components listen once their effects have run, which on a busy machine is a moment after they show.
    asyncWrapper: (search) =>
      before.asyncWrapper(async () => {
        const found = await searchPatiently(search)
        await new Promise((resolve) => setImmediate(resolve))
        return found
      }),
  })
  forgetPatience = () => configure(before)
})

afterEach(async ({ task }) => {
  const isUnit = task.file.projectName === 'unit'
  if (!isUnit || task.result?.state !== 'fail' || patience === AFTER_FAILURE_MS) return
  patience = AFTER_FAILURE_MS
  vi.setConfig({ expect: { poll: { timeout: patience } } })
  if (hasPage) (await import('@testing-library/react')).configure({ asyncUtilTimeout: patience })
})

afterAll(async () => {
  forgetPatience()
  vi.resetConfig()
  vi.waitFor = waitFor
  expect.poll = poll
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.unstubAllEnvs()
  if (hasPage) await clearPage()
  joinChannels()
  await importsSettled()
  // Late requests, retries and intervals of this file would run in the midst of the next. Last, as clearing begins some.
  endTimers()
})

/** Searches again as long as the machine is so busy that what is missing may only be late. */
async function searchPatiently<Found>(search: () => Promise<Found>): Promise<Found> {
  const end = clock() + LONGEST_SEARCH_MS
  for (;;) {
    const before = workOfMachine()
    try {
      return await search()
    } catch (error) {
      const after = workOfMachine()
      const isBusy = after.idle - before.idle < (after.all - before.all) / 2
      if (isBusy && clock() < end && patience !== AFTER_FAILURE_MS) continue
      // What has failed is the line that waits, not this one.
      const lines = (error as Error).stack?.split('\n').filter((line) => !line.includes('/vitest.setup.ts'))
      throw Object.assign(error as Error, { stack: lines?.join('\n') })
    }
  }
}

/** Each begins a poll of its own for every search. */
const patientMatchers = (begin: () => object): object =>
  new Proxy(begin, {
    get: (_, name) =>
      name === 'not'
        ? patientMatchers(() => Reflect.get(begin(), name))
        : (...expected: unknown[]) => searchPatiently(async () => Reflect.get(begin(), name)(...expected)),
  })

function workOfMachine() {
  const times = cpus().map((cpu) => cpu.times)
  const all = times.flatMap((kinds) => Object.values(kinds)).reduce((sum, time) => sum + time, 0)
  return { all, idle: times.reduce((sum, { idle }) => sum + idle, 0) }
}

/** What a file leaves half loaded would go past the mocks of the next. An import that has failed is never told as over. */
const importsSettled = () =>
  Promise.race([vi.dynamicImportSettled(), new Promise((resolve) => setTimeout(resolve, 5000))])

async function clearPage(): Promise<void> {
  // Components that are still mounted would go on drawing and asking for data.
  const { cleanup } = await import('@testing-library/react')
  cleanup()
  // Modules listen to the page for as long as it lives, which is longer than their test file.
  for (const end of endListeners) end()

  // Routes read the address. A download leads this page to where its history can't come back from.
  ;(window as unknown as Window).happyDOM.setURL(pageAddress)

  // Who is signed in, with drafts and settings.
  localStorage.clear()
  sessionStorage.clear()
  for (const cookie of document.cookie.split('; '))
    document.cookie = `${cookie.split('=', 1)[0]}=; path=/; max-age=-1`

  // Dialogs and notices stand beside the components, the theme and the page's name above them.
  document.head.replaceChildren()
  document.body.replaceChildren()
  document.getSelection()?.removeAllRanges()
  document.title = ''
  for (const element of [document.documentElement, document.body])
    for (const name of element.getAttributeNames()) element.removeAttribute(name)
}

/** Files that run beside each other would hear each other's channels, as windows do. Answers what ends that. */
function separateChannels(): () => void {
  const { BroadcastChannel } = globalThis
  const file = crypto.randomUUID()
  globalThis.BroadcastChannel = class extends BroadcastChannel {
    constructor(name: string) {
      super(`${file} ${name}`)
    }
  }
  return () => {
    globalThis.BroadcastChannel = BroadcastChannel
  }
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
