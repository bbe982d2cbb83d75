import { Context, Effect, Layer } from 'effect'
import { getPageAccessToken } from '../accounts/auth-state'
import { NoAuthToken } from './errors'

/** The access token of the account that the page shows; never an empty one. */
export class AuthToken extends Context.Service<
  AuthToken,
  { readonly get: Effect.Effect<string, NoAuthToken> }
>()('orvel/AuthToken') {
  static readonly layer = Layer.succeed(AuthToken, {
    get: Effect.tryPromise({ try: getPageAccessToken, catch: () => new NoAuthToken() }).pipe(
      Effect.filterOrFail(Boolean, () => new NoAuthToken()),
    ),
  })
}
