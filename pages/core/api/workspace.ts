import { Context, Deferred, Effect, Layer } from 'effect'
import { authState } from '../accounts/auth-state'

interface ActiveWorkspace {
  /** The workspace whose data the page shows; null before the account provider has picked one. */
  readonly currentId: () => string | null
  /** Cancels everything that runs under `scoped`; what starts afterwards is not touched. */
  readonly interruptInFlightUnsafe: () => void
  /** Runs a task that only makes sense for the present account and workspace. */
  readonly scoped: <A, E, R>(task: Effect.Effect<A, E, R>) => Effect.Effect<A, E, R>
}

export function makeWorkspace(currentId: () => string | null): ActiveWorkspace {
  let generation = Deferred.makeUnsafe<never>()
  return {
    currentId,
    interruptInFlightUnsafe: () => {
      const ended = generation
      generation = Deferred.makeUnsafe()
      Deferred.doneUnsafe(ended, Effect.interrupt)
    },
    scoped: (task) => Effect.suspend(() => Effect.raceFirst(task, Deferred.await(generation))),
  }
}

const pageWorkspace = makeWorkspace(() => authState.getState().activeWorkspaceId)

export class Workspace extends Context.Service<Workspace, ActiveWorkspace>()('orvel/Workspace') {
  static readonly layer = Layer.succeed(Workspace, pageWorkspace)
}

export const interruptInFlightRequests = pageWorkspace.interruptInFlightUnsafe
