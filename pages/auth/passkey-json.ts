/**
 * Passkeys travel as JSON, with bytes as base64url. Browsers that cannot convert them themselves get the same
 * result from here.
 */
import { base64UrlToBytes, bytesToBase64Url } from '@/core/base64-url'

type Descriptor = PublicKeyCredentialDescriptorJSON

/**
 * Converts only the ids and carries the other descriptor fields over. A missing list becomes an
 * empty one, so callers needn't check for it.
 */
const toDescriptors = (list: Descriptor[] = []) =>
  list.map((one) => ({ ...one, id: base64UrlToBytes(one.id) }) as PublicKeyCredentialDescriptor)

/**
 * The browser's API wants bytes for the challenge, the user id and the credential ids. The spread
 * has to come first, or the original strings would overwrite the converted values.
 */
export const creationOptionsFromJSON = (
  options: PublicKeyCredentialCreationOptionsJSON,
): PublicKeyCredentialCreationOptions =>
  ({
    ...options,
    challenge: base64UrlToBytes(options.challenge),
    user: { ...options.user, id: base64UrlToBytes(options.user.id) },
    excludeCredentials: toDescriptors(options.excludeCredentials),
  }) as PublicKeyCredentialCreationOptions

/**
 * An empty `allowCredentials` names no particular credential, which leaves the choice to the
 * passkeys that the authenticator can find for the site.
 */
export const requestOptionsFromJSON = (
  options: PublicKeyCredentialRequestOptionsJSON,
): PublicKeyCredentialRequestOptions =>
  ({
    ...options,
    challenge: base64UrlToBytes(options.challenge),
    allowCredentials: toDescriptors(options.allowCredentials),
  }) as PublicKeyCredentialRequestOptions

const encode = (buffer: ArrayBuffer) => bytesToBase64Url(new Uint8Array(buffer))

/**
 * Builds the part that registration and sign-in share; each caller adds its own response fields,
 * already encoded.
 */
const credentialToJSON = (credential: PublicKeyCredential, response: Record<string, string | null>) => ({
  id: credential.id,
  rawId: encode(credential.rawId),
  type: credential.type,
  response: { clientDataJSON: encode(credential.response.clientDataJSON), ...response },
  clientExtensionResults: credential.getClientExtensionResults(),
})

export function registrationCredentialToJSON(credential: PublicKeyCredential) {
  // The cast holds only for a credential made by `navigator.credentials.create`.
  const { attestationObject } = credential.response as AuthenticatorAttestationResponse
  return credentialToJSON(credential, { attestationObject: encode(attestationObject) })
}

export function assertionCredentialToJSON(credential: PublicKeyCredential) {
  // The cast needs a credential from `navigator.credentials.get`. The user handle may be null
  // there, and then stays null instead of being encoded.
  const { authenticatorData, signature, userHandle } = credential.response as AuthenticatorAssertionResponse
  return credentialToJSON(credential, {
    authenticatorData: encode(authenticatorData),
    signature: encode(signature),
    userHandle: userHandle && encode(userHandle),
  })
}
