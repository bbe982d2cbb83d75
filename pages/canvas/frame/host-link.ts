/** The canvas's end of the protocol. */
import type { CanvasReports, CanvasRequests, HostNews } from '../protocol/canvas-protocol'

export interface HostLink {
  request: <Method extends keyof CanvasRequests>(
    method: Method,
    params: CanvasRequests[Method]['params'],
  ) => Promise<CanvasRequests[Method]['result']>
  tell: <Method extends keyof CanvasReports>(method: Method, params: CanvasReports[Method]) => void
  on: <Method extends keyof HostNews>(method: Method, listener: (news: HostNews[Method]) => void) => void
}

/**
 * Covers both kinds of message that the page sends: news has a method, an answer has an id with a
 * result or an error.
 */
interface HostMessage {
  jsonrpc?: string
  id?: number
  method?: string
  params?: unknown
  result?: unknown
  error?: { code: string; message: string; data?: unknown }
}

export function connectToHost(): HostLink {
  const page = parent
  const waiting = new Map<number, { resolve: (result: never) => void; reject: (error: Error) => void }>()
  const listeners = new Map<string, ((news: never) => void)[]>()
  const send = (message: object) => page.postMessage({ jsonrpc: '2.0', ...message }, '*')
  // The first request gets 1, so 0 is never in use and can stand for a message without an id.
  let lastId = 0

  addEventListener('message', ({ source, data }: MessageEvent<HostMessage | null>) => {
    // Other windows, and the canvas itself, can post messages here too; only those of the page in
    // this protocol count.
    if (source !== page || data?.jsonrpc !== '2.0') return
    if (data.method !== undefined)
      for (const listener of listeners.get(data.method) ?? []) listener(data.params as never)
    // News without an id looks up 0, finds nothing and ends here, as does a second answer to the
    // same request.
    const request = waiting.get(data.id ?? 0)
    if (!request) return
    waiting.delete(data.id!)
    const { error, result } = data
    // Copies the code and any data onto the Error, so that a caller can tell failures apart by
    // `code`.
    if (error) request.reject(Object.assign(new Error(error.message), error))
    else request.resolve(result as never)
  })

  return {
    request: (method, params) =>
      new Promise((resolve, reject) => {
        lastId += 1
        // Sending comes before the entry in `waiting`: if it throws, the promise is rejected and
        // no entry stays behind for an answer that can't come.
        send({ id: lastId, method, params }) // fails at once when the parameters can't be sent
        waiting.set(lastId, { resolve, reject })
      }),
    tell: (method, params) => send({ method, params }),
    on: (method, listener) => {
      // A new array is stored each time, so a listener added while news is being handed out hears
      // only the next.
      listeners.set(method, [...(listeners.get(method) ?? []), listener])
    },
  }
}
