/**
 * Chromium writes what pages store down to a minute late, and a browser that is killed takes that with it: sessions
 * that were just renewed, texts that were just typed. So each change also goes to a file at once, and the next start
 * brings back what the browser has lost.
 */
import { appendFileSync, readFileSync, rmSync, writeFileSync } from 'node:fs'

import type { PageTransport } from '../page-transport'
import type { PageSettings } from './page-end'

/** The value is null for a key that was removed. */
export type StorageChange = [origin: string, key: string, value: string | null]

const LONGEST_JOURNAL = 4 * 1024 * 1024

export class StorageJournal {
  /** Every changed key with its latest value, since the browser last ended in order. */
  readonly #latest = new Map<string, StorageChange>()
  #length = 0

  constructor(private readonly file: string) {}

  /** What the last run has left. Later changes are added to it. */
  open(): StorageChange[] {
    let text = ''
    try {
      text = readFileSync(this.file, 'utf8')
    } catch {
      // The last run ended in order, or there was none.
    }
    for (const line of text.split('\n')) {
      try {
        if (line) this.#keep(JSON.parse(line))
      } catch {
        // Cut off when the application was killed.
      }
    }
    this.#rewrite()
    return [...this.#latest.values()]
  }

  add(change: StorageChange): void {
    this.#keep(change)
    const line = `${JSON.stringify(change)}\n`
    try {
      appendFileSync(this.file, line)
    } catch (error) {
      console.warn('[chromium] a change of the storage could not be kept twice', (error as Error).message)
    }
    this.#length += line.length
    if (this.#length > LONGEST_JOURNAL) this.#rewrite()
  }

  /** The browser has written everything itself. */
  clear(): void {
    this.#latest.clear()
    rmSync(this.file, { force: true })
  }

  #keep(change: StorageChange) {
    this.#latest.set(JSON.stringify(change.slice(0, 2)), change)
  }

  #rewrite() {
    const text = [...this.#latest.values()].map((change) => `${JSON.stringify(change)}\n`).join('')
    // Values that are long themselves must not have the file written anew with each change.
    this.#length = 0
    try {
      // The mode counts for new files alone.
      rmSync(this.file, { force: true })
      writeFileSync(this.file, text, { mode: 0o600 })
    } catch (error) {
      console.warn('[chromium] the journal of the storage could not be written', (error as Error).message)
    }
  }
}

/** The page's part. */
export function keepStorageTwice(page: PageTransport, { run, lostStorage }: PageSettings): void {
  const mark = 'orvel:run'
  let storage: Storage
  try {
    storage = localStorage
  } catch {
    return // An empty document has none.
  }
  // oxlint-disable-next-line typescript/unbound-method -- each is called on the storage that it is asked of
  const { setItem, removeItem, clear } = Storage.prototype
  const own = lostStorage.filter(([origin]) => origin === location.origin)
  // Once for each run: what the pages have stored since is newer.
  if (own.length > 0 && storage.getItem(mark) !== run) {
    for (const [, key, value] of own) {
      if (value === null) storage.removeItem(key)
      else storage.setItem(key, value)
    }
    storage.setItem(mark, run)
  }
  const tell = (key: string, value: string | null) =>
    page.send('storage:changed', [location.origin, key, value])
  Object.assign(Storage.prototype, {
    setItem(this: Storage, key: unknown, value: unknown) {
      setItem.call(this, String(key), String(value))
      if (this === storage) tell(String(key), String(value))
    },
    removeItem(this: Storage, key: unknown) {
      removeItem.call(this, String(key))
      if (this === storage) tell(String(key), null)
    },
    clear(this: Storage) {
      const keys = Object.keys(this)
      clear.call(this)
      if (this === storage) for (const key of keys) tell(key, null)
    },
  })
}
