import { errorStatus } from '../api/errors'
import { authApiForToken } from '../endpoints/account'
import type { Company, CurrentUserAnswer, OrgMembership } from '../records'
import {
  filterByConnectedWorkspaces,
  pickActiveWorkspace,
  readActiveWorkspaceId,
  readConnectedWorkspaceIds,
  reconcileConnectedWorkspaces,
  usableWorkspaceIds,
} from './connected-workspaces'
import { type KnownAccount, type KnownWorkspace, readKnownAccounts, saveKnownAccount } from './known-accounts'
import { type AccountSession, getCustomAuthSessions } from './sessions'

/** One account of the account list. */
export interface AccountSessionView {
  readonly sessionId: string
  readonly email: string
  readonly name: string
  /** The account's active workspace. */
  readonly company: Company | null
  readonly workspaces: readonly OrgMembership[]
  readonly connectedWorkspaceIds: readonly string[]
  /** Of an account whose profile and workspaces could be loaded. */
  readonly createdAt?: number
  /** The account has to sign in again; `knownWorkspaces` are those that it had open here. */
  readonly needsReauth?: true
  readonly knownWorkspaces?: readonly KnownWorkspace[]
}

const withoutProfile = { company: null, workspaces: [], connectedWorkspaceIds: [] }

export const reauthView = ({ sessionId, email, name, workspaces }: KnownAccount): AccountSessionView => ({
  ...withoutProfile,
  sessionId,
  email,
  name,
  needsReauth: true,
  knownWorkspaces: workspaces,
})

/** What is known of an account without its profile. */
export const storedView = ({ sessionId, user }: AccountSession): AccountSessionView => ({
  ...withoutProfile,
  sessionId,
  email: user.email,
  name: user.name || user.email,
  connectedWorkspaceIds: readConnectedWorkspaceIds(sessionId) ?? [],
})

/** Who an account is and where it belongs, as the backend answers it. */
export type ProfileAnswers = [CurrentUserAnswer, OrgMembership[]]

export const readProfile = (token: string): Promise<ProfileAnswers> =>
  Promise.all([authApiForToken.getCurrentUser(token), authApiForToken.getUserOrgs(token)])

/**
 * Makes up what the account list shows of an account, from the given answers or from those that its own token gets.
 * Never rejects: what can't be loaded stays as it is shown.
 */
export async function loadAccountProfile(
  session: AccountSession,
  shown: AccountSessionView,
  answers?: ProfileAnswers,
): Promise<AccountSessionView> {
  const { sessionId, token, createdAt } = session
  const [profile, orgs] = await Promise.allSettled([
    answers ? Promise.resolve(answers[0]) : authApiForToken.getCurrentUser(token),
    answers ? Promise.resolve(answers[1]) : authApiForToken.getUserOrgs(token),
  ])
  const isSignedIn = getCustomAuthSessions().some((other) => other.sessionId === sessionId)
  if (profile.status === 'rejected') {
    const known = readKnownAccounts().find((account) => account.sessionId === sessionId)
    // An account that is still stored was refused only because the network failed its refresh.
    if (!known || isSignedIn || errorStatus(profile.reason) !== 401) return shown
    return reauthView({ ...known, email: known.email || shown.email, name: known.name || shown.name })
  }

  const { user, company } = profile.value
  const email = user.email || shown.email
  const account = { sessionId, email, name: user.name || session.user.name || email }
  // A failed read says nothing about the memberships, and an account that was signed out meanwhile must stay
  // forgotten: neither may touch what is stored.
  if (orgs.status === 'rejected' || !isSignedIn) {
    return { ...shown, ...account, company: shown.company ?? company }
  }

  const workspaces = orgs.value
  const usable = usableWorkspaceIds(workspaces)
  // Without a stored choice the account may just be signing in, in another window that will ask its user.
  const hasChosen = readConnectedWorkspaceIds(sessionId) !== null
  const connectedWorkspaceIds = hasChosen
    ? reconcileConnectedWorkspaces(sessionId, usable, 'bootstrap')
    : usable
  const preferredId = readActiveWorkspaceId(sessionId) ?? company?.id
  const activeId = pickActiveWorkspace(connectedWorkspaceIds, preferredId)
  saveKnownAccount({
    ...account,
    userId: user.id,
    workspaces: filterByConnectedWorkspaces(workspaces, connectedWorkspaceIds).map((membership) => ({
      companyId: membership.company_id,
      name: membership.company.name || 'Untitled workspace',
      imageUrl: membership.company.image_url ?? null,
    })),
  })
  return {
    ...account,
    company: workspaces.find(({ company_id }) => company_id === activeId)?.company ?? company,
    workspaces,
    connectedWorkspaceIds,
    createdAt,
  }
}
