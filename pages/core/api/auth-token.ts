import { Context, Effect, Layer } from 'effect'
import { getAccessToken } from '../accounts/sessions'
import { NoAuthToken } from './errors'

/** The access token of the active account; never an empty one. */
export class AuthToken extends Context.Service<
  AuthToken,
  { readonly get: Effect.Effect<string, NoAuthToken> }
>()('orvel/AuthToken') {
  static readonly layer = Layer.succeed(AuthToken, {
    get: Effect.tryPromise({ try: getAccessToken, catch: () => new NoAuthToken() }).pipe(
      Effect.filterOrFail(Boolean, () => new NoAuthToken()),
    ),
  })
}
