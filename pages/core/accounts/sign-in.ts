/** The calls by which a person signs in or up. One that ends in an account stores it before it returns. */
import { errorStatus, isAbortError } from '../api/errors'
import { apiRequest } from '../api/fetch'
import { detectTimeZone, timezoneHeaders } from '../time-zone'
import type { OnboardingStatus } from '../endpoints/account'
import { isFilledText, isRecord } from '../json-record'
import type { CurrentUser, OrgMembership } from '../records'
import { tokenExpiry } from './jwt'
import { storeAccountSession } from './sessions'

/** The backend's answer to a finished sign-in. */
export interface SignInResult {
  token: string
  refresh_token: string
  user?: CurrentUser
  onboarding_status?: OnboardingStatus
  workspaces?: OrgMembership[]
  pending_invites?: unknown[]
}

/** A sentence for the user, and the backend's code where it gave one. */
export class AuthRequestError extends Error {
  override readonly name = 'AuthRequestError'
  constructor(
    message: string,
    readonly code?: string,
  ) {
    super(message)
  }
}

export const SIGNUP_NOT_ELIGIBLE = 'signup_not_eligible'

/** The text for a failure that explains nothing itself. */
type FailureText = (status: number | undefined) => string

const failing =
  (text: string, textWithoutStatus = text): FailureText =>
  (status) =>
    status === undefined ? textWithoutStatus : `${text} (${status})`

async function authPost<Answer = unknown>(
  path: string,
  body: Record<string, unknown>,
  failureText: FailureText,
  headers?: Record<string, string>,
): Promise<Answer> {
  try {
    const answer = await apiRequest<Answer | null>({
      path,
      method: 'POST',
      json: body,
      headers,
      auth: false,
      companyId: null,
    })
    return answer ?? ({} as Answer) // An empty answer has nothing to tell, and is a success all the same.
  } catch (error) {
    if (isAbortError(error)) throw error
    const status = errorStatus(error)
    const answer = isRecord(error) && isRecord(error.body) ? error.body : {}
    const ownMessage = status === undefined && error instanceof Error ? error.message : ''
    const message = isFilledText(answer.error) ? answer.error : ownMessage || failureText(status)
    throw new AuthRequestError(message, typeof answer.code === 'string' ? answer.code : undefined)
  }
}

/** Stores the account that an answer ends in. `known` stands in for what the answer doesn't tell about its user. */
async function storeSignInResult(
  signingIn: Promise<SignInResult>,
  known: { email?: string; name?: string } = {},
): Promise<SignInResult> {
  const result = await signingIn
  if (!isRecord(result) || !isFilledText(result.token)) throw new AuthRequestError('Sign in failed')
  storeAccountSession({
    token: result.token,
    refreshToken: result.refresh_token,
    expiresAt: tokenExpiry(result.token),
    user: {
      sub: result.user?.zitadel_user_id || '',
      email: result.user?.email || known.email || '',
      name: result.user?.name || known.name || '',
    },
  })
  return result
}

const signInBy = (path: string, body: Record<string, unknown>, failure = 'Sign in failed') =>
  authPost<SignInResult>(path, body, failing(failure), timezoneHeaders())

export const signInWithCredentials = (email: string, password: string) =>
  storeSignInResult(signInBy('/auth/signin', { email, password }), { email })

/** Trades the identity provider's token for an account. */
export const exchangeOIDCToken = (token: string) =>
  storeSignInResult(signInBy('/auth/oidc/exchange', { token }))

/** Trades the one-time code that the browser handed over, with the secret that only this page knows. */
export const exchangeDesktopCode = (code: string, verifier: string) =>
  storeSignInResult(signInBy('/auth/desktop/exchange', { code, verifier }))

// Signing up with a code sent by mail

export const initiateSignupWithCredentials = (email: string) =>
  authPost<{ pending_id?: string; account_exists?: boolean }>(
    '/auth/initiate-signup',
    { email },
    failing('Failed to send code', 'Failed to send verification code'),
  )

export const verifySignupWithOTP = (pendingId: string, code: string) =>
  authPost('/auth/verify-signup', { pending_id: pendingId, otp: code }, failing('Verification failed'))

export const resendSignupOTP = (pendingId: string) =>
  authPost<{ account_exists?: boolean }>(
    '/auth/resend-signup-otp',
    { pending_id: pendingId },
    failing('Failed to resend code'),
  )

export function completeSignupWithCredentials(
  pendingId: string,
  firstName: string,
  lastName: string,
  password: string,
  email: string,
): Promise<SignInResult> {
  const body = { pending_id: pendingId, firstName, lastName, password, timezone: detectTimeZone() }
  const signingUp = signInBy('/auth/complete-signup', body, 'Account creation failed')
  return storeSignInResult(signingUp, { email, name: `${firstName} ${lastName}`.trim() })
}

// A forgotten password

export async function requestPasswordReset(email: string): Promise<void> {
  await authPost('/auth/password-reset/request', { email }, () => 'Request failed')
}

export async function confirmPasswordReset(token: string, password: string): Promise<void> {
  await authPost('/auth/password-reset/confirm', { token, password }, () => 'Password reset failed')
}

// Passkeys

interface PasskeyChallenge {
  has_passkey?: boolean
  session_id?: string | null
  public_key_credential_request_options?: Record<string, unknown> | null
}

const addressOf = (email: string) => email.trim().toLowerCase()

export async function startPasskeySignIn(email: string) {
  const answer = await authPost<PasskeyChallenge>(
    '/auth/signin/passkey/challenge',
    { email: addressOf(email) },
    failing('Passkey sign-in failed'),
  )
  const { session_id: sessionId, public_key_credential_request_options: options } = answer
  return {
    hasPasskey: answer.has_passkey === true && Boolean(sessionId && options),
    sessionId: sessionId ?? '',
    publicKeyCredentialRequestOptions: options ?? {},
  }
}

/** `credential` is the authenticator's assertion in its JSON form. */
export function completePasskeySignIn(
  sessionId: string,
  credential: unknown,
  email: string,
): Promise<SignInResult> {
  const body = { session_id: sessionId, credential, email: addressOf(email) }
  const failure = failing('Passkey sign-in failed')
  return storeSignInResult(authPost('/auth/signin/passkey/verify', body, failure), { email })
}
