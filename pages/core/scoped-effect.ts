import { Cause, Effect, type Scope } from 'effect'
import { type DependencyList, useEffect } from 'react'
import { type PageServices, pageRuntime } from './page-runtime'

/**
 * Runs an effect for as long as the screen stands and its dependencies are the same. Its scope closes with it, so
 * it may hold on to things.
 */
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
    // oxlint-disable-next-line react/exhaustive-deps -- the caller names them, as for `useEffect`
  }, dependencies)
}
