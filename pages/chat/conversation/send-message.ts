/** The way of a message from the composer to the engine, with the files that go with it. */
import { messageOf } from '@/core/message-of'
import { appendMessageSuffix, uploadChatAttachments } from '../media/attachments'
import { cacheUploadedFiles, createFilePreviewUrls, revokePreviewUrls } from '../media/upload-cache'
import { errorRow } from '../engine/outgoing-messages'
import { localId } from '../engine/rows/assistant-rows'
import type { SendMessageInput } from '../engine/engine-contract'
import type { OpenConversation } from './use-conversation'

function showUploadFailure({ engine, workerId }: OpenConversation, error: unknown): void {
  const text = `Failed to upload files: ${messageOf(error, 'Unknown error')}`
  const row = errorRow({ workerId, workerName: 'Orvel' }, text)
  engine.operations.setMessages((messages) => [...messages, row])
}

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
  const message = { ...input, displayContent: text }
  if (sent.length === 0) {
    // With an id of its own it is no double send: people do write the same words twice.
    const existingOptimisticId = localId('user-local')
    await sendMessage({ ...message, existingOptimisticId, content: hiddenPrefix + text })
    return true
  }
  const previews = createFilePreviewUrls(files)
  const { id, giveWay } = showAhead({ text, media: previews, invokesAgent: input.invokesAgent })
  try {
    const { media, messageSuffix } = await uploadChatAttachments(projectId, sent)
    cacheUploadedFiles(sent, media, previews)
    await sendMessage({
      ...message,
      existingOptimisticId: id,
      content: hiddenPrefix + appendMessageSuffix(text, messageSuffix),
      media,
    })
    return true
  } catch (error) {
    setMessages((messages) => messages.filter((row) => row.id !== id))
    if (tellFailure) tellFailure(messageOf(error, 'Unknown error'))
    else showUploadFailure(conversation, error)
    return false
  } finally {
    giveWay()
    revokePreviewUrls(previews)
  }
}

/** Gives a message that still waits for the agent another text, and more files. Answers whether that was done. */
export async function updateQueuedMessage(
  conversation: OpenConversation,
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
  const { engine, projectId, hiddenPrefix } = conversation
  const edited = engine.getSnapshot().editingQueuedMessage
  if (!edited) return false
  try {
    const { media: added, messageSuffix } = await uploadChatAttachments(projectId, files)
    cacheUploadedFiles(files, added)
    if (!(await mayReplace())) return false
    const content = appendMessageSuffix(text, messageSuffix)
    const media = [...edited.media, ...added]
    if (!content && media.length === 0) return false
    onUpdate()
    const isTaken = await engine.operations.updateQueued(edited.messageId, hiddenPrefix + content, media)
    if (!isTaken) onRefusal()
    return isTaken
  } catch (error) {
    showUploadFailure(conversation, error)
    return false
  }
}
