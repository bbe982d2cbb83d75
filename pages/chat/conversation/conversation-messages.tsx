import { useLocation } from 'react-router'
import { Spinner } from '@/ui/spinner'
import { FailureState } from '@/ui/states'
import type { ChatEngine } from '@/chat/engine/chat-engine'
import type { ChatEngineOptions } from '@/chat/engine/engine-contract'
import { useChatEngineState } from '../engine/use-engine'
import { useEngineDivider } from '../timeline/use-unread-divider'
import { ChatScrollContainer } from '../timeline/chat-scroll-container'
import { MessageList, type MessageListProps } from '../timeline/message-list'
import { useMessageDeepLink } from '../timeline/use-message-deep-link'

interface ConversationMessagesProps extends Omit<
  MessageListProps,
  'messages' | 'lastReadAt' | 'highlightMessageId' | 'rowHover' | 'isProcessing'
> {
  engine: ChatEngine
  readState: ChatEngineOptions['readState']
}

/** The messages of a conversation's page. It alone redraws while an answer streams in. */
export function ConversationMessages({ engine, readState, ...list }: ConversationMessagesProps) {
  const state = useChatEngineState(engine, (state) => state)
  const { messages, isProcessing, isLoadingHistory } = state
  const { loadOlderMessages, toggleReaction, applyToolCallSnapshot, dismissGroupMentionNotice } =
    engine.operations
  const lastReadAt = useEngineDivider(engine, { readState, currentUserId: list.currentUserId })
  const { search, key: visitKey } = useLocation()
  const { highlightId, suppressAutoScroll } = useMessageDeepLink({
    messageId: new URLSearchParams(search).get('messageId'),
    visitKey,
    ready: !isLoadingHistory,
    history: {
      messages,
      hasOlder: state.hasOlderMessages && !state.hasOlderFailed,
      isLoadingOlder: state.isLoadingOlderMessages,
      loadOlder: loadOlderMessages,
    },
  })
  if (isLoadingHistory && messages.length === 0) return <LoadingNotice text="Loading messages..." />
  if (state.historyError && messages.length === 0)
    return (
      <FailureState
        title="Couldn't load the messages"
        description={state.historyError}
        onRetry={() => void engine.operations.reloadHistory('load')}
      />
    )
  return (
    <ChatScrollContainer
      scrollKey={state.chatScrollKey}
      placeKey={readState?.threadKey ?? undefined}
      isProcessing={isProcessing}
      isStreaming={state.isStreaming}
      forceScrollToBottom={state.hasPendingToolInteraction}
      suppressAutoScroll={suppressAutoScroll}
      hasOlder={state.hasOlderMessages}
      isLoadingOlder={state.isLoadingOlderMessages}
      hasOlderFailed={state.hasOlderFailed}
      onLoadOlder={loadOlderMessages}
    >
      <MessageList
        {...list}
        rowHover="inset"
        messages={messages}
        isProcessing={isProcessing}
        lastReadAt={lastReadAt}
        highlightMessageId={highlightId}
        onToggleReaction={toggleReaction}
        onToolCallUpdated={applyToolCallSnapshot}
        groupMentionNotices={state.groupMentionNotices}
        onDismissGroupMentionNotice={dismissGroupMentionNotice}
      />
    </ChatScrollContainer>
  )
}

/** Shows only to those who really have to wait. */
export const LoadingNotice = ({ text }: { text: string }) => (
  <p className="m-auto flex animate-[veil-in_100ms_300ms_both] items-center gap-2 text-muted-foreground">
    <Spinner label="" />
    {text}
  </p>
)
