/** Whether this browser can hold passkeys. */
export const isWebAuthnSupported = (): boolean =>
  typeof PublicKeyCredential === 'function' && typeof navigator.credentials?.get === 'function'
