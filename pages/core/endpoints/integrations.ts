/*
 * Builds the requests for integrations, their shares and access requests, the actions of a
 * provider and the stored connections. Two reads are evened out before callers see them: the list
 * passes through soundIntegration, and the detail gets its missing lists filled in. The other
 * calls hand on what the request helpers resolve with. Paths are built when the request is made,
 * so an id such as "a/b" rejects the returned promise and no request goes out.
 */
import type { IntegrationConnection, ShareRecord } from '../records'
import { kindOf } from '../sound-records'
import { at, del, get, patch, post, put, query, type Sparse } from './operation'

export interface IntegrationRecord {
  id: string
  provider: string
  label?: string | null
  relationship: 'owner' | 'admin' | 'shared' | 'shared_via_group' | 'none'
  owner?: { id: string; name?: string | null } | null
  access_request_status?: string | null
  disabled_action_ids?: string[] | null
}

export interface IntegrationDetail {
  tools: {
    integration_action_id: string
    name: string
    description?: string | null
    permission?: string
    disabled: boolean
  }[]
  /**
   * Integration action ids, the same kind that a tool carries in integration_action_id; get
   * matches the two to work out which tools are blocked.
   */
  disabled_action_ids: string[]
  shares: ShareRecord[]
}

export interface IntegrationAccessRequest {
  id: string
  integration_connection_id: string
  requester_id: string
  requester_name?: string | null
  connection_label?: string | null
  provider: string
  status?: string
}

export interface NewShare {
  subject_type: ShareRecord['subject_type']
  subject_id: string
}

const soundIntegration = kindOf<IntegrationRecord>({ provider: '' })

/**
 * True gives "?status=pending". False gives an empty text, because query leaves out undefined
 * values, so the request then carries no status filter at all.
 */
const pendingQuery = (pendingOnly: boolean): string => query({ status: pendingOnly ? 'pending' : undefined })

export const integrationsApi = {
  list: () => get(at`/integrations`).then(soundIntegration.list),
  // Accepts a null answer or one without its lists: spreading null adds nothing, and tools,
  // disabled_action_ids and shares each fall back to an empty array, so callers can loop over them
  // unchecked. These members must stay after the spread, or a null from the answer would overwrite
  // the fallback.
  get: async (integrationId: string): Promise<IntegrationDetail> => {
    const told = await get<Sparse<IntegrationDetail> | null>(at`/integrations/${integrationId}`)
    const blockedIds = told?.disabled_action_ids ?? []
    // The tool's own flag wins, even when it is false; the id list decides only where the flag is
    // missing or null. With blocked ids ["a"], tool "a" without a flag comes out disabled, while
    // tool "a" with disabled: false stays enabled.
    const isBlocked = (tool: IntegrationDetail['tools'][number]) =>
      tool.disabled ?? blockedIds.includes(tool.integration_action_id)
    return {
      ...told,
      tools: (told?.tools ?? []).map((tool) => ({ ...tool, disabled: isBlocked(tool) })),
      disabled_action_ids: blockedIds,
      shares: told?.shares ?? [],
    }
  },
  /** An action id blocks that tool, "-" and the id allows it again. */
  patch: (integrationId: string, changes: { label?: string; disabled_action_ids?: string[] }) =>
    patch(at`/integrations/${integrationId}`, changes),
  delete: (integrationId: string) => del(at`/integrations/${integrationId}`),
  reassign: (integrationId: string, userId: string) =>
    post(at`/integrations/${integrationId}/reassign`, { new_owner_id: userId }),

  listShares: (integrationId: string) => get<ShareRecord[]>(at`/integrations/${integrationId}/shares`),
  createShare: (integrationId: string, share: NewShare) =>
    post(at`/integrations/${integrationId}/shares`, share),
  revokeShare: (integrationId: string, shareId: string) =>
    del(at`/integrations/${integrationId}/shares/${shareId}`),

  // Without an artifact id, or with an empty one, the request goes out with no body rather than
  // with an empty object.
  requestAccess: (integrationId: string, artifactId?: string) =>
    post(
      at`/integrations/${integrationId}/access-requests`,
      artifactId ? { artifact_id: artifactId } : undefined,
    ),
  // Covers all integrations, whereas listAccessRequests is bound to one. Both ask for pending
  // requests unless the caller passes false.
  listAllAccessRequests: (pendingOnly = true) =>
    get<IntegrationAccessRequest[]>(at`/integrations/access-requests`, pendingQuery(pendingOnly)),
  listAccessRequests: (integrationId: string, pendingOnly = true) =>
    get<IntegrationAccessRequest[]>(
      at`/integrations/${integrationId}/access-requests`,
      pendingQuery(pendingOnly),
    ),
  decideAccessRequest: (integrationId: string, requestId: string, decision: 'approve' | 'deny') =>
    post<IntegrationAccessRequest>(at`/integrations/${integrationId}/access-requests/${requestId}/decide`, {
      decision,
    }),

  install: (request: Record<string, unknown>) => post(at`/integrations/install`, request),
  installOauth: (request: Record<string, unknown>) => post(at`/integrations/install/oauth`, request),
}

export interface IntegrationAction {
  id: string
  name: string
  description?: string | null
  permission?: string
}

export const integrationActionsApi = {
  // The provider travels in the query, where it is percent-encoded, so characters that at refuses
  // in a plain path id are allowed here.
  listByProvider: (provider: string) =>
    get<IntegrationAction[]>(at`/integration-actions`, query({ provider })),
}

export const integrationConnectionsApi = {
  list: () => get<IntegrationConnection[]>(at`/integration-connections`),
  record: (connection: { provider: string; connection_id: string; label?: string }) =>
    post<IntegrationConnection>(at`/integration-connections`, connection),
  // Members set to undefined disappear when the body is turned into JSON; to send an emptied
  // value, pass null or an empty text.
  update: (connectionId: string, changes: Partial<IntegrationConnection>) =>
    put<IntegrationConnection>(at`/integration-connections/${connectionId}`, changes),
}
