import { Effect, Layer } from 'effect'
import { errorStatus, mayPass } from '../api/errors'
import {
  type Post,
  type RefreshedToken,
  RefreshRejected,
  RefreshUnavailable,
  SessionTokens,
} from '../api/session-tokens'
import { isFilledText, isRecord } from '../json-record'
import { withLock } from '../page-locks'
import { wait } from '../wait'
import { awaitReplacement, markReplaced } from './replaced-tokens'
import {
  type AccountSession,
  getCustomAuthSessions,
  removeCustomAuthSessionKeepActive,
  sessionIdForToken,
  updateSessionToken,
} from './sessions'

const ATTEMPTS = 3
const ATTEMPT_LIMIT = '8 seconds'
const FIRST_WAIT = 300

class RefreshRejectedError extends Error {
  override readonly name = 'RefreshRejectedError'
  constructor(
    readonly sessionId: string,
    message = 'Session expired. Please sign in again.',
  ) {
    super(message)
  }
}

/**
 * Trades an account's refresh token for a new pair. All windows queue here, account by account: who comes
 * second with the same old token takes what the first one stored.
 */
async function refreshAccessToken(refusedToken: string, post: Post): Promise<RefreshedToken> {
  const sessionId = sessionIdForToken(getCustomAuthSessions(), refusedToken)
  const stored = () => getCustomAuthSessions().find((session) => session.sessionId === sessionId)
  return withLock(`orvel-auth-refresh:${sessionId}`, async () => {
    await awaitReplacement(() => stored()?.token)
    const session = stored()
    if (!session) throw new RefreshRejectedError(sessionId, 'No session to refresh.')
    if (refusedToken !== session.token) return { token: session.token, previousToken: refusedToken }
    const renewed = await refreshSessionTokens(session, post)
    await markReplaced(session.token)
    return { token: renewed, previousToken: session.token }
  })
}

/**
 * The first answer may have been lost on the way, with the only copy of the next refresh token. The backend forgives
 * a second use of the former one for a short while only, so it must come at once.
 */
async function askForTokens(refreshToken: string, post: Post) {
  for (let attempt = 1; ; attempt++) {
    try {
      const answer = await post({
        path: '/auth/refresh',
        method: 'POST',
        json: { refresh_token: refreshToken },
        auth: false,
        // The backend may have replaced the refresh token already, so a workspace switch must not cancel this.
        companyId: null,
        timeout: ATTEMPT_LIMIT,
      })
      if (isRecord(answer) && isFilledText(answer.token) && isFilledText(answer.refresh_token))
        return { token: answer.token, refreshToken: answer.refresh_token }
      throw new Error('Refresh response was incomplete')
    } catch (error) {
      if (!mayPass(error) || attempt === ATTEMPTS) throw error
      await wait(FIRST_WAIT * 3 ** (attempt - 1))
    }
  }
}

async function refreshSessionTokens(
  { sessionId, refreshToken }: AccountSession,
  post: Post,
): Promise<string> {
  if (!refreshToken) throw new RefreshRejectedError(sessionId, 'No refresh token for this session.')
  const next = await askForTokens(refreshToken, post).catch((error: unknown) => {
    const current = getCustomAuthSessions().find((stored) => stored.sessionId === sessionId)
    // Who has signed in anew meanwhile has another refresh token, which nobody refused.
    if (errorStatus(error) !== 401 || current?.refreshToken !== refreshToken) throw error
    removeCustomAuthSessionKeepActive(sessionId)
    throw new RefreshRejectedError(sessionId)
  })
  updateSessionToken(sessionId, next.token, next.refreshToken)
  return next.token
}

export const SessionTokensLive = Layer.succeed(SessionTokens, {
  sessionOf: (token) => sessionIdForToken(getCustomAuthSessions(), token) || null,
  refresh: (refusedToken, post) =>
    Effect.tryPromise({
      try: () => refreshAccessToken(refusedToken, post),
      catch: (error) =>
        error instanceof RefreshRejectedError
          ? new RefreshRejected({ message: error.message, sessionId: error.sessionId || null })
          : new RefreshUnavailable({ cause: error }),
    }),
})
