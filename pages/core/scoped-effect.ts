import { Cause, Effect, type Scope } from 'effect'
import { type DependencyList, useEffect } from 'react'
import { type PageServices, pageRuntime } from './page-runtime'

/** Ties a background task to the life of a screen: it starts anew when a dependency changes. */
export function useScopedEffect(
  effect: Effect.Effect<unknown, unknown, PageServices | Scope.Scope>,
  dependencies: DependencyList,
): void {
  useEffect(() => {
    const fiber = pageRuntime.runFork(
      Effect.scoped(effect).pipe(
        Effect.catchCause((cause) =>
          Effect.sync(() => {
            if (!Cause.hasInterruptsOnly(cause)) console.error('useScopedEffect failed', cause)
          }),
        ),
      ),
    )
    return () => fiber.interruptUnsafe()
    // oxlint-disable-next-line react/exhaustive-deps -- the caller names what the task depends on
  }, dependencies)
}
