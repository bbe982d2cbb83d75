/** The page's end of the canvas protocol. */
import { isRecord } from '@/core/json-record'
import { lookUp } from '@/core/look-up'
import { messageOf } from '@/core/message-of'
import { type CanvasRequests, CanvasRpcError, type HostNews } from './canvas-protocol'

/** The parameters are whatever the canvas sent. */
type CanvasHandlers = {
  [Method in keyof CanvasRequests]: (params: unknown) => Promise<CanvasRequests[Method]['result']>
}

interface RpcHostOptions {
  /** The frame's window, asked anew for each message. */
  getSource: () => Window | null | undefined
  /**
   * A method without a handler is answered with "invalid_request", just like one that the protocol
   * doesn't have.
   */
  handlers: Partial<CanvasHandlers>
  onNotification?: (method: string, params: unknown) => void
}

export interface CanvasRpcHost {
  notify: <Method extends keyof HostNews>(method: Method, params: HostNews[Method]) => void
  dispose: () => void
}

/**
 * A CanvasRpcError keeps its code, message and data. Anything else becomes "host_error", with a
 * general sentence in reserve for errors whose message isn't fit to show, such as a gateway's HTML
 * page.
 */
const failureOf = (thrown: unknown) => {
  if (!(thrown instanceof CanvasRpcError)) {
    const unexplained = thrown instanceof Error ? 'The workspace did not answer' : String(thrown)
    return { code: 'host_error', message: messageOf(thrown, unexplained) }
  }
  const { code, message, data } = thrown
  return { code, message, ...(data !== undefined && { data }) }
}

/** Answers the frame's window alone: its origin says nothing, as a canvas has none. */
export function createCanvasRpcHost({ getSource, handlers, onNotification }: RpcHostOptions): CanvasRpcHost {
  // With the frame gone there is no window, and the message is dropped without an error.
  const send = (message: object) => getSource()?.postMessage({ jsonrpc: '2.0', ...message }, '*')

  const answer = async (id: number, method: string, params: unknown) => {
    try {
      // The name comes from the canvas, so one that objects inherit, such as "toString", has to
      // come out as unknown too.
      const handle = lookUp<((params: unknown) => Promise<unknown>) | undefined>(handlers, method)
      if (!handle) throw new CanvasRpcError('invalid_request', `Unknown method ${method}`)
      // A handler that gives undefined is answered with null. Sending stands inside the try, so a
      // result that can't be cloned for the other window is answered as a failure.
      send({ id, result: (await handle(params)) ?? null })
    } catch (thrown) {
      send({ id, error: failureOf(thrown) })
    }
  }

  const receive = ({ source, data }: MessageEvent<unknown>) => {
    // Without the first check, a message that has no source would match while the frame has no
    // window, as null equals null.
    if (!source || source !== getSource()) return
    if (!isRecord(data) || data.jsonrpc !== '2.0' || typeof data.method !== 'string') return
    // Requests aren't queued: a quick one may be answered before an earlier slow one, and the id
    // tells the canvas which is which.
    if (typeof data.id === 'number') void answer(data.id, data.method, data.params)
    else onNotification?.(data.method, data.params)
  }

  window.addEventListener('message', receive)
  return {
    notify: (method, params) => send({ method, params }),
    dispose: () => window.removeEventListener('message', receive),
  }
}
