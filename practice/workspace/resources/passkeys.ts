/** Registering passkeys and signing in with them, with real checks of what the authenticator signed. */
import type {
  AuthenticationResponseJSON,
  RegistrationResponseJSON,
  WebAuthnCredential,
} from '@simplewebauthn/server'

import { signInAnswer } from '../people/accounts'
import { del, get, post, publicPost, Refusal, text } from '../http/call'
import type { CallContext } from '../http/call'
import { pick } from '../fields'
import { accountByEmail, accountOf } from '../people/people'
import { requireStepUp } from '../people/step-up'
import { newId, worldPart } from '../world'

/** A third of what the service would load at its start. */
const webauthn = () => import('@simplewebauthn/server')

/**
 * `id` is the service's own name for the passkey and the key in the map. The authenticator knows
 * the passkey by `credential.id`, and sign-in searches by that one.
 */
interface Passkey {
  id: string
  userId: string
  name: string
  /** A passkey serves the host that it was made on. */
  rpID: string
  credential: WebAuthnCredential
}

const passkeys = worldPart(() => new Map<string, Passkey>())

/**
 * An undefined user matches nothing, since each stored passkey has a `userId`. The sign-in
 * challenge relies on this for addresses without an account.
 */
const passkeysOf = ({ world }: CallContext, userId: string | undefined): Passkey[] =>
  [...passkeys(world).values()].filter((one) => one.userId === userId)

/** Challenges that wait for their answer, each for one use. */
const challenges = worldPart(() => new Map<string, { userId: string; challenge: string }>())

/** The pages' own host, as the browser names it; the pages run on this machine. */
function relyingParty({ headers }: CallContext): { origin: string; rpID: string } {
  const origin = headers.origin ?? ''
  const rpID = URL.canParse(origin) ? new URL(origin).hostname : ''
  if (!/(^|\.)localhost$/.test(rpID)) throw new Refusal(400, 'Passkeys are not available on this address.')
  return { origin, rpID }
}

function takeChallenge({ world }: CallContext, id: unknown): { userId: string; challenge: string } {
  const pending = challenges(world).get(text(id))
  // Deleted before anything is checked, so a challenge is spent even when the verification fails,
  // and a second try has to start with a new one.
  challenges(world).delete(text(id))
  if (!pending) throw new Refusal(400, 'This passkey request has expired. Please try again.')
  return pending
}

export const passkeyCalls = [
  publicPost('/auth/signin/passkey/challenge', async (context) => {
    const { world, body } = context
    const { rpID } = relyingParty(context)
    const userId = accountByEmail(world, text(body.email))?.id
    const own = passkeysOf(context, userId).filter((one) => one.rpID === rpID)
    // An unknown address and an account without a passkey for this host get the same answer, and
    // no challenge is stored for either.
    if (!userId || own.length === 0) return { has_passkey: false }
    // Only what the browser needs to find the passkey is sent; the public key and the counter stay
    // here.
    const allowCredentials = own.map(({ credential }) => pick(credential, 'id', 'transports'))
    const options = await (await webauthn()).generateAuthenticationOptions({ rpID, allowCredentials })
    const session_id = newId()
    // The user is kept beside the challenge, so the second step takes the account from here and
    // not from what the browser sends.
    challenges(world).set(session_id, { userId, challenge: options.challenge })
    return { has_passkey: true, session_id, public_key_credential_request_options: { publicKey: options } }
  }),

  publicPost('/auth/signin/passkey/verify', async (context) => {
    const { world, body } = context
    const { origin, rpID } = relyingParty(context)
    const { userId, challenge } = takeChallenge(context, body.session_id)
    const response = body.credential as AuthenticationResponseJSON
    // The search covers only the passkeys of the user for whom the challenge was made, so another
    // account's passkey cannot answer it.
    const passkey = passkeysOf(context, userId).find((one) => one.credential.id === response.id)
    if (!passkey) throw new Refusal(401, 'This passkey is not known here.')
    // The library throws on a wrong challenge, origin or host, and answers `verified: false` on a
    // bad signature. Both ways end in the same 401.
    const { verified, authenticationInfo } = await (
      await webauthn()
    )
      .verifyAuthenticationResponse({
        response,
        expectedChallenge: challenge,
        expectedOrigin: origin,
        expectedRPID: rpID,
        credential: passkey.credential,
        requireUserVerification: false,
      })
      .catch(notAccepted)
    if (!verified) notAccepted()
    // The next sign-in is compared with this count. Without the update, a repeated count from a
    // copied authenticator would not stand out.
    passkey.credential.counter = authenticationInfo.newCounter
    return signInAnswer(world, accountOf(world, userId))
  }),

  get<{ passkeys: { id: string; name: string }[] }>('/auth/me/security', (context) => ({
    passkeys: passkeysOf(context, context.userId).map((one) => pick(one, 'id', 'name')),
  })),

  post<{ passkey_id: string; public_key_credential_creation_options: Record<string, unknown> }>(
    '/auth/me/passkeys/start',
    async (context) => {
      const { world, userId } = context
      const { rpID } = relyingParty(context)
      const { email, name } = accountOf(world, userId)
      // The credentials to exclude come from all of the user's passkeys, whatever their host, so
      // that an authenticator does not register twice. The library wants the user's id as bytes,
      // hence the encoder.
      const options = await (
        await webauthn()
      ).generateRegistrationOptions({
        rpName: 'Orvel',
        rpID,
        userName: email,
        userDisplayName: name,
        userID: new TextEncoder().encode(userId),
        excludeCredentials: passkeysOf(context, userId).map(({ credential }) => pick(credential, 'id')),
        authenticatorSelection: { residentKey: 'preferred', userVerification: 'preferred' },
      })
      // One id serves both steps: it is the key of the challenge now and becomes the id of the
      // stored passkey after the verification.
      const passkey_id = newId()
      challenges(world).set(passkey_id, { userId, challenge: options.challenge })
      return { passkey_id, public_key_credential_creation_options: { publicKey: options } }
    },
  ),

  post('/auth/me/passkeys/verify', async (context) => {
    const { world, userId, body } = context
    const { origin, rpID } = relyingParty(context)
    const pending = takeChallenge(context, body.passkey_id)
    // The challenge must have been made for the user who is signed in now. It has been spent by
    // this point, also when the users differ.
    if (pending.userId !== userId) notAccepted()
    // User verification is not required here because the options only ask for it as "preferred":
    // an authenticator without a PIN or fingerprint can still register.
    const { verified, registrationInfo } = await (
      await webauthn()
    )
      .verifyRegistrationResponse({
        response: body.public_key_credential as RegistrationResponseJSON,
        expectedChallenge: pending.challenge,
        expectedOrigin: origin,
        expectedRPID: rpID,
        requireUserVerification: false,
      })
      .catch(notAccepted)
    // notAccepted is declared as returning `never`, which lets the compiler treat
    // `registrationInfo` as present from here on.
    if (!verified) notAccepted()
    const id = text(body.passkey_id)
    const name = text(body.name) || 'Passkey'
    // The host is saved with the passkey, because the sign-in challenge offers only those made on
    // the host that asks.
    passkeys(world).set(id, { id, userId, name, rpID, credential: registrationInfo.credential })
    return { id, name }
  }),

  del('/auth/me/passkeys/:id', (context) => {
    const { world, userId, params } = context
    requireStepUp(context)
    const passkey = passkeys(world).get(params.id ?? '')
    // A passkey of somebody else gets the same 404 as one that does not exist, so the answer does
    // not tell the two apart.
    if (passkey?.userId !== userId) throw new Refusal(404, 'There is no such passkey.')
    passkeys(world).delete(passkey.id)
  }),
]

/**
 * Serves as a plain call after a failed check and as the handler of a rejected promise. What the
 * library threw is dropped, and the caller sees just this sentence.
 */
function notAccepted(): never {
  throw new Refusal(401, 'This passkey could not be verified.')
}
