/** What a browser lets outlast a page, in the bodies of all requests that are under way together. */
const KEPT_BYTES = 64 * 1024

/** Requests that arrive though the page closes meanwhile. One that is too large for that is sent like any other. */
export function keptFetch(send: typeof fetch) {
  let underWay = 0
  return async (url: string, init: RequestInit): Promise<Response> => {
    const size = typeof init.body === 'string' ? new Blob([init.body]).size : init.body ? Infinity : 0
    if (underWay + size > KEPT_BYTES) return send(url, init)
    underWay += size
    try {
      return await send(url, { ...init, keepalive: true })
    } finally {
      underWay -= size
    }
  }
}
