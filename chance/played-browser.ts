/*
 * Runs the conversation page in played windows inside Node, without a real browser. The page is
 * bundled once when the module loads and compiled to a function, which each window calls with its
 * own set of globals. The browser holds what windows share: storage, databases and locks. Timers
 * and the clock follow the played time and random numbers come from seeded dice, so a run can be
 * repeated, and killing a window calls off what it still waits for.
 */
import { createRequire } from 'node:module'
import { fileURLToPath } from 'node:url'
import { compileFunction } from 'node:vm'
import { IDBFactory } from 'fake-indexeddb'
import { build } from 'rolldown'
import type * as conversationPage from './conversation-page'
import { type Dice, rollDice } from './dice'
import type { PlayedTime } from './played-time'

export type ConversationPage = typeof conversationPage

/**
 * Serves the packages left out of the bundle. Node loads each once for all windows, while the
 * bundled code runs anew, with state of its own, for each window.
 */
const require = createRequire(import.meta.url)

const packages = /^(?:[^.@/]|@(?!\/|host\/))/

const bundling = build({
  input: fileURLToPath(new URL('./conversation-page.ts', import.meta.url)),
  platform: 'browser',
  external: packages,
  transform: { define: { 'import.meta.env': '{}' } },
  write: false,
  output: { format: 'cjs', codeSplitting: false },
})

/** What pages see of the world. All of it is played, so that a run comes again as it was. */
const GLOBALS = [
  'globalThis',
  'window',
  'document',
  'navigator',
  'localStorage',
  'sessionStorage',
  'indexedDB',
  'Date',
  'Math',
  'crypto',
  'performance',
  'console',
  'setTimeout',
  'clearTimeout',
  'setInterval',
  'clearInterval',
] as const

/**
 * The names become parameters that hide Node's own globals from the bundled code. Their order must
 * be that of the values passed in the window's constructor. Without code splitting, the first
 * output holds the whole script.
 */
const pageScript = bundling.then(({ output }) =>
  compileFunction(output[0].code, ['require', 'exports', ...GLOBALS]),
)

interface Lock {
  name: string
  owner: PlayedWindow
  begin: () => void
}

/** One person's browser: each of its windows runs the application for itself, over what all of them share. */
export class PlayedBrowser {
  readonly stored: Record<string, string> = {}
  readonly databases = new IDBFactory()
  readonly windows = new Set<PlayedWindow>()
  /** The first of each name is held. */
  private locks: Lock[] = []

  constructor(
    readonly time: PlayedTime,
    private readonly seed: number,
    readonly log: (line: string) => void,
    /** How far the clock of the machine is off. */
    readonly clockError = 0,
  ) {}

  /**
   * Counts up even when windows die, so no name or seed returns: with seed 7 the third window
   * rolls from 10.
   */
  private opened = 0

  async open(): Promise<PlayedWindow> {
    const script = await pageScript
    this.opened += 1
    const window = new PlayedWindow(this, script, `window ${this.opened}`, rollDice(this.seed + this.opened))
    this.windows.add(window)
    return window
  }

  store(writer: PlayedWindow, key: string, text: string | null): void {
    // A dead window writes nothing, and a text that is already there tells nobody.
    if (!writer.isOpen || (this.stored[key] ?? null) === text) return
    if (text === null) delete this.stored[key]
    else this.stored[key] = text
    // The writer itself hears nothing, as with real storage events. The news goes through the
    // timers of the other window, so it is dropped if that one dies first.
    for (const other of this.windows) if (other !== writer) other.after(1, () => other.tellStored(key, text))
  }

  lock(owner: PlayedWindow, name: string, work: () => Promise<unknown>): Promise<unknown> {
    return new Promise((resolve, reject) => {
      // Starts through a timer of the owner: if its window dies before that, the work does not
      // begin and the promise stays open.
      const begin = () =>
        owner.after(0, () =>
          work()
            .then(resolve, reject)
            .finally(() => this.unlock((other) => other === lock)),
        )
      const lock = { name, owner, begin }
      // Asked before the push, since afterwards the lock would find itself and wait forever.
      const isFree = !this.locks.some((other) => other.name === name)
      this.locks.push(lock)
      if (isFree) begin()
    })
  }

  private unlock(isGone: (lock: Lock) => boolean): void {
    // Remembers who held before the removal, so only locks that have just moved to the front
    // begin. Otherwise freeing one name would start the running work of all the others again.
    const held = new Set(this.firstOfEach())
    this.locks = this.locks.filter((lock) => !isGone(lock))
    for (const lock of this.firstOfEach()) if (!held.has(lock)) lock.begin()
  }

  private firstOfEach(): Lock[] {
    // Reversed because the last entry for a name wins in a Map: from x1, y1, x2 it sees x2, y1, x1
    // and keeps x1 and y1, the earliest of each.
    return [...new Map(this.locks.toReversed().map((lock) => [lock.name, lock])).values()]
  }

  forget(window: PlayedWindow): void {
    this.windows.delete(window)
    // Drops held and waiting locks alike, so another window can take over from a dead one.
    this.unlock(({ owner }) => owner === window)
  }
}

export class PlayedWindow {
  readonly page: ConversationPage
  isOpen = true
  private readonly events = new EventTarget()
  private readonly timers = new Map<number, () => void>()
  private lastTimer = 0

  constructor(
    private readonly browser: PlayedBrowser,
    script: Function,
    readonly name: string,
    dice: Dice,
  ) {
    const exports = {}
    const globals = this.globals(dice)
    script(require, exports, ...GLOBALS.map((name) => globals[name]))
    this.page = exports as ConversationPage
  }

  /** For what the window waits for: it dies with it. Answers the number that calls it off. */
  after(milliseconds: number, work: () => void, timer = (this.lastTimer += 1)): number {
    // The caller still gets a number, but nothing is set to run.
    if (!this.isOpen) return timer
    const callOff = this.browser.time.after(milliseconds, () => {
      // Must come before the work: an interval sets its next round under the same number, and
      // deleting afterwards would lose the means to call it off.
      this.timers.delete(timer)
      work()
    })
    this.timers.set(timer, callOff)
    return timer
  }

  /** Nothing in it has a chance to say goodbye. */
  kill(): void {
    // Set first, so that nothing can start a new timer while the old ones are called off.
    this.isOpen = false
    for (const cancel of this.timers.values()) cancel()
    this.timers.clear()
    // It forgets by real time, which hardly passes here: thousands of windows would stay in memory.
    this.page.atomRegistry.reset()
    this.browser.forget(this)
  }

  tellStored(key: string, newValue: string | null): void {
    this.events.dispatchEvent(Object.assign(new Event('storage'), { key, newValue }))
  }

  private globals(dice: Dice): Record<string, unknown> {
    const { browser } = this
    // Only the wall clock is off by the error. Timers and performance.now keep to the played time.
    const now = () => browser.time.now + browser.clockError
    const clear = (id: number) => {
      this.timers.get(id)?.()
      this.timers.delete(id)
    }
    const repeat = (work: () => void, milliseconds: number, timer?: number): number => {
      const again = this.after(
        milliseconds,
        () => {
          // The next round is set before the work, under the same number, so the work can end its
          // own interval with the number it was given at the start.
          repeat(work, milliseconds, again)
          work()
        },
        timer,
      )
      return again
    }
    // Reads go straight to the shared record, but writes pass through the browser, which tells the
    // other windows. Names other than these three answer undefined.
    const storage = new Proxy(browser.stored, {
      get: (stored, name) => {
        if (name === 'getItem') return (key: string) => stored[key] ?? null
        if (name === 'setItem') return (key: string, text: string) => browser.store(this, key, text)
        if (name === 'removeItem') return (key: string) => browser.store(this, key, null)
        return undefined
      },
    })
    const own: Record<string, unknown> = {
      document: Object.assign(new EventTarget(), { hidden: false, visibilityState: 'visible' }),
      navigator: {
        locks: { request: (name: string, work: () => Promise<unknown>) => browser.lock(this, name, work) },
      },
      localStorage: storage,
      indexedDB: browser.databases,
      Date: class extends Date {
        constructor(...given: [number]) {
          // Without arguments a date takes the window's clock; given ones pass through unchanged.
          super(...(given.length > 0 ? given : ([now()] as [number])))
        }
        static override now = now
      },
      Math: Object.assign(Object.create(Math) as Math, { random: () => dice.below(2 ** 32) / 2 ** 32 }),
      crypto: { randomUUID: () => uuidOf(dice) },
      performance: { now: () => browser.time.now },
      console: Object.fromEntries(
        ['log', 'info', 'warn', 'error'].map((level) => [
          level,
          (...said: unknown[]) => browser.log(`  ${this.name}: ${said.map(String).join(' ')}`),
        ]),
      ),
      // Passes on two arguments only, because after would take a third for a timer number.
      setTimeout: (work: () => void, milliseconds: number) => this.after(milliseconds, work),
      clearTimeout: clear,
      setInterval: repeat,
      clearInterval: clear,
    }
    // The window is the event target itself, so listeners that the page adds to it receive what
    // tellStored sends.
    own.window = Object.assign(this.events, own)
    return { ...own, globalThis: own.window }
  }
}

/**
 * Rolls a hex digit for each 0 and leaves the dashes, the 4 and the 8, which keeps the shape of a
 * version 4 UUID.
 */
export const uuidOf = (dice: Dice): string =>
  '00000000-0000-4000-8000-000000000000'.replaceAll('0', () => dice.below(16).toString(16))
