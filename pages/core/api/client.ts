/*
 * Turns an `ApiRequest` into exchanges with the backend, and their outcome into data or a typed
 * `ApiError`. A request picks its token, runs a timed attempt, is repeated after passing failures
 * if it may be, and after a 401 can get one more attempt with a renewed token. Only the final
 * failure is judged for a report. The refresh is posted through this same client, by way of
 * `post`.
 */
import { Cause, Context, Effect, Layer, Result, Schedule } from 'effect'
import { ApiConfig } from '../config'
import { AuthEvents } from './auth-events'
import { AuthToken } from './auth-token'
import { type ApiError, DecodeError, errorFromStatus, NetworkError, Timeout, Unauthorized } from './errors'
import { keptFetch } from './kept-fetch'
import {
  type ApiAnswer,
  type ApiRequest,
  isRepeatable,
  methodOf,
  readAnswer,
  reportedPath,
  timeoutOf,
  toRequestInit,
} from './request'
import { type Post, SessionTokens } from './session-tokens'
import { Telemetry } from './telemetry'
import { Workspace } from './workspace'

/** The platform's HTTP client. */
export const HttpFetch = Context.Reference<typeof fetch>('orvel/HttpFetch', {
  // Looks `fetch` up at each call, so a global that is replaced later is the one used; the stub in
  // `fetch.test.ts` relies on that.
  defaultValue: () => (input, init) => globalThis.fetch(input, init),
})

/** Sends the pages' requests to the backend; see `ApiRequest` for what a request may ask for. */
export class ApiClient extends Context.Service<
  ApiClient,
  {
    readonly requestWithResponse: <Data>(
      request: ApiRequest<Data>,
    ) => Effect.Effect<ApiAnswer<Data>, ApiError>
    readonly request: <Data>(request: ApiRequest<Data>) => Effect.Effect<Data, ApiError>
  }
>()('orvel/ApiClient') {
  static readonly layer = Layer.effect(
    ApiClient,
    Effect.gen(function* () {
      const { apiBase, decodeMode } = yield* ApiConfig
      const send = yield* HttpFetch
      const authToken = yield* AuthToken
      const authEvents = yield* AuthEvents
      const sessionTokens = yield* SessionTokens
      const telemetry = yield* Telemetry
      const workspace = yield* Workspace

      // One instance for the whole layer, as the count of bytes under way has to span all kept
      // requests.
      const sendKept = keptFetch(send)

      // `auth: false` wins even over a given `token`.
      const tokenOf = ({ auth, token }: ApiRequest) => {
        if (auth === false) return Effect.succeed(undefined)
        return token === undefined ? authToken.get : Effect.succeed(token)
      }

      /** One exchange with the backend, on behalf of the token's account if there is one. */
      const attempt = (request: ApiRequest, token: string | undefined) =>
        Effect.gen(function* () {
          const { path } = request
          // Null means no workspace and is kept; `??` would replace it with the active one.
          const companyId = request.companyId === undefined ? workspace.currentId() : request.companyId
          // The signal aborts when `Effect.scoped` closes the scope below, so a timeout or a
          // cancellation also ends the fetch and the reading of its body.
          const signal = yield* Effect.abortSignal
          const init = { ...toRequestInit(request, token, companyId), signal }
          const response = yield* Effect.tryPromise({
            try: () => (request.keepalive ? sendKept(apiBase + path, init) : send(apiBase + path, init)),
            catch: (cause) => new NetworkError({ path, cause }),
          })
          if (!response.ok) {
            // A body that breaks off counts as empty, so the status still decides the error: a 502
            // becomes a `ServerError` with "HTTP 502".
            const text = yield* Effect.promise(() => response.text().catch(() => ''))
            const error = errorFromStatus(response.status, text, path, companyId)
            if (token !== undefined) yield* authEvents.publishFor(error, sessionTokens.sessionOf(token))
            return yield* error
          }
          const data = yield* Effect.tryPromise({
            try: () => readAnswer(response, request.response),
            // A text that can't be parsed is the backend's; all else is a line that broke in the middle.
            catch: (cause) =>
              cause instanceof SyntaxError
                ? new DecodeError({ message: 'Could not read the server response', path, cause })
                : new NetworkError({ path, cause }),
          })
          yield* checkShape(request, data)
          return { data, status: response.status, headers: new Headers(response.headers) }
        }).pipe(
          Effect.scoped,
          Effect.timeoutOrElse({
            duration: timeoutOf(request),
            // The bound is for one attempt: a GET that runs into 30 s three times takes 90 s and
            // the waits between.
            orElse: () => Effect.fail(new Timeout({ path: request.path })),
          }),
        )

      // Only judges the data: the validated value is dropped, so defaults or conversions of a
      // schema don't reach the caller.
      const checkShape = Effect.fnUntraced(function* (request: ApiRequest, data: unknown) {
        const { schema, path } = request
        if (!schema) return
        const checked = yield* Effect.promise(async () => schema['~standard'].validate(data))
        if (!checked.issues) return
        const message = `Unexpected response shape from ${path}`
        const error = new DecodeError({ message, path, cause: checked.issues })
        yield* decodeMode === 'strict' ? error : telemetry.reportError(error, { path: reportedPath(request) })
      })

      /** Renews the refused token and repeats the request once, for the same account. */
      const repeatWithNewToken = (request: ApiRequest, refusal: Unauthorized, refusedToken: string) =>
        sessionTokens.refresh(refusedToken, post).pipe(
          Effect.catchTags({
            RefreshUnavailable: () => Effect.fail(refusal),
            RefreshRejected: ({ message, sessionId }) => {
              // Of an account that is signed out already there is nothing to tell.
              if (sessionId === null && request.token !== undefined) return Effect.fail(refusal)
              const { status, path, notProvisioned } = refusal
              const error = new Unauthorized({ message, status, body: null, path, notProvisioned })
              const event = { _tag: 'SessionInvalid', message, sessionId } as const
              return Effect.andThen(authEvents.publish(event), Effect.fail(error))
            },
          }),
          Effect.flatMap(({ token, previousToken }) =>
            previousToken === refusedToken ? attempt(request, token) : Effect.fail(refusal),
          ),
        )

      const exchange = (request: ApiRequest) => {
        // Set anew by each attempt, since a retry asks for the token again and the refresh must
        // name the one that was refused.
        let sentToken: string | undefined
        const answer = Effect.flatMap(tokenOf(request), (token) => {
          sentToken = token
          return attempt(request, token)
        })
        // The 401 is handled outside the retry, so the attempt after a refresh is not repeated,
        // and a second 401 goes to the caller.
        return answer.pipe(
          Effect.retry({
            schedule: repeatWaits,
            times: isRepeatable(request) ? 2 : 0,
            while: isRetryableApiError,
          }),
          Effect.catchTag('Unauthorized', (refusal) =>
            refusal.notProvisioned || sentToken === undefined
              ? Effect.fail(refusal)
              : repeatWithNewToken(request, refusal, sentToken),
          ),
        )
      }

      // `scoped` covers the waits and the refresh too. The cast takes the caller's word for
      // `Data`: only a schema in strict mode enforces it.
      const requestWithResponse = <Data>(request: ApiRequest<Data>) =>
        (request.companyId === undefined ? workspace.scoped(exchange(request)) : exchange(request)).pipe(
          Effect.tapCause((cause) =>
            shouldReportFailure(cause)
              ? telemetry.reportCause(cause, { method: methodOf(request), path: reportedPath(request) })
              : Effect.void,
          ),
        ) as Effect.Effect<ApiAnswer<Data>, ApiError>

      const request = <Data>(request: ApiRequest<Data>) =>
        Effect.map(requestWithResponse(request), ({ data }) => data)

      // `runPromise` starts a fiber of its own, which an interruption of the asking request
      // doesn't reach.
      const post: Post = (refresh) => Effect.runPromise(request(refresh))

      return ApiClient.of({ requestWithResponse, request })
    }),
  )
}

/**
 * Waits of about 300 and then 600 ms, each varied by up to a fifth so that clients don't repeat in
 * step.
 */
const repeatWaits = Schedule.jittered(Schedule.exponential('300 millis'))

/** Whether the same request may succeed a moment later. */
function isRetryableApiError(error: ApiError): boolean {
  switch (error._tag) {
    case 'NetworkError':
    case 'Timeout':
      return true
    case 'ServerError':
      return [502, 503, 504].includes(error.status)
    case 'ClientError':
      return error.status === 429
    default:
      return false
  }
}

/** Failures of the backend and of this code are worth a report; what users and networks do is not. */
function shouldReportFailure(cause: Cause.Cause<ApiError>): boolean {
  if (Cause.hasInterruptsOnly(cause)) return false
  // `findError` succeeds when it finds a typed error. Without one the cause holds a defect, which
  // is reported; a `Timeout` or `NotFound` is not.
  const failure = Cause.findError(cause)
  return Result.isFailure(failure) || ['ServerError', 'DecodeError'].includes(failure.success._tag)
}
