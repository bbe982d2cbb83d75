import { memo, type SubmitEvent, useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { userKeyOf } from '@/core/accounts/user-key'
import { chatCacheKey } from '@/core/chat-snapshots'
import type { AgentThread } from '@/core/records'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Input } from '@/ui/input'
import { Spinner } from '@/ui/spinner'
import { setThreadPendingApproval, setThreadRunning } from '@/workspace/lists/thread-marks'
import type { ChatEngine } from './engine/chat-engine'
import type { ChatMessage } from './engine/chat-message'
import { isEmptyAssistantMessage } from './engine/message-list'
import { loadThreadHistory } from './engine/thread-history'
import { useChatEngineState, useConversationEngine } from './engine/use-chat-engine'

const Row = memo(({ message }: { message: ChatMessage }) => (
  <li className={cn('flex flex-col gap-1', message.isError && 'text-danger')}>
    <span className="text-sm text-muted-foreground">
      {message.workerName}
      {message.status && message.status !== 'done' && ` · ${message.status}`}
    </span>
    {message.thinkingSteps?.map((step, index) => (
      <span key={index} className="text-sm text-muted-foreground">
        {step}
      </span>
    ))}
    <p className="whitespace-pre-wrap">{message.message || message.streamStatus || message.activityLabel}</p>
  </li>
))

function Rows({ engine }: { engine: ChatEngine }) {
  const messages = useChatEngineState(engine, (state) => state.messages)
  const isLoading = useChatEngineState(engine, (state) => state.isLoadingHistory)
  if (isLoading) return <Spinner className="m-auto" />
  return (
    <ol aria-label="Messages" className="flex min-h-0 flex-1 flex-col-reverse overflow-y-auto p-4">
      <div className="mb-auto flex flex-col gap-4">
        {messages
          .filter((message) => !isEmptyAssistantMessage(message))
          .map((message) => (
            <Row key={message.clientId ?? message.id} message={message} />
          ))}
      </div>
    </ol>
  )
}

/** The messages of an agent thread and a field to write the next one in. */
export function PlainConversation({ thread }: { thread: AgentThread }) {
  const { dbUser, company } = useAuth()
  const userId = userKeyOf(dbUser) ?? undefined
  const [text, setText] = useState('')
  const { id, project_id: projectId } = thread
  const engine = useConversationEngine({
    sessionId: thread.session_id,
    workerId: 'main',
    workerName: 'Orvel',
    currentUserId: userId,
    currentUserName: dbUser?.name,
    analyticsSurface: 'agent_thread',
    history: {
      enabled: true,
      loadKey: id,
      cacheKey: chatCacheKey({ userId, companyId: company?.id, threadKey: id }),
      fetch: (page) => loadThreadHistory({ threadId: id, projectId, page }),
      resolveUserId: () => 'User',
    },
    toolCallProjectId: projectId,
    resolveThreadId: () => id,
    resolveRunThreadId: () => id,
    onRunStart: (threadId) => setThreadRunning(threadId, true),
    onRunStop: (threadId) => setThreadRunning(threadId, false),
    onPendingApprovalChange: setThreadPendingApproval,
  })
  const error = useChatEngineState(engine, (state) => state.error)
  const send = (event: SubmitEvent) => {
    event.preventDefault()
    void engine.operations.sendMessage({
      content: text,
      invokesAgent: true,
      runThreadId: id,
      onAfterSend: () => setText(''),
    })
  }
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <Rows engine={engine} />
      {error && (
        <p role="alert" className="px-4 text-sm text-danger">
          {error}
        </p>
      )}
      <form onSubmit={send} className="flex gap-2 p-4 *:first:flex-1">
        <Input aria-label="Message" value={text} onChange={({ target }) => setText(target.value)} />
        <Button type="submit">Send</Button>
      </form>
    </div>
  )
}
