/** Connections of outside services: whose they are, who may use them, and what agents may do with them. */
import type { IntegrationAccessRequest, IntegrationRecord } from '@/core/endpoints/integrations'
import type { IntegrationConnection, ShareRecord } from '@/core/records'

import { Refusal, text, withId } from '../http/call'
import type { CallContext } from '../http/call'
import { notifyOfAccess } from '../talks/news'
import { accountOf, isAdmin, ownRecords, requireCompany } from '../people/people'
import { connections as samples, services } from '../seed/services'
import type { ServiceAction } from '../seed/services'
import { addShare, isSharedWith } from './shares'
import { isoNow, newId, stableId, worldPart } from '../world'
import type { World } from '../world'

/**
 * What the workspace keeps of a connection beyond the shared record. The shares and requests are
 * live arrays: addShare and askForAccess push into them, so the connection needn't be stored again
 * after a change.
 */
export interface Connection extends IntegrationConnection {
  company_id: string
  owner_id: string
  /** The actions that its owner has blocked. */
  disabled: Set<string>
  shares: ShareRecord[]
  requests: IntegrationAccessRequest[]
}

export const connections = worldPart(
  (world) => new Map(samples.map((sample) => seedConnection(world, sample))),
)

/**
 * The ids are derived from names, so a sample's people and workspace get the same ids wherever
 * stableId is given the same words. Those in askedBy go through askForAccess and so cause a
 * notification as a live request does.
 */
function seedConnection(world: World, sample: (typeof samples)[number]): [string, Connection] {
  const { workspace, provider, label, owner, sharedWith = [], askedBy = [] } = sample
  const [company_id, owner_id] = [stableId(`workspace ${workspace}`), stableId(`user ${owner}`)]
  const id = stableId(`connection ${workspace} ${provider}`)
  const connection = newConnection(world, { id, company_id, owner_id, provider, label, connection_id: id })
  for (const person of sharedWith) addShare(world, connection.shares, 'user', stableId(`user ${person}`))
  for (const person of askedBy) askForAccess(world, connection, stableId(`user ${person}`))
  return [id, connection]
}

/**
 * The given fields are spread last and win over the defaults. Seeding passes its own id that way,
 * while addConnection leaves the id out and gets a new one; an id passed as undefined would
 * overwrite the new one.
 */
const newConnection = (
  world: World,
  given: Pick<Connection, 'company_id' | 'owner_id' | 'provider' | 'label' | 'connection_id'> & {
    id?: string
  },
): Connection => ({
  id: newId(),
  is_active: true,
  disabled: new Set(),
  shares: [],
  requests: [],
  created_at: isoNow(world),
  updated_at: isoNow(world),
  ...given,
})

/** Remembers a connection that the caller has made; a second report of the same one changes nothing. */
export function addConnection(context: CallContext, fields: Record<string, unknown>): Connection {
  const company_id = requireCompany(context)
  const provider = text(fields.provider)
  if (!actionsOf(provider)) throw new Refusal(400, `There is no service ${provider || 'without a name'}.`)
  const connection_id = text(fields.connection_id) || newId()
  // Reports are matched by connection_id among the records that connectionsOf gives the caller. A
  // report without one gets a fresh id above and so counts as new, while a repeat keeps the label
  // and owner of the first.
  const known = connectionsOf(context).find((one) => one.connection_id === connection_id)
  if (known) return known
  const label = text(fields.label).trim() || null
  const given = { company_id, owner_id: context.userId, provider, label, connection_id }
  const connection = newConnection(context.world, given)
  connections(context.world).set(connection.id, connection)
  return connection
}

export const removeConnection = (world: World, id: string): boolean => connections(world).delete(id)

export const serviceOf = (key: string) => services.find((service) => service.unique_key === key)
export const actionsOf = (provider: string): ServiceAction[] | undefined => serviceOf(provider)?.actions

export const connectionsOf = (context: CallContext): Connection[] =>
  ownRecords(context, connections(context.world))

/**
 * The first match decides, so the order is the ranking: owner, own share, share through a group,
 * then admin. An admin with whom the connection is shared counts as shared and may use it; without
 * a share the answer is admin, which usableConnections leaves out.
 */
export function relationshipOf(
  context: CallContext,
  connection: Connection,
): IntegrationRecord['relationship'] {
  const { world, userId } = context
  if (connection.owner_id === userId) return 'owner'
  if (isSharedWith(world, connection.shares, userId, 'user')) return 'shared'
  if (isSharedWith(world, connection.shares, userId, 'org_group')) return 'shared_via_group'
  return isAdmin(context) ? 'admin' : 'none'
}

/** Those that the caller's agents and canvases may use. */
export const usableConnections = (context: CallContext): Connection[] =>
  connectionsOf(context).filter((one) => !['none', 'admin'].includes(relationshipOf(context, one)))

export const requireConnection = (context: CallContext): Connection =>
  withId(connectionsOf(context), context.params.id, 'connection')

/**
 * Asks for owner or admin directly instead of through relationshipOf, which would answer shared
 * for an admin who also has a share.
 */
export function requireManagedConnection(context: CallContext): Connection {
  const connection = requireConnection(context)
  // Admins may do so too when it is shared with them.
  if (connection.owner_id !== context.userId && !isAdmin(context))
    throw new Refusal(403, 'Only the owner and admins can change this connection.')
  return connection
}

/**
 * Allows one open request per person and connection. Once a request is no longer pending, the same
 * person may ask again.
 */
export function askForAccess(world: World, connection: Connection, userId: string): IntegrationAccessRequest {
  if (connection.requests.some((one) => one.requester_id === userId && one.status === 'pending'))
    throw new Refusal(409, 'You have asked for this connection already.')
  const request: IntegrationAccessRequest = {
    id: newId(),
    integration_connection_id: connection.id,
    requester_id: userId,
    requester_name: accountOf(world, userId).name,
    connection_label: connection.label,
    provider: connection.provider,
    status: 'pending',
  }
  // Stored before the notice goes out, so that the request can already be found on the connection
  // when notifyOfAccess runs.
  connection.requests.push(request)
  notifyOfAccess(world, connection, request)
  return request
}
