/** The way of a message from the composer to the engine, with the files that go with it. */
import { messageOf } from '@/core/message-of'
import { statusForNewUserMessage } from '../engine/message/message-status'
import { appendMessageSuffix, uploadChatAttachments } from '../media/attachments'
import { cacheUploadedFiles, createFilePreviewUrls, revokePreviewUrls } from '../media/upload-cache'
import type { ChatEngine } from '../engine/chat-engine'
import type { ChatMessage } from '../engine/message/chat-message'
import { userRow } from '../engine/outgoing-messages'
import type { SendMessageInput, WorkerId } from '../engine/engine-contract'
import { useFileConflictStore } from '../place/conflict-panel'
import type { OpenConversation } from './use-conversation'

/** As the engine would give it to a message for the agent that is sent now. */
const nextMessageStatus = (engine: ChatEngine): 'queued' | 'processing' => {
  const { messages, isProcessing } = engine.getSnapshot()
  return statusForNewUserMessage(messages, {
    isProcessing,
    resolvedConflictKeys: useFileConflictStore.getState().resolvedKeys,
  })
}

const uploadFailureRow = (workerId: WorkerId, error: unknown): ChatMessage => ({
  id: `error-${Date.now()}`,
  workerId,
  workerName: 'Orvel',
  message: `Failed to upload files: ${messageOf(error, 'Unknown error')}`,
  timestamp: new Date(),
  isUser: false,
  isError: true,
})

interface NewMessage extends Omit<SendMessageInput, 'content' | 'media' | 'existingOptimisticId'> {
  text: string
  files: readonly File[]
  /** Go with the message but don't show before they are stored. */
  hiddenFiles?: readonly File[] | undefined
  /** Tells why the files could not be stored; the conversation says it in a row of its own otherwise. */
  tellFailure?: ((reason: string) => void) | undefined
}

/** Shows the message at once, and sends it when its files are stored. Answers whether it went out. */
export async function sendConversationMessage(
  conversation: OpenConversation,
  { text, files, hiddenFiles = [], tellFailure, ...input }: NewMessage,
): Promise<boolean> {
  const { engine, projectId, hiddenPrefix } = conversation
  const { setMessages, sendMessage, showAhead } = engine.operations
  const sent = [...files, ...hiddenFiles]
  const previews = createFilePreviewUrls(files)
  const status = input.invokesAgent ? nextMessageStatus(engine) : 'done'
  const row = userRow(conversation, { text, status, media: previews })
  // With a row of its own it is no double send: people do write the same words twice.
  const message = { ...input, displayContent: text, existingOptimisticId: row.id }
  if (sent.length === 0) {
    await sendMessage({ ...message, content: hiddenPrefix + text })
    return true
  }
  const giveWay = showAhead(row)
  try {
    const { media, messageSuffix } = await uploadChatAttachments(projectId, sent)
    cacheUploadedFiles(sent, media, previews)
    setMessages((messages) =>
      messages.map((message) =>
        message.id === row.id ? { ...message, media: media.length > 0 ? media : undefined } : message,
      ),
    )
    await sendMessage({
      ...message,
      content: hiddenPrefix + appendMessageSuffix(text, messageSuffix),
      ...(media.length > 0 && { media }),
    })
    return true
  } catch (error) {
    setMessages((messages) => messages.filter(({ id }) => id !== row.id))
    if (tellFailure) tellFailure(messageOf(error, 'Unknown error'))
    else setMessages((messages) => [...messages, uploadFailureRow(conversation.workerId, error)])
    return false
  } finally {
    giveWay()
    revokePreviewUrls(previews)
  }
}

/** Gives a message that still waits for the agent another text, and more files. Answers whether that was done. */
export async function updateQueuedMessage(
  { engine, workerId, projectId, hiddenPrefix }: OpenConversation,
  {
    text,
    files,
    mayReplace,
    onUpdate,
    onRefusal,
  }: {
    text: string
    files: readonly File[]
    mayReplace: () => Promise<boolean>
    onUpdate: () => void
    onRefusal: () => void
  },
): Promise<boolean> {
  const edited = engine.getSnapshot().editingQueuedMessage
  if (!edited || !(await mayReplace())) return false
  try {
    const { media: added, messageSuffix } = await uploadChatAttachments(projectId, files)
    cacheUploadedFiles(files, added)
    const content = appendMessageSuffix(text, messageSuffix)
    const media = [...edited.media, ...added]
    if (!content && media.length === 0) return false
    onUpdate()
    const isTaken = await engine.operations.updateQueued(edited.messageId, hiddenPrefix + content, media)
    if (!isTaken) onRefusal()
    return isTaken
  } catch (error) {
    engine.operations.setMessages((messages) => [...messages, uploadFailureRow(workerId, error)])
    return false
  }
}
