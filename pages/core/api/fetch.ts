import { Cause, Effect, Exit } from 'effect'
import { type PageServices, pageRuntime } from '../page-runtime'
import { ApiClient } from './client'
import { abortError, type ApiError, NoAuthToken } from './errors'
import { type ApiAnswer, type ApiRequest, COMPANY_ID_HEADER } from './request'
import { presentPlace } from './request-place'

/**
 * Runs a task on the page's services. Rejects with the typed failure itself, or with an abort error when the
 * task was cancelled.
 */
export async function runApi<A, E>(
  task: Effect.Effect<A, E, PageServices>,
  signal?: AbortSignal,
): Promise<A> {
  const exit = await pageRuntime.runPromiseExit(task, { signal })
  if (Exit.isSuccess(exit)) return exit.value
  throw Cause.hasInterruptsOnly(exit.cause) ? abortError() : Cause.squash(exit.cause)
}

/** Sends the request for the place that is present when it is asked for; see `sendFrom`. */
function answerTo<Data>(request: ApiRequest<Data>): Effect.Effect<ApiAnswer<Data>, ApiError, ApiClient> {
  const send = (placed: ApiRequest<Data>) => ApiClient.use((client) => client.requestWithResponse(placed))
  const place = presentPlace()
  if (!place) return send(request)
  const { companyId = place.companyId, token, auth } = request
  const placed = { ...request, companyId, keepalive: true }
  if (token !== undefined || auth === false) return send(placed)
  return Effect.tryPromise({ try: place.getToken, catch: () => new NoAuthToken() }).pipe(
    Effect.flatMap((ownToken) => send({ ...placed, token: ownToken })),
  )
}

export const apiRequestWithResponse = <Data>(
  request: ApiRequest<Data>,
  signal?: AbortSignal,
): Promise<ApiAnswer<Data>> => runApi(answerTo(request), signal)

export const apiRequest = async <Data>(request: ApiRequest<Data>, signal?: AbortSignal): Promise<Data> =>
  (await apiRequestWithResponse(request, signal)).data

/** Written like the options of `fetch`. A payload in JSON is passed as text. */
interface ApiFetchInit {
  method?: string
  /** `COMPANY_ID_HEADER` among them names the workspace that the request is for. */
  headers?: HeadersInit
  body?: BodyInit | null
  signal?: AbortSignal | undefined
  timeoutMs?: number
}

/** The data of a call on behalf of the active account; null for an empty answer. */
export const apiFetch = <Data = unknown>(path: string, init: ApiFetchInit = {}): Promise<Data> =>
  apiRequest(toApiRequest<Data>(path, init), init.signal)

/** The same without an account. */
export const apiFetchPublic = <Data = unknown>(path: string, init: ApiFetchInit = {}): Promise<Data> =>
  apiRequest({ ...toApiRequest<Data>(path, init), auth: false }, init.signal)

export async function apiFetchWithResponse<Data = unknown>(
  path: string,
  init: ApiFetchInit = {},
): Promise<{ data: Data; response: { status: number; headers: Headers } }> {
  const { data, ...response } = await apiRequestWithResponse(toApiRequest<Data>(path, init), init.signal)
  return { data, response }
}

export const apiFetchText = (path: string, init: ApiFetchInit = {}): Promise<string> =>
  apiRequest({ ...toApiRequest<string>(path, init), response: 'text' }, init.signal)

export const apiFetchBlob = (path: string, init: ApiFetchInit = {}): Promise<Blob> =>
  apiRequest({ ...toApiRequest<Blob>(path, init), response: 'blob' }, init.signal)

/** Posts files in one form, each under the name "files"; extra fields without a value are left out. */
export function apiUploadFiles<Data = unknown>(
  path: string,
  files: Iterable<File>,
  fields: Readonly<Record<string, string | null | undefined>> = {},
  { signal }: { signal?: AbortSignal | undefined } = {},
): Promise<Data> {
  const body = new FormData()
  for (const file of files) body.append('files', file)
  for (const [name, value] of Object.entries(fields)) if (value) body.append(name, value)
  return apiRequest<Data>({ path, method: 'POST', body }, signal)
}

export function toApiRequest<Data>(path: string, init: ApiFetchInit): ApiRequest<Data> {
  const headers = new Headers(init.headers)
  const companyId = headers.get(COMPANY_ID_HEADER) || undefined
  headers.delete(COMPANY_ID_HEADER)
  const { body } = init
  const isPayload = typeof body === 'string' || body instanceof FormData || body instanceof Blob
  return {
    path,
    method: init.method?.toUpperCase() ?? 'GET',
    headers: Object.fromEntries(headers),
    body: isPayload ? body : undefined,
    companyId,
    timeout: init.timeoutMs,
  }
}
