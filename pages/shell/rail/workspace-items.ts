/** The workspaces of every signed-in account, as the rail lists them. */
import type { AccountSessionView } from '@/core/accounts/account-profile'
import type { AuthContextValue } from '@/core/accounts/auth-provider'
import type { Company } from '@/core/records'
import { profileImageUrl } from '@/ui/profile-image'

export interface WorkspaceSwitcherItem {
  id: string
  sessionId: string
  companyId: string
  companyName: string
  companyImageUrl: string | undefined
  email: string
  /** The workspace is being shown, with this account. */
  isActive: boolean
  /** It offers to sign its account out. */
  isSessionRepresentative: boolean
  /** Its account has to sign in again. */
  needsReauth: boolean
}

type Accounts = Pick<
  AuthContextValue,
  | 'accountSessions'
  | 'activeAccountSessionId'
  | 'activeWorkspaceId'
  | 'company'
  | 'connectedWorkspaceIds'
  | 'dbUser'
  | 'workspaces'
  | 'workspaceOrder'
>

/** The account list may still wait for the profile of an account that is on the screen already. */
function withActiveAccount({ accountSessions, activeAccountSessionId, dbUser, ...auth }: Accounts) {
  const { company, workspaces, connectedWorkspaceIds } = auth
  const active = { company, workspaces, connectedWorkspaceIds }
  if (accountSessions.length > 0)
    return accountSessions.map((account) =>
      account.sessionId === activeAccountSessionId ? { ...account, ...active } : account,
    )
  const sessionId = activeAccountSessionId ?? auth.activeWorkspaceId ?? ''
  return [{ ...active, sessionId, name: dbUser?.name ?? '', email: dbUser?.email ?? '' }]
}

/** Those that the account keeps open here, each once. */
function companiesOf({ company, workspaces, connectedWorkspaceIds }: AccountSessionView): Company[] {
  const listed = workspaces.length > 0 ? workspaces.map((membership) => membership.company) : [company]
  const open = listed.flatMap((one) => (one && connectedWorkspaceIds.includes(one.id) ? [one] : []))
  return [...new Map(open.map((one) => [one.id, one])).values()]
}

export function buildWorkspaceSwitcherItems(auth: Accounts): WorkspaceSwitcherItem[] {
  const { activeAccountSessionId, activeWorkspaceId, workspaceOrder } = auth
  const accounts: AccountSessionView[] = withActiveAccount(auth)

  // Of the accounts that share a workspace the newest one shows it, unless another one is in it just now.
  const owners = new Map<string, string>()
  const byAge = accounts.toSorted((a, b) => (a.createdAt ?? 0) - (b.createdAt ?? 0))
  for (const account of byAge) for (const { id } of companiesOf(account)) owners.set(id, account.sessionId)
  if (activeWorkspaceId && activeAccountSessionId) owners.set(activeWorkspaceId, activeAccountSessionId)

  const items = accounts.flatMap(({ needsReauth = false, knownWorkspaces = [], ...account }) => {
    const { sessionId, email } = account
    const shown = needsReauth
      ? knownWorkspaces.map(({ companyId, name, imageUrl }) => ({ id: companyId, name, image_url: imageUrl }))
      : companiesOf(account).filter(({ id }) => owners.get(id) === sessionId)
    return shown.map(({ id, name, image_url }, index) => ({
      id: `${sessionId}:${id}`,
      sessionId,
      companyId: id,
      companyName: name.trim() || 'Untitled workspace',
      companyImageUrl: profileImageUrl(image_url),
      email,
      isActive: !needsReauth && id === activeWorkspaceId,
      isSessionRepresentative: index === 0 || id === account.company?.id,
      needsReauth,
    }))
  })
  const rank = ({ companyId }: WorkspaceSwitcherItem) => {
    const place = workspaceOrder.indexOf(companyId)
    return place < 0 ? workspaceOrder.length : place
  }
  return items.toSorted((a, b) => rank(a) - rank(b))
}

/** More than this many are folded away. */
export const COLLAPSED_COUNT = 4

/** The first four; an active one that stands further down takes the fourth place. */
export function collapsedItems(items: readonly WorkspaceSwitcherItem[]): readonly WorkspaceSwitcherItem[] {
  const first = items.slice(0, COLLAPSED_COUNT)
  const active = items.find(({ isActive }) => isActive)
  return !active || first.includes(active) ? first : [...first.slice(0, -1), active]
}

/** What a tile is called, and what its tooltip says. */
export function tileTexts(
  { companyName: name, email, isActive, needsReauth }: WorkspaceSwitcherItem,
  { isAlone, hasUnread }: { isAlone: boolean; hasUnread: boolean },
): { label: string; tooltip: string } {
  if (needsReauth)
    return {
      label: `${name} (signed out — sign in as ${email})`,
      tooltip: `${name} — signed out · click to sign in as ${email}`,
    }
  if (isActive && !isAlone)
    return { label: `${name} (active workspace)`, tooltip: `${name} (active) · ${email}` }
  const account = email ? ` (${email})` : ''
  return { label: name, tooltip: `${name}${account}${hasUnread ? ' · Unread' : ''}` }
}
