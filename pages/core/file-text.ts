/** Files travel as bytes; this is where they become text and where base64 becomes bytes. */

/** Keeps a byte order mark, so that a text which is saved again has the bytes it came with. */
export const decodeFileText = (bytes: BufferSource): string =>
  new TextDecoder('utf-8', { ignoreBOM: true }).decode(bytes)

export function base64ToBytes(base64: string): Uint8Array<ArrayBuffer> {
  const characters = atob(base64)
  const bytes = new Uint8Array(characters.length)
  for (let index = 0; index < bytes.length; index++) bytes[index] = characters.charCodeAt(index)
  return bytes
}
