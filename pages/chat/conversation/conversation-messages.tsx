/*
 * Draws the message area of a conversation from the state of its chat engine. The engine's
 * messages are first thinned and cut into the rows to show, while the untouched messages still
 * decide whether the area is loading, failed, empty or behind. The first three of these return
 * early with a replacement; otherwise the list stands in a scroll container, with a warning above
 * it when a history error leaves stored rows out of date. What the user does goes back through the
 * engine's operations, and decisions about tool calls reach it through a context.
 */
import { useRetry } from '@/core/use-retry'
import { type ReactNode, useMemo } from 'react'
import { useLocation } from 'react-router'
import { Spinner } from '@/ui/spinner'
import { FailureState } from '@/ui/states'
import { PolicyCallbacksContext } from '../cards/policy-decisions'
import type { ChatMessage } from '../engine/message/chat-message'
import { isStoredRow } from '../engine/rows/history-merge'
import { isSentHere } from '../engine/rows/written-messages'
import { useChatEngineState } from '../engine/use-engine'
import { useUnreadDivider } from '../timeline/use-unread-divider'
import { ChatScrollContainer } from '../timeline/chat-scroll-container'
import { MessageList, type MessageListProps } from '../timeline/message-list'
import { useMessageDeepLink } from '../timeline/use-message-deep-link'
import { WarningBanner } from './conversation-notices'
import type { CutMessage } from './hidden-prefix'
import type { OpenConversation } from './use-conversation'

export interface ConversationMessagesProps extends Omit<
  MessageListProps,
  | 'messages'
  | 'lastReadAt'
  | 'highlightMessageId'
  | 'rowHover'
  | 'isProcessing'
  | 'orgUsers'
  | 'currentUserId'
> {
  conversation: Pick<OpenConversation, 'engine' | 'threadId' | 'orgUsers' | 'currentUserId'>
  cut?: CutMessage | undefined
  /** In place of the welcome that a page has for its first message. */
  emptyState?: ReactNode
  /** The page's address names no message of a panel beside it. */
  isPanel?: boolean
  /** What is said to the agent is said to them too. Elsewhere it waits above the composer until its turn comes. */
  isAmongPeople?: boolean
}

/** Answers are prepared before their turn too. */
const isQueued = ({ status }: ChatMessage): boolean => status === 'queued'

/**
 * Hands back the same array when nothing is queued, so no copy is made and memos that depend on it
 * stay valid. Of the statuses done, queued, done, the two done ones remain in their order.
 */
const withoutQueue = (messages: readonly ChatMessage[]): readonly ChatMessage[] =>
  messages.some(isQueued) ? messages.filter((message) => !isQueued(message)) : messages

/** The messages of a conversation. They alone are redrawn while an answer streams in. */
export function ConversationMessages({
  conversation,
  cut,
  emptyState,
  isPanel = false,
  isAmongPeople = false,
  ...list
}: ConversationMessagesProps) {
  const { engine, threadId, orgUsers, currentUserId } = conversation
  const state = useChatEngineState(engine, (state) => state)
  const { messages, isProcessing, isLoadingHistory } = state
  const { loadOlderMessages, toggleReaction, sendAgain, dismissGroupMentionNotice } = engine.operations
  // Kept for as long as the engine stays the same, since a new object on each render would redraw
  // whatever reads the context. `startProcessing` is wrapped so that it gets no argument from its
  // caller.
  const policyCallbacks = useMemo(() => {
    const { applyToolCallSnapshot, startProcessing } = engine.operations
    return { onToolCallUpdated: applyToolCallSnapshot, onDecisionSubmitted: () => startProcessing() }
  }, [engine])
  const shown = useMemo(() => {
    const begun = isAmongPeople ? messages : withoutQueue(messages)
    return cut ? begun.map(cut) : begun
  }, [cut, isAmongPeople, messages])
  const lastReadAt = useUnreadDivider(engine, threadId, currentUserId)
  const { search, key: visitKey } = useLocation()
  // In a panel the `messageId` of the page is ignored. After a failed load of older messages the
  // hook is told that there are none, while the scroll container below still gets the true
  // `hasOlder` along with the failure.
  const { highlightId, suppressAutoScroll } = useMessageDeepLink({
    messageId: isPanel ? null : new URLSearchParams(search).get('messageId'),
    visitKey,
    ready: !isLoadingHistory,
    history: {
      messages,
      hasOlder: state.hasOlderMessages && !state.hasOlderFailed,
      isLoadingOlder: state.isLoadingOlderMessages,
      loadOlder: loadOlderMessages,
    },
  })
  // An error takes over the whole area only when there is nothing to show. Messages that are
  // already here stay, and `isBehind` decides about a warning.
  const hasFailed = state.historyError !== null && messages.length === 0
  const reload = () => engine.operations.reloadHistory('load')
  // Stands before the early returns, because hooks must run in the same order on each render.
  useRetry(state.historyError !== null, reload)
  if (isLoadingHistory && messages.length === 0) return <LoadingNotice text="Loading messages..." />
  if (hasFailed)
    return (
      <FailureState
        title="Couldn't load the messages"
        description={state.historyError}
        onRetry={() => void reload()}
      />
    )
  // Comes after the failure, so that a conversation that couldn't be read doesn't pass for a new
  // one. It looks at `messages`, not at `shown`: a single queued message ends the welcome, even if
  // the list then has no rows.
  if (emptyState && messages.length === 0 && !isProcessing) return emptyState
  // Without a connection the composer tells, and what is only being sent has no latest messages yet.
  const isBehind = state.historyError !== null && state.isConnected && messages.some(isStoredRow)
  // `sentMessageKey` comes from the unfiltered messages, so one sent from here counts even while
  // it is queued and has no row.
  return (
    <PolicyCallbacksContext value={policyCallbacks}>
      {isBehind && (
        <WarningBanner text="The latest messages couldn't be loaded. They come by themselves as soon as they can." />
      )}
      <ChatScrollContainer
        scrollKey={state.chatScrollKey}
        placeKey={threadId ?? undefined}
        sentMessageKey={messages.findLast(isSentHere)?.clientId}
        suppressAutoScroll={suppressAutoScroll}
        hasOlder={state.hasOlderMessages}
        isLoadingOlder={state.isLoadingOlderMessages}
        hasOlderFailed={state.hasOlderFailed}
        onLoadOlder={loadOlderMessages}
      >
        <MessageList
          {...list}
          rowHover={isPanel ? 'bleed' : 'inset'}
          messages={shown}
          orgUsers={orgUsers}
          currentUserId={currentUserId}
          isProcessing={isProcessing}
          lastReadAt={lastReadAt}
          highlightMessageId={highlightId}
          onToggleReaction={toggleReaction}
          onSendAgain={sendAgain}
          groupMentionNotices={state.groupMentionNotices}
          onDismissGroupMentionNotice={dismissGroupMentionNotice}
        />
      </ChatScrollContainer>
    </PolicyCallbacksContext>
  )
}

/** Shows only to those who really have to wait. */
export const LoadingNotice = ({ text }: { text: string }) => (
  <p className="m-auto flex animate-[veil-in_100ms_300ms_both] items-center gap-2 text-muted-foreground">
    <Spinner label="" />
    {text}
  </p>
)
