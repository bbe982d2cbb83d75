// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { storeAccountSession } from '../accounts/sessions'
import { NotFound } from './errors'
import {
  apiFetch,
  apiFetchBlob,
  apiFetchText,
  apiFetchWithResponse,
  apiUploadFiles,
  toApiRequest,
} from './fetch'

/**
 * Holds the options of each stubbed `fetch` in order; a test sets `answer` before it sends.
 */
let sent: RequestInit[]
let answer: () => Promise<Response>

beforeEach(() => {
  sent = []
  storeAccountSession({ token: 't', expiresAt: 0, user: { sub: 'ada', email: '', name: '' } })
  vi.stubGlobal('fetch', (_url: string, init: RequestInit) => {
    sent.push(init)
    return answer()
  })
})
afterEach(() => vi.unstubAllGlobals())

it('reads the options of a fetch', () => {
  // The name is in lower case here, yet `Headers` matches it in any case and `toApiRequest` moves
  // it to `companyId`.
  const headers = [
    ['x-orvel-company-id', 'acme'],
    ['x-other', '1'],
  ] as [string, string][]
  const request = toApiRequest('/x', { method: 'patch', headers, body: '{}', timeoutMs: 5 })
  expect(request).toEqual({
    path: '/x',
    method: 'PATCH',
    headers: { 'x-other': '1' },
    body: '{}',
    companyId: 'acme',
    timeout: 5,
  })
  // An empty workspace header counts as absent, not as null, and a body that isn't text, a form or
  // a blob is left out.
  const empty = toApiRequest('/x', {
    headers: { 'X-Orvel-Company-Id': '' },
    body: new URLSearchParams('a=1'),
  })
  // `toEqual` ignores keys that are undefined, so `body`, `companyId` and `timeout` need no
  // mention.
  expect(empty).toEqual({ path: '/x', method: 'GET', headers: {} })
})

it('answers in the form that was asked for', async () => {
  // Makes a new `Response` for each call, because a body can be read only once.
  answer = async () => new Response('{"a":1}', { status: 201, headers: { 'X-Search-Degraded': 'true' } })
  expect(await apiFetch('/x')).toEqual({ a: 1 })
  expect(await apiFetchText('/x')).toBe('{"a":1}')
  const { data, response } = await apiFetchWithResponse('/x')
  expect([data, response.status, response.headers.get('x-search-degraded')]).toEqual([{ a: 1 }, 201, 'true'])

  // Bytes alone set no Content-Type, which leads to the fallback type in `readAnswer`.
  answer = async () => new Response(new Uint8Array([1, 2]))
  const blob = await apiFetchBlob('/x')
  expect([blob.type, blob.size]).toEqual(['application/octet-stream', 2])
})

it('uploads files in one form', async () => {
  answer = async () => new Response('{}')
  const files = ['a', 'b'].map((name) => new File([name], name))
  // Of the fields only `path` has a value, so the empty and the undefined one stay out of the
  // form.
  await apiUploadFiles('/files', files, { path: 'docs', note: '', other: undefined })
  const form = sent[0]?.body as FormData
  expect([...form.keys()]).toEqual(['files', 'files', 'path'])
})

it('rejects with the failure itself, or with an abort error', async () => {
  answer = async () => new Response('{"error":"No such thread."}', { status: 404 })
  await expect(apiFetch('/x')).rejects.toBeInstanceOf(NotFound)

  // Never settles, so that only the abort can end the request.
  answer = () => new Promise(() => {})
  const leaving = new AbortController()
  const aborted = apiFetch('/x', { signal: leaving.signal })
  // Aborts in a later task, to let the request go out first.
  setTimeout(() => leaving.abort())
  await expect(aborted).rejects.toMatchObject({ name: 'AbortError', message: 'Request aborted' })
  // This is the attempt's own signal, not that of `leaving`; it aborts when the interrupted
  // attempt closes its scope.
  expect(sent.at(-1)?.signal?.aborted).toBe(true)
})
