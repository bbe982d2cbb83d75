/** Accounts as sign-in hands them out. */
import type { CurrentUser } from '@/core/records'

import { noteEvent } from '../audit'
import { omit } from '../fields'
import { hashPassword } from './passwords'
import { memberOf, membershipsOf } from './people'
import { pendingInvites } from './invites'
import { startSession } from './tokens'
import { newId } from '../world'
import type { Account, World } from '../world'

export function createAccount(
  world: World,
  given: { email: string; name: string; password?: string; timezone?: string },
): Account {
  const account: Account = {
    id: newId(),
    zitadel_user_id: newId(),
    email: given.email.trim().toLowerCase(),
    name: given.name,
    password_hash: given.password ? hashPassword(given.password) : '',
    timezone: given.timezone ?? null,
    profile_image_url: null,
    is_super_admin: false,
    onboarding_completed: false,
  }
  world.accounts.set(account.id, account)
  return account
}

/** The account in one of its workspaces; without one in the first that is open to it. */
export function currentUser(world: World, account: Account, companyId: string): CurrentUser {
  const { id } = account
  // An empty companyId counts as none. The fallback then takes the first membership that is not
  // deactivated, in the order of world.members.
  const home = companyId || membershipsOf(world, id).find(({ deactivated }) => !deactivated)?.company_id
  // A named workspace that the account does not belong to gives null for role and company_id;
  // there is no fallback to another one.
  const member = home ? memberOf(world, home, id) : undefined
  return {
    ...omit(account, 'password_hash', 'onboarding_completed'),
    role: member?.role ?? null,
    company_id: member?.company_id ?? null,
    is_org_creator: isOrgCreator(world, id),
  }
}

/**
 * Looks at every workspace of the person, not just the one that currentUser settled on.
 */
const isOrgCreator = (world: World, userId: string): boolean =>
  world.members.some((member) => member.user_id === userId && member.is_org_creator)

export const onboardingStatus = (world: World, { id, onboarding_completed, is_super_admin }: Account) => ({
  onboarding_completed,
  is_org_creator: isOrgCreator(world, id),
  is_super_admin,
})

/** The answer of every call that signs somebody in. */
export function signInAnswer(world: World, account: Account) {
  const workspaces = membershipsOf(world, account.id)
  // Notes the login once for each membership, deactivated ones included, so a person in three
  // workspaces leaves three events.
  for (const { company_id } of workspaces)
    noteEvent({ world, companyId: company_id, userId: account.id }, 'auth.login')
  return {
    ...startSession(world, account),
    user: currentUser(world, account, ''),
    workspaces,
    pending_invites: pendingInvites(world, account.id, account.email),
    onboarding_status: onboardingStatus(world, account),
  }
}
