/*
 * Shows the messages that wait for the agent, as a list that folds down to a preview of the first
 * one. The parent owns the messages and carries out edits and deletions; the panel itself
 * remembers only whether it is unfolded and which deletion is under way. Each row decides from its
 * message and the current user whether it offers buttons.
 */
import { ChevronRight, Circle, Pencil, Trash2 } from 'lucide-react'
import { useId, useState } from 'react'
import { cutText } from '@/core/cut-text'
import { extractCanvasSelection } from '@/core/markup/canvas-selection'
import { markupToPlainText } from '@/core/markup/plain-text'
import type { OrgUser } from '@/core/records'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { listOrgGroups, orgUserDisplayName, orgUserImageUrl } from '@/ui/members'
import { Spinner } from '@/ui/spinner'
import type { ChatMessage } from '../engine/message/chat-message'
import { isUuid } from '@/core/uuid'

/**
 * Only the sender may change a message, and only while it is queued under an id that is a UUID.
 * The check for a current user comes first because a missing user would otherwise equal a missing
 * sender.
 */
export const canEditQueuedMessage = (
  { id, status, isUser, senderUserId }: ChatMessage,
  currentUserId: string | null | undefined,
): boolean =>
  Boolean(currentUserId) && isUuid(id) && status === 'queued' && isUser && senderUserId === currentUserId

const LONGEST_PREVIEW = 96

/**
 * Gives one line for a message, and never an empty one: its text if there is any, else a word on
 * its attachments.
 */
export function queuedMessagePreview(
  { message, media = [] }: Pick<ChatMessage, 'message' | 'media'>,
  users: readonly OrgUser[],
): string {
  // Only the text beside the canvas selection counts, so a message that holds nothing but a
  // selection is previewed like one without text.
  const written = extractCanvasSelection(message).text.trim()
  const text = markupToPlainText(written, { users, groups: listOrgGroups(users) })
  // A text of 96 characters stays whole; one of 97 is cut with a limit of 93.
  if (text.length > LONGEST_PREVIEW) return cutText(text, LONGEST_PREVIEW - 3)
  if (text) return text
  // Reached only without text: no media gives "Empty message", one gives "Attachment", three give
  // "3 attachments".
  if (media.length === 0) return 'Empty message'
  return media.length === 1 ? 'Attachment' : `${media.length} attachments`
}

interface QueuedMessagesProps {
  currentUserId: string
  orgUsers: readonly OrgUser[]
  onEditQueuedMessage: (message: ChatMessage) => void
  /**
   * The result is awaited, so a promise that rejects counts as a failed removal.
   */
  onDeleteQueuedMessage: (messageId: string) => unknown
}

/**
 * The panel works out both flags by comparing ids, so a row needs no state of its own.
 */
interface QueuedMessageRowProps extends QueuedMessagesProps {
  message: ChatMessage
  isEditing: boolean
  isRemoving: boolean
  onRemove: () => void
}

function QueuedMessageRow({ message, isEditing, isRemoving, onRemove, ...props }: QueuedMessageRowProps) {
  const { currentUserId, orgUsers, onEditQueuedMessage } = props
  // A sender who isn't among the users is shown by the message's worker name, and without that no
  // name appears.
  const sender = orgUsers.find(({ id }) => id === message.senderUserId)
  const senderName = sender ? orgUserDisplayName(sender) : message.workerName
  const senderImage = orgUserImageUrl(sender)
  return (
    <li
      className={cn(
        'flex min-h-7 items-center gap-2 rounded-md px-2 text-sm',
        isEditing && 'bg-primary-soft',
      )}
    >
      <Circle className="size-2! text-muted-foreground" />
      <span className="min-w-0 flex-1 truncate">{queuedMessagePreview(message, orgUsers)}</span>
      {senderImage && <img src={senderImage} alt="" className="size-4 rounded-full object-cover" />}
      {senderName && <span className="max-w-32 truncate text-xs text-muted-foreground">{senderName}</span>}
      {canEditQueuedMessage(message, currentUserId) && (
        <>
          <IconButton
            size="sm"
            label="Edit"
            tooltip="Edit queued message"
            disabled={isRemoving}
            onClick={() => onEditQueuedMessage(message)}
          >
            <Pencil className="size-3.5" />
          </IconButton>
          <IconButton
            size="sm"
            label="Delete"
            tooltip="Remove from queue"
            disabled={isRemoving}
            onClick={onRemove}
          >
            {isRemoving ? <Spinner className="size-3.5" /> : <Trash2 className="size-3.5" />}
          </IconButton>
        </>
      )}
    </li>
  )
}

interface QueuedMessagesPanelProps extends QueuedMessagesProps {
  /** Those that wait for the agent. */
  messages: readonly ChatMessage[]
  /** The agent goes on only when somebody has settled what it and others have written to the same file. */
  isHeldByConflict?: boolean
  /**
   * Marks the row of the message with this id; without one no row is marked.
   */
  editingMessageId?: string | null | undefined
}

export function QueuedMessagesPanel({
  messages,
  isHeldByConflict = false,
  editingMessageId,
  ...props
}: QueuedMessagesPanelProps) {
  const [isExpanded, setExpanded] = useState(true)
  // The id of the message whose deletion is awaited. Its row turns both buttons off and shows a
  // spinner in place of the bin.
  const [removing, setRemoving] = useState<string | null>(null)
  // The list and the folded preview carry the same id, so the button's aria-controls finds an
  // element in either state.
  const listId = useId()
  const [first] = messages
  // Has to stay below the hooks, which React needs in the same order on each render. The panel
  // stays mounted while the queue is empty, so it comes back folded or unfolded as it was left.
  if (!first) return null

  // Doesn't take the row away: that happens once the parent passes messages without it.
  const remove = async (id: string) => {
    setRemoving(id)
    try {
      await props.onDeleteQueuedMessage(id)
    } catch (error) {
      // The screen's list is the truth: the row stays, and can be removed again.
      console.warn('[chat] A queued message was not removed:', error)
    } finally {
      // Runs after a failure too, which brings the buttons back for another try.
      setRemoving(null)
    }
  }
  return (
    <section
      aria-label="Queued messages"
      className="rounded-xl border border-border bg-surface-raised p-1 text-foreground"
    >
      <button
        type="button"
        aria-expanded={isExpanded}
        aria-controls={listId}
        onClick={() => setExpanded(!isExpanded)}
        className="flex h-7 w-full items-center gap-1.5 rounded-md px-1.5 text-sm font-medium text-muted-foreground hover:bg-hover hover:text-foreground"
      >
        <ChevronRight className={cn('size-3.5 transition-transform', isExpanded && 'rotate-90')} />
        {messages.length} Queued{' '}
        {isHeldByConflict && (
          <span className="min-w-0 truncate font-normal text-warning">
            until the file conflict above is settled
          </span>
        )}
      </button>
      {isExpanded ? (
        <ul id={listId} className="max-h-40 overflow-y-auto">
          {messages.map((message) => (
            <QueuedMessageRow
              {...props}
              key={message.clientId ?? message.id}
              message={message}
              isEditing={message.id === editingMessageId}
              isRemoving={message.id === removing}
              onRemove={() => void remove(message.id)}
            />
          ))}
        </ul>
      ) : (
        <p id={listId} className="truncate px-2 pb-1 text-sm text-muted-foreground">
          {queuedMessagePreview(first, props.orgUsers)}
        </p>
      )}
    </section>
  )
}
