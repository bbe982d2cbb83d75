import { useEffect } from 'react'
import { useLocation } from 'react-router'
import { isRecord } from '@/core/json-record'
import type { RealtimeFrame } from '@/core/realtime/frame-routes'
import { useWebSocket } from '@/core/realtime/web-socket-provider'
import { activeThreads } from '@/workspace/lists/project-threads'
import { setThreadRunning, useRunningThreadIds } from '@/workspace/lists/thread-marks'
import { openConversation } from '@/workspace/open-conversation'

/** What a frame of a conversation tells of its agent; nothing when it is about something else. */
function isAgentRunning({ type, data }: RealtimeFrame): boolean | undefined {
  // An agent that another one has sent out ends before that one does.
  if (type === 'agent_end') return isRecord(data) && Boolean(data.parent_message_id)
  if (type === 'done' || type === 'error') return false
  return /^(agent|stream)_/.test(String(type)) || undefined
}

const sessionOf = (threadId: string): string | null | undefined =>
  activeThreads.of(activeThreads.projectOf(threadId) ?? '').find(({ id }) => id === threadId)?.session_id

/** The page of a thread marks it while its agent runs. Once the user has left that page, the agent's session tells. */
export function useRunsElsewhere(): void {
  const { subscribe } = useWebSocket()
  const { threadId: openThreadId } = openConversation(useLocation().pathname)
  const elsewhere = [...useRunningThreadIds()].filter((id) => id !== openThreadId).join()
  useEffect(() => {
    const ends = elsewhere.split(',').map((threadId) => {
      const sessionId = sessionOf(threadId)
      if (!sessionId) return undefined
      return subscribe('chat', sessionId, (_text, frame) => {
        const isRunning = isAgentRunning(frame)
        if (isRunning !== undefined) setThreadRunning(threadId, isRunning)
      })
    })
    return () => {
      for (const end of ends) end?.()
    }
  }, [elsewhere, subscribe])
}
