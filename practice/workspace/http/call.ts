/**
 * How a call of the workspace service is written down: one line in its resource's table. Paths stand below
 * `/api`; ":name" is one segment, "*name" the rest of the path. A fixed segment outranks a parameter.
 */
import type { World } from '../world'

export interface CallContext {
  readonly world: World
  readonly params: Readonly<Record<string, string>>
  readonly query: URLSearchParams
  readonly headers: Readonly<Record<string, string | undefined>>
  /** The parsed JSON body; an empty record when there is none. */
  readonly body: Readonly<Record<string, unknown>>
  readonly files: readonly UploadedFile[]
  /** The signed-in account's user id; only public calls run without one. */
  readonly userId: string
  /** The workspace that the company header names, of which the account is a member; "" without one. */
  readonly companyId: string
}

/** On whose behalf something is done. */
export type Caller = Pick<CallContext, 'world' | 'companyId' | 'userId'>

export interface UploadedFile {
  field: string
  name: string
  type: string
  bytes: Uint8Array
}

export interface Call {
  readonly method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  readonly path: string
  readonly isPublic: boolean
  /** The JSON answer; `Reply` for anything else. Throws a `Refusal` for what the service refuses. */
  readonly run: (context: CallContext) => unknown
}

/** An answer that is not plain JSON with status 200. */
export class Reply {
  constructor(
    readonly status: number,
    readonly body: unknown = null,
    readonly headers: Record<string, string> = {},
  ) {}
}

export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
    readonly fields: Record<string, unknown> = {},
  ) {
    super(message)
  }
}

/** The value, which has to be there. */
export function found<Value>(value: Value | null | undefined, complaint: string): Value {
  if (value === undefined || value === null) throw new Refusal(404, complaint)
  return value
}

/** The value when it is text, else nothing: bodies and frames hold whatever the page sent. */
export const text = (value: unknown): string => (typeof value === 'string' ? value : '')

/** The one of these that the id names. */
export const withId = <One extends { id: string }>(
  records: readonly One[],
  id: string | undefined,
  kind: string,
): One =>
  found(
    records.find((one) => one.id === id),
    `There is no such ${kind}.`,
  )

/** The text without blanks around it. It has to hold something. */
export function filled(value: unknown, complaint: string): string {
  const words = text(value).trim()
  if (!words) throw new Refusal(400, complaint)
  return words
}

/** The texts of a list, else none. */
export const texts = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((one) => typeof one === 'string') : []

type Method = Call['method']

type Answering<Answer> = (context: CallContext) => Answer | Reply | Promise<Answer | Reply>

/** `get<Topic[]>('/topics', …)` answers with the record that the pages read. */
const call =
  (method: Method, isPublic: boolean) =>
  <Answer = unknown>(path: string, run: Answering<Answer>): Call => ({ method, path, isPublic, run })

export const get = call('GET', false)
export const post = call('POST', false)
export const put = call('PUT', false)
export const patch = call('PATCH', false)
export const del = call('DELETE', false)
export const publicGet = call('GET', true)
export const publicPost = call('POST', true)
export const publicPatch = call('PATCH', true)
