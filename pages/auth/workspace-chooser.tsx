/*
 * Lets a signed-in user open a workspace, accept an invitation, or tick which workspaces stay open
 * across accounts. The groups are worked out anew from the auth context on each render, and
 * `ticked` lies over them, holding just what the user has changed. In the plain mode a press
 * switches to the workspace and leaves; in the ticking mode nothing is applied until Done. Both
 * ways end in `leave`, which also returns to an earlier account if one was noted.
 */
import { Building2, LogOut, Plus, UserPlus } from 'lucide-react'
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { ROUTES } from '@/core/paths'
import { Button } from '@/ui/button'
import { setAddAccountReturnSession, takeAddAccountReturnSession } from './add-account-return'
import { AuthCard, AuthPage, BackToWorkspace } from './auth-layout'
import { ChoiceRow } from './choice-row'
import { type Invite, PendingInvites } from './pending-invites'
import { authPageUrl } from './sign-in-links'
import { useWantedPage } from './wanted-page'
import { WorkspaceAccountGroup } from './workspace-account-group'
import { type AccountGroup, accountGroups, openWorkspaceIds } from './workspace-choice'

interface WorkspaceChooserProps {
  invites: readonly Invite[]
  /** The user came to choose: with workspaces open already, several accounts' can be ticked and unticked. */
  isChooser: boolean
  /** What brought the user here: "add-account", "add-workspace", or a plain sign-in. */
  from: string | null
}

export function WorkspaceChooser({ invites, isChooser, from }: WorkspaceChooserProps) {
  const auth = useAuth()
  const { workspaces, activeWorkspaceId, activeAccountSessionId, dbUser } = auth
  const navigate = useNavigate()
  const wanted = useWantedPage()
  /** What the user has ticked, by account; an untouched account is not in it. */
  const [ticked, setTicked] = useState<Record<string, string[]>>({})
  const [isSigningOut, setSigningOut] = useState(false)

  const groups = accountGroups(auth)
  // Undefined when the active account has no usable workspace, because empty groups are dropped.
  // The page then shows no group at all, even if other accounts have some.
  const active = groups.find(({ isActive }) => isActive)
  // Judged by what is connected, not by what is ticked, so unticking the last workspace does not
  // throw the user out of this mode.
  const isMulti = isChooser && active !== undefined && openWorkspaceIds(active).length > 0
  const shown = groups.filter(({ isActive }) => isMulti || isActive)
  // An emptied selection is `[]`, which `??` keeps. Falling back on emptiness would tick the open
  // workspaces again as soon as the last one is unticked.
  const selectionOf = (group: AccountGroup) => ticked[group.sessionId] ?? openWorkspaceIds(group)
  // Counted per account: a workspace that two accounts share and both have ticked counts twice,
  // here and in the total.
  const selectedCount = shown.flatMap(selectionOf).length
  const totalCount = shown.flatMap(({ workspaces }) => workspaces).length

  /** Goes on, to the account that was active before this one was added. */
  const leave = async () => {
    // Has to be read before the next line clears it. Coming from anywhere else, the noted account
    // is dropped without a switch.
    const earlier = from === 'add-account' ? takeAddAccountReturnSession() : null
    setAddAccountReturnSession(null)
    // A workspace that was just chosen is still being entered; accounts are switched after that.
    await navigate(wanted, { replace: true })
    if (earlier && earlier !== activeAccountSessionId) await auth.switchAccountSession(earlier)
  }

  const open = (companyId: string) => {
    // Called before `leave`, so that the workspace is chosen while the account it belongs to is
    // still the active one.
    auth.switchWorkspace(companyId, { connect: from === 'add-workspace' ? 'append' : 'replace' })
    void leave()
  }

  const toggle = (group: AccountGroup, companyId: string) => {
    const before = selectionOf(group)
    const isTicked = before.includes(companyId)
    // A newly ticked workspace goes to the end, and `confirm` relies on the order when it needs a
    // first one.
    const after = isTicked ? before.filter((id) => id !== companyId) : [...before, companyId]
    setTicked({ ...ticked, [group.sessionId]: after })
  }

  const confirm = () => {
    for (const group of shown) {
      // Of an account that the user has left as it is, another window may know better.
      if (group.needsReauth || !ticked[group.sessionId]) continue
      const selection = selectionOf(group)
      // The current workspace stays active while it is ticked: with Acme current, Bolt and Acme
      // give Acme. With Acme unticked, the first one left is taken, here Bolt. An emptied list
      // gives `undefined`; that can happen, since Done only needs one tick among all the accounts
      // shown.
      const activate = selection.find((id) => id === activeWorkspaceId) ?? selection[0]
      // The active account is not addressed by its session id, which may be the placeholder
      // `current` from `accountGroups`. Other accounts only get their list, as none of their
      // workspaces is to be activated.
      auth.setConnectedWorkspaces(selection, group.isActive ? { activate } : { sessionId: group.sessionId })
    }
    void leave()
  }

  const addAccount = () => {
    // Noted before the page changes, so that `leave` can find it once the sign-in has come back
    // here with `from=add-account`.
    setAddAccountReturnSession(activeAccountSessionId)
    void navigate(authPageUrl(ROUTES.LOGIN, { mode: 'add-account' }))
  }

  const signOut = () => {
    // Forgets the noted account, so that a later visit does not switch to it.
    setAddAccountReturnSession(null)
    setSigningOut(true)
    void auth.logout()
  }

  // Memberships without a group mean that each one is deactivated. Someone with no membership at
  // all sees no such notice.
  const isRestricted = !active && workspaces.length > 0
  return (
    <AuthPage
      title="Select workspace"
      description="Choose a workspace to continue."
      start={isChooser && activeWorkspaceId && <BackToWorkspace onClick={() => void leave()} />}
      end={
        <Button
          variant="ghost"
          icon={<LogOut />}
          busy={isSigningOut}
          disabled={isSigningOut}
          className="-mr-3.5"
          onClick={signOut}
        >
          Sign out
        </Button>
      }
    >
      <AuthCard
        icon={<Building2 className="text-primary" />}
        heading={`Welcome${dbUser?.name ? `, ${dbUser.name}` : ''} 👋`}
        intro={introOf(isMulti, invites.length > 0, Boolean(active))}
      >
        {isRestricted && (
          <p className="rounded-lg bg-warning/10 px-3 py-2 text-sm text-warning">
            You've been restricted from every workspace you belong to. Contact your organization admin to
            regain access.
          </p>
        )}
        {shown.map((group) => (
          <WorkspaceAccountGroup
            key={group.sessionId}
            group={group}
            hasHeader={shown.length > 1}
            activeWorkspaceId={activeWorkspaceId}
            selection={isMulti ? selectionOf(group) : undefined}
            onPress={(companyId) => (isMulti ? toggle(group, companyId) : open(companyId))}
          />
        ))}
        {invites.length > 0 && <PendingInvites invites={invites} hasCaption={shown.length > 0} />}
        <div className="flex flex-col gap-2">
          <ChoiceRow
            icon={<Plus />}
            onClick={() => void navigate(`${ROUTES.ONBOARDING_CREATE_ORG}?from=workspace-selector`)}
          >
            Create a new workspace
          </ChoiceRow>
          {from === 'add-workspace' && (
            <ChoiceRow icon={<UserPlus />} onClick={addAccount}>
              Sign in with a different account
            </ChoiceRow>
          )}
        </div>
        {isMulti && (
          <footer className="flex items-center justify-between gap-4 border-t pt-4">
            <span aria-live="polite" className="text-sm text-muted-foreground">
              {selectedCount > 0
                ? `${selectedCount} of ${totalCount} selected`
                : 'Keep at least one workspace open'}
            </span>
            <Button variant="primary" disabled={selectedCount === 0} onClick={confirm}>
              Done
            </Button>
          </footer>
        )}
      </AuthCard>
    </AuthPage>
  )
}

/**
 * The order of the checks counts: ticking comes before invitations, and `hasWorkspaces` matters
 * only when there is an invitation.
 */
function introOf(isMulti: boolean, hasInvites: boolean, hasWorkspaces: boolean): string {
  if (isMulti) return 'Choose which workspaces stay open — unselect any you no longer need'
  if (!hasInvites) return 'Select a workspace to continue'
  return hasWorkspaces
    ? 'Select a workspace or accept an invitation'
    : "You've been invited to join a workspace"
}
