import { useMemo } from 'react'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { messagesApi } from '@/core/endpoints/messages'
import { queryKeys } from '@/core/query/query-keys'
import { hasRunningSubagents, hasSubagentSession, isDispatchSubagentsTool } from '../engine/message/subagents'
import { isUuid } from '@/core/uuid'
import type { ChatMessage, SubagentRun } from '../engine/message/chat-message'
import { parseSubagentList, resolveSubagents } from '../engine/rows/subagent-runs'

const NO_RUNS: readonly SubagentRun[] = []

/** The subagents that an agent's message sent out; asked of the backend when the message can't open any of them. */
export function useMessageSubagentRuns(message: ChatMessage): readonly SubagentRun[] {
  const { id, isUser, isStreaming, subagents, toolDetails, agentTrace } = message
  const known = useMemo(
    () => resolveSubagents(subagents, toolDetails, agentTrace) ?? NO_RUNS,
    [subagents, toolDetails, agentTrace],
  )
  const canOpen = known.some(hasSubagentSession)
  const maySend =
    Boolean(isStreaming) ||
    known.length > 0 ||
    [...(toolDetails ?? []), ...(agentTrace ?? [])].some(({ name }) => isDispatchSubagentsTool(name))
  const { data: stored = NO_RUNS } = useWorkspaceQuery({
    queryKey: (workspace) => queryKeys.messages.subagents(workspace, id),
    queryFn: () => messagesApi.listMessageSubagents(id),
    select: parseSubagentList,
    enabled: !canOpen && !isUser && isUuid(id) && maySend,
    staleTime: 60_000,
    // Nobody tells this page of runs that had begun before it was loaded.
    refetchInterval: ({ state }) => (hasRunningSubagents(parseSubagentList(state.data)) ? 3000 : undefined),
  })
  return canOpen || stored.length === 0 ? known : stored
}
