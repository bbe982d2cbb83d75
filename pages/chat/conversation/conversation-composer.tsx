import { type Ref, useCallback, useEffect, useImperativeHandle, useMemo, useRef, useState } from 'react'
import { revealPiiPlaceholders } from '@/core/markup/pii'
import { onStoredElsewhere, readStored, readStoredRecord, storedKeys, writeStored } from '@/core/page-storage'
import { isChangedElsewhere } from '@/core/shared-edit'
import {
  joinTexts,
  keepUnsentText,
  storeWriting,
  usePersistedDraft,
  useRoomFailure,
} from '@/core/stores/drafts'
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
import { updateQueuedMessage } from './send-message'
import type { OpenConversation } from './use-conversation'
import { useLasting } from './use-lasting'

/** A message that stands already, and whose text is in the composer now. */
export interface MessageEdit {
  kind: 'sent' | 'queued'
  messageId: string
  /** What the backend may have of it, as far as this window knows. The last is what was edited. */
  madeFrom: readonly string[]
}

/** What the rest of the page does to the composer. */
export interface ComposerHandle {
  write: (text: string) => void
  edit: (message: ChatMessage) => void
}

const LEAVE_OPEN = new Error('This device has no room for it. Leave this window open until it has gone out.')

/** What a place of talk says about its composer; the rest is the conversation's. */
export type ComposerLook = Omit<
  ChatComposerProps,
  'value' | 'onChange' | 'onSubmit' | 'isConnected' | 'isConnecting' | 'edit'
>

interface ConversationComposerProps extends ComposerLook {
  ref?: Ref<ComposerHandle>
  conversation: OpenConversation
  cut: CutMessage | undefined
  /** None for a text that lives as long as the page. */
  draftKey: string | null
  edit: MessageEdit | null
  onEditChange: (edit: MessageEdit | null) => void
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
  edit,
  onEditChange,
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
  const queuedTurns = useMemo(
    () => queuedAsSent.map(({ userMessage }) => ({ userMessage: asWritten(userMessage) })),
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

  const [draft, setDraft, clearDraft, failure] = usePersistedDraft(draftKey)
  /** Of the message that is being edited, in place of the draft. */
  const [correction, setCorrection] = useState('')
  const [text, setText] = edit ? [correction, setCorrection] : [draft, setDraft]
  // A correction outlasts a look elsewhere and a reload, as a draft does: one for each message, as other windows may
  // correct others. The session knows which of them is this window's.
  const corrections = draftKey && `${draftKey}:correction:`
  const correctionKey = corrections && edit && corrections + edit.messageId
  useToldFailure("Your text can't be kept here", useRoomFailure(correctionKey) ?? failure)
  const isUnkept = useLasting(useUnkeptMessage(sessionId, currentUserId))
  useToldFailure("Your message isn't sent yet, and can't be kept here", isUnkept ? LEAVE_OPEN : null)
  /** A correction as it was found here, begun by another window or an earlier run of the page. */
  const takenUp = useRef<string | null>(null)
  const [editError, setEditError] = useState<string | null>(null)
  const [isStopping, setIsStopping] = useState(false)
  const latest = useLatest({ draft, correction, edit })

  const isHistoryCurrent = useChatEngineState(engine, (state) => state.isHistoryCurrent)
  const takeUpCorrection = useLatest((corrections: string, isHistoryCurrent: boolean) => {
    const keys = storedKeys('localStorage').filter((key) => key.startsWith(corrections))
    const own = readStored('sessionStorage', corrections)
    const key = keys.find((key) => key === own) ?? keys[0]
    const { kind, messageId, before, written } = key ? readStoredRecord('localStorage', key) : {}
    if (edit || typeof messageId !== 'string' || typeof written !== 'string') return
    const isQueued = kind === 'queued'
    if (isQueued && !isHistoryCurrent) return
    // One that waits no more makes what was typed for it a new message.
    const waiting = isQueued && queuedTurns.find(({ userMessage }) => userMessage.id === messageId)
    if (waiting) operations.startEditingQueued(waiting.userMessage)
    onEditChange({
      kind: isQueued ? 'queued' : 'sent',
      messageId,
      madeFrom: [typeof before === 'string' ? before : ''],
    })
    setCorrection(written)
    takenUp.current = written
  })
  useEffect(() => {
    if (corrections) takeUpCorrection()(corrections, isHistoryCurrent)
  }, [corrections, isHistoryCurrent, takeUpCorrection])
  const storeCorrection = useCallback(() => {
    if (!corrections || !correctionKey || !edit) return
    const { kind, messageId, madeFrom } = edit
    const before = madeFrom.at(-1)
    storeWriting(correctionKey, JSON.stringify({ kind, messageId, before, written: correction }))
    writeStored('sessionStorage', corrections, correctionKey)
  }, [corrections, correctionKey, edit, correction])
  useEffect(storeCorrection, [storeCorrection])

  const beginEdit = (kind: MessageEdit['kind'], { id, message }: ChatMessage) => {
    if (kind === 'sent' && edit?.kind === 'queued') operations.cancelEditingQueued()
    endEdit()
    onEditChange({ kind, messageId: id, madeFrom: [message] })
    setCorrection(message)
  }
  const endEdit = () => {
    if (correctionKey) storeWriting(correctionKey, null)
    setEditError(null)
    onEditChange(null)
  }
  const cancelEdit = () => {
    endEdit()
    operations.cancelEditingQueued()
  }
  useImperativeHandle(ref, () => ({ write: setText, edit: (message) => beginEdit('sent', message) }))

  /**
   * Another window has ended the correction: what it had been at first must not replace what was saved. What has gone on
   * here is kept.
   */
  const leaveCorrection = useLatest(() => {
    if (edit && correction === takenUp.current) cancelEdit()
    else storeCorrection()
  })
  useEffect(() => {
    if (!correctionKey) return undefined
    return onStoredElsewhere(correctionKey, (kept) => {
      if (kept === null) leaveCorrection()()
    })
  }, [correctionKey, leaveCorrection])

  // The agent has begun with the message, or somebody has removed it: what was typed since is a new one.
  const isLost = edit?.kind === 'queued' && editedQueued === null
  const keepLostEdit = useLatest(() => {
    if (correction !== edit?.madeFrom.at(-1)) setDraft(joinTexts(draft, correction))
    endEdit()
  })
  useEffect(() => {
    if (isLost) keepLostEdit()()
  }, [isLost, keepLostEdit])

  /** Answers whether the message is still being edited. */
  const noteKnown = (messageId: string, change: (madeFrom: readonly string[]) => readonly string[]) => {
    const { edit } = latest()
    if (edit?.messageId !== messageId) return false
    onEditChange({ ...edit, madeFrom: change(edit.madeFrom) })
    return true
  }
  /** Whoever has saved the message in another window since learns of it before it is replaced. */
  const mayReplace = async ({ kind, messageId, madeFrom }: MessageEdit, mine: string): Promise<boolean> => {
    // The next save may begin while this one is on its way.
    noteKnown(messageId, (known) => [mine, ...known])
    await operations.reloadHistory('reconcile')
    const row = engine.getSnapshot().messages.findLast(({ id }) => id === messageId)
    const latestText = row && (kind === 'queued' ? asWritten(row) : (cut?.(row) ?? row)).message
    const isChanged = latestText !== undefined && isChangedElsewhere({ mine, madeFrom }, latestText)
    if (isChanged && noteKnown(messageId, (known) => [...known, latestText]))
      setEditError('Changed in another window. Save again to replace that.')
    return !isChanged
  }
  const saveSentEdit = async (edited: MessageEdit, text: string) => {
    const { messageId, madeFrom } = edited
    if (!isReady) {
      setWasRefused(true)
      return
    }
    if (text === '' || text === madeFrom.at(-1)?.trim()) {
      endEdit()
      return
    }
    setEditError(null)
    const { correction: shown } = latest()
    if (!(await mayReplace(edited, text))) return
    const { ok, error } = await operations.editMessage(messageId, conversation.hiddenPrefix + text)
    if (latest().edit?.messageId !== messageId) return
    if (!ok) setEditError(error ?? 'Failed to edit message')
    else if (latest().correction === shown) endEdit()
    // What was typed since is a correction of its own.
    else noteKnown(messageId, (known) => [...known, text])
  }

  /** Above what has been written meanwhile. */
  const giveBack = (written: string) => {
    keepUnsentText(draftKey, written)
    setDraft(joinTexts(written, latest().draft))
  }
  const submit: ChatComposerProps['onSubmit'] = (
    event,
    files,
    given,
  ): SubmitAnswer | Promise<SubmitAnswer> => {
    event.preventDefault()
    const text = given.trim()
    if (edit?.kind === 'sent') {
      void saveSentEdit(edit, text)
      return undefined
    }
    if (!text && files.length === 0) return 'not taken'
    if (waitsForSession && !isReady) {
      setWasRefused(true)
      return 'not taken'
    }
    if (edit) {
      const { correction: shown } = latest()
      // Until its files are stored, the user may have gone on writing, or begun something else.
      const onUpdate = () => {
        if (latest().edit?.messageId === edit.messageId && latest().correction === shown) endEdit()
      }
      // The agent may have begun with the message: what was typed for it is a new one then.
      const onRefusal = () => setDraft(joinTexts(latest().draft, text))
      const change = { text, files, mayReplace: () => mayReplace(edit, text), onUpdate, onRefusal }
      return updateQueuedMessage(conversation, change).then((isDone) => (isDone ? undefined : 'not taken'))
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
        turns={queuedTurns}
        isHeldByConflict={isHeldByConflict}
        currentUserId={currentUserId}
        orgUsers={orgUsers}
        editingMessageId={editedQueued?.messageId}
        onEditQueuedMessage={(message) => {
          operations.startEditingQueued(message)
          beginEdit('queued', message)
        }}
        onDeleteQueuedMessage={operations.deleteQueued}
      />
      <ChatComposer
        enableSkillSuggestions
        orgUsers={orgUsers}
        mentionProjectId={conversation.projectId}
        focusKey={conversation.threadId}
        {...composer}
        value={text}
        onChange={(text) => {
          setText(text)
          setEditError(null)
          if (text.trim()) notifyTyping()
        }}
        onSubmit={submit}
        isConnected={isReady || (isJoining && !saysJoining)}
        isConnecting={saysJoining}
        isProcessing={isProcessing && !isNew}
        onStop={canStop ? () => void stop() : undefined}
        isStopping={isStopping}
        contextUsage={contextUsage}
        edit={edit && { ...edit, error: editError }}
        onCancelEdit={cancelEdit}
        headerSlot={edit ? null : headerSlot}
      />
    </ChatComposerDock>
  )
}
