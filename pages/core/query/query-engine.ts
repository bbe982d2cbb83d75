import { replaceEqualDeep } from '@tanstack/query-core'
import { Effect } from 'effect'
import { Atom, type AtomRegistry } from 'effect/reactivity'
import { abortError, isAbortError, mayPass } from '../api/errors'
import type { PageServices } from '../page-runtime'
import { wait } from '../wait'

/** A list of JSON values. */
export type QueryKey = readonly unknown[]

declare const dataOf: unique symbol

/** A key that knows of what type the data under it is. Any other key fits every type. */
export type KeyOf<Data> = QueryKey & { readonly [dataOf]?: Data }

/** Runs an effect on the page's services; rejects with its failure, or with an abort error. */
type RunEffect = <Data>(
  effect: Effect.Effect<Data, unknown, PageServices>,
  signal: AbortSignal,
) => Promise<Data>

/** What a query or a mutation hands back: a promise, or an effect for the page's runtime. */
export type Work<Data> = Promise<Data> | Effect.Effect<Data, unknown, PageServices>

export interface QueryState<Data = unknown> {
  data: Data | undefined
  error: Error | null
  /** "error" only while there is no data: old data outlives a failed refetch. */
  status: 'pending' | 'success' | 'error'
  isFetching: boolean
  /** Milliseconds since the epoch; 0 = never. */
  dataUpdatedAt: number
  isInvalidated: boolean
  /** Changes may have been missed since it was read: it is as old as can be. */
  hasAged: boolean
}

export interface FetchOptions<Data = unknown> {
  queryKey: KeyOf<Data>
  queryFn: (context: { signal: AbortSignal; queryKey: QueryKey }) => Work<Data>
  /** Milliseconds for which data counts as fresh. */
  staleTime?: number
  refetchOnWindowFocus?: boolean
  refetchOnReconnect?: boolean
  /** How often a failed fetch is tried again; true = 3 times. */
  retry?: boolean | number | ((failureCount: number, error: Error) => boolean)
}

export interface QueryFilters {
  exact?: boolean
  predicate?: (query: { queryKey: QueryKey }) => boolean
  /** "none" marks the queries and leaves the fetching to the next screen that shows them. */
  refetchType?: 'active' | 'none'
}

/** A screen that shows a key. `options` answers what it asks for now, not when it began. */
interface QueryObserver {
  options: () => FetchOptions
}

/** The one result that all who ask for a key share, settled from outside. */
class RunningFetch {
  readonly controller = new AbortController()
  resolve!: (data: unknown) => void
  reject!: (error: Error) => void
  readonly result = new Promise<unknown>((resolve, reject) => {
    this.resolve = resolve
    this.reject = reject
  })
  /** The key was invalidated after the fetch began, so its answer may be older than the change. */
  isOutdated = false
  /** What was patched after the fetch began: its answer may not know of it. */
  readonly changes: DataChange<unknown>[] = []
}

/** Comes to the same when it is done twice, and answers the data itself when there is nothing to change. */
export type DataChange<Data> = (data: Data) => Data

type DataUpdater<Data> = (old: Data | undefined) => Data | undefined
export type DataUpdate<Data> = Data | undefined | DataUpdater<Data>

const STALE_TIME = 120_000
const IDLE_LIFETIME = 300_000
const RETRIES = 3
const NEXT_TRY = 30_000

const INITIAL_STATE: QueryState = {
  data: undefined,
  error: null,
  status: 'pending',
  isFetching: false,
  dataUpdatedAt: 0,
  isInvalidated: false,
  hasAged: false,
}

const withData = (state: QueryState, data: unknown, dataUpdatedAt: number): QueryState => ({
  ...state,
  data,
  error: null,
  status: 'success',
  dataUpdatedAt,
  isInvalidated: false,
  hasAged: false,
})

/** A backend may answer an empty list with nothing, which no change expects. */
const changed = (data: unknown, change: DataChange<unknown>): unknown =>
  data === undefined || data === null ? data : change(data)

const isScalar = (value: unknown) => typeof value !== 'object' || value === null

const sortMembers = (_name: string, value: unknown) =>
  isScalar(value) || Array.isArray(value)
    ? value
    : Object.fromEntries(Object.entries(value as object).sort(([a], [b]) => (a < b ? -1 : 1)))

/** Two keys with one text are one query. */
export const stableKeyText = (key: QueryKey): string =>
  JSON.stringify(key, key.every(isScalar) ? undefined : sortMembers)

/** By their texts: `["a","b"]` begins with `["a"]`, and `["ab"]` doesn't. */
function beginsWith(text: string, prefix: string): boolean {
  const elements = prefix.slice(0, -1)
  return text.startsWith(elements) && (prefix === '[]' || ',]'.includes(text.charAt(elements.length)))
}

export const toError = (thrown: unknown): Error =>
  thrown instanceof Error ? thrown : new Error(String(thrown))

const ignoreFailure = () => {
  // The failure stands in the query's state.
}

const throwCancellation = (error: unknown) => {
  if (isAbortError(error)) throw error
}

function mayRetry(retry: FetchOptions['retry'], failures: number, error: Error): boolean {
  if (isAbortError(error)) return false
  if (typeof retry === 'function') return retry(failures, error)
  return failures <= (retry === true ? RETRIES : Number(retry ?? 0))
}

/** Tries a query until it succeeds or may not be tried again. One that throws instead of returning gets no retry. */
async function runQuery<Data>(
  options: FetchOptions<Data>,
  controller: AbortController,
  runEffect: RunEffect,
) {
  const context = {
    queryKey: options.queryKey,
    // Most queries never look at their signal, and making one costs more than the rest of the fetch.
    get signal() {
      return controller.signal
    },
  }
  for (let failures = 1; ; failures++) {
    const work = options.queryFn(context)
    try {
      return await (Effect.isEffect(work) ? runEffect(work, controller.signal) : work)
    } catch (thrown) {
      if (!mayRetry(options.retry, failures, toError(thrown))) throw thrown
    }
    const jitter = 0.8 + 0.4 * Math.random()
    await wait(1000 * 2 ** (failures - 1) * jitter)
    controller.signal.throwIfAborted()
  }
}

/**
 * What the page has read from the backend. A key has at most one fetch at a time, shared by all who ask for it.
 * The states are atoms, so that a change redraws the readers of its own key only; a state that nobody reads for
 * five minutes is forgotten. The maps are keyed by key text.
 */
export class QueryCache {
  readonly keys = new Map<string, QueryKey>()
  readonly inflight = new Map<string, RunningFetch>()
  readonly observers = new Map<string, Set<QueryObserver>>()

  constructor(
    private readonly registry: AtomRegistry.AtomRegistry,
    private readonly runEffect: RunEffect,
  ) {}

  readonly stateAtom = Atom.family((text: string) =>
    // Set by hand, as `Atom.withLabel` takes a stack trace for each key.
    Object.assign(
      Atom.writable<QueryState, QueryState>(
        (get) => {
          get.addFinalizer(() => this.dropKey(text))
          return INITIAL_STATE
        },
        (context, state) => context.setSelf(state),
      ),
      { label: [`query:${text}`, ''], idleTTL: IDLE_LIFETIME },
    ),
  )

  /** The registry has forgotten the state, as nobody read it for five minutes. */
  private dropKey(text: string): void {
    if (!this.observers.has(text) && !this.inflight.has(text)) this.keys.delete(text)
  }

  track(key: QueryKey): string {
    const text = stableKeyText(key)
    if (!this.keys.has(text)) this.keys.set(text, key)
    return text
  }

  getState(key: QueryKey): QueryState {
    return this.registry.get(this.stateAtom(this.track(key)))
  }

  setState(text: string, update: (state: QueryState) => QueryState): void {
    this.registry.update(this.stateAtom(text), update)
  }

  /** The texts of all keys that begin with the prefix, or equal it. */
  matching(prefix?: QueryKey, exact = false, predicate?: QueryFilters['predicate']): string[] {
    const wanted = prefix && stableKeyText(prefix)
    const texts: string[] = []
    for (const [text, queryKey] of this.keys) {
      const matches = wanted === undefined || (exact ? text === wanted : beginsWith(text, wanted))
      if (matches && (!predicate || predicate({ queryKey }))) texts.push(text)
    }
    return texts
  }

  isStale(key: QueryKey, staleTime = STALE_TIME): boolean {
    const { isInvalidated, dataUpdatedAt, hasAged } = this.getState(key)
    if (isInvalidated || dataUpdatedAt === 0) return true
    if (staleTime === Infinity) return false
    const age = Date.now() - dataUpdatedAt
    // Data from the future was stored before the clock was set back: nobody knows its age.
    return hasAged || age >= staleTime || age < 0
  }

  fetch<Data>(options: FetchOptions<Data>, isAskedFor = true): Promise<Data> {
    const text = this.track(options.queryKey)
    const running = this.inflight.get(text)
    const fetch = running ?? new RunningFetch()
    this.inflight.set(text, fetch)
    if (isAskedFor && !this.getState(options.queryKey).isFetching)
      this.setState(text, (state) => ({ ...state, isFetching: true }))
    if (running) return running.result as Promise<Data>

    fetch.result.catch(ignoreFailure)
    runQuery(options, fetch.controller, this.runEffect)
      .then((answer) => {
        // Equal parts stay the same objects, so that only what shows a change is redrawn.
        const known = this.registry.get(this.stateAtom(text)).data
        const data = replaceEqualDeep(known, fetch.changes.reduce(changed, answer))
        fetch.resolve(data)
        this.end(text, fetch, (state) => ({
          ...withData(state, data, Date.now()),
          isInvalidated: fetch.isOutdated,
        }))
      })
      .catch((thrown: unknown) => {
        const error = toError(thrown)
        // A request that was cancelled with its workspace is a quiet end too.
        if (isAbortError(error)) {
          this.interrupt(text, fetch)
          return
        }
        fetch.reject(error)
        this.end(text, fetch, (state) => ({
          ...state,
          error,
          status: state.data === undefined ? 'error' : state.status,
        }))
        if (mayPass(error)) setTimeout(() => this.tryAgain(text, error), NEXT_TRY)
      })
    return fetch.result as Promise<Data>
  }

  /**
   * A screen may still show that it could not be read: nobody tells that the service is back. Until it is, nothing on the
   * screen changes by itself.
   */
  private tryAgain(text: string, error: Error): void {
    const options = this.observedOptions(text)
    const isWanted = options && options.refetchOnReconnect !== false
    if (isWanted && this.look(text)?.error === error) void this.fetch(options, false)
  }

  private interrupt(text: string, fetch: RunningFetch): void {
    fetch.reject(abortError('Query cancelled'))
    fetch.controller.abort()
    this.end(text, fetch, (state) => state)
  }

  /** Stores how a fetch ended, unless it was cancelled: then the key may be at its next fetch. */
  private end(text: string, fetch: RunningFetch, update: (state: QueryState) => QueryState): void {
    if (this.inflight.get(text) !== fetch) return
    this.inflight.delete(text)
    this.setState(text, (state) => ({ ...update(state), isFetching: false }))
  }

  fetchIfStale(options: FetchOptions): void {
    if (this.inflight.has(stableKeyText(options.queryKey))) return
    if (this.isStale(options.queryKey, options.staleTime)) void this.fetch(options)
  }

  observe(key: QueryKey, observer: QueryObserver): () => void {
    const text = this.track(key)
    const observers = this.observers.get(text) ?? new Set()
    this.observers.set(text, observers.add(observer))
    return () => {
      observers.delete(observer)
      if (observers.size === 0 && this.observers.get(text) === observers) this.observers.delete(text)
    }
  }

  refetchObserved(reason: 'focus' | 'reconnect', texts: Iterable<string> = this.observers.keys()): void {
    for (const observer of [...texts].flatMap((text) => [...(this.observers.get(text) ?? [])])) {
      const options = observer.options()
      const isWanted = reason === 'focus' ? options.refetchOnWindowFocus : options.refetchOnReconnect
      if (isWanted !== false) this.fetchIfStale(options)
    }
  }

  /**
   * Changes may have been missed: all data is as old as can be, also what is on its way, and what screens show is
   * fetched anew. Who takes data of any age still takes it.
   */
  age(): void {
    const grow = (texts: Iterable<string>) => {
      for (const text of texts)
        if (this.look(text)?.hasAged === false) this.setState(text, (state) => ({ ...state, hasAged: true }))
      this.refetchObserved('reconnect', texts)
    }
    for (const [text, { result }] of this.inflight) void result.catch(ignoreFailure).then(() => grow([text]))
    grow([...this.keys.keys()])
  }

  /** Completes when the screens that show one of the keys have fresh data, or failed to get it. */
  async invalidate(prefix?: QueryKey, filters: QueryFilters = {}): Promise<void> {
    const texts = this.matching(prefix, filters.exact, filters.predicate)
    for (const text of texts) {
      if (!this.look(text)?.isInvalidated) this.setState(text, (state) => ({ ...state, isInvalidated: true }))
      const running = this.inflight.get(text)
      if (running) running.isOutdated = true
    }
    if (filters.refetchType !== 'none') await this.refetch(texts)
  }

  /** An updater that answers nothing leaves the data as it is. */
  setData<Data>(
    key: KeyOf<Data>,
    value: DataUpdate<NoInfer<Data>>,
    updatedAt = Date.now(),
  ): Data | undefined {
    const text = this.track(key)
    const data = typeof value === 'function' ? (value as DataUpdater<Data>)(this.getData(key)) : value
    if (data !== undefined) this.setState(text, (state) => withData(state, data, updatedAt))
    return data
  }

  /**
   * Changes data that is there, and the answer that is under way. What isn't loaded stays so: a part would pass for
   * the whole. The data grows no younger by it.
   */
  patch<Data>(key: KeyOf<Data>, patch: DataChange<NoInfer<Data>>): void {
    const text = this.track(key)
    const change = patch as DataChange<unknown>
    this.inflight.get(text)?.changes.push(change)
    this.setState(text, (state) => {
      const data = changed(state.data, change)
      return data === state.data ? state : { ...state, data }
    })
  }

  getData<Data>(key: KeyOf<Data>): Data | undefined {
    return this.getState(key).data as Data | undefined
  }

  /** What was cancelled fails with an abort error and can write nothing more. */
  cancel(prefix?: QueryKey, exact = false): Promise<void> {
    for (const text of this.matching(prefix, exact)) {
      const fetch = this.inflight.get(text)
      if (fetch) this.interrupt(text, fetch)
    }
    return Promise.resolve()
  }

  remove(prefix?: QueryKey, exact = false): void {
    void this.cancel(prefix, exact)
    this.forget(this.matching(prefix, exact))
  }

  /** Starts every query afresh, for another account or workspace. */
  async reset(): Promise<void> {
    void this.cancel()
    const texts = [...this.keys.keys()]
    this.forget(texts)
    await this.refetch(texts)
  }

  /** The cached data while it is fresh, else newly fetched data; without a `staleTime` always the latter. */
  async ensure<Data>(options: FetchOptions<Data>): Promise<Data> {
    const { queryKey, staleTime = 0 } = options
    return this.isStale(queryKey, staleTime) ? this.fetch(options) : this.getData<Data>(queryKey)!
  }

  /** What the backend holds now, for a save on top of it: an answer that is under way may be older. */
  async readAgain<Data>(options: FetchOptions<Data>): Promise<Data> {
    await this.cancel(options.queryKey, true)
    return this.fetch(options)
  }

  /**
   * Each read and write keeps a state for five more minutes. So one that nobody shows is looked at in this way, and
   * marked only once.
   */
  private look(text: string): QueryState | undefined {
    return this.registry.getNodes().get(this.stateAtom(text))?.value() as QueryState | undefined
  }

  private observedOptions(text: string): FetchOptions | undefined {
    const [observer] = this.observers.get(text) ?? []
    return observer?.options()
  }

  /** Fetches those keys that a screen shows. */
  private async refetch(texts: string[]): Promise<void> {
    const observed = texts.filter((text) => this.observers.has(text))
    await Promise.allSettled(
      observed.map(async (text) => {
        const running = this.inflight.get(text)
        // What it brings may be from before the change, so the key is fetched once more after it.
        if (running) await running.result.catch(throwCancellation)
        const options = this.observedOptions(text)
        if (options) await this.fetch(options)
      }),
    )
  }

  private forget(texts: string[]): void {
    for (const text of texts) {
      this.setState(text, () => INITIAL_STATE)
      if (!this.observers.has(text)) this.keys.delete(text)
    }
  }
}
