import type * as Reports from '@sentry/react'
import { Cause, Context, Effect, Layer } from 'effect'
import { deployment } from '../config'

type Extra = Readonly<Record<string, unknown>>

/** The client of the error-report service, fetched with the first report and only where one is configured. */
let client: Promise<typeof Reports> | undefined

const loadClient = () =>
  (client ??= import('@sentry/react').then((library) => {
    library.init({ dsn: deployment.errorReportsDsn })
    return library
  }))

/** Reports a failure that no screen can explain. Does nothing unless the deployment has a report service. */
export function reportError(error: unknown, extra: Extra = {}): void {
  if (!deployment.errorReportsDsn) return
  void loadClient().then(
    (library) => library.captureException(error, { extra }),
    // Offline, most likely: a report must never become a failure of its own.
    () => (client = undefined),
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
        reportError(Cause.squash(cause), { ...extra, cause: Cause.pretty(cause) })
      }),
    reportError: (error, extra) => Effect.sync(() => reportError(error, extra)),
  })
}
