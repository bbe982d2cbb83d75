import type { Duration } from 'effect'
import type { StandardSchemaV1 } from 'effect/StandardSchema'
import { withFewMarks } from '../json-record'
import { timezoneHeaders } from '../time-zone'

export const COMPANY_ID_HEADER = 'X-Orvel-Company-Id'

export interface ApiRequest<Data = unknown> {
  /** Below `/api`, with its query. */
  readonly path: string
  /** In upper case; GET by default. */
  readonly method?: string | undefined
  /** Merged over the automatic headers. */
  readonly headers?: Readonly<Record<string, string>> | undefined
  readonly body?: string | FormData | Blob | undefined
  /** Sent as JSON when there is no `body`. */
  readonly json?: unknown
  /** Another account's token in place of the active one's. */
  readonly token?: string | undefined
  /**
   * The workspace that the request is for. Absent: the active one, and a switch of account or workspace
   * cancels the request. Null: none.
   */
  readonly companyId?: string | null | undefined
  /** False: sent without an account, so nothing is refreshed and no auth event follows. */
  readonly auth?: boolean | undefined
  /** Whether to repeat it after a passing failure; by default only what changes nothing is repeated. */
  readonly retry?: boolean | undefined
  /** The bound of each attempt: 30 s, or 300 s where files travel. */
  readonly timeout?: Duration.Input | undefined
  readonly response?: 'json' | 'text' | 'blob' | undefined
  /** Whether it arrives though the page closes meanwhile, as far as the platform allows. */
  readonly keepalive?: boolean | undefined
  /** The expected shape of the data. */
  readonly schema?: StandardSchemaV1<unknown, Data> | undefined
}

export interface ApiAnswer<Data> {
  readonly data: Data
  readonly status: number
  readonly headers: Headers
}

export const methodOf = (request: ApiRequest): string => request.method ?? 'GET'

/** The path as it may leave the application: links and invitations hold tokens that open what they lead to. */
export const reportedPath = ({ path }: ApiRequest): string =>
  path.replace(/\?.*/s, '').replace(/(?<=\/(link|canvas-shares)\/)[^/]+/, '…')

export const isRepeatable = (request: ApiRequest): boolean =>
  request.retry ?? ['GET', 'HEAD'].includes(methodOf(request))

export const timeoutOf = ({ timeout, body, response }: ApiRequest): Duration.Input =>
  timeout ??
  (body instanceof FormData || body instanceof Blob || response === 'blob' ? '300 seconds' : '30 seconds')

/** What goes over the wire. `token` is undefined for a request without an account. */
export function toRequestInit(
  request: ApiRequest,
  token: string | undefined,
  companyId: string | null,
): RequestInit {
  const { body, json, response = 'json' } = request
  const headers = new Headers(token === undefined ? {} : timezoneHeaders())
  if (response === 'json' && !(body instanceof FormData)) headers.set('Content-Type', 'application/json')
  for (const [name, value] of Object.entries(request.headers ?? {})) headers.set(name, value)
  if (token !== undefined) {
    headers.set('Authorization', `Bearer ${token}`)
    if (companyId) headers.set(COMPANY_ID_HEADER, companyId)
  }
  if (body instanceof Blob && body.type) headers.set('Content-Type', body.type)
  if (body === undefined && json !== undefined) headers.set('Content-Type', 'application/json')
  return {
    method: methodOf(request),
    headers,
    // Files may be big, and wanted again. What people wrote must not outlast their sign-out in the browser's cache.
    cache: response === 'blob' ? 'default' : 'no-store',
    body: body ?? (json === undefined ? null : JSON.stringify(json)),
  }
}

/** The data of a good answer. Throws when it cannot be read or is not what was asked for. */
export async function readAnswer(response: Response, mode: ApiRequest['response']): Promise<unknown> {
  switch (mode) {
    case 'blob': {
      const type = response.headers.get('Content-Type') ?? 'application/octet-stream'
      return new Blob([await response.arrayBuffer()], { type })
    }
    case 'text':
      return response.text()
    default: {
      const text = response.status === 204 ? '' : await response.text()
      return text === '' ? null : JSON.parse(withFewMarks(text))
    }
  }
}
