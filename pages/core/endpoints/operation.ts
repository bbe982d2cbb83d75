/** What the endpoint tables are written with: one line an operation, its path built from encoded segments. */
import { errorFromStatus } from '../api/errors'
import { apiFetch, apiFetchPublic } from '../api/fetch'
import { isDesktopApp } from '../desktop/bridge'
import { isRecord, recordsOf } from '../json-record'

/** A path below the API base. Built when the request is made, so that a refused id rejects its promise. */
export type Path = () => string

const notFound = (path: string): Error =>
  errorFromStatus(404, 'Nothing was found under this address.', path, null)

/** What a URL would resolve away is refused like a record that doesn't exist. */
const segment = (text: string, path: string): string => {
  if (text === '' || text === '.' || text === '..') throw notFound(path)
  return encodeURIComponent(text)
}

/**
 * Ids come from links that anyone can send, and from agents. One with a character that separates the parts of an
 * address is none: somewhere behind, it may be decoded and lead elsewhere.
 */
const idSegment = (id: string | number, path: string): string => {
  const text = String(id)
  if (/[/\\?#%]/.test(text)) throw notFound(path)
  return segment(text, path)
}

/** Names, keys and tokens that aren't the backend's own ids. They may hold any character. */
class FreeText {
  constructor(readonly text: string) {}
}

export const free = (text: string | number): FreeText => new FreeText(String(text))

/** at`/threads/${id}/fork`, at`/slack/link/${free(token)}` */
export const at =
  (parts: TemplateStringsArray, ...values: (string | number | FreeText)[]): Path =>
  () =>
    parts.reduce((path, part, index) => {
      const value = values[index - 1]!
      return path + (value instanceof FreeText ? segment(value.text, path) : idSegment(value, path)) + part
    })

/** The folder's path with the names of a stored file below it, each one a segment of its own. */
export const below =
  (folder: Path, names: string[]): Path =>
  () => {
    const path = folder()
    if (names.every((name) => name === '')) throw notFound(path)
    return [path, ...names.map((name) => name && segment(name, path))].join('/')
  }

/** What is told of a record by a backend that leaves out its empty lists, or calls them null. */
export type Sparse<Told> = { [Member in keyof Told]?: Told[Member] | null }

/** A list that some services answer bare, and others below a member beside facts about it. */
export const listBelow =
  <Member extends string>(member: Member) =>
  <Row>(answer: Sparse<Record<Member, Row[]>> | Row[] | null): Record<Member, Row[]> => {
    const told = isRecord(answer) ? answer : { [member]: answer }
    return { ...told, [member]: recordsOf(told[member] as Row[] | null) } as Record<Member, Row[]>
  }

export const listed = async <Row>(answer: Promise<Row[] | null | undefined>): Promise<Row[]> =>
  recordsOf(await answer)

type QueryValue = string | number | undefined | null

/** "?name=value", percent-encoded; a value that is missing is left out, an empty text is not. */
export const query = (values: Record<string, QueryValue>): string => {
  const pairs = Object.entries(values).filter(([, value]) => value !== undefined && value !== null)
  return pairs.length
    ? `?${pairs.map(([name, value]) => `${name}=${encodeURIComponent(value!)}`).join('&')}`
    : ''
}

/** The same in the encoding of forms (a space is "+"), without empty texts. */
export const form = (values: Record<string, QueryValue>): string => {
  const pairs = new URLSearchParams()
  for (const [name, value] of Object.entries(values)) {
    if (value !== undefined && value !== null && value !== '') pairs.append(name, String(value))
  }
  return pairs.size ? `?${pairs}` : ''
}

/** A query hands the signal that it is given on to what takes long, so that its request ends with it. */
export interface Abortable {
  signal?: AbortSignal | undefined
}

export interface RequestOptions extends Abortable {
  timeoutMs?: number
  headers?: Record<string, string>
  query?: string
}

type Body = FormData | object | undefined
type Fetch = typeof apiFetch

const send =
  (fetch: Fetch, method: string) =>
  async <Answer = unknown>(
    path: Path,
    body?: Body,
    { query: queryText = '', ...options }: RequestOptions = {},
  ): Promise<Answer> =>
    fetch<Answer>(path() + queryText, {
      ...options,
      method,
      ...(body === undefined ? {} : { body: body instanceof FormData ? body : JSON.stringify(body) }),
    })

const read =
  (fetch: Fetch) =>
  async <Answer = unknown>(path: Path, queryText = '', { signal }: Abortable = {}): Promise<Answer> =>
    fetch<Answer>(path() + queryText, { signal })

export const get = read(apiFetch)
export const post = send(apiFetch, 'POST')
export const put = send(apiFetch, 'PUT')
export const patch = send(apiFetch, 'PATCH')
export const del = send(apiFetch, 'DELETE')

// Without an account: no token goes out, and a refusal never sends a guest to sign-in.
export const publicGet = read(apiFetchPublic)
export const publicPost = send(apiFetchPublic, 'POST')

/** Marks a sign-in that starts on the desktop, so that the browser is sent back through a deep link. */
export const clientMarker = (): string => (isDesktopApp() ? '?client=desktop' : '')

/** A picture, sent as the form's only field. */
export const imageForm = (file: Blob): FormData => {
  const body = new FormData()
  body.append('image', file)
  return body
}
