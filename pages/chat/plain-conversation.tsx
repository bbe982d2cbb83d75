import { type SubmitEvent, useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { userKeyOf } from '@/core/accounts/user-key'
import { chatCacheKey } from '@/core/chat-snapshots'
import type { AgentThread } from '@/core/records'
import { Button } from '@/ui/button'
import { Input } from '@/ui/input'
import { Spinner } from '@/ui/spinner'
import { useDashboardOutletContext } from '@/workspace/outlet-context'
import { setThreadPendingApproval, setThreadRunning } from '@/workspace/lists/thread-marks'
import type { ChatEngine } from './engine/chat-engine'
import { loadThreadHistory } from './engine/thread-history'
import { useChatEngineState, useConversationEngine } from './engine/use-chat-engine'
import { ChatScrollContainer } from './messages/chat-scroll-container'
import { MessageList } from './messages/message-list'

function Messages({ engine, thread }: { engine: ChatEngine; thread: AgentThread }) {
  const { dbUser } = useAuth()
  const state = useChatEngineState(engine, (state) => state)
  const shell = useDashboardOutletContext((shell) => shell)
  const { loadOlderMessages, toggleReaction, applyToolCallSnapshot, startProcessing } = engine.operations
  const { groupMentionNotices, isLoadingHistory, isProcessing, isStreaming, messages } = state
  if (isLoadingHistory) return <Spinner label="Loading messages" className="m-auto" />
  return (
    <ChatScrollContainer
      scrollKey={state.chatScrollKey}
      isProcessing={isProcessing}
      isStreaming={isStreaming}
      hasOlder={state.hasOlderMessages}
      isLoadingOlder={state.isLoadingOlderMessages}
      onLoadOlder={loadOlderMessages}
    >
      <MessageList
        rowHover="inset"
        messages={messages}
        isProcessing={isProcessing}
        orgUsers={shell.orgUsers}
        currentUserId={userKeyOf(dbUser) ?? undefined}
        traceProjectId={thread.project_id}
        traceThreadId={thread.id}
        onFileMentionClick={(path) => shell.openFileFromMention(path, thread.project_id)}
        onScheduleMentionClick={shell.openScheduleFromMention}
        onFlowMentionClick={shell.openFlowFromMention}
        onToggleReaction={toggleReaction}
        onToolCallUpdated={applyToolCallSnapshot}
        onDecisionSubmitted={() => startProcessing(thread.id)}
        groupMentionNotices={groupMentionNotices}
        onDismissGroupMentionNotice={engine.operations.dismissGroupMentionNotice}
      />
    </ChatScrollContainer>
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
      <Messages engine={engine} thread={thread} />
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
