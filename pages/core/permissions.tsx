/**
 * What the signed-in user may see and do in the active workspace. The flags shape the interface only; the
 * backend checks every request by itself.
 */
import { createContext, type ReactNode, useContext, useMemo } from 'react'
import { useAuth } from './accounts/auth-provider'
import { useProvided } from './provided'
import { isAdminRole, isOwnerRole } from './roles'

/**
 * Derives the flags from four facts. `isSuperAdmin` widens the abilities but leaves the `isOrg…`
 * flags as they are: (true, false, undefined, false) can edit secrets, yet `isOrgAdmin` and
 * `isOrgMember` stay false.
 */
export const computePermissions = (
  isSuperAdmin: boolean,
  isOrgCreator: boolean,
  role: string | null | undefined,
  isOrgMember: boolean,
) => {
  const isOrgAdmin = isAdminRole(role)
  const asMember = isOrgMember || isSuperAdmin
  // Rests on the role and not on membership, so an administrator's role grants these abilities
  // even when `isOrgMember` is false.
  const asAdmin = isOrgAdmin || isSuperAdmin
  return {
    isSuperAdmin,
    isOrgAdmin,
    isOrgOwner: isOwnerRole(role),
    isOrgCreator,
    isOrgMember,
    canSendMessages: true,
    canInviteUsers: asMember,
    canManageInvites: asAdmin,
    canManageUsers: asAdmin,
    canManageGroups: asMember,
    canViewSecrets: asMember,
    canCreateSecrets: asMember,
    canEditSecrets: asAdmin,
    canDeleteSecrets: asAdmin,
    canAddIntegrations: asMember,
    canManageIntegrations: asAdmin,
    canConnectSlack: asAdmin,
    canDisconnectSlack: asAdmin,
  }
}

/**
 * Taken from the object that `computePermissions` returns: a flag added or renamed there changes
 * the names that `can` and `useCan` accept.
 */
export type PermissionFlags = ReturnType<typeof computePermissions>
export type PermissionFlag = keyof PermissionFlags

interface PermissionsValue {
  permissions: PermissionFlags
  can: (flag: PermissionFlag) => boolean
  canAny: (...flags: PermissionFlag[]) => boolean
  canAll: (...flags: PermissionFlag[]) => boolean
}

/**
 * `canAny` called without flags answers false and `canAll` answers true, so a list of flags built
 * at run time may need its empty case handled by the caller.
 */
export const permissionsValue = (permissions: PermissionFlags): PermissionsValue => ({
  permissions,
  can: (flag) => permissions[flag],
  canAny: (...flags) => flags.some((flag) => permissions[flag]),
  canAll: (...flags) => flags.every((flag) => permissions[flag]),
})

/**
 * Null stands for a missing provider, which is how `useCanSendMessages` notices it and falls back
 * to true.
 */
const PermissionsContext = createContext<PermissionsValue | null>(null)

export function PermissionsProvider({ children }: { children: ReactNode }) {
  const { isSuperAdmin, dbUser, company } = useAuth()
  // Without a user record nobody is the creator, and the role stays undefined.
  const isOrgCreator = dbUser?.is_org_creator ?? false
  const role = dbUser?.role
  const isOrgMember = company !== null
  // The four facts are primitives, so the same value object is kept until one of them changes.
  // Building it on each render would render every consumer of the context again.
  const value = useMemo(
    () => permissionsValue(computePermissions(isSuperAdmin, isOrgCreator, role, isOrgMember)),
    [isSuperAdmin, isOrgCreator, role, isOrgMember],
  )
  return <PermissionsContext value={value}>{children}</PermissionsContext>
}

export const usePermissions = (): PermissionsValue =>
  useProvided(PermissionsContext, 'usePermissions must be used within a PermissionsProvider')

/**
 * Has no fallback of its own, unlike `useCanSendMessages`, so it belongs below the provider.
 */
export const useCan = (flag: PermissionFlag): boolean => usePermissions().can(flag)

/** Safe outside the provider too: composers also stand on pages that have none. */
export const useCanSendMessages = (): boolean =>
  useContext(PermissionsContext)?.permissions.canSendMessages ?? true
