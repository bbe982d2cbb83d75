import { Context, Data, type Effect } from 'effect'
import type { ApiRequest } from './request'

/** The account has to sign in again. `sessionId` is null when no stored account had the token. */
export class RefreshRejected extends Data.TaggedError('RefreshRejected')<{
  readonly message: string
  readonly sessionId: string | null
}> {}

/** The refresh could not be carried out; the tokens are as they were. */
export class RefreshUnavailable extends Data.TaggedError('RefreshUnavailable')<{ readonly cause: unknown }> {}

export interface RefreshedToken {
  /** The account's token to use now. */
  readonly token: string
  readonly previousToken: string
}

/** Sends a request for the refresh; it goes on when the request that asked for the refresh is cancelled. */
export type Post = (request: ApiRequest) => Promise<unknown>

/** What the API client asks of the stored accounts about the tokens that it sends. */
export class SessionTokens extends Context.Service<
  SessionTokens,
  {
    /** The stored account that a token belongs to. */
    readonly sessionOf: (token: string) => string | null
    /** Answers with a token of the same account. */
    readonly refresh: (
      refusedToken: string,
      post: Post,
    ) => Effect.Effect<RefreshedToken, RefreshRejected | RefreshUnavailable>
  }
>()('orvel/SessionTokens') {}
