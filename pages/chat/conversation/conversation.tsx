/**
 * A conversation, wherever people and agents talk: on a page of its own or in a panel. Its use:
 *
 *   const conversation = useConversation({ threadId, projectId, sessionId, workerId: 'main', cacheName })
 *   const send = (text: string, files: File[]) => sendConversationMessage(conversation, { text, files, invokesAgent: true })
 *   <Conversation conversation={conversation} onSend={send} composer={{ placeholder: 'Reply…' }} />
 *
 * It fills an element with the attribute `data-chat-composer-root` that is positioned and lays out a column.
 */
import { useMemo, useRef, useSyncExternalStore } from 'react'
import { useDraftKey } from '@/workspace/draft-key'
import { type ConversationPlace, PlaceOfConversation } from '../place/conversation-place'
import { type ComposerHandle, type ComposerLook, ConversationComposer } from './conversation-composer'
import { ConversationMessages, type ConversationMessagesProps } from './conversation-messages'
import { ErrorBanner } from './conversation-notices'
import { prefixCutter } from './hidden-prefix'
import { MessageCorrection } from './message-correction'
import type { OpenConversation } from './use-conversation'

interface ConversationProps
  extends
    Pick<ConversationPlace, 'worktreeSessionId' | 'openFile'>,
    Omit<
      ConversationMessagesProps,
      'conversation' | 'cut' | 'onStartEditMessage' | 'editingMessageId' | 'isAmongPeople'
    > {
  conversation: OpenConversation
  /** Names the text that is left unsent here; without it, that lives as long as the screen. */
  draftName?: string | null
  /** Where that text is kept, if not under this name. */
  draftKey?: string | null
  /** Answers whether the message went out. One that didn't comes back into the composer. */
  onSend: (text: string, files: File[]) => Promise<boolean>
  composer?: ComposerLook
  /** They may change what they have sent. */
  isAmongPeople?: boolean
  /** Begins anew after the thread was deleted. */
  onNewAgent?: (() => void) | undefined
}

export function Conversation({
  conversation,
  draftName = null,
  draftKey: givenKey = null,
  onSend,
  composer,
  isAmongPeople = false,
  onNewAgent,
  worktreeSessionId,
  openFile,
  ...messages
}: ConversationProps) {
  const { engine, threadId, projectId, sessionId, hiddenPrefix } = conversation
  const namedKey = useDraftKey(draftName)
  const draftKey = givenKey ?? namedKey
  const { isPanel = false } = messages
  const field = useRef<ComposerHandle>(null)
  const correction = useMemo(() => new MessageCorrection(engine), [engine])
  const cut = useMemo(() => (hiddenPrefix ? prefixCutter(hiddenPrefix) : undefined), [hiddenPrefix])
  return (
    <PlaceOfConversation
      threadId={threadId ?? undefined}
      projectId={projectId ?? undefined}
      sessionId={sessionId ?? undefined}
      {...{ worktreeSessionId, draftKey, openFile }}
    >
      <ErrorBanner engine={engine} onNewAgent={onNewAgent} />
      <ConversationMessages
        conversation={conversation}
        cut={cut}
        onSuggestedPromptClick={(prompt) => field.current?.write(prompt)}
        onStartEditMessage={isAmongPeople ? (message) => correction.begin('sent', message) : undefined}
        editingMessageId={useSyncExternalStore(correction.subscribe, correction.getSentId)}
        isAmongPeople={isAmongPeople}
        {...messages}
      />
      <ConversationComposer
        ref={field}
        conversation={conversation}
        cut={cut}
        draftKey={draftKey}
        correction={correction}
        isAmongPeople={isAmongPeople}
        isPanel={isPanel}
        onSend={onSend}
        {...composer}
      />
    </PlaceOfConversation>
  )
}
