import { Context, Deferred, Effect, Layer } from 'effect'
import { Atom, type AtomRegistry } from 'effect/reactivity'
import { atomRegistry } from '../atom-registry'

/** The workspace whose data the page shows; null before the account provider has picked one. */
export const activeCompanyId = Atom.make<string | null>(null).pipe(
  Atom.keepAlive,
  Atom.withLabel('activeCompanyId'),
)

interface ActiveWorkspace {
  readonly currentId: () => string | null
  readonly setActiveUnsafe: (id: string | null) => void
  /** Cancels everything that runs under `scoped`; what starts afterwards is not touched. */
  readonly interruptInFlightUnsafe: () => void
  /** Runs a task that only makes sense for the present account and workspace. */
  readonly scoped: <A, E, R>(task: Effect.Effect<A, E, R>) => Effect.Effect<A, E, R>
}

export function makeWorkspace(registry: AtomRegistry.AtomRegistry): ActiveWorkspace {
  let generation = Deferred.makeUnsafe<never>()
  return {
    currentId: () => registry.get(activeCompanyId),
    setActiveUnsafe: (id) => registry.set(activeCompanyId, id),
    interruptInFlightUnsafe: () => {
      const ended = generation
      generation = Deferred.makeUnsafe()
      Deferred.doneUnsafe(ended, Effect.interrupt)
    },
    scoped: (task) => Effect.suspend(() => Effect.raceFirst(task, Deferred.await(generation))),
  }
}

const pageWorkspace = makeWorkspace(atomRegistry)

export class Workspace extends Context.Service<Workspace, ActiveWorkspace>()('orvel/Workspace') {
  static readonly layer = Layer.succeed(Workspace, pageWorkspace)
}

export const setActiveWorkspaceId = pageWorkspace.setActiveUnsafe
export const interruptInFlightRequests = pageWorkspace.interruptInFlightUnsafe
