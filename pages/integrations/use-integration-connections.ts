/** What the workspace has connected for its agents: outside services, and the tool servers among them. */
import { useMemo } from 'react'
import { outdateConnectedApps } from '@/core/data/mcp'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { integrationConnectionsApi } from '@/core/endpoints/integrations'
import { mcpServersApi } from '@/core/endpoints/mcp-servers'
import { ANY, outdate } from '@/core/query/other-windows'
import { queryKeys } from '@/core/query/query-keys'
import type { IntegrationConnection, McpServerConfig } from '@/core/records'
import { MCP_PROVIDER, mcpServerDisplayName, registerMcpServerNames } from '@/core/integrations/mcp-names'

const FRESH_FOR = 5 * 60_000

const NO_CONNECTIONS: readonly IntegrationConnection[] = []

function connectionOfServer(server: McpServerConfig): IntegrationConnection {
  const { id, name, enabled, trusted, oauth, created_at } = server
  return {
    id: `mcp:${id}`,
    provider: MCP_PROVIDER,
    connection_id: name,
    label: mcpServerDisplayName(name),
    is_active: enabled && trusted && (!oauth || oauth.connected),
    created_at,
    updated_at: created_at,
  }
}

/** Whoever lists connections goes on without those that can't be read, or with those that are known. */
export function useIntegrationConnections() {
  const { data: services = NO_CONNECTIONS } = useWorkspaceQuery({
    queryKey: queryKeys.integrations.connections,
    queryFn: async () => (await integrationConnectionsApi.list()) ?? NO_CONNECTIONS,
    staleTime: FRESH_FOR,
  })
  const { data: servers } = useWorkspaceQuery({
    queryKey: queryKeys.integrations.mcpServers,
    queryFn: mcpServersApi.list,
    staleTime: FRESH_FOR,
  })
  return useMemo(() => {
    // Names of tools are read with those of their servers.
    registerMcpServerNames(servers?.map(({ name }) => name) ?? [])
    const connections = servers?.length ? [...services, ...servers.map(connectionOfServer)] : services
    const getConnectionLabel = (connectionId: string | null | undefined): string | undefined => {
      const id = connectionId?.trim()
      const connection = id ? connections.find(({ connection_id }) => connection_id === id) : undefined
      return connection?.label?.trim() || undefined
    }
    return { connections, getConnectionLabel }
  }, [services, servers])
}

/** After a connection was made: the lists of all workspaces are read anew. */
export function invalidateIntegrationConnections(): void {
  outdateConnectedApps()
  void outdate([ANY, 'connections'])
}
