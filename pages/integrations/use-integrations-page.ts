/** What the page of integrations knows, and what it does for the views in its dialog. */
import { useMemo, useState } from 'react'
import { trackEvent } from '@/core/analytics'
import { useOrgDirectory } from '@/core/data/shared-lists'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import {
  type IntegrationAccessRequest,
  type IntegrationRecord,
  integrationsApi,
} from '@/core/endpoints/integrations'
import { messageOf } from '@/core/message-of'
import { usePermissions } from '@/core/permissions'
import { removeEntry } from '@/core/query/list-changes'
import { outdate, tellOtherWindows } from '@/core/query/other-windows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { joinReads } from '@/core/query/read-state'
import type { NangoCatalogEntry } from '@/core/records'
import { groupByRelationship } from './connection-helpers'
import type { McpCatalogEntry } from './mcp-catalog'
import { isMcpServerReady } from './mcp/mcp-status'
import { useIntegrationConnect } from './use-integration-connect'
import { useIntegrationCatalog } from './use-integration-logos'
import { useMcpConnections } from './mcp/use-mcp-connections'

export type McpDetailTarget = { serverId: string } | { entry: McpCatalogEntry }

/** What the dialog shows about one app; without any it shows the list of all. */
export type AppView =
  | { kind: 'connection'; record: IntegrationRecord }
  | { kind: 'preview'; entry: NangoCatalogEntry }
  | { kind: 'mcp'; target: McpDetailTarget }

export type AccessDecision = 'approve' | 'deny'

/**
 * Being never[], it fits each of the lists below. Being one array, it keeps `records` the same
 * between renders until something is read, so `groups` isn't computed again.
 */
const NONE: never[] = []

/**
 * Used by the query and by readRecord, so both put the same shape under the same key. A null
 * answer becomes an empty list, on which map and find still work.
 */
const readMine = async () => (await integrationsApi.list()) ?? NONE

export function useIntegrationsPage() {
  const { can } = usePermissions()
  const { users } = useOrgDirectory()
  const mcp = useMcpConnections('integrations')
  const catalogue = useIntegrationCatalog()
  const mine = useWorkspaceQuery({ queryKey: queryKeys.integrations.mine, queryFn: readMine })
  // Nobody misses requests that can't be read: whoever asked can ask again.
  const pending = useWorkspaceQuery({
    queryKey: queryKeys.integrations.accessRequests,
    queryFn: async () => (await integrationsApi.listAllAccessRequests()) ?? NONE,
  })
  const { companyId, queryKey } = mine
  const refresh = () => outdate(queryKey)
  const records: readonly IntegrationRecord[] = mine.data ?? NONE
  const services: readonly NangoCatalogEntry[] = catalogue.data ?? NONE
  const requests: readonly IntegrationAccessRequest[] = pending.data ?? NONE

  // Names of connections and of tool servers count together, so a new one can be held against
  // both. A record without a label counts under its provider's name.
  const connect = useIntegrationConnect({
    takenNames: [
      ...records.map(({ label, provider }) => label || provider || ''),
      ...mcp.list.map(({ name }) => name),
    ],
    onConnected: () => void refresh(),
  })

  // Five relationships become two lists. The order in which they are spread is the order in each
  // list: owned ones come before those shared directly, and these before those shared through a
  // group.
  const groups = useMemo(() => {
    const { owned, shared, sharedViaGroup, admin, available } = groupByRelationship(records)
    return { yours: [...owned, ...shared, ...sharedViaGroup], others: [...admin, ...available] }
  }, [records])
  // This filter and the next are opposites, so each server stands in exactly one of the two lists.
  const readyServers = mcp.list.filter(isMcpServerReady)
  const idleServers = mcp.list.filter((server) => !isMcpServerReady(server))

  const [isListOpen, setListOpen] = useState(false)
  const [listSearch, setListSearch] = useState('')
  const [view, setView] = useState<AppView>()
  // An id rather than a flag, so that the views can tell which request is being decided.
  const [decidingId, setDecidingId] = useState<string | null>(null)
  const [askingId, setAskingId] = useState<string | null>(null)

  // Changes the cached list without a request. The other records stay the same objects, and an id
  // that isn't in the list changes none of them.
  const patchRecord = (id: string, change: (record: IntegrationRecord) => IntegrationRecord) =>
    queryClient.patch(queryKeys.integrations.mine(companyId), (known) =>
      known.map((record) => (record.id === id ? change(record) : record)),
    )

  // The record is marked as pending after the server has accepted the request, so a failure leaves
  // nothing to take back.
  const requestIntegrationAccess = async ({ id, provider }: IntegrationRecord) => {
    setAskingId(id)
    connect.setError(null)
    try {
      await integrationsApi.requestAccess(id)
      trackEvent('integration_access_requested', { provider: provider || id })
      patchRecord(id, (record) => ({ ...record, access_request_status: 'pending' }))
      tellOtherWindows(queryKey)
    } catch (failure) {
      connect.setError(messageOf(failure, 'Failed to request access.'))
    }
    // Cleared only if it is still this one. If A is asked for and then B, the end of A leaves the
    // mark on B.
    setAskingId((asking) => (asking === id ? null : asking))
  }

  const decideConnectionAccessRequest = async (
    { id, integration_connection_id: connectionId }: IntegrationAccessRequest,
    decision: AccessDecision,
  ) => {
    // Without a connection there is nothing to send the decision to. This returns before the mark
    // is set, so none has to be cleared.
    if (!connectionId) return
    setDecidingId(id)
    connect.setError(null)
    try {
      await integrationsApi.decideAccessRequest(connectionId, id, decision)
      // The same request can stand in the list of the whole workspace and in that of its
      // connection. Both are patched and announced, or one would go on showing a request that is
      // settled.
      const lists = [
        queryKeys.integrations.accessRequests(companyId),
        queryKeys.integrations.connectionAccessRequests(companyId, connectionId),
      ]
      for (const list of lists) queryClient.patch(list, removeEntry(id))
      tellOtherWindows(...lists)
      // Whoever was let in stands among those with whom it is shared.
      if (decision === 'approve') await outdate(queryKeys.integrations.connection(companyId, connectionId))
    } catch (failure) {
      // Failures here go to the same error as those of connecting, so a new step replaces the
      // message of the one before.
      connect.setError(messageOf(failure, 'Failed to decide request.'))
      // Somebody else may have decided.
      void outdate(queryKeys.integrations.accessRequests(companyId))
    }
    // The inbox waits for the same decision.
    void outdate(queryKeys.notifications.all(companyId))
    setDecidingId((deciding) => (deciding === id ? null : deciding))
  }

  // Tool servers are left out, so a slow read of them doesn't hold up the rest. isComplete takes
  // them in.
  const isLoading = catalogue.isLoading || mine.isLoading || pending.isLoading
  return {
    mcp,
    connect,
    users,
    services,
    records,
    requests,
    groups,
    readyServers,
    idleServers,
    isLoading,
    /** The tool servers have been read too, or can't be. */
    isComplete: !isLoading && mcp.query.status !== 'pending',
    /** How far the service's catalogue and the user's connections to it are read. */
    read: joinReads(catalogue, mine),
    /** The same of everything that is connected. */
    connections: joinReads(mine, mcp.query),
    // The key has to match exactly, unlike in the search for a logo, which ignores case and also
    // looks at names.
    serviceOf: (provider: string) => services.find(({ unique_key }) => unique_key === provider),
    requestCountOf: (connectionId: string) =>
      requests.filter((request) => request.integration_connection_id === connectionId).length,
    // Either the right to manage all integrations is enough, or being owner or admin of this one
    // record.
    mayManage: ({ relationship }: IntegrationRecord) =>
      can('canManageIntegrations') || relationship === 'owner' || relationship === 'admin',

    view,
    isDialogOpen: isListOpen || view !== undefined,
    listSearch,
    setListSearch,
    openList: () => setListOpen(true),
    open: setView,
    /** Only where there is a list to go back to. */
    goBack: isListOpen ? () => setView(undefined) : undefined,
    /** What this view was about is gone. Meanwhile the user may have opened another one. */
    leave: () => setView((shown) => (shown === view ? undefined : shown)),
    // The view and the list have to go together: with the list still open, clearing the view would
    // lead back to the list instead of closing the dialog. The search is emptied for the next
    // opening.
    close: () => {
      setView(undefined)
      setListOpen(false)
      setListSearch('')
    },

    /** As others have left it. */
    readRecord: async (id: string) =>
      (await queryClient.readAgain({ queryKey, queryFn: readMine })).find((record) => record.id === id),
    patchRecord,
    refresh,
    requestIntegrationAccess,
    askingId,
    decideConnectionAccessRequest,
    decidingId,
  }
}

export type IntegrationsPage = ReturnType<typeof useIntegrationsPage>
