/** When an agent on the user's own computer has to be told that messages wait for it, and when it can't be. */
import type { LocalAgentStatus } from '@/core/desktop/local-agents'
import type { ChatMessage } from '@/chat/engine/message/chat-message'

type AgentStatus = LocalAgentStatus['status']

/** Where the agent runs that this window may wake. */
export type WakeableAgent = 'local' | 'cloud' | null

const isOpen = ({ status }: ChatMessage): boolean => status === 'processing' || status === 'paused'

export const hasQueuedAgentWork = (messages: readonly ChatMessage[]): boolean =>
  messages.some(
    (message) => message.isStreaming || isOpen(message) || (message.isUser && message.status === 'queued'),
  )

export interface WakeInputs {
  agentType: WakeableAgent
  localAgentStatus: AgentStatus
  sessionId: string | null
  workspaceId: string | null
  isSessionReady: boolean
  isLoadingHistory: boolean
  messages: readonly ChatMessage[]
}

export const shouldWakeLocalAgent = (thread: WakeInputs): boolean =>
  thread.agentType === 'local' &&
  thread.localAgentStatus === 'running' &&
  Boolean(thread.sessionId?.trim() && thread.workspaceId?.trim()) &&
  thread.isSessionReady &&
  !thread.isLoadingHistory &&
  hasQueuedAgentWork(thread.messages)

export const localAgentOfflineWithQueuedWork = ({
  agentType,
  localAgentStatus,
  isStreaming,
  messages,
}: Pick<WakeInputs, 'agentType' | 'localAgentStatus' | 'messages'> & { isStreaming: boolean }): boolean =>
  agentType === 'local' &&
  (localAgentStatus === 'stopped' || localAgentStatus === 'error') &&
  !isStreaming &&
  hasQueuedAgentWork(messages)

export interface WakeState {
  shouldWake: boolean
  localAgentStatus: AgentStatus | null
}

/** Once for each time that it becomes possible: the agent then takes all that waits. */
export const shouldSendLocalWake = (next: WakeState, previous: WakeState): boolean =>
  next.shouldWake &&
  next.localAgentStatus === 'running' &&
  (previous.localAgentStatus !== 'running' || !previous.shouldWake)
