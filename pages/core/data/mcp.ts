import { useCallback, useEffect } from 'react'
import { useAuth } from '../accounts/auth-provider'
import { mcpServersApi } from '../endpoints/mcp-servers'
import { queryClient } from '../query/query-cache'
import { queryKeys } from '../query/query-keys'
import { useCachedQuery } from '../query/use-cached-query'
import type { ShareRecord } from '../records'

/** Tells every window of the application that an OAuth connection was completed. */
export const MCP_OAUTH_CHANNEL = 'orvel:mcp-oauth'

/** Completes a connection that was begun elsewhere, and announces it. */
export async function completeMcpOAuth(state: string, code: string, issuer: string): Promise<unknown> {
  const answer = await mcpServersApi.completeOAuth(state, code, issuer)
  // A channel opened for this alone also reaches the listeners of its own window.
  const channel = new BroadcastChannel(MCP_OAUTH_CHANNEL)
  // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a channel has only one origin
  channel.postMessage(answer)
  channel.close()
  return answer
}

const { create, test, update, remove, trust, startOAuth, startNewOAuth, disconnectOAuth } = mcpServersApi
const operations = { create, test, update, remove, trust, startOAuth, startNewOAuth, disconnectOAuth }

/** The workspace's MCP servers, refreshed when a connection was completed in any window. */
export function useMcpServers() {
  const { activeWorkspaceId: companyId } = useAuth()
  const query = useCachedQuery({
    queryKey: queryKeys.integrations.mcpServers(companyId ?? ''),
    queryFn: mcpServersApi.list,
    enabled: companyId !== null,
  })
  const refresh = useCallback(
    () =>
      queryClient.invalidateQueries({
        queryKey: queryKeys.integrations.mcpServers(companyId ?? ''),
        exact: true,
      }),
    [companyId],
  )
  useEffect(() => {
    const channel = new BroadcastChannel(MCP_OAUTH_CHANNEL)
    channel.addEventListener('message', () => void refresh())
    return () => channel.close()
  }, [refresh])
  return { ...query, ...operations, refresh }
}

export function useMcpServerTools(serverId: string | null | undefined) {
  const { activeWorkspaceId: companyId } = useAuth()
  return useCachedQuery({
    queryKey: queryKeys.integrations.mcpTools(companyId ?? '', serverId ?? ''),
    queryFn: () => mcpServersApi.tools(serverId!),
    enabled: companyId !== null && Boolean(serverId),
  })
}

/** With whom the OAuth connection of a server is shared. */
export function useMcpOAuthShares(serverId: string | null | undefined) {
  const { activeWorkspaceId: companyId } = useAuth()
  const queryKey = queryKeys.integrations.mcpOAuthShares(companyId ?? '', serverId ?? '')
  const query = useCachedQuery({
    queryKey,
    queryFn: () => mcpServersApi.listOAuthShares(serverId!),
    enabled: companyId !== null && Boolean(serverId),
  })
  const share = async (subjectType: ShareRecord['subject_type'], subjectId: string) => {
    await mcpServersApi.createOAuthShare(serverId!, { subject_type: subjectType, subject_id: subjectId })
    await queryClient.invalidateQueries({ queryKey })
  }
  const revoke = async (shareId: string) => {
    await mcpServersApi.revokeOAuthShare(serverId!, shareId)
    await queryClient.invalidateQueries({ queryKey })
  }
  return { ...query, share, revoke }
}

/** The address that an outside authorization server has to know. */
export function useMcpOAuthRedirectUri(enabled: boolean) {
  const { activeWorkspaceId: companyId } = useAuth()
  return useCachedQuery({
    queryKey: queryKeys.integrations.mcpOAuthRedirectUri(companyId ?? ''),
    queryFn: async () => (await mcpServersApi.oauthRedirectUri()).redirect_uri,
    enabled: enabled && companyId !== null,
    staleTime: Infinity,
  })
}

/** Completes a connection once, in the window that the authorization server came back to, and closes it. */
export function useMcpOAuthCompletion(code: string, state: string, issuer: string) {
  const { activeWorkspaceId: companyId } = useAuth()
  return useCachedQuery({
    queryKey: queryKeys.integrations.mcpOAuthComplete(companyId ?? '', state),
    queryFn: async () => {
      const answer = await completeMcpOAuth(state, code, issuer)
      window.close()
      return answer
    },
    enabled: companyId !== null && code !== '' && state !== '',
    staleTime: Infinity,
    // The code is good for one attempt, whether it succeeds or fails.
    refetchOnWindowFocus: false,
    refetchOnReconnect: false,
  })
}
