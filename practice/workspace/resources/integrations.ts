/*
 * Routes for connections to outside services: who owns them, who shares them, and which of their
 * actions are switched off. How much a caller may do depends on the lookup a handler uses:
 * requireConnection for looking and asking, requireManagedConnection for changes, shares and
 * decisions. Disabled actions, shares and access requests hang on the stored connection, and
 * handlers change them in place. An approved request ends as a share for the person who asked.
 */
import type {
  IntegrationAccessRequest,
  IntegrationAction,
  IntegrationDetail,
  IntegrationRecord,
} from '@/core/endpoints/integrations'
import type { IntegrationConnection } from '@/core/records'

import { del, get, patch, post, Refusal, text, texts, withId } from '../http/call'
import type { CallContext } from '../http/call'
import { omit } from '../fields'
import {
  actionsOf,
  addConnection,
  askForAccess,
  connectionsOf,
  relationshipOf,
  removeConnection,
  requireConnection,
  requireManagedConnection,
  usableConnections,
} from '../integrations/integrations'
import type { Connection } from '../integrations/integrations'
import { notifyOfAccess } from '../talks/news'
import { accountOf } from '../people/people'
import { addShare, removeShare } from '../integrations/shares'
import { isoNow } from '../world'

/**
 * The record depends on who asks: relationship and access_request_status are those of the caller.
 * The caller's last request in the list counts, so after one denied and one pending the status is
 * pending, and with none it is null.
 */
function recordOf(
  context: CallContext,
  connection: Connection,
): IntegrationRecord & { disabled_action_ids: string[] } {
  const { id, provider, label, owner_id, disabled, requests } = connection
  return {
    id,
    provider,
    label,
    relationship: relationshipOf(context, connection),
    owner: { id: owner_id, name: accountOf(context.world, owner_id).name },
    access_request_status: requests.findLast((one) => one.requester_id === context.userId)?.status ?? null,
    disabled_action_ids: [...disabled],
  }
}

/**
 * Leaves out the owner, the shares and the other bookkeeping, which the type of the answer does
 * not carry.
 */
const connectionRecord = (connection: Connection) =>
  omit(connection, 'company_id', 'owner_id', 'disabled', 'shares', 'requests')

/**
 * Only status=pending narrows the list. Any other value, or none, returns decided requests as
 * well.
 */
const pendingOnly = ({ query }: CallContext, { requests }: Connection) =>
  requests.filter((one) => query.get('status') !== 'pending' || one.status === 'pending')

export const integrations = [
  get<IntegrationRecord[]>('/integrations', (context) =>
    connectionsOf(context).map((one) => recordOf(context, one)),
  ),

  get<IntegrationAccessRequest[]>('/integrations/access-requests', (context) =>
    connectionsOf(context)
      .filter((one) => ['owner', 'admin'].includes(relationshipOf(context, one)))
      .flatMap((one) => pendingOnly(context, one)),
  ),

  get<IntegrationDetail>('/integrations/:id', (context) => {
    const connection = requireConnection(context)
    // Refused before tools and shares are put together, so a caller without a relationship learns
    // neither.
    if (relationshipOf(context, connection) === 'none')
      throw new Refusal(403, 'This connection is not shared with you.')
    const { provider, disabled, shares } = connection
    // A provider without known actions yields an empty list of tools. The disabled flag is looked
    // up by the action's id, which goes out as integration_action_id.
    const tools = (actionsOf(provider) ?? []).map(({ id, ...action }) => ({
      integration_action_id: id,
      ...action,
      disabled: disabled.has(id),
    }))
    return { ...recordOf(context, connection), tools, shares }
  }),

  patch('/integrations/:id', (context) => {
    const connection = requireManagedConnection(context)
    const { label, disabled_action_ids } = context.body
    // A label that was not sent stays as it is, while a blank one is stored as null.
    if (label !== undefined) connection.label = text(label).trim() || null
    // The list holds changes, not the full state: "a" disables action a and "-a" enables it again.
    // Ids that are not mentioned keep their state, and entries apply in order, so "a" followed by
    // "-a" leaves it enabled.
    for (const entry of texts(disabled_action_ids)) {
      if (entry.startsWith('-')) connection.disabled.delete(entry.slice(1))
      else connection.disabled.add(entry)
    }
    connection.updated_at = isoNow(context.world)
    return recordOf(context, connection)
  }),

  del('/integrations/:id', (context) => {
    removeConnection(context.world, requireManagedConnection(context).id)
  }),

  post('/integrations/:id/shares', (context) => {
    const { subject_type, subject_id } = context.body
    return addShare(context.world, requireManagedConnection(context).shares, subject_type, subject_id)
  }),
  del('/integrations/:id/shares/:shareId', (context) =>
    removeShare(requireManagedConnection(context).shares, context.params.shareId),
  ),

  get<IntegrationAccessRequest[]>('/integrations/:id/access-requests', (context) =>
    pendingOnly(context, requireManagedConnection(context)),
  ),
  post('/integrations/:id/access-requests', (context) => {
    const connection = requireConnection(context)
    // includes compares by identity, so usableConnections has to hand out the same stored objects
    // as requireConnection for this check to hold.
    if (usableConnections(context).includes(connection))
      throw new Refusal(409, 'You can use this connection already.')
    return askForAccess(context.world, connection, context.userId)
  }),
  post<IntegrationAccessRequest>('/integrations/:id/access-requests/:requestId/decide', (context) => {
    const connection = requireManagedConnection(context)
    const { requests, shares } = connection
    const request = withId(requests, context.params.requestId, 'request')
    // A request is decided once. This also keeps a repeated approval from adding a second share or
    // notice.
    if (request.status !== 'pending') throw new Refusal(409, 'This request has already been decided.')
    // Anything other than 'approve' denies, a missing decision included.
    request.status = context.body.decision === 'approve' ? 'approved' : 'denied'
    // Approval is what opens the connection: the share is added for the requester first, then the
    // notice goes out. A denial only changes the status.
    if (request.status === 'approved') {
      addShare(context.world, shares, 'user', request.requester_id)
      notifyOfAccess(context.world, connection, request)
    }
    return request
  }),

  get<IntegrationAction[]>(
    '/integration-actions',
    ({ query }) => actionsOf(query.get('provider') ?? '') ?? [],
  ),

  get<IntegrationConnection[]>('/integration-connections', (context) =>
    usableConnections(context).map(connectionRecord),
  ),
  post<IntegrationConnection>('/integration-connections', (context) =>
    connectionRecord(addConnection(context, context.body)),
  ),
]
