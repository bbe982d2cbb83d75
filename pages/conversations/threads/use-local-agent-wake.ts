import { useEffect, useRef } from 'react'
import { useLocalAgent } from '@/core/desktop/local-agent-provider'
import { useLatest } from '@/core/use-latest'
import { isPlaceholderId } from '@/chat/engine/rows/assistant-rows'
import type { ChatEngine } from '@/chat/engine/chat-engine'
import {
  localAgentOfflineWithQueuedWork,
  shouldSendLocalWake,
  shouldWakeLocalAgent,
  type WakeableAgent,
  type WakeState,
} from './local-wake'

const NOT_RUNNING =
  'Local agent is not running — queued messages are waiting. Start the local agent to continue.'

const failedNotice = (error: string | null | undefined): string =>
  `Local agent error${error ? `: ${error}` : ''} — queued messages are waiting. Retrying automatically.`

interface WakeTarget {
  agentType: WakeableAgent
  sessionId: string | null
  workspaceId: string | null
}

/** Wakes the agent on this computer for what waits in the thread, and tells the user when nobody can take it. */
export function useLocalAgentWake(engine: ChatEngine, target: WakeTarget): void {
  const { status, error, isDesktopEnv, startAgent, sendPing } = useLocalAgent()
  const previous = useRef<WakeState>({ shouldWake: false, localAgentStatus: null })
  /** What the user is told, as long as it holds. */
  const notice = useRef<string | null>(null)
  const startedFor = useRef<string>(undefined)
  const { agentType, sessionId, workspaceId } = target

  const evaluate = useLatest(() => {
    const { messages, isProcessing, isSessionReady, isHistoryCurrent } = engine.getSnapshot()
    // The row that waits for an answer says nothing about an agent at work.
    const isStreaming = messages.some(({ id, isStreaming }) => isStreaming && !isPlaceholderId(id))
    const { stopProcessing, setError } = engine.operations
    const agent = { agentType, localAgentStatus: status, messages }
    if (localAgentOfflineWithQueuedWork({ ...agent, isStreaming })) {
      if (isProcessing) stopProcessing()
      if (isDesktopEnv && !notice.current) {
        notice.current = status === 'error' ? failedNotice(error) : NOT_RUNNING
        setError(notice.current)
      }
      // Nobody else starts one that has ended well. If it ends again, the next message is its next chance.
      const newest = messages.at(-1)?.id
      if (isDesktopEnv && workspaceId && status === 'stopped' && newest !== startedFor.current) {
        startedFor.current = newest
        void startAgent(workspaceId)
      }
    } else if (notice.current) {
      // The agent is back, or that of another computer has answered.
      if (engine.getSnapshot().error === notice.current) setError(null)
      notice.current = null
    }
    const shouldWake = shouldWakeLocalAgent({
      ...agent,
      sessionId,
      workspaceId,
      isSessionReady,
      isLoadingHistory: !isHistoryCurrent,
    })
    const next = { shouldWake, localAgentStatus: status }
    const isDue = shouldSendLocalWake(next, previous.current)
    previous.current = next
    if (!isDue || !workspaceId || !sessionId) return
    console.info('[agent] re-wake local drain for queued work', { sessionId, workspaceId, status })
    sendPing(workspaceId, sessionId)
  })

  useEffect(() => evaluate()())
  useEffect(() => engine.subscribe(() => evaluate()()), [engine, evaluate])
}
