export type Wire = ReturnType<typeof createWire>

/**
 * Plain data and byte buffers as text. It runs in the host and, taken as text, in every page: so it names
 * nothing outside itself.
 */
export function createWire() {
  const isRecord = (value: unknown): value is Record<string, unknown> =>
    typeof value === 'object' && value !== null && !Array.isArray(value)

  function toBase64(bytes: Uint8Array) {
    let text = ''
    for (let start = 0; start < bytes.length; start += 0x2000)
      text += String.fromCharCode(...bytes.subarray(start, start + 0x2000))
    return btoa(text)
  }

  function fromBase64(base64: string) {
    const text = atob(base64)
    const bytes = new Uint8Array(text.length)
    for (let index = 0; index < text.length; index++) bytes[index] = text.charCodeAt(index)
    return bytes
  }

  function replace(this: unknown, name: string, json: unknown) {
    // A buffer may have turned itself into a record already, so it is read from where it came.
    const value = (this as Record<string, unknown>)[name]
    if (value === undefined) return { $undefined: true }
    if (value instanceof ArrayBuffer) return { $bytes: toBase64(new Uint8Array(value)) }
    if (ArrayBuffer.isView(value))
      return { $bytes: toBase64(new Uint8Array(value.buffer, value.byteOffset, value.byteLength)) }
    const looksMarked = isRecord(json) && Object.keys(json).some((key) => key.startsWith('$'))
    return looksMarked ? { $record: Object.entries(json) } : json
  }

  function revive(_: string, value: unknown) {
    if (!isRecord(value)) return value
    if (typeof value.$bytes === 'string') return fromBase64(value.$bytes)
    if (Array.isArray(value.$record)) return Object.fromEntries(value.$record)
    return value.$undefined ? undefined : value
  }

  return {
    encode: (value: unknown): string => JSON.stringify(value, replace),
    decode: (text: string): unknown => (text.includes('"$') ? JSON.parse(text, revive) : JSON.parse(text)),
  }
}
