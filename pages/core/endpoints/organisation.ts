import { apiRequest } from '../api/fetch'
import { isRecord } from '../json-record'
import type { Company } from '../records'
import { kindOf } from '../sound-records'
import { authApi } from './account'
import { at, del, get, imageForm, patch, post, publicGet, query } from './operation'

export interface InviteResolution {
  company_name: string
  email?: string | null
  /** Whether an account with that address exists. */
  account_exists: boolean
}

export interface OrgCheckResult {
  invites: { invite_id: string; company: Pick<Company, 'id' | 'name'> }[]
  /** "domain" when the address belongs to a workspace's own domain. */
  type?: string | null | undefined
  company?: Pick<Company, 'id' | 'name'> | null | undefined
}

export interface OrgInvite {
  id: string
  /** Empty for a link that anybody may use once. */
  email?: string | null
  created_at?: string
  expires_at?: string
  used_at?: string | null
}

export interface CreatedInvite {
  invite: OrgInvite
  invite_url: string
}

const soundInvite = kindOf<OrgInvite>({})
const soundCompany = kindOf<Pick<Company, 'id' | 'name'>>({ name: 'Untitled workspace' })

/** There may be nothing to join, and an invitation may have outlived its workspace. */
function soundOptions(answer: unknown): OrgCheckResult {
  const { invites, type, company } = isRecord(answer) ? (answer as Partial<OrgCheckResult>) : {}
  return {
    invites: (invites ?? []).flatMap((invite) => {
      const company = soundCompany.one(invite.company)
      return company ? [{ ...invite, company }] : []
    }),
    type,
    company: soundCompany.one(company),
  }
}

/** Some services answer the workspace itself. */
const soundEntry = (answer: unknown) => ({
  company: soundCompany.answered(isRecord(answer) && isRecord(answer.company) ? answer.company : answer),
})

export const orgsApi = {
  list: () => get<Company[]>(at`/orgs`),
  resolveInvite: (token: string) => publicGet<InviteResolution>(at`/orgs/invites/resolve`, query({ token })),
  checkOrgOptions: (invite?: string) =>
    get(at`/orgs/check`, query({ invite: invite || undefined })).then(soundOptions),
  transferOwnership: (userId: string) => post(at`/orgs/ownership/transfer`, { user_id: userId }),
  /** Without an invitation: by the domain of the account's address. */
  joinOrg: async (companyId: string, inviteId?: string): Promise<void> => {
    try {
      await post(at`/orgs/join`, { company_id: companyId, invite_id: inviteId })
    } catch (refusal) {
      // An attempt whose answer got lost has used the invitation up.
      const memberships = await authApi.getUserOrgs().catch(() => [])
      if (!memberships.some((one) => one.company_id === companyId && !one.deactivated)) throw refusal
    }
  },
  acceptInvite: (token: string) => post(at`/orgs/join`, { token }).then(soundEntry),
  createOrg: (name: string, domain?: string) => post(at`/orgs/create`, { name, domain }).then(soundEntry),
  updateOrg: (name: string) => patch(at`/orgs`, { name }),
  uploadWorkspaceImage: (file: Blob) => post<{ image_url?: string } | null>(at`/orgs/image`, imageForm(file)),
  deleteWorkspaceImage: () => del(at`/orgs/image`),

  /** Without an address: an invitation that is handed on as a link. */
  createInvite: async (email?: string): Promise<CreatedInvite> => {
    // Some services answer the invitation itself, with its address.
    const answer = await post<CreatedInvite & OrgInvite>(at`/orgs/invites`, { email })
    return { ...answer, invite: answer.invite ?? answer }
  },
  listInvites: () => get(at`/orgs/invites`).then(soundInvite.list),
  deleteInvite: (inviteId: string) => del(at`/orgs/invites/${inviteId}`),

  /** Never fails: the account leaves this device whether the backend hears of it or not. */
  logout: (token: string) =>
    apiRequest({ path: '/auth/logout', method: 'POST', token }).then(
      () => undefined,
      () => undefined,
    ),
}
