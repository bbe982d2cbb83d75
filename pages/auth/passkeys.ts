/** The two things that the browser's authenticator does: make a passkey, and sign in with one. */
import { isWebAuthnSupported } from '@/core/accounts/web-authn'
import { securityApi } from '@/core/endpoints/account'
import { outdate } from '@/core/query/other-windows'
import { queryKeys } from '@/core/query/query-keys'
import {
  assertionCredentialToJSON,
  creationOptionsFromJSON,
  registrationCredentialToJSON,
  requestOptionsFromJSON,
} from './passkey-json'

const SENTENCES: Partial<Record<string, string>> = {
  NotAllowedError: 'Passkey action was cancelled or timed out. Please try again.',
  InvalidStateError: 'This device already has a passkey for this account.',
  SecurityError: "Passkeys aren't available on this address.",
  NotSupportedError: "Your device doesn't support this passkey request.",
}

/** The failure in a sentence for the user. */
function toPasskeyError(failure: unknown): Error {
  if (failure instanceof DOMException)
    return new Error(SENTENCES[failure.name] ?? 'Passkey action failed. Please try again.')
  return failure instanceof Error ? failure : new Error('Passkey action failed.')
}

/** The backend wraps the options as the browser's own call does, or not. */
const unwrap = <Options>(options: Record<string, unknown>) => (options.publicKey ?? options) as Options

async function askAuthenticator(
  ask: () => Promise<Credential | null>,
  toJSON: (credential: PublicKeyCredential) => object,
  cancelled: string,
): Promise<unknown> {
  if (!isWebAuthnSupported()) throw new Error('Passkeys are not supported in this browser')
  const credential = await ask().catch((failure: unknown) => Promise.reject(toPasskeyError(failure)))
  if (!credential) throw new Error(cancelled)
  const passkey = credential as PublicKeyCredential
  return typeof passkey.toJSON === 'function' ? passkey.toJSON() : toJSON(passkey)
}

/** Resolves with the new passkey in its JSON form. */
const createPasskeyCredential = (options: Record<string, unknown>): Promise<unknown> =>
  askAuthenticator(
    async () => {
      const json = unwrap<PublicKeyCredentialCreationOptionsJSON>(options)
      const publicKey =
        PublicKeyCredential.parseCreationOptionsFromJSON?.(json) ?? creationOptionsFromJSON(json)
      return navigator.credentials.create({ publicKey })
    },
    registrationCredentialToJSON,
    'Passkey creation was cancelled',
  )

/** Adds a passkey of this device to the account. */
export async function registerPasskey(name: string): Promise<void> {
  const started = await securityApi.startPasskeyRegistration()
  const passkey = await createPasskeyCredential(started.public_key_credential_creation_options)
  await securityApi.verifyPasskeyRegistration(started.passkey_id, passkey, name)
  await outdate(queryKeys.account.security())
}

/** Resolves with the assertion in its JSON form. */
export const getPasskeyAssertion = (options: Record<string, unknown>): Promise<unknown> =>
  askAuthenticator(
    async () => {
      const json = unwrap<PublicKeyCredentialRequestOptionsJSON>(options)
      const publicKey =
        PublicKeyCredential.parseRequestOptionsFromJSON?.(json) ?? requestOptionsFromJSON(json)
      return navigator.credentials.get({ publicKey })
    },
    assertionCredentialToJSON,
    'Passkey sign-in was cancelled',
  )
