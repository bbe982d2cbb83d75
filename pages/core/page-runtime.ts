import { Layer, ManagedRuntime } from 'effect'
import { AtomRegistry, Reactivity } from 'effect/reactivity'
import { SessionTokensLive } from './accounts/refresh'
import { AuthEvents } from './api/auth-events'
import { AuthToken } from './api/auth-token'
import { ApiClient } from './api/client'
import { Telemetry } from './api/telemetry'
import { Workspace } from './api/workspace'
import { atomRegistry } from './atom-registry'
import { RealtimeSocketLive } from './realtime/realtime-socket'

const shared = Layer.mergeAll(
  AuthEvents.layer,
  AuthToken.layer,
  SessionTokensLive,
  Telemetry.layer,
  Workspace.layer,
  Reactivity.layer,
  Layer.succeed(AtomRegistry.AtomRegistry, atomRegistry),
)

/** The services of this page, each built once, with the first task that runs. */
export const pageRuntime = ManagedRuntime.make(
  RealtimeSocketLive.pipe(Layer.provideMerge(ApiClient.layer), Layer.provideMerge(shared)),
)

/** What a task may ask for when it runs on `pageRuntime`. */
export type PageServices = ManagedRuntime.ManagedRuntime.Services<typeof pageRuntime>
