/*
 * Draws one agent thread: its messages in a scroll area, and the composer docked below them. A
 * single chat engine is made for the thread and handed to both halves, which each subscribe to its
 * state and act through its operations, so neither needs to know of the other. To send, files are
 * uploaded first, the message then goes out with what the upload returned, and the draft is
 * cleared by a callback given to the engine. The engine also reports runs and pending approvals to
 * the marks of the thread lists.
 */
import { useEffect, useRef, useState } from 'react'
import { useSearchParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { userKeyOf } from '@/core/accounts/user-key'
import { chatCacheKey } from '@/core/chat-snapshots'
import { messageOf } from '@/core/message-of'
import type { AgentThread } from '@/core/records'
import { conversationDraftKey, draftScopeId, usePersistedDraft } from '@/core/stores/drafts'
import { Spinner } from '@/ui/spinner'
import { useDashboardOutletContext } from '@/workspace/outlet-context'
import { setThreadPendingApproval, setThreadRunning } from '@/workspace/lists/thread-marks'
import { appendMessageSuffix, uploadChatAttachments } from './composer/attachments'
import { ChatComposer, type SubmitAnswer } from './composer/chat-composer'
import { ChatComposerDock } from './composer/composer-dock'
import { usePersistedModelType } from './composer/model-type'
import { cacheUploadedFiles } from './composer/upload-cache'
import type { ChatEngine } from './engine/chat-engine'
import { loadThreadHistory } from './engine/thread-history'
import { useChatEngineState, useConversationEngine } from './engine/use-chat-engine'
import { ChatScrollContainer } from './messages/chat-scroll-container'
import { MessageList } from './messages/message-list'
import { useMessageDeepLink } from './messages/use-message-deep-link'

function Messages({ engine, thread }: { engine: ChatEngine; thread: AgentThread }) {
  const { dbUser } = useAuth()
  // The whole state is selected, so any change in the engine draws this part again.
  const state = useChatEngineState(engine, (state) => state)
  const shell = useDashboardOutletContext((shell) => shell)
  const { loadOlderMessages, toggleReaction, applyToolCallSnapshot, startProcessing } = engine.operations
  const { groupMentionNotices, isLoadingHistory, isProcessing, isStreaming, messages } = state
  const [query] = useSearchParams()
  // The message comes from the "messageId" of the address. It is looked for only once the first
  // history has loaded, and the loader for older messages goes along because the message may lie
  // further back than what is loaded.
  const { highlightId, suppressAutoScroll } = useMessageDeepLink({
    messageId: query.get('messageId'),
    ready: !isLoadingHistory,
    history: {
      messages,
      hasOlder: state.hasOlderMessages,
      isLoadingOlder: state.isLoadingOlderMessages,
      loadOlder: loadOlderMessages,
    },
  })
  // This return has to stay below all the hooks: React needs the same hooks to run in each render,
  // whether the history is loading or not.
  if (isLoadingHistory) return <Spinner label="Loading messages" className="m-auto" />
  return (
    <ChatScrollContainer
      scrollKey={state.chatScrollKey}
      isProcessing={isProcessing}
      isStreaming={isStreaming}
      suppressAutoScroll={suppressAutoScroll}
      hasOlder={state.hasOlderMessages}
      isLoadingOlder={state.isLoadingOlderMessages}
      onLoadOlder={loadOlderMessages}
    >
      <MessageList
        rowHover="inset"
        messages={messages}
        isProcessing={isProcessing}
        highlightMessageId={highlightId}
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

/** Holds the text by itself: a letter typed redraws no message. */
function ThreadComposer({ engine, thread }: { engine: ChatEngine; thread: AgentThread }) {
  const { dbUser, activeWorkspaceId } = useAuth()
  const userId = userKeyOf(dbUser) ?? undefined
  const { id, project_id: projectId } = thread
  // The key joins user, workspace scope and thread, so a draft started in one thread doesn't turn
  // up in another.
  const [text, setText, clearText] = usePersistedDraft(
    conversationDraftKey(userId, draftScopeId(activeWorkspaceId), id),
  )
  const [modelType, setModelType] = usePersistedModelType()
  const [isUploading, setUploading] = useState(false)
  const orgUsers = useDashboardOutletContext((shell) => shell.orgUsers)
  const state = useChatEngineState(engine, (state) => state)
  const { operations } = engine

  // Tells a send that is still waiting for its upload whether the composer is on the page. It is a
  // ref because the running function must read the present value, not the one from the render it
  // began in.
  const isShown = useRef(true)
  useEffect(() => {
    // Set again here and not just at the start: in development, Strict Mode runs the cleanup and
    // then the effect once more, which would otherwise leave it false.
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])
  /** Text and files stay until both are on their way, even when the page is left in between. */
  const send = async (files: File[], text: string): Promise<SubmitAnswer> => {
    // Text alone doesn't count as an upload, so a message without files never disables the
    // composer or shows "Uploading…".
    setUploading(files.length > 0)
    try {
      const { media, messageSuffix } = await uploadChatAttachments(projectId, files)
      // The user left during the upload: nothing is sent, and since the draft is cleared only
      // after sending, the text is still there on return.
      if (!isShown.current) return 'not taken'
      cacheUploadedFiles(files, media)
      // The draft is not cleared here but through onAfterSend, so a failure before that point
      // leaves the text in place.
      await operations.sendMessage({
        content: appendMessageSuffix(text, messageSuffix),
        media,
        modelType,
        invokesAgent: true,
        runThreadId: id,
        onAfterSend: clearText,
      })
    } catch (error) {
      operations.setError(`Failed to upload files: ${messageOf(error, 'Unknown error')}`)
      // The error shows above the composer, and the answer tells it that the message was not
      // accepted.
      return 'not taken'
    } finally {
      // Runs after the early return and after errors too, so the composer can't stay disabled.
      setUploading(false)
    }
    return undefined
  }
  return (
    <ChatComposerDock contentClassName="px-4 pb-4">
      {state.error && (
        <p role="alert" className="pb-2 text-sm text-danger">
          {state.error}
        </p>
      )}
      <ChatComposer
        value={text}
        onChange={setText}
        onSubmit={(_event, files, text) => send(files, text)}
        isConnected={state.isConnected}
        isProcessing={state.isProcessing}
        isDisabled={isUploading}
        placeholderDisabled="Uploading…"
        placeholderConnected={state.messages.length === 0 ? 'What should we do?' : 'Type your message'}
        orgUsers={orgUsers}
        mentionProjectId={projectId}
        focusKey={`${projectId} ${id}`}
        contextUsage={state.contextUsage}
        queuedTurns={state.queuedTurns}
        currentUserId={userId}
        onDeleteQueuedMessage={operations.deleteQueued}
        enableSkillSuggestions
        enableCanvasMention
        modelType={modelType}
        onModelTypeChange={setModelType}
        showModelSelector
        canStop={state.canStopAgentRun}
        onStop={() => void operations.stopAgentRun()}
      />
    </ChatComposerDock>
  )
}

/** The messages of an agent thread, and the composer for the next one. */
export function PlainConversation({ thread }: { thread: AgentThread }) {
  const { dbUser, company } = useAuth()
  const userId = userKeyOf(dbUser) ?? undefined
  const { id, project_id: projectId } = thread
  // Made here, above both children, so that the list and the composer share one connection state,
  // one list of messages and one error.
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
      // Thread and project are fixed for this view; only the page varies from call to call.
      fetch: (page) => loadThreadHistory({ threadId: id, projectId, page }),
      resolveUserId: () => 'User',
    },
    toolCallProjectId: projectId,
    // The thread exists before this view is drawn, so both resolvers answer with its id at once
    // and sending never has to create one.
    resolveThreadId: () => id,
    resolveRunThreadId: () => id,
    // The id comes from the engine's call, not from the props, so the mark lands on the thread
    // whose run started.
    onRunStart: (threadId) => setThreadRunning(threadId, true),
    onRunStop: (threadId) => setThreadRunning(threadId, false),
    onPendingApprovalChange: setThreadPendingApproval,
  })
  return (
    <div data-chat-composer-root className="relative flex min-h-0 flex-1 flex-col">
      <Messages engine={engine} thread={thread} />
      <ThreadComposer engine={engine} thread={thread} />
    </div>
  )
}
