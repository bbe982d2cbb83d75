/*
 * Checks which flags each combination of the four facts switches on, and how `can`, `canAny` and
 * `canAll` read them. The table compares complete sets of flag names, so a flag granted by mistake
 * fails a row just as a missing one does.
 */
import { expect, it } from 'vitest'
import { computePermissions, type PermissionFlag, permissionsValue } from './permissions'

const granted = (...facts: Parameters<typeof computePermissions>): string[] =>
  Object.entries(computePermissions(...facts))
    .filter(([, value]) => value)
    .map(([flag]) => flag)

const memberAbilities: PermissionFlag[] = [
  'canSendMessages',
  'canInviteUsers',
  'canManageGroups',
  'canViewSecrets',
  'canCreateSecrets',
  'canAddIntegrations',
]
const adminAbilities: PermissionFlag[] = [
  'canManageInvites',
  'canManageUsers',
  'canEditSecrets',
  'canDeleteSecrets',
  'canManageIntegrations',
  'canConnectSlack',
  'canDisconnectSlack',
]

// The facts stand in the order of the parameters: super administrator, creator of the workspace,
// role, member. The last row has the abilities of an administrator but none of the `isOrg…` flags,
// since those describe the workspace alone.
it.each<[string, Parameters<typeof computePermissions>, string[]]>([
  ['a member', [false, false, 'member', true], ['isOrgMember', ...memberAbilities]],
  [
    'an administrator',
    [false, false, 'admin', true],
    ['isOrgAdmin', 'isOrgMember', ...memberAbilities, ...adminAbilities],
  ],
  [
    'the owner who made the workspace',
    [false, true, 'owner', true],
    ['isOrgAdmin', 'isOrgOwner', 'isOrgCreator', 'isOrgMember', ...memberAbilities, ...adminAbilities],
  ],
  ['nobody in particular, no workspace loaded', [false, false, undefined, false], ['canSendMessages']],
  [
    'a super administrator without a workspace',
    [true, false, undefined, false],
    ['isSuperAdmin', ...memberAbilities, ...adminAbilities],
  ],
])('%s', (_who, facts, expected) => {
  // Sorted on both sides, because the flags come in the order of the computed object and the
  // expected ones in that of the lists.
  expect(granted(...facts).sort()).toEqual(expected.sort())
})

it('combines flags', () => {
  const { can, canAny, canAll } = permissionsValue(computePermissions(false, false, 'member', true))
  expect(can('canManageUsers')).toBe(false)
  // Without flags `canAny` is false and `canAll` is true, as `some` and `every` are on an empty
  // list.
  expect([canAny(), canAll()]).toEqual([false, true])
  expect(canAny('canManageUsers', 'canViewSecrets')).toBe(true)
  expect(canAll('canManageUsers', 'canViewSecrets')).toBe(false)
})
