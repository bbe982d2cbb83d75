/** From an HTTP request to what a call reads, and from its answer back to HTTP. */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { buffer } from 'node:stream/consumers'

import { Refusal, Reply } from './call'
import type { UploadedFile } from './call'

export interface Payload {
  body: Record<string, unknown>
  files: UploadedFile[]
}

export async function readPayload(request: IncomingMessage): Promise<Payload> {
  const bytes = await buffer(request)
  const type = request.headers['content-type'] ?? ''
  if (type.startsWith('multipart/form-data')) return readForm(bytes, type)
  if (bytes.length === 0) return { body: {}, files: [] }
  if (type.startsWith('application/x-www-form-urlencoded'))
    return { body: Object.fromEntries(new URLSearchParams(bytes.toString())), files: [] }
  try {
    const value: unknown = JSON.parse(bytes.toString())
    return { body: value && typeof value === 'object' ? { ...value } : {}, files: [] }
  } catch {
    throw new Refusal(400, 'The request body is not valid JSON.')
  }
}

async function readForm(bytes: Buffer, type: string): Promise<Payload> {
  const payload: Payload = { body: {}, files: [] }
  const form = await new Response(new Uint8Array(bytes), { headers: { 'Content-Type': type } }).formData()
  for (const [field, value] of form) {
    if (typeof value === 'string') payload.body[field] = value
    else {
      const content = new Uint8Array(await value.arrayBuffer())
      payload.files.push({ field, name: value.name, type: value.type, bytes: content })
    }
  }
  return payload
}

/** The pages' origin is foreign to the service, so every answer lets them read it. */
const crossOrigin = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Methods': 'GET, POST, PUT, PATCH, DELETE',
  'Access-Control-Allow-Headers':
    'Authorization, Content-Type, X-Timezone, X-Orvel-Company-Id, X-Step-Up-Token, Novu-API-Version, Novu-Client-Version',
  'Access-Control-Expose-Headers': 'Content-Disposition, X-Search-Degraded',
  'Access-Control-Max-Age': '600',
}

/** Bytes and text go out as they are, anything else as JSON; `undefined` is an answer without content. */
export function writeReply(response: ServerResponse, reply: Reply): void {
  const { body, headers } = reply
  const isRaw = body instanceof Uint8Array || typeof body === 'string'
  const isEmpty = body === undefined
  response.writeHead(isEmpty && reply.status === 200 ? 204 : reply.status, {
    ...crossOrigin,
    ...(isRaw || isEmpty ? {} : { 'Content-Type': 'application/json' }),
    ...headers,
  })
  response.end(isEmpty ? undefined : isRaw ? body : JSON.stringify(body))
}

/** What went wrong, as the pages expect to read it. */
export function failureReply(failure: unknown): Reply {
  if (failure instanceof Refusal)
    return new Reply(failure.status, { error: failure.message, ...failure.fields })
  if (failure instanceof URIError) return new Reply(400, { error: 'The address is not well-formed.' })
  console.error(failure)
  return new Reply(500, { error: failure instanceof Error ? failure.message : String(failure) })
}
