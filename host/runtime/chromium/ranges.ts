/** A film or a sound would not fit into one answer, so an open range gets this much: the engine asks on. */
const LARGEST_PART = 4 * 1024 * 1024

interface Read {
  status: number
  headers: Headers
  body: Buffer
}

/** Reads the response, or the part of it that a media element asks for. */
export async function readRange(response: Response, range: string | undefined): Promise<Read> {
  const headers = new Headers(response.headers)
  const size = Number(headers.get('Content-Length') ?? Number.NaN)
  const [, first, last] = /^bytes=(\d+)-(\d*)$/.exec(range ?? '') ?? []
  if (!first || response.status !== 200 || Number.isNaN(size))
    return { status: response.status, headers, body: Buffer.from(await response.arrayBuffer()) }

  const start = Number(first)
  if (start >= size) {
    await response.body?.cancel()
    headers.set('Content-Range', `bytes */${size}`)
    headers.delete('Content-Length')
    return { status: 416, headers, body: Buffer.alloc(0) }
  }
  const end = Math.min(last ? Number(last) + 1 : size, size, start + LARGEST_PART)
  headers.set('Content-Range', `bytes ${start}-${end - 1}/${size}`)
  headers.set('Content-Length', String(end - start))
  return { status: 206, headers, body: await readPart(response, start, end) }
}

async function readPart(response: Response, start: number, end: number): Promise<Buffer> {
  const parts: Uint8Array[] = []
  let position = 0
  // Leaving the loop cancels the stream, so nothing past the end is read.
  for await (const chunk of response.body ?? []) {
    parts.push(chunk.subarray(Math.max(0, start - position), Math.max(0, end - position)))
    position += chunk.length
    if (position >= end) break
  }
  return Buffer.concat(parts)
}
