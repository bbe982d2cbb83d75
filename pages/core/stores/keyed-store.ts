import { useCallback, useMemo, useSyncExternalStore } from 'react'
import { Subscribable } from './subscribable'

type Listener = () => void

/**
 * Values by key, for lists of thousands of rows: a change costs as much as the rows that show its key, however
 * many others there are.
 */
export class KeyedStore<Value> {
  readonly #values = new Map<string, Value>()
  readonly #listeners = new Map<string, Set<Listener>>()
  readonly #whole = new Subscribable()
  #all: Readonly<Record<string, Value>> | undefined
  /** Another one after each change: dear values are only made from all keys when a screen is drawn. */
  version = 0

  get(key: string): Value | undefined {
    return this.#values.get(key)
  }

  /** Every value; the same record until one of them changes. It has no member but these: a key may be "constructor". */
  all(): Readonly<Record<string, Value>> {
    if (!this.#all) {
      const all: Record<string, Value> = Object.create(null)
      for (const [key, value] of this.#values) all[key] = value
      this.#all = all
    }
    return this.#all
  }

  /** Undefined removes the key. */
  set(key: string, value: Value | undefined): void {
    if (this.#change(key, value)) this.#tellAll()
  }

  /** Keys that aren't among the entries are removed. */
  replaceAll(entries: Iterable<readonly [string, Value]>): void {
    const next = new Map(entries)
    const keys = new Set([...this.#values.keys(), ...next.keys()])
    const changed = [...keys].filter((key) => this.#change(key, next.get(key)))
    if (changed.length > 0) this.#tellAll()
  }

  subscribe(key: string, listener: Listener): () => void {
    const listeners = this.#listeners.get(key) ?? new Set()
    this.#listeners.set(key, listeners.add(listener))
    return () => {
      listeners.delete(listener)
      if (listeners.size === 0) this.#listeners.delete(key)
    }
  }

  readonly subscribeToAll = this.#whole.subscribe

  #change(key: string, value: Value | undefined): boolean {
    if (this.#values.get(key) === value) return false
    if (value === undefined) this.#values.delete(key)
    else this.#values.set(key, value)
    for (const listener of this.#listeners.get(key) ?? []) listener()
    return true
  }

  #tellAll(): void {
    this.#all = undefined
    this.version += 1
    this.#whole.tell()
  }
}

/** For a row: redraws with the value of this key alone. */
export const useKey = <Value>(
  store: KeyedStore<Value>,
  key: string | null | undefined,
): Value | undefined => {
  const known = key ?? ''
  const subscribe = useCallback((listener: Listener) => store.subscribe(known, listener), [store, known])
  return useSyncExternalStore(subscribe, () => store.get(known))
}

/** For a screen that looks at all values at once: redraws with each change. */
export const useAllKeys = <Value>(store: KeyedStore<Value>): Readonly<Record<string, Value>> => {
  useSyncExternalStore(store.subscribeToAll, () => store.version)
  return store.all()
}

/** For a row that stands for several keys: those of them that have a value. Redraws when they are others. */
export const useKeysAmong = <Value>(
  store: KeyedStore<Value>,
  keys: readonly string[],
): ReadonlySet<string> => {
  // Sorted, so that a list that is merely reordered stays subscribed.
  const wanted = keys.toSorted().join()
  const subscribe = useCallback(
    (listener: Listener) => {
      const removals = wanted.split(',').map((key) => {
        let isThere = store.get(key) !== undefined
        return store.subscribe(key, () => {
          if (isThere === (store.get(key) !== undefined)) return
          isThere = !isThere
          listener()
        })
      })
      return () => removals.forEach((remove) => remove())
    },
    [store, wanted],
  )
  const found = useSyncExternalStore(subscribe, () =>
    keys.filter((key) => store.get(key) !== undefined).join(),
  )
  return useMemo(() => new Set(found.split(',').filter(Boolean)), [found])
}
