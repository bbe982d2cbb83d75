import { useAtomValue } from '@effect/atom-react'
import { Effect } from 'effect'
import { Atom } from 'effect/reactivity'
import { useEffect } from 'react'
import { useScopedEffect } from './scoped-effect'
import { useLatest } from './use-latest'

/** One ticking time for each interval, whatever the number of its readers. */
const clock = Atom.family((interval: number) =>
  Atom.make((get) => {
    const timer = setInterval(() => get.setSelf(Date.now()), interval)
    get.addFinalizer(() => clearInterval(timer))
    return Date.now()
  }).pipe(Atom.withLabel(`clock:${interval}`)),
)

const idleClock = Atom.make(0).pipe(Atom.withLabel('clock:idle'))

/** The current time in milliseconds, redrawing at each tick; while not enabled, the time of the drawing. */
export function useNow(interval = 1000, enabled = true): number {
  const now = useAtomValue<number>(enabled ? clock(interval) : idleClock)
  // oxlint-disable-next-line react/purity -- a screen that shows no ticking time asks for no more
  return enabled ? now : Date.now()
}

interface IntervalOptions {
  enabled?: boolean
  /** Also calls while the window is hidden. */
  runInBackground?: boolean
  /** Calls at once, and not only after the first interval. */
  immediate?: boolean
}

function useRepeated(
  call: Effect.Effect<unknown>,
  interval: number | null | undefined,
  { enabled = true, runInBackground = false, immediate = false }: IntervalOptions,
): void {
  const period = enabled && interval && interval > 0 ? interval : null
  const loop = Effect.gen(function* () {
    if (period === null) return
    if (immediate) yield* call
    while (true) {
      yield* Effect.sleep(period)
      if (runInBackground || !document.hidden) yield* call
    }
  })
  useScopedEffect(loop, [period, runInBackground, immediate])
}

/** Calls back once, when `reason` has stood for that long; not while there is none. */
export function useTimeout(callback: () => void, delay: number, reason: unknown): void {
  const latest = useLatest(callback)
  useEffect(() => {
    if (!reason) return undefined
    const timer = setTimeout(() => latest()(), delay)
    return () => clearTimeout(timer)
  }, [reason, delay, latest])
}

/** Calls back again and again while the screen stands. A callback that throws ends the repetition. */
export function useInterval(
  callback: () => void,
  interval: number | null | undefined,
  options: IntervalOptions = {},
): void {
  const latest = useLatest(callback)
  useRepeated(
    Effect.sync(() => latest()()),
    interval,
    options,
  )
}

/** The same for a callback that takes its time: the next interval begins when it has ended, well or badly. */
export function useAsyncInterval(
  callback: () => unknown,
  interval: number | null | undefined,
  options: IntervalOptions = {},
): void {
  const latest = useLatest(callback)
  useRepeated(Effect.ignore(Effect.tryPromise(async () => latest()())), interval, options)
}
