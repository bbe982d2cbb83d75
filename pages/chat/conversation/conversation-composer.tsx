import {
  type Ref,
  useCallback,
  useEffect,
  useImperativeHandle,
  useMemo,
  useState,
  useSyncExternalStore,
} from 'react'
import { useLocation } from 'react-router'
import { revealPiiPlaceholders } from '@/core/markup/pii'
import { joinTexts, keepUnsentText, usePersistedDraft, useRoomFailure } from '@/core/stores/drafts'
import { useLatest } from '@/core/use-latest'
import { useToldFailure } from '@/ui/tell-failure'
import { ChatComposer, type ChatComposerProps, type SubmitAnswer } from '../composer/chat-composer'
import { TypingIndicator, useTypingIndicator } from '../composer/typing-indicator'
import { QueuedMessagesPanel } from '../composer/queued-messages-panel'
import type { ChatMessage } from '../engine/message/chat-message'
import { hasUnresolvedFileConflicts } from '../engine/message/message-status'
import { useChatEngineState } from '../engine/use-engine'
import { useUnkeptMessage } from '../engine/use-unkept-message'
import { usePiiReveal } from '../mentions/use-pii-reveal'
import { useFileConflictStore } from '../place/conflict-panel'
import { ChatComposerDock } from '../composer/composer-dock'
import { type CutMessage } from './hidden-prefix'
import type { Correction, MessageCorrection } from './message-correction'
import { updateQueuedMessage } from './send-message'
import type { OpenConversation } from './use-conversation'
import { useLasting } from './use-lasting'

/** What the rest of the page does to the composer. */
export interface ComposerHandle {
  write: (text: string) => void
}

const LEAVE_OPEN = new Error('This device has no room for it. Leave this window open until it has gone out.')

/** What a place of talk says about its composer; the rest is the conversation's. */
export type ComposerLook = Omit<
  ChatComposerProps,
  'value' | 'onChange' | 'onSubmit' | 'isConnected' | 'isConnecting' | 'edit' | 'visit'
>

interface ConversationComposerProps extends ComposerLook {
  ref?: Ref<ComposerHandle>
  conversation: OpenConversation
  cut: CutMessage | undefined
  /** None for a text that lives as long as the page. */
  draftKey: string | null
  correction: MessageCorrection
  /** They see who of them is typing. */
  isAmongPeople: boolean
  isPanel: boolean
  /** Answers whether the message went out. One that didn't comes back into the composer. */
  onSend: (text: string, files: File[]) => Promise<boolean>
}

/** The composer of a conversation, with its draft and what is being edited in it. */
export function ConversationComposer({
  ref,
  conversation,
  cut,
  draftKey,
  correction,
  isAmongPeople,
  isPanel,
  onSend,
  headerSlot,
  ...composer
}: ConversationComposerProps) {
  const { engine, sessionId, orgUsers, currentUserId, waitsForSession, isNew } = conversation
  const { operations } = engine
  const isConnected = useChatEngineState(engine, (state) => state.isConnected)
  const isSessionReady = useChatEngineState(engine, (state) => state.isSessionReady)
  const isProcessing = useChatEngineState(engine, (state) => state.isProcessing)
  const canStop = useChatEngineState(engine, (state) => state.canStopAgentRun)
  const queuedAsSent = useChatEngineState(engine, (state) => state.queuedTurns)
  const queuedTexts = useMemo(
    () => queuedAsSent.map(({ userMessage }) => userMessage.message),
    [queuedAsSent],
  )
  const piiValues = usePiiReveal(queuedTexts)
  /** As it was written: what is edited goes back to the backend. */
  const asWritten = useCallback(
    (queued: ChatMessage): ChatMessage => {
      const shown = cut ? cut(queued) : queued
      const message = revealPiiPlaceholders(shown.message, { ...piiValues, ...shown.piiValues })
      return { ...shown, message }
    },
    [cut, piiValues],
  )
  const queued = useMemo(
    () => queuedAsSent.map(({ userMessage }) => asWritten(userMessage)),
    [queuedAsSent, asWritten],
  )
  const resolvedKeys = useFileConflictStore(({ resolvedKeys }) => resolvedKeys)
  const isHeldByConflict = useChatEngineState(engine, ({ messages }) =>
    hasUnresolvedFileConflicts(messages, resolvedKeys),
  )
  const contextUsage = useChatEngineState(engine, (state) => state.contextUsage)
  const editedQueued = useChatEngineState(engine, (state) => state.editingQueuedMessage)
  const { typingUserIds, notifyTyping } = useTypingIndicator(isAmongPeople ? sessionId : null)

  const isReady = isNew || (isConnected && isSessionReady)
  const isJoining = !isSessionReady && sessionId !== null
  const isJoiningLong = useLasting(isJoining)
  /** Whoever wants to send learns at once why nothing happens. */
  const [wasRefused, setWasRefused] = useState(false)
  if (wasRefused && isReady) setWasRefused(false)
  const saysJoining = isJoiningLong || wasRefused
  /** What is written before the session has first been there goes out with it. */
  const [joinedSession, setJoinedSession] = useState<string | null>(null)
  if (isSessionReady && joinedSession !== sessionId) setJoinedSession(sessionId)

  const visit = useLocation()
  const [draft, setDraft, clearDraft, failure] = usePersistedDraft(draftKey)
  /** What is being made of a message that stands already, in place of the draft. */
  const edit = useSyncExternalStore(correction.subscribe, correction.get)
  const takesMessages = isReady || (isJoining && !(saysJoining && (edit || joinedSession === sessionId)))
  const [text, setText] = edit ? [edit.written, correction.write] : [draft, setDraft]
  useImperativeHandle(ref, () => ({ write: setText }))
  const correctionKey = useSyncExternalStore(correction.subscribe, correction.getKey)
  useToldFailure("Your text can't be kept here", useRoomFailure(correctionKey) ?? failure)
  const isUnkept = useLasting(useUnkeptMessage(sessionId, currentUserId))
  useToldFailure("Your message isn't sent yet, and can't be kept here", isUnkept ? LEAVE_OPEN : null)
  const [isStopping, setIsStopping] = useState(false)
  const latestDraft = useLatest(draft)

  const isHistoryCurrent = useChatEngineState(engine, (state) => state.isHistoryCurrent)
  useEffect(() => correction.keepBeside(draftKey, isHistoryCurrent), [correction, draftKey, isHistoryCurrent])

  // The agent has begun with the message, or somebody has removed it: what was typed since is a new one.
  const isLost = edit?.kind === 'queued' && editedQueued === null
  const keepLostEdit = useLatest(() => {
    if (edit && edit.written !== edit.madeFrom.at(-1)) setDraft(joinTexts(draft, edit.written))
    correction.end()
  })
  useEffect(() => {
    if (isLost) keepLostEdit()()
  }, [isLost, keepLostEdit])

  const saveSentEdit = async (edited: Correction, text: string) => {
    if (!isReady) {
      setWasRefused(true)
      return
    }
    if (text === '' || text === edited.madeFrom.at(-1)?.trim()) {
      correction.end()
      return
    }
    if (!(await correction.mayReplace(edited, text, (row) => (cut?.(row) ?? row).message))) return
    const { ok, error } = await operations.editMessage(edited.messageId, conversation.hiddenPrefix + text)
    if (ok) correction.noteSaved(edited, text)
    else correction.noteFailure(edited, error)
  }

  /** Above what has been written meanwhile. */
  const giveBack = (written: string) => {
    keepUnsentText(draftKey, written)
    setDraft(joinTexts(written, latestDraft()))
  }
  const submit: ChatComposerProps['onSubmit'] = (
    event,
    files,
    given,
  ): SubmitAnswer | Promise<SubmitAnswer> => {
    event.preventDefault()
    const text = given.trim()
    // The next save of a waiting message would know nothing of the files that this one adds.
    if (edit?.isSaving && edit.kind === 'queued') return 'not taken'
    if (edit?.kind === 'sent') {
      void correction.save(edit, () => saveSentEdit(edit, text))
      return undefined
    }
    if (!text && files.length === 0) return 'not taken'
    if (waitsForSession && !(edit ? isReady : takesMessages)) {
      setWasRefused(true)
      return 'not taken'
    }
    if (edit) {
      const change = {
        text,
        files,
        mayReplace: () => correction.mayReplace(edit, text, (row) => asWritten(row).message),
        // Until its files are stored, the user may have gone on writing, or begun something else.
        onUpdate: () => correction.noteSaved(edit, text),
        // The agent may have begun with the message: what was typed for it is a new one then. Of one that was removed
        // during the save it is there already.
        onRefusal: () => {
          const isThere = `\n\n${latestDraft()}\n\n`.includes(`\n\n${text}\n\n`)
          if (!isThere) setDraft(joinTexts(latestDraft(), text))
        },
      }
      return correction
        .save(edit, () => updateQueuedMessage(conversation, change))
        .then((isDone) => (isDone ? undefined : 'not taken'))
    }
    const sending = onSend(text, files)
    clearDraft(sending)
    return sending.then((isSent) => {
      if (isSent) return undefined
      giveBack(text)
      return 'not taken'
    })
  }

  const stop = async () => {
    setIsStopping(true)
    await operations.stopAgentRun()
    setIsStopping(false)
  }
  return (
    <ChatComposerDock contentClassName={isPanel ? 'pb-3' : undefined}>
      {isAmongPeople && <TypingIndicator userIds={typingUserIds} orgUsers={orgUsers} />}
      <QueuedMessagesPanel
        messages={queued}
        isHeldByConflict={isHeldByConflict}
        currentUserId={currentUserId}
        orgUsers={orgUsers}
        editingMessageId={editedQueued?.messageId}
        onEditQueuedMessage={(message) => correction.begin('queued', message)}
        onDeleteQueuedMessage={operations.deleteQueued}
      />
      <ChatComposer
        enableSkillSuggestions
        orgUsers={orgUsers}
        mentionProjectId={conversation.projectId}
        focusKey={conversation.threadId}
        visit={isPanel ? undefined : visit}
        {...composer}
        value={text}
        onChange={(text) => {
          setText(text)
          if (text.trim()) notifyTyping()
        }}
        onSubmit={submit}
        isConnected={takesMessages}
        isConnecting={saysJoining}
        isProcessing={isProcessing && !isNew}
        onStop={canStop ? () => void stop() : undefined}
        isStopping={isStopping}
        contextUsage={contextUsage}
        edit={edit}
        onCancelEdit={correction.cancel}
        headerSlot={edit ? null : headerSlot}
      />
    </ChatComposerDock>
  )
}
