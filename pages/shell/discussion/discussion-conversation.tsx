import { MessagesSquare } from 'lucide-react'
import { useCallback } from 'react'
import { appendMessageSuffix, uploadChatAttachments } from '@/chat/media/attachments'
import { ChatComposer, type ChatComposerProps } from '@/chat/composer/chat-composer'
import { ChatComposerDock } from '@/chat/composer/composer-dock'
import { invokesAgent } from '@/chat/composer/invokes-agent'
import { usePersistedModelType } from '@/chat/composer/model-type'
import { cacheUploadedFiles } from '@/chat/media/upload-cache'
import { ErrorBanner } from '@/chat/conversation/conversation-notices'
import type { ChatEngine } from '@/chat/engine/chat-engine'
import type { ChatEngineOptions } from '@/chat/engine/engine-contract'
import { loadThreadHistory } from '@/chat/engine/thread-history'
import { useChatEngineState } from '@/chat/engine/use-engine'
import { useEngineDivider } from '@/chat/timeline/use-unread-divider'
import { useConversationEngine } from '@/chat/conversation/use-chat-engine'
import { ChatScrollContainer } from '@/chat/timeline/chat-scroll-container'
import { MessageList } from '@/chat/timeline/message-list'
import { useAuth } from '@/core/accounts/auth-provider'
import { userKeyOf } from '@/core/accounts/user-key'
import { chatCacheKey } from '@/core/chat-snapshots'
import type { MessageDiscussion } from '@/core/endpoints/discussions'
import { messageOf } from '@/core/message-of'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import type { OrgUser } from '@/core/records'
import { keepUnsentText, usePersistedDraft } from '@/core/stores/drafts'
import { useLatest } from '@/core/use-latest'
import { findOrgUser } from '@/ui/members'
import { Spinner } from '@/ui/spinner'
import { EmptyState } from '@/ui/states'
import { useDraftKey } from '../sidebar/draft-key'

interface DiscussionConversationProps {
  discussion: MessageDiscussion
  users: readonly OrgUser[]
}

/** The replies, on an engine of their own: nothing of it is the thread's beside it. */
export function DiscussionConversation({ discussion, users }: DiscussionConversationProps) {
  const { thread_id: threadId, project_id: projectId, session_id: sessionId } = discussion
  const { dbUser, activeWorkspaceId: companyId } = useAuth()
  const currentUserId = userKeyOf(dbUser) ?? 'unknown-user'
  const latestUsers = useLatest(users)
  const resolveUserId = useCallback(
    (userId: string) => findOrgUser(latestUsers(), userId)?.name?.trim() ?? '',
    [latestUsers],
  )
  const options: ChatEngineOptions = {
    sessionId,
    workerId: 'discussion',
    workerName: 'Orvel',
    currentUserId,
    currentUserName: dbUser?.name || dbUser?.email || currentUserId,
    requireSessionReadyToSend: true,
    analyticsSurface: 'topic',
    history: {
      enabled: true,
      loadKey: `${companyId}/${threadId}`,
      cacheKey: chatCacheKey({ userId: dbUser?.id, companyId, threadKey: `thread/${threadId}` }),
      fetch: (page) => loadThreadHistory({ threadId, projectId, page }),
      resolveUserId,
    },
    readState: { threadKey: threadId, projectId, enabled: true },
    toolCallProjectId: projectId,
    resolveThreadId: () => threadId,
  }
  const engine = useConversationEngine(options)
  return (
    <>
      <ErrorBanner engine={engine} />
      <Replies
        engine={engine}
        readState={options.readState}
        currentUserId={currentUserId}
        discussion={discussion}
        users={users}
      />
      <ReplyComposer engine={engine} currentUserId={currentUserId} discussion={discussion} users={users} />
    </>
  )
}

interface PartProps extends DiscussionConversationProps {
  engine: ChatEngine
  currentUserId: string
}

function Replies({
  engine,
  readState,
  currentUserId,
  discussion,
  users,
}: PartProps & Pick<ChatEngineOptions, 'readState'>) {
  const state = useChatEngineState(engine, (state) => state)
  const lastReadAt = useEngineDivider(engine, { readState, currentUserId })
  const { messages, isProcessing } = state
  const { loadOlderMessages, toggleReaction, applyToolCallSnapshot, startProcessing } = engine.operations
  if (messages.length === 0 && state.isLoadingHistory)
    return <Spinner label="Loading the replies" className="m-auto text-muted-foreground" />
  if (messages.length === 0 && !isProcessing)
    return (
      <EmptyState
        icon={<MessagesSquare />}
        title="Discuss this message"
        description="Talk it over with your team. The agent only answers when you mention @orvel."
      />
    )
  return (
    <ChatScrollContainer
      scrollKey={state.chatScrollKey}
      isProcessing={isProcessing}
      isStreaming={state.isStreaming}
      forceScrollToBottom={state.hasPendingToolInteraction}
      hasOlder={state.hasOlderMessages}
      isLoadingOlder={state.isLoadingOlderMessages}
      hasOlderFailed={state.hasOlderFailed}
      onLoadOlder={loadOlderMessages}
    >
      <MessageList
        messages={messages}
        isProcessing={isProcessing}
        orgUsers={users}
        sessionId={discussion.session_id}
        currentUserId={currentUserId}
        traceProjectId={discussion.project_id}
        traceThreadId={discussion.thread_id}
        lastReadAt={lastReadAt}
        onToggleReaction={toggleReaction}
        onToolCallUpdated={applyToolCallSnapshot}
        onDecisionSubmitted={() => startProcessing(discussion.thread_id)}
      />
    </ChatScrollContainer>
  )
}

function ReplyComposer({ engine, currentUserId, discussion, users }: PartProps) {
  const { thread_id: threadId, project_id: projectId, anchor_thread_id: anchorThreadId } = discussion
  const { activeWorkspaceId: companyId } = useAuth()
  const { operations } = engine
  const isConnected = useChatEngineState(engine, (state) => state.isConnected)
  const isSessionReady = useChatEngineState(engine, (state) => state.isSessionReady)
  const isProcessing = useChatEngineState(engine, (state) => state.isProcessing)
  const canStop = useChatEngineState(engine, (state) => state.canStopAgentRun)
  const queuedTurns = useChatEngineState(engine, (state) => state.queuedTurns)
  const [modelType] = usePersistedModelType()
  const draftKey = useDraftKey(`discussion:${threadId}`)
  const [text, setText, clearText] = usePersistedDraft(draftKey)
  const latestText = useLatest(text)
  const isReady = isConnected && isSessionReady

  /** Answers whether the reply went out. */
  const send = async (written: string, files: File[]): Promise<boolean> => {
    try {
      const { media, messageSuffix } = await uploadChatAttachments(projectId, files)
      cacheUploadedFiles(files, media)
      await operations.sendMessage({
        content: appendMessageSuffix(written, messageSuffix),
        ...(media.length > 0 && { media }),
        modelType,
        invokesAgent: invokesAgent(written),
      })
      const queryKey = queryKeys.discuss.discussions(companyId, anchorThreadId)
      void queryClient.invalidateQueries({ queryKey, exact: true })
      return true
    } catch (error) {
      operations.setError(`Failed to send: ${messageOf(error, 'Unknown error')}`)
      return false
    }
  }
  const submit: ChatComposerProps['onSubmit'] = (event, files, given) => {
    event.preventDefault()
    const written = given.trim()
    if (!isReady || (!written && files.length === 0)) return 'not taken'
    operations.setError(null)
    const sending = send(written, files)
    clearText(sending)
    return sending.then((isSent) => {
      if (isSent) return undefined
      // Unless something else has been begun meanwhile.
      keepUnsentText(draftKey, written)
      if (latestText() === '') setText(written)
      return 'not taken'
    })
  }
  return (
    <ChatComposerDock contentClassName="px-3 pb-3">
      <ChatComposer
        value={text}
        onChange={setText}
        onSubmit={submit}
        isConnected={isReady}
        isConnecting={!isSessionReady}
        isProcessing={isProcessing}
        canStop={canStop}
        onStop={() => void operations.stopAgentRun()}
        queuedTurns={queuedTurns}
        onDeleteQueuedMessage={operations.deleteQueued}
        currentUserId={currentUserId}
        placeholderConnected="Reply… @orvel to ask the agent"
        orgUsers={users}
        enableGroupMentions
        mentionProjectId={projectId}
        hideProjectMode
        focusKey={threadId}
      />
    </ChatComposerDock>
  )
}
