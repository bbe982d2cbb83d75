import { Cause, Context, Effect, Layer } from 'effect'
import { deployment } from '../config'

type Extra = Record<string, unknown>

/** Goes to the operator, when the deployment names a collector. Its client is loaded with the first error. */
function report(error: unknown, extra: Extra): void {
  if (!deployment.errorReportsDsn) return
  import('../error-client').then(
    ({ sendFailure }) => sendFailure(error, extra),
    (failure: unknown) => console.warn('The error could not be reported', failure),
  )
}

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
        report(Cause.squash(cause), { ...extra, cause: Cause.pretty(cause) })
      }),
    reportError: (error, extra) => Effect.sync(() => report(error, extra)),
  })
}
