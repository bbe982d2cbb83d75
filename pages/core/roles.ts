/** The role as the backend sends it: "owner", "admin", and any other text or none counts as a member. */
type RoleText = string | null | undefined

export const isOwnerRole = (role: RoleText): boolean => role === 'owner'

export const isAdminRole = (role: RoleText): boolean => role === 'admin' || isOwnerRole(role)

export const roleLabel = (role: RoleText): string => {
  if (isOwnerRole(role)) return 'Owner'
  return isAdminRole(role) ? 'Admin' : 'Member'
}
