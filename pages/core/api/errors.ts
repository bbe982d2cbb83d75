import { Data } from 'effect'
import { isFilledText, isRecord } from '../json-record'

/** What every failure that came as an answer tells. */
interface Answered {
  readonly message: string
  readonly status: number
  /** The parsed JSON object of the answer. */
  readonly body: Record<string, unknown> | null
  /** The request's path, without the base. */
  readonly path: string
}

export class Unauthorized extends Data.TaggedError('Unauthorized')<
  Answered & { readonly notProvisioned: boolean }
> {}

type ForbiddenReason = 'AccountDeactivated' | 'WorkspaceRestricted' | 'Other'

export class Forbidden extends Data.TaggedError('Forbidden')<
  Answered & { readonly reason: ForbiddenReason; readonly companyId: string | null }
> {}

export class NotFound extends Data.TaggedError('NotFound')<Answered> {}
export class Conflict extends Data.TaggedError('Conflict')<Answered> {}
export class ClientError extends Data.TaggedError('ClientError')<Answered> {}
export class ServerError extends Data.TaggedError('ServerError')<Answered> {}

export class Timeout extends Data.TaggedError('Timeout')<{ readonly path: string }> {
  override readonly message = 'The request timed out.'
}

export class NetworkError extends Data.TaggedError('NetworkError')<{
  readonly path: string
  readonly cause: unknown
}> {
  override readonly message = 'Network error — check your connection and try again.'
}

export class DecodeError extends Data.TaggedError('DecodeError')<{
  readonly message: string
  readonly path: string
  readonly cause: unknown
}> {}

export class NoAuthToken extends Data.TaggedError('NoAuthToken') {
  override readonly message = 'No authentication token found. Please log in again.'
}

type AnsweredError = Unauthorized | Forbidden | NotFound | Conflict | ClientError | ServerError
export type ApiError = AnsweredError | Timeout | NetworkError | DecodeError | NoAuthToken

const LONGEST_PLAIN_MESSAGE = 200

/** The text for the user and the record that a failed answer carries. */
function parseErrorBody(status: number, text: string): Pick<Answered, 'message' | 'body'> {
  const unexplained = { message: `HTTP ${status}`, body: null }
  if (text === '') return unexplained
  let body: unknown
  try {
    body = JSON.parse(text)
  } catch {
    const isLong = text.length > LONGEST_PLAIN_MESSAGE
    return { message: isLong ? `${text.slice(0, LONGEST_PLAIN_MESSAGE)}…` : text, body: null }
  }
  if (!isRecord(body)) return unexplained
  return { message: [body.error, body.message].find(isFilledText) ?? unexplained.message, body }
}

function forbiddenReason(message: string): ForbiddenReason {
  if (!message.includes('deactivated')) return 'Other'
  return message.includes('from this organization') ? 'WorkspaceRestricted' : 'AccountDeactivated'
}

/** The failure that an answer outside 200 to 299 stands for; `companyId` is what the request carried. */
export function errorFromStatus(
  status: number,
  text: string,
  path: string,
  companyId: string | null,
): AnsweredError {
  const answered: Answered = { status, path, ...parseErrorBody(status, text) }
  const message = answered.message.toLowerCase()
  switch (status) {
    case 401:
      return new Unauthorized({ ...answered, notProvisioned: message.includes('not provisioned') })
    case 403:
      return new Forbidden({ ...answered, reason: forbiddenReason(message), companyId })
    case 404:
      return new NotFound(answered)
    case 409:
      return new Conflict(answered)
    default:
      return status >= 400 && status < 500 ? new ClientError(answered) : new ServerError(answered)
  }
}

/** The HTTP status of anything that was thrown, for screens that branch on 404 or 409. */
export function errorStatus(thrown: unknown): number | undefined {
  const status =
    typeof thrown === 'object' && thrown !== null && 'status' in thrown ? thrown.status : undefined
  return typeof status === 'number' ? status : undefined
}

/** Whether the same may work in a while: the backend hasn't refused it, or only for having been asked too often. */
export function mayPass(thrown: unknown): boolean {
  const status = errorStatus(thrown) ?? 500
  return status === 429 || status >= 500
}

/** Whether the backend knows the identity but no account for it: no new token can help. */
export const isNotProvisionedError = (thrown: unknown): boolean =>
  thrown instanceof Unauthorized && thrown.notProvisioned

/** Whether a request or a task was cancelled: every load takes that as a quiet end. */
export const isAbortError = (thrown: unknown): boolean =>
  thrown instanceof Error && thrown.name === 'AbortError'

export const abortError = (message = 'Request aborted'): DOMException =>
  new DOMException(message, 'AbortError')
