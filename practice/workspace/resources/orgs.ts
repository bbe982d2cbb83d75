/** Workspaces: making, joining and naming them, invitations and ownership. */
import type { InviteResolution, OrgCheckResult, OrgInvite } from '@/core/endpoints/organisation'

import { noteEvent } from '../audit'
import { del, filled, get, patch, post, publicGet, Refusal, text } from '../http/call'
import { addMember, createCompany } from '../people/companies'
import { cancelInvite, createInvite, invitesOf, pendingInvites, requireInvite } from '../people/invites'
import {
  accountByEmail,
  accountOf,
  companyOf,
  memberOf,
  requireAdmin,
  requireCompany,
} from '../people/people'
import { storeImage } from '../talks/uploads'
import { isoNow } from '../world'

const domainOf = (email: string) => email.slice(email.indexOf('@') + 1)

export const orgs = [
  patch('/orgs', (context) => {
    requireAdmin(context)
    const company = companyOf(context.world, context.companyId)
    company.name = filled(context.body.name, 'A workspace needs a name.')
    return company
  }),

  get<OrgCheckResult>('/orgs/check', ({ world, userId, query }) => {
    const { email } = accountOf(world, userId)
    const invites = pendingInvites(world, userId, email)
    const given = query.get('invite')
    // Without an `invite` in the query this stays null or empty, and no invitation is looked up.
    const link = given && requireInvite(world, given)
    // One that names an address is among them, or it is somebody else's.
    if (link && !link.email) {
      const { id, name } = companyOf(world, link.company_id)
      // Put in front, so the invitation that the user followed comes before those that wait for
      // the address.
      invites.unshift({ invite_id: link.id, company: { id, name } })
    }
    // The first match in the map's order wins. Workspaces that the user already belongs to are
    // passed over, so a member is not offered the same one again.
    const company = [...world.companies.values()].find(
      ({ id, domain }) => domain === domainOf(email) && !memberOf(world, id, userId),
    )
    return company
      ? { invites, type: 'domain', company: { id: company.id, name: company.name } }
      : { invites, type: 'none' }
  }),

  /** By an invitation (its token, or its id with the workspace), or by the e-mail address's domain. */
  post<{ company: { id: string } }>('/orgs/join', ({ world, userId, body }) => {
    const { email } = accountOf(world, userId)
    // The token goes before the id, and both are looked up in the same way. With neither, the join
    // rests on the domain alone.
    const token = text(body.token) || text(body.invite_id)
    const invite = token ? requireInvite(world, token) : null
    // An invitation without an address passes this check for whoever holds it; one with an address
    // must match the account's exactly.
    if (invite?.email && invite.email !== email)
      throw new Refusal(403, 'This invitation is for another e-mail address.')
    // The invitation decides the workspace. A `company_id` in the body counts only when there is
    // no invitation, so an invitation to one workspace cannot open another.
    const company = companyOf(world, invite?.company_id ?? text(body.company_id))
    if (!invite && company.domain !== domainOf(email))
      throw new Refusal(403, 'You need an invitation to join this workspace.')
    addMember(world, company.id, userId)
    // Marked as used only once the member has been added: if addMember throws, the invitation
    // stays unused.
    if (invite) invite.used_at = isoNow(world)
    // The event is filed under the workspace just joined, which need not be the one that the call
    // came with.
    noteEvent({ world, companyId: company.id, userId }, 'org.user.joined')
    return { id: company.id, company }
  }),

  post<{ company: { id: string } }>('/orgs/create', ({ world, userId, body }) => {
    const name = filled(body.name, 'A workspace needs a name.')
    // Exactly 100 characters still pass, and 101 are refused. Length counts UTF-16 units, so an
    // emoji takes two or more.
    if (name.length > 100) throw new Refusal(400, 'The name is too long: 100 characters are the most.')
    const company = createCompany(world, name, text(body.domain), userId)
    noteEvent({ world, companyId: company.id, userId }, 'org.created', { name })
    return { id: company.id, company }
  }),

  post('/orgs/ownership/transfer', (context) => {
    const { world, userId, body } = context
    const companyId = requireCompany(context)
    const owner = memberOf(world, companyId, userId)
    const next = memberOf(world, companyId, text(body.user_id))
    if (owner?.role !== 'owner') throw new Refusal(403, 'Only the owner can transfer the ownership.')
    // Both checks come before either role changes, so a refusal leaves the workspace as it was. An
    // owner who names themselves ends here too, as their role is "owner" and not "admin".
    if (next?.role !== 'admin' || next.deactivated)
      throw new Refusal(409, 'Only an active admin can become the owner.')
    // The two roles change together, with nothing between them that could fail, so the workspace
    // keeps exactly the one owner it had.
    owner.role = 'admin'
    next.role = 'owner'
    noteEvent(context, 'org.user.role_changed', { user_id: next.user_id, role: 'owner' })
    return {}
  }),

  publicGet<InviteResolution>('/orgs/invites/resolve', ({ world, query }) => {
    const { company_id, email } = requireInvite(world, query.get('token') ?? '')
    // For an open invitation the address is empty and `account_exists` is false without a lookup.
    return {
      company_name: companyOf(world, company_id).name,
      email,
      account_exists: email !== '' && accountByEmail(world, email) !== undefined,
    }
  }),

  get<OrgInvite[]>('/orgs/invites', (context) => {
    requireAdmin(context)
    return invitesOf(context.world, context.companyId)
  }),

  post<{ invite: OrgInvite; invite_url: string }>('/orgs/invites', (context) => {
    const companyId = requireCompany(context)
    const email = text(context.body.email)
    // An open invitation has no address, so the event then carries no `email` at all instead of an
    // empty one.
    noteEvent(context, 'org.user.invited', email ? { email } : {})
    return createInvite(context.world, companyId, context.userId, email)
  }),

  del('/orgs/invites/:id', (context) => {
    requireAdmin(context)
    cancelInvite(context.world, context.companyId, context.params.id ?? '')
    noteEvent(context, 'org.invite.revoked')
  }),

  post<{ image_url: string }>('/orgs/image', (context) => {
    requireAdmin(context)
    // Stored first: if that throws, the workspace keeps its former image.
    const image_url = storeImage(context)
    companyOf(context.world, context.companyId).image_url = image_url
    return { image_url }
  }),

  del('/orgs/image', (context) => {
    requireAdmin(context)
    // Only the reference is cleared here; the upload itself is not touched.
    companyOf(context.world, context.companyId).image_url = null
  }),
]
