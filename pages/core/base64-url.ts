import { base64ToBytes } from './file-text'

/** Bytes as text that is safe in addresses: base64url without padding. */
export const bytesToBase64Url = (bytes: Uint8Array): string =>
  btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replaceAll('=', '')

export const base64UrlToBytes = (text: string): Uint8Array<ArrayBuffer> =>
  base64ToBytes(text.replaceAll('-', '+').replaceAll('_', '/'))
