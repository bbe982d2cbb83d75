/** When the network changes or the machine sleeps, a connection can die without a word. */
const LONGEST_SILENCE_MS = 60_000

/** Fails once the server has been silent for too long, also in the middle of its answer. */
export async function fetchWhileHeard(url: string, request: RequestInit): Promise<Response> {
  const silence = new AbortController()
  const giveUp = () => silence.abort(new Error('The server no longer answers'))
  const timer = setTimeout(giveUp, LONGEST_SILENCE_MS).unref()
  const response = await fetch(url, { ...request, signal: silence.signal })
  const heard = new TransformStream<Uint8Array, Uint8Array>({
    transform(part, next) {
      timer.refresh()
      next.enqueue(part)
    },
    flush: () => clearTimeout(timer),
  })
  return new Response(response.body?.pipeThrough(heard), response)
}
