import { Context, Effect, Layer, PubSub, Stream } from 'effect'
import type { ApiError } from './errors'

/**
 * What a failed request says about the account or the workspace as a whole. `sessionId` names the stored
 * account whose token the request carried, null when that account is stored no more.
 */
export type AuthEvent =
  | { readonly _tag: 'SessionInvalid'; readonly message: string; readonly sessionId: string | null }
  | { readonly _tag: 'AccountDeactivated'; readonly message: string; readonly sessionId: string | null }
  | { readonly _tag: 'WorkspaceRestricted'; readonly message: string; readonly companyId: string | null }

export function authEventForError(error: ApiError, sessionId: string | null): AuthEvent | undefined {
  const { message } = error
  if (error._tag === 'Unauthorized') {
    return error.notProvisioned ? { _tag: 'SessionInvalid', message, sessionId } : undefined
  }
  if (error._tag !== 'Forbidden' || error.reason === 'Other') return undefined
  return error.reason === 'WorkspaceRestricted'
    ? { _tag: error.reason, message, companyId: error.companyId }
    : { _tag: error.reason, message, sessionId }
}

/** Tells the account provider what requests find out. Publishing never fails and never waits. */
export class AuthEvents extends Context.Service<
  AuthEvents,
  {
    readonly publish: (event: AuthEvent) => Effect.Effect<void>
    readonly publishFor: (error: ApiError, sessionId: string | null) => Effect.Effect<void>
    /** Every event published after the subscription began, in order. */
    readonly stream: Stream.Stream<AuthEvent>
  }
>()('orvel/AuthEvents') {
  static readonly layer = Layer.effect(
    AuthEvents,
    Effect.map(PubSub.unbounded<AuthEvent>(), (hub) => {
      // A subscriber runs at once and may cancel requests. The one that found out has to end first.
      const publish = (event: AuthEvent) =>
        Effect.sync(() => queueMicrotask(() => PubSub.publishUnsafe(hub, event)))
      return AuthEvents.of({
        publish,
        publishFor: (error, sessionId) => {
          const event = authEventForError(error, sessionId)
          return event ? publish(event) : Effect.void
        },
        stream: Stream.fromPubSub(hub),
      })
    }),
  )
}
