/*
 * Wraps `reportFailure` as an Effect service, so that a report goes out when the effect runs, not
 * when it is built.
 */
import { Cause, Context, Effect, Layer } from 'effect'
import { reportFailure } from '../error-reports'

type Extra = Record<string, unknown>

export class Telemetry extends Context.Service<
  Telemetry,
  {
    /** Reports the main error of a cause, unless it is nothing but an interruption. */
    readonly reportCause: (cause: Cause.Cause<unknown>, extra: Extra) => Effect.Effect<void>
    readonly reportError: (error: unknown, extra: Extra) => Effect.Effect<void>
  }
>()('orvel/Telemetry') {
  static readonly layer = Layer.succeed(Telemetry, {
    reportCause: (cause, extra) =>
      Effect.sync(() => {
        if (Cause.hasInterruptsOnly(cause)) return
        // `cause` comes last, so it replaces an entry of that name in `extra`.
        reportFailure(Cause.squash(cause), { ...extra, cause: Cause.pretty(cause) })
      }),
    reportError: (error, extra) => Effect.sync(() => reportFailure(error, extra)),
  })
}
