/** The signed-in account: who it is, where it belongs, its profile and its credentials. */
import { apiRequest } from '../api/fetch'
import { isFilledText, isRecord, recordsOf } from '../json-record'
import type { Company, CurrentUser, CurrentUserAnswer, OrgMembership } from '../records'
import { kindOf } from '../sound-records'
import { at, del, free, get, imageForm, patch, post } from './operation'

export interface OnboardingStatus {
  onboarding_completed: boolean
  is_org_creator: boolean
  is_super_admin?: boolean
}

const soundCompany = <Value extends Company | null>(company: Value): Value =>
  isRecord(company) && typeof company.name !== 'string' ? { ...company, name: '' } : company

/** A network that wants its own sign-in first answers everything, with a page. */
function soundProfile(profile: CurrentUserAnswer): CurrentUserAnswer {
  if (!isRecord(profile) || !isRecord(profile.user)) throw new TypeError('The answer tells of no user.')
  return { ...profile, company: soundCompany(profile.company) }
}

const soundMemberships = (memberships: OrgMembership[] | null): OrgMembership[] =>
  recordsOf(memberships)
    .filter(({ company_id }) => isFilledText(company_id))
    .map((membership) => ({
      ...membership,
      company: soundCompany({ ...membership.company, id: membership.company_id }),
    }))

export const authApi = {
  getCurrentUser: () => get<CurrentUserAnswer>(at`/auth/me`).then(soundProfile),
  getUserOrgs: () => get<OrgMembership[] | null>(at`/auth/orgs`).then(soundMemberships),
  getOnboardingStatus: () => get<OnboardingStatus>(at`/auth/onboarding/status`),
  saveOnboarding: (answers: Record<string, unknown>) => post(at`/auth/onboarding`, answers),
  createDesktopCode: (challenge: string) => post<{ code: string }>(at`/auth/desktop/code`, { challenge }),
}

const readAs = <Answer>(token: string, path: string): Promise<Answer> =>
  apiRequest<Answer>({ path, token, companyId: null })

/** The same reads for a stored account that isn't the active one. */
export const authApiForToken = {
  getCurrentUser: (token: string) => readAs<CurrentUserAnswer>(token, '/auth/me').then(soundProfile),
  getUserOrgs: (token: string) => readAs<OrgMembership[] | null>(token, '/auth/orgs').then(soundMemberships),
  getOnboardingStatus: (token: string) => readAs<OnboardingStatus>(token, '/auth/onboarding/status'),
}

export const profileApi = {
  uploadProfileImage: (file: Blob) =>
    post<{ profile_image_url?: string } | null>(at`/auth/me/profile-image`, imageForm(file)),
  deleteProfileImage: () => del(at`/auth/me/profile-image`),
  updateProfile: (changes: Partial<CurrentUser>) => patch(at`/auth/me`, changes),
}

const soundPasskey = kindOf<{ id: string; name: string }>({ name: 'Passkey' })

const stepUpHeader = (token: string) => ({ headers: { 'X-Step-Up-Token': token } })

export const securityApi = {
  getOverview: async () => {
    const told = await get<{ passkeys?: unknown } | null>(at`/auth/me/security`)
    return { passkeys: soundPasskey.list(told?.passkeys ?? null) }
  },
  /** Trades the password for a short-lived token that changes of credentials carry. */
  stepUp: (password: string) => post<{ step_up_token: string }>(at`/auth/me/step-up`, { password }),
  startPasskeyRegistration: () =>
    post<{ passkey_id: string; public_key_credential_creation_options: Record<string, unknown> }>(
      at`/auth/me/passkeys/start`,
    ),
  verifyPasskeyRegistration: (passkeyId: string, credential: unknown, name: string) =>
    post(at`/auth/me/passkeys/verify`, {
      passkey_id: passkeyId,
      public_key_credential: credential,
      name,
    }),
  removePasskey: (passkeyId: string, stepUpToken: string) =>
    del(at`/auth/me/passkeys/${free(passkeyId)}`, undefined, stepUpHeader(stepUpToken)),
  changePassword: (password: string, stepUpToken: string) =>
    post<{ token?: string; refresh_token?: string } | null>(
      at`/auth/me/password`,
      { password },
      stepUpHeader(stepUpToken),
    ),
}
