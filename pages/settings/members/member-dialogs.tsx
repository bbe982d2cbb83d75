/*
 * Edits a member's groups and status, and hands the workspace over to another member. Saving
 * groups and switching the status share one runner, which sends the request, refreshes the
 * directory and then decides whether the dialog may close. Only one of the two runs at a time.
 * Transferring ownership is a separate confirmation that also reloads the viewer's own data,
 * because the viewer's role changes with it.
 */
import { useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { trackEvent } from '@/core/analytics'
import { useOrgDirectory } from '@/core/data/shared-lists'
import { deepEqual } from '@/core/deep-equal'
import { orgsApi } from '@/core/endpoints/organisation'
import { usersApi } from '@/core/endpoints/users'
import { usePermissions } from '@/core/permissions'
import type { OrgGroup, OrgUser } from '@/core/records'
import { isOwnerRole } from '@/core/roles'
import { useLatest } from '@/core/use-latest'
import { useSharedChoice } from '@/core/use-shared-edit'
import { UserAvatar } from '@/ui/avatar'
import { Button } from '@/ui/button'
import { Switch } from '@/ui/choice'
import { ConfirmDialog } from '@/ui/confirm-dialog'
import { orgUserDisplayName } from '@/ui/members'
import { LoadedList } from '@/ui/loaded-list'
import { SettingsCard, SettingsRow } from '@/ui/settings-rows'
import type { DirectoryChanges } from './directory-changes'
import { FormDialog } from '@/ui/form-dialog'
import { isEveryone } from './groups-table'

/**
 * Returns a new array on each call, so results have to be compared by content, not by identity.
 */
const groupIdsOf = ({ groups }: OrgUser): string[] => groups.map(({ id }) => id)

interface MemberDialogProps {
  user: OrgUser
  changes: DirectoryChanges
  onClose: () => void
}

export function EditMemberDialog({ user, changes, onClose }: MemberDialogProps) {
  const { groups, groupsQuery } = useOrgDirectory()
  const { dbUser } = useAuth()
  const { chosen, toggle, onTopOf } = useSharedChoice(groupIdsOf(user))
  // Read through a function because `run` outlives the render it was started in: after the wait it
  // must see the choice and the user as they are then.
  const hasUnsavedChoice = useLatest(!deepEqual(chosen, groupIdsOf(user)))
  // Everyone counts as ticked even if the user's own groups do not list it, which also keeps the
  // "selected" count in step with the switches.
  const isIn = (group: OrgGroup) => isEveryone(group) || chosen.includes(group.id)
  // Undefined means idle. The kind tells which button shows as busy and which is merely disabled,
  // and while it is set the dialog refuses to close.
  const [work, setWork] = useState<'groups' | 'status'>()
  const [error, setError] = useState<string>()
  // Viewers cannot deactivate themselves, and nobody can deactivate an owner here. The hook stands
  // first in the chain so that it runs on each render; behind an `&&` it could be skipped, which
  // React forbids.
  const mayDeactivate =
    usePermissions().can('canManageUsers') && user.id !== dbUser?.id && !isOwnerRole(user.role)

  // Sending and refreshing form one attempt, so the dialog stays busy until the new data has been
  // asked for.
  const run = async (kind: 'groups' | 'status', send: () => Promise<unknown>, otherwise: string) => {
    setWork(kind)
    const failure = await changes.attempt(async () => {
      await send()
      await changes.refresh()
    }, otherwise)
    setWork(undefined)
    setError(failure)
    // Saved groups close the dialog. A changed status closes it only if no ticked or unticked
    // group would be lost; otherwise it stays open for them to be saved.
    if (!failure && (kind === 'groups' || !hasUnsavedChoice())) onClose()
  }

  return (
    <FormDialog
      title={orgUserDisplayName(user)}
      description={user.email}
      lead={
        <UserAvatar
          size="lg"
          label={orgUserDisplayName(user)}
          userId={user.id}
          imageKey={user.profile_image_url}
        />
      }
      submitLabel="Save changes"
      busyLabel="Saving..."
      isBusy={work === 'groups'}
      error={error}
      canSubmit={work !== 'status'}
      onSubmit={() =>
        void run(
          'groups',
          async () => {
            // Groups may have been changed elsewhere since the dialog opened, so they are read
            // again. A user missing from that reading falls back to the one at hand.
            const latest = (await changes.readUsers()).find(({ id }) => id === user.id) ?? user
            // Sends the complete list, not a difference. Opened with E, with S ticked here and U
            // added by somebody else meanwhile, it sends E, U and S; sending `chosen` alone would
            // take U away again.
            await usersApi.assignGroups(user.id, onTopOf(groupIdsOf(latest)))
          },
          'Failed to save assignments',
        )
      }
      // Its end would close whichever dialog has come after this one.
      onClose={() => !work && onClose()}
    >
      <section className="flex flex-col gap-2">
        <header className="flex items-baseline justify-between">
          <h3 className="font-medium">Groups</h3>
          {groups.length > 0 && (
            <p className="text-sm text-muted-foreground tabular-nums">
              {groups.filter(isIn).length} of {groups.length} selected
            </p>
          )}
        </header>
        <LoadedList inline query={groupsQuery} name="groups" items={groups} empty="No groups yet.">
          <ul className="max-h-72 divide-y overflow-y-auto rounded-lg border">
            {groups.map((group) => (
              <li key={group.id} className="px-3 py-2.5">
                <Switch
                  checked={isIn(group)}
                  disabled={isEveryone(group)}
                  hint={group.description}
                  onCheckedChange={() => toggle(group.id)}
                >
                  {group.name}
                </Switch>
              </li>
            ))}
          </ul>
        </LoadedList>
      </section>
      {mayDeactivate && (
        <SettingsCard>
          <SettingsRow
            label={user.deactivated ? 'Reactivate user' : 'Deactivate user'}
            description={
              user.deactivated
                ? "This member is deactivated and can't sign in. Reactivating restores their access."
                : 'The member will be blocked from signing in until reactivated.'
            }
          >
            <Button
              variant={user.deactivated ? 'secondary' : 'danger'}
              busy={work === 'status'}
              disabled={work === 'groups'}
              onClick={() =>
                void run(
                  'status',
                  () => usersApi.setDeactivated(user.id, !user.deactivated),
                  'Failed to update user status',
                )
              }
            >
              {user.deactivated ? 'Reactivate' : 'Deactivate'}
            </Button>
          </SettingsRow>
        </SettingsCard>
      )}
    </FormDialog>
  )
}

export function TransferOwnershipDialog({ user, changes, onClose }: MemberDialogProps) {
  const { refreshUserData } = useAuth()
  // A refused transfer throws on the first step, so it is neither tracked nor followed by a
  // refresh. The refresh is not waited for, and the confirmation can end without it.
  const transfer = async () => {
    await orgsApi.transferOwnership(user.id)
    trackEvent('workspace_ownership_transferred')
    // The viewer is an admin from now on.
    void Promise.all([refreshUserData(), changes.refresh()])
  }
  return (
    <ConfirmDialog
      open
      onOpenChange={onClose}
      title="Transfer ownership?"
      description={`${orgUserDisplayName(user)} will become the workspace owner. You'll become an admin. Only the new owner can transfer it back.`}
      confirmLabel="Transfer"
      busyLabel="Transferring…"
      unexplained="Failed to transfer ownership"
      onConfirm={transfer}
    />
  )
}
