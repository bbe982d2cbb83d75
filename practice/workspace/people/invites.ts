/** Invitations to a workspace: each works once, for seven days. */
import { randomBytes } from 'node:crypto'

import { found, Refusal } from '../http/call'
import { companyOf, memberOf } from './people'
import { isoNow, newId, sendMail, worldPart } from '../world'
import type { World } from '../world'

export type Invite = {
  id: string
  token: string
  company_id: string
  /** Empty for a link that anyone may use. */
  email: string
  created_by: string
  created_at: string
  expires_at: string
  /**
   * Null as long as the invitation is unused; any time in here closes it for isOpen.
   */
  used_at: string | null
}

/**
 * In milliseconds, to be added to getTime: 604,800,000.
 */
const LIFETIME = 7 * 24 * 3600_000

const invitesPart = worldPart(() => new Map<string, Invite>())

/**
 * Includes used and expired invitations; callers that want open ones must filter.
 */
export const invitesOf = (world: World, companyId: string): Invite[] =>
  [...invitesPart(world).values()].filter((invite) => invite.company_id === companyId)

/**
 * The address is normalised as in createAccount, because pendingInvites compares the two with
 * strict equality.
 */
export function addInvite(world: World, companyId: string, userId: string, email: string): Invite {
  const invite: Invite = {
    id: newId(),
    token: randomBytes(18).toString('base64url'),
    company_id: companyId,
    email: email.trim().toLowerCase(),
    created_by: userId,
    created_at: isoNow(world),
    expires_at: new Date(world.now().getTime() + LIFETIME).toISOString(),
    used_at: null,
  }
  invitesPart(world).set(invite.id, invite)
  return invite
}

/** Invites and, when there is an address, mails the link. */
export function createInvite(world: World, companyId: string, userId: string, email: string) {
  const invite = addInvite(world, companyId, userId, email)
  // The link carries the token, not the id, although requireInvite accepts either.
  const invite_url = `${world.pagesUrl}/invite?invite=${invite.token}`
  const subject = `Join ${companyOf(world, companyId).name}`
  // Tests the trimmed address, so one of blanks alone counts as none and no mail is sent.
  if (invite.email) sendMail(world, { to: invite.email, subject, link: invite_url })
  return { invite, invite_url }
}

/**
 * Both times are ISO strings in UTC, so comparing them as text compares them in time. At the very
 * moment of expires_at the invitation is already closed.
 */
const isOpen = (world: World, invite: Invite) => !invite.used_at && invite.expires_at > isoNow(world)

/** The open invitation of that id or token. */
export const requireInvite = (world: World, idOrToken: string): Invite =>
  found(
    [...invitesPart(world).values()].find(
      (invite) => [invite.id, invite.token].includes(idOrToken) && isOpen(world, invite),
    ),
    'This invitation was not found or has expired.',
  )

export function cancelInvite(world: World, companyId: string, id: string): void {
  const invite = invitesPart(world).get(id)
  // An unknown id gives undefined here, so it gets the same answer as an invitation of another
  // workspace, and nothing is deleted in either case.
  if (invite?.company_id !== companyId) throw new Refusal(404, 'There is no such invitation.')
  invitesPart(world).delete(id)
}

/** Invitations that the person may still accept, as the selection screens list them. */
export const pendingInvites = (world: World, userId: string, email: string) =>
  [...invitesPart(world).values()]
    .filter((invite) => invite.email === email && isOpen(world, invite))
    .filter((invite) => !memberOf(world, invite.company_id, userId))
    .map(({ id, company_id }) => {
      // The name is read at the time of listing, so the invitation itself need not store it.
      const { name } = companyOf(world, company_id)
      return { invite_id: id, company: { id: company_id, name } }
    })
