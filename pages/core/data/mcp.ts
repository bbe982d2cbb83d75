import { useCallback } from 'react'
import { endBegunSignIn } from '../accounts/begun-sign-ins'
import { mcpServersApi } from '../endpoints/mcp-servers'
import { ANY, outdate } from '../query/other-windows'
import { queryClient } from '../query/query-cache'
import { queryKeys } from '../query/query-keys'
import type { ShareRecord } from '../records'
import { useWorkspaceQuery } from './workspace-query'

/** Tells every window of the application that an OAuth connection was completed. */
export const MCP_OAUTH_CHANNEL = 'orvel:mcp-oauth'

/** An agent may do something from now on without asking: the tools of its project say so. */
export const outdateToolsProfiles = (): void => void outdate([ANY, 'tools-profile'])

/** An app or a tool server was connected, or no longer is: flows and projects list them too. */
export const outdateConnectedApps = (): void =>
  void outdate(['flow-integration-actions'], ['flow-integration-triggers'], [ANY, 'tools-profile'])

/** Completes a connection that was begun elsewhere, and announces it. */
export async function completeMcpOAuth(state: string, code: string, issuer: string): Promise<unknown> {
  const { answer, companyId } = await endBegunSignIn(state, () =>
    mcpServersApi.completeOAuth(state, code, issuer),
  )
  // Whoever has gone on meanwhile finds it connected in the next conversation, and in flows.
  void outdate(queryKeys.integrations.mcpServers(companyId))
  outdateConnectedApps()
  // A channel opened for this alone also reaches the listeners of its own window.
  const channel = new BroadcastChannel(MCP_OAUTH_CHANNEL)
  // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a channel has only one origin
  channel.postMessage(answer)
  channel.close()
  return answer
}

const { create, test, update, remove, trust, startOAuth, startNewOAuth } = mcpServersApi
const operations = { create, test, update, remove, trust, startOAuth, startNewOAuth }

/** The workspace's MCP servers. */
export function useMcpServers() {
  const queryFn = mcpServersApi.list
  const { companyId, queryKey, ...query } = useWorkspaceQuery({
    queryKey: queryKeys.integrations.mcpServers,
    queryFn,
  })
  const refresh = useCallback(() => {
    outdateConnectedApps()
    return outdate(queryKeys.integrations.mcpServers(companyId))
  }, [companyId])
  const disconnectOAuth = async (serverId: string) => {
    await mcpServersApi.disconnectOAuth(serverId)
    // The account with which somebody signs in next is not shared with the same people.
    const queryKey = queryKeys.integrations.mcpOAuthShares(companyId, serverId)
    void queryClient.invalidateQueries({ queryKey, refetchType: 'none' })
  }
  return {
    ...query,
    ...operations,
    disconnectOAuth,
    refresh,
    /** As others have left them. */
    read: () => queryClient.readAgain({ queryKey, queryFn }),
  }
}

export function useMcpServerTools(serverId: string | null | undefined) {
  return useWorkspaceQuery({
    queryKey: (companyId) => queryKeys.integrations.mcpTools(companyId, serverId),
    queryFn: () => mcpServersApi.tools(serverId!),
    enabled: Boolean(serverId),
  })
}

/** With whom the OAuth connection of a server is shared. */
export function useMcpOAuthShares(serverId: string | null | undefined) {
  const { queryKey, ...query } = useWorkspaceQuery({
    queryKey: (companyId) => queryKeys.integrations.mcpOAuthShares(companyId, serverId),
    queryFn: () => mcpServersApi.listOAuthShares(serverId!),
    enabled: Boolean(serverId),
  })
  const share = async (subjectType: ShareRecord['subject_type'], subjectId: string) => {
    await mcpServersApi.createOAuthShare(serverId!, { subject_type: subjectType, subject_id: subjectId })
    await outdate(queryKey)
  }
  const revoke = async (shareId: string) => {
    await mcpServersApi.revokeOAuthShare(serverId!, shareId)
    await outdate(queryKey)
  }
  return { ...query, share, revoke }
}

/** The address that an outside authorization server has to know. */
export function useMcpOAuthRedirectUri(enabled: boolean) {
  return useWorkspaceQuery({
    queryKey: queryKeys.integrations.mcpOAuthRedirectUri,
    queryFn: async () => (await mcpServersApi.oauthRedirectUri()).redirect_uri,
    enabled,
    staleTime: Infinity,
  })
}

/** Completes a connection once, in the window that the authorization server came back to, and closes it. */
export function useMcpOAuthCompletion(code: string, state: string, issuer: string) {
  return useWorkspaceQuery({
    queryKey: (companyId) => queryKeys.integrations.mcpOAuthComplete(companyId, state),
    queryFn: async () => {
      const answer = await completeMcpOAuth(state, code, issuer)
      window.close()
      return answer
    },
    enabled: code !== '' && state !== '',
    staleTime: Infinity,
    // The code is good for one attempt, whether it succeeds or fails.
    refetchOnWindowFocus: false,
    refetchOnReconnect: false,
  })
}
