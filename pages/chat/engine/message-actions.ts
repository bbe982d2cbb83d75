/*
 * Carries out what a person does to rows that already stand: reacting, editing, changing or
 * removing a queued message, and stopping the agent's run. Apart from stopping, each action writes
 * the expected result into the core's list first and then tells the backend. The answer is merged
 * in, or a correction reverses that one action. Corrections are functions applied to the latest
 * list, not saved lists, so rows that came in during the request survive. Reactions sent over the
 * session get no direct answer, so a map of pending toggles is compared with what the backend
 * tells later.
 */
import { mayPass } from '@/core/api/errors'
import { messagesApi } from '@/core/endpoints/messages'
import { textOf } from '@/core/json-record'
import { messageOf } from '@/core/message-of'
import { stopMessageSubagents } from './message/subagents'
import {
  changeMessage,
  parseReactions,
  removeMessageWithReplies,
  replaceMessageContent,
  setMessageReactions,
  toggleMessageReaction,
} from './message/message-edits'
import { isUuid } from '@/core/uuid'
import type { AgentRun } from './agent-run'
import { isPlaceholderId } from './rows/assistant-rows'
import type { ChatMessage, MessageReaction } from './message/chat-message'
import type { ChatSession } from './chat-session'
import type { ConversationHistory } from './conversation-history'
import type { EngineCore } from './engine-core'
import { stopTargetOf } from './rows/list-view'
import { applyMessageStatus, settleOnRunStatus } from './rows/row-changes'
import { mediaKeysOf } from './rows/stream-events'

const UNSAVED_REACTION =
  'This message is not saved yet. Refresh the page after restarting the API, then try again.'
const UNSAVED_EDIT = 'This message is not saved yet. Try again in a moment.'
const UNSAVED_DELETE = 'This message is not saved yet. Wait a moment and try again.'

type Fields = Record<string, unknown>
/**
 * An answer of null or undefined becomes an empty record, so that callers can read members of it
 * and use `in`. The cast proves nothing about the values, which is why each one is still checked
 * where it is used.
 */
const fieldsOf = (answer: unknown): Fields => (answer ?? {}) as Fields

const hasReacted = (reactions: readonly MessageReaction[] = [], emoji: string, userId: string): boolean =>
  reactions.some((reaction) => reaction.emoji === emoji && reaction.user_ids.includes(userId))

type Correction = (messages: ChatMessage[]) => ChatMessage[]

/** Gives the members of a message as it was shown other values, unless somebody has changed them since. */
const correctShown =
  (shown: ChatMessage | undefined, members: Partial<ChatMessage>): Correction =>
  (messages) =>
    shown
      ? changeMessage(messages, shown.id, (message) => {
          // Compared by identity, which works for arrays too because rows are replaced and never
          // changed in place. If an edit showed "B" and the row has since become "C", the text is
          // left alone, while other members that are still as shown are corrected.
          const isUntouched = ([name]: [string, unknown]) =>
            message[name as keyof ChatMessage] === shown[name as keyof ChatMessage]
          // Members whose new value is undefined are written as well: that is how an undo clears
          // something the row didn't have before.
          return { ...message, ...Object.fromEntries(Object.entries(members).filter(isUntouched)) }
        })
      : messages

/** Puts removed rows back behind the rows that they stood behind. */
const undoRemoval =
  (before: readonly ChatMessage[], after: readonly ChatMessage[]): Correction =>
  (messages) =>
    before.reduce<ChatMessage[]>(
      (rows, row, index) => {
        // A row that is still in `after` was never removed, and one whose id is in the list again
        // has come back by another way; putting either back would double it.
        if (after.includes(row) || rows.some(({ id }) => id === row.id)) return rows
        const place = rows.findIndex(({ id }) => id === before[index - 1]?.id)
        // Going front to back lets a removed row find a removed neighbour that was put back just
        // before it. With before [a, q, r], after [a] and a list that is now [a, n], q goes behind
        // a and r behind q: [a, q, r, n]. The first row returns to the front, and a row whose
        // neighbour is gone goes to the end.
        return rows.toSpliced(index === 0 || place >= 0 ? place + 1 : rows.length, 0, row)
      },
      [...messages],
    )

/**
 * What people do to messages that stand already. Each change shows at once; a refusal takes back that change alone,
 * whatever has arrived meanwhile.
 */
export class MessageActions {
  constructor(
    private readonly core: EngineCore,
    private readonly run: AgentRun,
    private readonly history: ConversationHistory,
    private readonly session: () => ChatSession | null,
    private readonly clearTypeOutTimers: (id: string) => void,
  ) {}

  /** The user's reactions that the backend hasn't told of yet, by message and emoji: whether they stand. */
  private readonly toggled = new Map<string, Map<string, boolean>>()

  /**
   * Shows an update at once and returns the two ways to end it: `settle` for the backend's values,
   * `undo` for a failure. `members` must name everything that `update` changes, since the undo
   * restores nothing else. When no row has the id, both do nothing.
   */
  private change(
    id: string,
    update: (messages: ChatMessage[]) => ChatMessage[],
    members: (keyof ChatMessage)[],
  ) {
    // The newest row with the id, the same one that `changeMessage` changes.
    const find = () => this.core.messages.findLast((message) => message.id === id)
    const before = find()
    this.history.noteEvent(id)
    this.core.setMessages(update)
    const shown = find()
    /** For the backend's answer, which may be older than what has been told since. */
    const settle = (values: Partial<ChatMessage>) => this.core.setMessages(correctShown(shown, values))
    return {
      settle,
      undo: correctShown(shown, Object.fromEntries(members.map((member) => [member, before?.[member]]))),
    }
  }

  /** Without a refusal it may have been done all the same. */
  private takeBack(undo: Correction, error: unknown): void {
    this.core.setMessages(undo)
    if (mayPass(error)) this.history.resyncNow('unanswered')
  }

  private fail(undo: Correction, error: unknown, otherwise: string): void {
    // Batched, so that the restored row and the error text reach the screen as one change.
    this.core.batch(() => {
      this.takeBack(undo, error)
      this.core.set({ error: messageOf(error, otherwise) })
    })
  }

  readonly toggleReaction = async (messageId: string, emoji: string): Promise<void> => {
    const { core } = this
    const { currentUserId } = core.options
    if (!isUuid(messageId)) {
      core.set({ error: UNSAVED_REACTION })
      return
    }
    if (!currentUserId) return
    const { settle, undo } = this.change(
      messageId,
      (messages) => toggleMessageReaction(messages, messageId, emoji, currentUserId),
      ['reactions'],
    )
    // Read after the change, because the outcome of the toggle is what has to be remembered. A
    // second toggle of the same emoji overwrites the first, so the map holds only the latest wish.
    const reactions = core.messages.findLast(({ id }) => id === messageId)?.reactions
    const toggled = this.toggled.get(messageId) ?? new Map<string, boolean>()
    this.toggled.set(messageId, toggled.set(emoji, hasReacted(reactions, emoji, currentUserId)))
    try {
      this.session()?.send({ type: 'reaction_toggle', message_id: messageId, emoji })
      return
    } catch {
      // Without a session the backend is asked directly.
    }
    // The answer to this request settles the toggle itself, so it must no longer be laid over what
    // the backend tells.
    toggled.delete(emoji)
    try {
      const answer = fieldsOf(await messagesApi.toggleReaction(messageId, emoji))
      // Reactions without a usable entry clear the row's reactions; an answer that lacks the
      // member leaves the toggle as shown.
      if ('reactions' in answer) settle({ reactions: parseReactions(answer.reactions) })
    } catch (error) {
      this.fail(undo, error, 'Failed to update reaction')
    }
  }

  /** What went out on a connection that is gone may be lost: from now on, the backend alone knows. */
  forgetToggled(): void {
    this.toggled.clear()
  }

  /** The backend's state, which may be older than what the user has done here since. */
  takeReactions(messageId: string, told: MessageReaction[]): void {
    const { currentUserId = '' } = this.core.options
    const toggled = this.toggled.get(messageId)
    this.history.noteEvent(messageId)
    this.core.setMessages((messages) => {
      let rows = setMessageReactions(messages, messageId, told)
      // If the user has added an emoji and the told list lacks it, the toggle is applied again on
      // top and stays pending. Once a told list agrees, the entry is dropped and the told state
      // stands. A Map allows deleting the current entry while it is iterated.
      for (const [emoji, stands] of toggled ?? [])
        if (hasReacted(told, emoji, currentUserId) === stands) toggled!.delete(emoji)
        else rows = toggleMessageReaction(rows, messageId, emoji, currentUserId)
      return rows
    })
  }

  readonly editMessage = async (
    messageId: string,
    content: string,
  ): Promise<{ ok: boolean; error?: string }> => {
    if (!isUuid(messageId)) return { ok: false, error: UNSAVED_EDIT }
    const edited = { message: content, editedAt: new Date().toISOString() }
    const { settle, undo } = this.change(
      messageId,
      (messages) => changeMessage(messages, messageId, (row) => ({ ...row, ...edited })),
      ['message', 'editedAt'],
    )
    try {
      const answer = fieldsOf(await messagesApi.edit(messageId, content))
      // Of two quick edits, "B" and then "C", the answer to "B" finds "C" in the row and leaves
      // that text standing.
      settle({
        message: textOf(answer.content) ?? content,
        editedAt: textOf(answer.edited_at) ?? edited.editedAt,
      })
      return { ok: true }
    } catch (error) {
      // Unlike the queue's actions, this one hands the error text to the caller and doesn't set
      // the engine's error.
      this.takeBack(undo, error)
      return { ok: false, error: messageOf(error, 'Failed to edit message') }
    }
  }

  // Messages that wait for the agent

  readonly startEditingQueued = ({ id, media = [] }: ChatMessage): void =>
    this.core.set({ editingQueuedMessage: { messageId: id, media } })

  readonly cancelEditingQueued = (): void => this.core.set({ editingQueuedMessage: null })

  /**
   * Removing some other message leaves the open edit alone.
   */
  endEditingOf(messageId: string): void {
    if (this.core.state.editingQueuedMessage?.messageId === messageId) this.cancelEditingQueued()
  }

  /** Answers whether the backend has taken it: the agent may have begun with the message. */
  readonly updateQueued = async (
    messageId: string,
    content: string,
    media: string[] = [],
  ): Promise<boolean> => {
    const { settle, undo } = this.change(
      messageId,
      (messages) => replaceMessageContent(messages, messageId, content, media),
      ['message', 'media'],
    )
    // Editing ends before the backend answers and isn't reopened after a failure; the caller
    // learns of that from `false`.
    this.cancelEditingQueued()
    try {
      const answer = fieldsOf(await messagesApi.updateQueued(messageId, content, media))
      // A media list in the answer wins over the one that was sent, even when it is empty; an
      // empty one is stored as undefined.
      const kept = Array.isArray(answer.media) ? mediaKeysOf(answer.media) : media
      settle({
        message: textOf(answer.content) ?? content,
        media: kept.length > 0 ? [...kept] : undefined,
      })
      return true
    } catch (error) {
      this.fail(undo, error, 'Failed to update queued message')
      return false
    }
  }

  /** The message, its answers, and the row that was prepared for its answer. */
  removeQueued(messageId: string, assistantId?: string): void {
    this.history.noteEvent(messageId, true)
    // The row and the editing state go together, so no snapshot shows an edit of a row that is
    // gone.
    this.core.batch(() => {
      this.core.setMessages((messages) => removeMessageWithReplies(messages, messageId, assistantId))
      this.endEditingOf(messageId)
    })
  }

  readonly deleteQueued = async (messageId: string): Promise<void> => {
    const { core } = this
    if (!isUuid(messageId)) {
      core.set({ error: UNSAVED_DELETE })
      return
    }
    const before = core.messages
    this.removeQueued(messageId)
    // Both lists are taken before anything is awaited, so their difference is exactly what this
    // removal took out.
    const undo = undoRemoval(before, core.messages)
    try {
      const answer = fieldsOf(await messagesApi.deleteQueued(messageId))
      // Repeating the removal is harmless. It also takes the prepared answer's row, whose id only
      // the backend's answer gives, and replies that came in meanwhile.
      this.removeQueued(textOf(answer.message_id) ?? messageId, textOf(answer.assistant_message_id))
    } catch (error) {
      this.fail(undo, error, 'Failed to delete queued message')
    }
  }

  // The agent's turn

  readonly stopAgentRun = async (): Promise<void> => {
    const { core, run } = this
    const target = stopTargetOf(core.messages)
    if (!target) {
      core.set({ error: 'No active agent run to stop.' })
      return
    }
    const { conversation } = core
    run.isBeingStopped = true
    try {
      const answer = fieldsOf(await messagesApi.stopRun(target.id))
      run.noteStop()
      // After a switch to another conversation the stop is still noted on the run, but the rows
      // and the run state of the new conversation are left alone.
      if (conversation !== core.conversation) return
      core.batch(() => {
        // The reply that the backend names comes first; otherwise it is the newest streaming row
        // that answers the target.
        const replyId = textOf(answer.assistant_message_id) ?? this.answerUnderWay(target.id)
        if (replyId) this.showStopped(replyId)
        core.setMessages((messages) =>
          applyMessageStatus(messages, textOf(answer.message_id) ?? target.id, 'done'),
        )
        run.stopProcessing()
        run.finishRun(core.runThreadId)
      })
    } catch (error) {
      // No row was touched before the answer, so there is nothing to undo.
      core.set({ error: messageOf(error, 'Failed to stop agent run') })
    } finally {
      // Runs on every way out, the early return included, so the flag can't stay raised.
      run.isBeingStopped = false
    }
  }

  private answerUnderWay(questionId: string): string | undefined {
    return this.core.messages.findLast(
      ({ id, isStreaming, in_reply_to }) => isStreaming && in_reply_to === questionId && !isPlaceholderId(id),
    )?.id
  }

  private showStopped(replyId: string): void {
    this.clearTypeOutTimers(replyId)
    this.core.setMessages((messages) => {
      // Returning the same list means that no change is told when the reply has no row here.
      if (!messages.some(({ id }) => id === replyId)) return messages
      const stopped = stopMessageSubagents(messages, replyId)
      return settleOnRunStatus(applyMessageStatus(stopped, replyId, 'stopped'), replyId, 'stopped')
    })
  }
}
