/** What the workspace selection offers, account by account. */
import type { AuthContextValue } from '@/core/accounts/auth-provider'

export interface AccountGroup {
  sessionId: string
  email: string
  isActive: boolean
  /** Its session has ended here: its workspaces open after a new sign-in. */
  needsReauth: boolean
  connectedIds: readonly string[]
  workspaces: readonly { id: string; name: string; role?: string | undefined }[]
}

type Accounts = Pick<
  AuthContextValue,
  'accountSessions' | 'activeAccountSessionId' | 'workspaces' | 'connectedWorkspaceIds' | 'dbUser'
>

const openToMember = (memberships: Accounts['workspaces']): AccountGroup['workspaces'] =>
  memberships
    .filter(({ deactivated }) => !deactivated)
    .map(({ company_id, company, role }) => ({
      id: company_id,
      name: company.name || 'Untitled workspace',
      role,
    }))

/** The active account first. An account without a workspace has nothing to offer. */
export function accountGroups(accounts: Accounts): AccountGroup[] {
  const { accountSessions, activeAccountSessionId, workspaces, connectedWorkspaceIds, dbUser } = accounts
  const active: AccountGroup = {
    sessionId: activeAccountSessionId ?? 'current',
    email: dbUser?.email ?? '',
    isActive: true,
    needsReauth: false,
    connectedIds: connectedWorkspaceIds,
    workspaces: openToMember(workspaces),
  }
  const others = accountSessions
    .filter(({ sessionId }) => sessionId !== active.sessionId)
    .map((view): AccountGroup => ({
      sessionId: view.sessionId,
      email: view.email,
      isActive: false,
      needsReauth: view.needsReauth ?? false,
      connectedIds: view.connectedWorkspaceIds,
      workspaces:
        view.knownWorkspaces?.map(({ companyId, name }) => ({ id: companyId, name })) ??
        openToMember(view.workspaces),
    }))
  return [active, ...others].filter((group) => group.workspaces.length > 0)
}

/** The open workspaces of the account: ticked until the user changes something. */
export const openWorkspaceIds = ({ workspaces, connectedIds }: AccountGroup): string[] =>
  workspaces.map(({ id }) => id).filter((id) => connectedIds.includes(id))
