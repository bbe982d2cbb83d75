/** Tells an engine what a frame of its conversation means. The order of the questions matters. */
import { isFilledText, isRecord, textOf, textValue } from '@/core/json-record'
import { messagesApi } from '@/core/endpoints/messages'
import { lookUp } from '@/core/look-up'
import type { RealtimeFrame } from '@/core/realtime/frame-routes'
import { appliedFlowFromToolResult } from './steps/flow-results'
import {
  hasQueuedUserMessage,
  hasToolCallAwaitingApproval,
  isFinished,
  isRunIdle,
  markReplyTargetDone,
  mergeMessageStatus,
} from './message/message-status'
import { changeMessage, parseReactions, replaceMessageContent } from './message/message-edits'
import type { AgentRun } from './agent-run'
import { isTruncated } from './rows/agent-text'
import { isOver, localId } from './rows/assistant-rows'
import type { ChatMessage, GroupMentionNotice, MessageStatus } from './message/chat-message'
import type { ConversationHistory } from './conversation-history'
import type { EngineCore } from './engine-core'
import { messageStatusOf, parseHistoryMessages, timeOf, toRawMessage } from './rows/history-rows'
import type { MessageActions } from './message-actions'
import {
  applyMessageStatus,
  insertByTimestamp,
  settleOnRunStatus,
  settleStreamedMessage,
  upsertStreamingText,
} from './rows/row-changes'
import {
  contextUsageFromEvent,
  isProgressPayload,
  mediaKeysOf,
  normalizeProgressEvent,
  parseGitSessionEvent,
  type ProgressEvent,
  progressEventFromContent,
} from './rows/stream-events'
import type { OutgoingMessages } from './outgoing-messages'
import type { ToolCallSync } from './tool-call-sync'
import type { createTypeOut } from './rows/type-out'
import { type WrittenFileSet, writtenFilePath } from './written-files'

/**
 * The functions below keep no state of their own: each one works on the parts it is handed, so the
 * order of its calls on them is all that ties a frame to what is shown.
 */
interface EngineParts {
  core: EngineCore
  run: AgentRun
  history: ConversationHistory
  outgoing: OutgoingMessages
  actions: MessageActions
  toolCalls: ToolCallSync
  typeOut: ReturnType<typeof createTypeOut>
  writtenFiles: WrittenFileSet
  enqueueProgressEvent: (event: ProgressEvent) => void
  /** What waits is applied before any other change. */
  flushBuffer: () => void
  /**
   * The handlers here call it wherever a frame alone doesn't tell enough: on the server's demand,
   * when a waiting message was probably taken, when something has ended, and for a message without
   * an id or a certain owner.
   */
  resyncNow: (reason: string) => void
  /** The message may come in a moment, or is to be read. */
  awaitRow: (id: string) => void
}

type Fields = Record<string, unknown>

/**
 * Reads the notice leniently: entries that aren't records are skipped and absent names become
 * empty text. Groups in which nobody is missing drop out, so of two groups with 2 and 0 missing
 * people one remains. With no group left, or no message id, there is no notice at all.
 */
function parseGroupMentionNotice(frame: Fields): GroupMentionNotice | undefined {
  const listed = (value: unknown): Fields[] => (Array.isArray(value) ? value.filter(isRecord) : [])
  const groups = listed(frame.groups)
    .map((group) => ({
      groupId: textOf(group.group_id) ?? '',
      groupName: textOf(group.group_name) ?? '',
      missing: listed(group.missing).map((user) => ({
        userId: textOf(user.user_id) ?? '',
        name: textOf(user.name) ?? '',
      })),
    }))
    .filter(({ missing }) => missing.length > 0)
  return isFilledText(frame.message_id) && groups.length > 0
    ? { messageId: frame.message_id, groups }
    : undefined
}

/** The agent has begun with something that may have waited. */
const takesQueue = ({ type, data }: RealtimeFrame): boolean =>
  type === 'agent_start' ||
  type === 'agent_end' ||
  (type === 'agent_tool_call' && isRecord(data) && data.tool_status !== 'running')

/**
 * Runs from the general to the particular: resyncs first, then the few types that are dealt with
 * on the spot, Git events, the table of single changes, and last whatever the agent does or says.
 * Each stage that recognises a frame returns, so a type moved to an earlier stage no longer
 * reaches the later ones.
 */
export function handleRealtimeFrame(parts: EngineParts, frame: RealtimeFrame): void {
  const { core, run, outgoing, toolCalls, resyncNow } = parts
  core.lastActivityAt = Date.now()
  if (frame.type === 'resync_required') {
    resyncNow('server')
    return
  }
  // Asked before the frame changes anything, while the waiting message still counts as queued
  // here. An agent_end with such a message asks for both resyncs, this one and the next.
  if (takesQueue(frame) && hasQueuedUserMessage(core.messages)) resyncNow('queued-taken')
  // What was heard of an answer is a guess: what is stored of it counts.
  if (frame.type === 'agent_end') resyncNow('ended')

  switch (frame.type) {
    case 'client_tool_cancelled':
    case 'client_tool_call':
      void toolCalls.refreshToolCallSnapshots(core.toolThreadId)
      return
    case 'group_mention_notice': {
      const notice = parseGroupMentionNotice(frame)
      if (!notice) return
      // A later notice for the same message replaces the earlier one and moves to the end, so
      // there is at most one for each message.
      const others = core.state.groupMentionNotices.filter(({ messageId }) => messageId !== notice.messageId)
      core.set({ groupMentionNotices: [...others, notice] })
      return
    }
    case 'error': {
      const message = textOf(frame.message)
      // Gives up what is still in the outbox from the current connection; messages sent on an
      // earlier one are left alone. A blank reason is replaced below by a general sentence, so the
      // failure isn't shown without words.
      outgoing.noteRefusal()
      run.fail(core.runThreadId, message?.trim() ? message : 'The agent reported an error.')
      return
    }
    default:
  }
  const gitSessionEvent = parseGitSessionEvent(frame)
  if (gitSessionEvent) {
    core.options.onGitSessionEvent?.(gitSessionEvent)
    return
  }
  // A type that isn't text is looked up as an empty name. What the table doesn't list goes on as
  // agent work, so a new kind of single change needs an entry there.
  const change = lookUp(CHANGES, textOf(frame.type) ?? '')
  if (change) change(parts, frame, textOf(frame.message_id) ?? '')
  else handleAgentWork(parts, frame)
}

/**
 * The id is an empty string when the frame names none. Handlers that need a message have to test
 * for that before they change anything.
 */
type Change = (parts: EngineParts, frame: RealtimeFrame, messageId: string) => void

/** Changes of single messages, of the queue and of runs. */
const CHANGES: Readonly<Record<string, Change>> = {
  reaction_updated({ actions, flushBuffer }, frame, id) {
    if (!id) return
    flushBuffer()
    actions.takeReactions(id, parseReactions(frame.reactions) ?? [])
  },
  // Without a row's earlier edit time the comparison is with NaN, which is false, so a first edit
  // is taken. A row edited at 10:05 keeps its words when a frame from 10:03 comes late; at equal
  // times the frame wins.
  message_edited(parts, frame, id) {
    const message = textOf(frame.content)
    const editedAt = textOf(frame.edited_at)
    if (!id || message === undefined || editedAt === undefined) return
    parts.flushBuffer()
    parts.history.noteEvent(id)
    // The user may have corrected it again since.
    parts.core.setMessages((messages) =>
      changeMessage(messages, id, (row) =>
        Date.parse(editedAt) < Date.parse(row.editedAt ?? '') ? row : { ...row, message, editedAt },
      ),
    )
  },
  thread_title({ core }, { thread_id, title }) {
    const text = textOf(title)?.trim()
    if (isFilledText(thread_id) && text) core.options.onTitleEvent?.(thread_id, text)
  },
  // The buffer is emptied before the row is looked up, so that waiting events which end the row
  // count already. A snapshot that arrives after the end must not open the row again or start the
  // processing anew.
  stream_snapshot({ core, run, flushBuffer }, frame, id) {
    flushBuffer()
    const row = core.messages.findLast((message) => message.id === id)
    if (!id || (row && isOver(row))) return
    core.batch(() => {
      core.setMessages((messages) =>
        upsertStreamingText(messages, id, textOf(frame.content) ?? '', core.worker),
      )
      run.startProcessing(core.runThreadId)
    })
  },
  // The buffer is flushed for any frame with an id, even one without content; the row and the
  // history's note change only when there is content to put in.
  queue_message_updated({ core, history, flushBuffer }, frame, id) {
    const content = textOf(frame.content)
    if (!id) return
    flushBuffer()
    if (content === undefined) return
    history.noteEvent(id)
    core.setMessages((messages) => replaceMessageContent(messages, id, content, mediaKeysOf(frame.media)))
  },
  queue_message_deleted({ actions, flushBuffer }, frame, id) {
    if (!id) return
    flushBuffer()
    actions.removeQueued(id, textOf(frame.assistant_message_id))
  },
  // The frame serves as a signal only: its data is checked for a tool call id, and what is shown
  // then comes from the snapshots that are fetched.
  tool_call_updated({ core, toolCalls, flushBuffer }, { data }) {
    if (!isRecord(data) || !isFilledText(data.tool_call_id)) return
    flushBuffer()
    void toolCalls.refreshToolCallSnapshots(core.toolThreadId, { immediatePending: true })
  },
  message_status(parts, frame, id) {
    const status = messageStatusOf(frame.status)
    if (!id || !status) return
    parts.flushBuffer()
    parts.core.batch(() => followStatus(parts, id, status, frame))
  },
}

/**
 * Puts a status on its message and then lets the run follow. The run is judged by the list after
 * the change, not by the frame, because the status that arrives isn't necessarily the one that the
 * row ends up with.
 */
function followStatus(parts: EngineParts, id: string, status: MessageStatus, frame: RealtimeFrame): void {
  const { core, run, history, toolCalls, writtenFiles } = parts
  const thread = core.runThreadId
  history.noteEvent(id)
  // Has to be read before the list changes. Only the step from unfinished to finished asks for a
  // resync, so the same end told twice does so once.
  const before = core.messages.findLast((message) => message.id === id)?.status
  if (isFinished(status) && !isFinished(before)) parts.resyncNow('ended')
  core.setMessages((messages) =>
    settleOnRunStatus(
      applyMessageStatus(messages, id, status, timeOf(frame.timestamp)),
      id,
      status,
      textOf(frame.content),
    ),
  )
  // Read again after the change. If a late 'processing' reaches a row that stays 'done', the
  // result is 'done' and no new run begins below. Without a status here the row is most likely
  // still to come, so it is awaited.
  const result = core.messages.findLast((message) => message.id === id)?.status
  if (!result) parts.awaitRow(id)
  if (status === 'processing') {
    if (result !== 'done' && result !== 'stopped') {
      run.beginRun(thread)
      run.startProcessing(thread)
    }
    return
  }
  if (status === 'queued') return
  void toolCalls.refreshToolCallSnapshots(core.toolThreadId)
  // One message has ended, but another may still be worked on; then the run goes on and the
  // written files aren't told of yet.
  if (!isRunIdle(core.messages)) return
  if (status !== 'paused') writtenFiles.tell(core.options)
  run.stopProcessing()
  // A pause stops the processing but doesn't finish the run, and the written files haven't been
  // told of either.
  if (status === 'paused') return
  run.finishRun(thread)
}

/** A turn may fail before it has said anything: the reason is all that there is to show. */
function tellFailure({ core, run }: EngineParts, { type, data }: RealtimeFrame): void {
  // An end that belongs to a parent message is only a part of the turn, and a stopped one is no
  // failure; neither sets the error.
  if (type !== 'agent_end' || !isRecord(data) || data.parent_message_id || data.status === 'stopped') return
  // The end may carry an error merely because somebody stopped the turn. Both the row's status and
  // a stop still under way are looked at, since either may be known first.
  const isStopped = core.messages.some(({ id, status }) => id === data.message_id && status === 'stopped')
  const error = textValue(data.error)
  if (error && !isStopped && !run.isBeingStopped) core.set({ error })
}

/** What an agent does, and whole messages of agents and people. */
function handleAgentWork(parts: EngineParts, frame: RealtimeFrame): void {
  const { core, run, writtenFiles, enqueueProgressEvent, flushBuffer } = parts
  const event = normalizeProgressEvent(frame) ?? progressEventFromContent(frame)
  if (event) {
    run.noteSignOfLife()
    writtenFiles.add(writtenFilePath(event))
    const flow = event.type === 'agent_step' ? appliedFlowFromToolResult(event) : undefined
    if (flow) core.options.onFlowApplied?.(flow)
    // Such an event isn't buffered. What waits is applied first, so that earlier events don't land
    // after the processing has been stopped.
    const contextUsage = contextUsageFromEvent(event)
    if (contextUsage) {
      flushBuffer()
      core.batch(() => {
        core.set({ contextUsage })
        run.stopProcessing()
      })
    } else enqueueProgressEvent(event)
    tellFailure(parts, frame)
    return
  }
  if (frame.type !== 'message') return
  // Fields of the nested data win over those of the frame, so both the flat and the nested form
  // can be read alike from here on.
  const message: Fields = isRecord(frame.data) ? { ...frame, ...frame.data } : frame
  if (message.role === 'assistant') takeAnswer(parts, message)
  else if (message.role === 'user') takeMessage(parts, message)
}

const messageId = ({ id, message_id }: Fields): string | undefined => textOf(id) ?? textOf(message_id)

/**
 * Sends the single message through the parser for stored messages, as a list of one, so that a
 * live row has the same form as one read from the history. Gives undefined when nothing can be
 * made of it.
 */
const rowOf = ({ core }: EngineParts, message: Fields): ChatMessage | undefined => {
  const raw = toRawMessage(message)
  const { resolveUserId } = core.options.history
  return raw && parseHistoryMessages([raw], { ...core.worker, resolveUserId })[0]
}

/** What has streamed in may come again whole, and without its id. */
function idOfSame({ core }: EngineParts, { message, in_reply_to }: ChatMessage): string | undefined {
  // The place of the last question that isn't waiting, or -1 when there is none, which lets each
  // row count. Take a question, "Yes", a second question and a streamed "Yes": the last begun is
  // at 2, so an answer "Yes" without a reply id matches place 3 and not place 1.
  const lastBegun = core.messages.findLastIndex(({ isUser, status }) => isUser && status !== 'queued')
  const isSame = (row: ChatMessage, place: number) =>
    !row.isUser &&
    row.message.trim() === message.trim() &&
    (in_reply_to ? row.in_reply_to === in_reply_to : place > lastBegun)
  return core.messages.find(isSame)?.id
}

function takeAnswer(parts: EngineParts, message: Fields): void {
  const { core, run, flushBuffer } = parts
  const thread = core.runThreadId
  // Waiting pieces must be in the list before the whole answer is compared with it, or the answer
  // wouldn't find its own streamed row and would stand there twice.
  flushBuffer()
  core.touchActivity(thread)
  const content = textOf(message.content) ?? ''
  if (!content.trim()) {
    run.finishRun(thread)
    return
  }
  const parsed = rowOf(parts, message)
  if (!parsed || isProgressPayload(content)) return
  // Its own id comes first, then that of a row with the same words, and only then a new local one.
  const id = messageId(message) ?? idOfSame(parts, parsed) ?? localId('assistant')
  if (parsed.jamRecord || parsed.jamId) {
    // The record of a call stands beside what the agent says.
    core.setMessages((messages) =>
      messages.some((row) => row.id === id) ? messages : insertByTimestamp(messages, { ...parsed, id }),
    )
    return
  }
  core.batch(() => showAnswer(parts, { ...parsed, id }))
}

/**
 * Tells only of a known difference: if either side lacks the id of its question, the two may still
 * belong together.
 */
const answersOther = (row: ChatMessage, { in_reply_to }: ChatMessage): boolean =>
  Boolean(row.in_reply_to && in_reply_to && row.in_reply_to !== in_reply_to)

/** A whole message of the agent ends what streamed in of it, or is typed out when nothing did. */
function showAnswer(parts: EngineParts, answer: ChatMessage): void {
  const { core, run, typeOut } = parts
  const { id, message: text, media, reactions, fileConflicts, status, hasTrace, in_reply_to } = answer
  // Holds only what the answer brings. Spreading absent fields as undefined would wipe out what
  // the streamed row already has.
  const extras: Partial<ChatMessage> = {
    ...(in_reply_to && { in_reply_to }),
    ...(media && { media }),
    ...(reactions && { reactions }),
    ...(fileConflicts && { fileConflicts }),
  }
  /** The question is answered; the agent may have more to do. */
  const finish = () =>
    core.batch(() => {
      // Read when it finishes, not when the answer arrives: typing out takes a while, and the
      // thread may have become known or changed by then.
      const thread = core.runThreadId
      core.setMessages((messages) => markReplyTargetDone(messages, id))
      if (thread) run.finishRun(thread)
      if (isRunIdle(core.messages)) run.stopProcessing()
    })

  // A row with the same id comes first. Otherwise a row still streaming is taken over, unless it
  // is known to answer another question, and it gets the answer's id below.
  const shown =
    core.messages.findLast((row) => !row.isUser && row.id === id) ??
    core.messages.find((row) => row.isStreaming && !answersOther(row, answer))
  if (shown) {
    const merged = mergeMessageStatus(shown.status, status)
    core.setMessages((messages) =>
      changeMessage(settleStreamedMessage(messages, shown.id, text), shown.id, (row) => ({
        ...row,
        ...extras,
        id,
        // The whole message is what was said; pieces of it may have come twice.
        message: isTruncated(text) ? row.message : text,
        hasTrace: row.hasTrace || hasTrace,
        ...(merged && { status: merged }),
      })),
    )
    finish()
    return
  }
  // An answer that doesn't name its question is put down to the latest one being processed.
  const question = core.messages.findLast(({ isUser, status }) => isUser && status === 'processing')
  const row: ChatMessage = {
    ...extras,
    id,
    clientId: id,
    ...core.worker,
    message: '',
    timestamp: answer.timestamp,
    isUser: false,
    in_reply_to: in_reply_to ?? question?.id,
    isStreaming: true,
    thinkingStartTime: Date.now(),
  }
  // The empty row has to stand in the list before the typing starts, as the words go into the row
  // with this id. The finish is handed over instead of being called here, unlike for a row that
  // was shown already.
  core.setMessages((messages) => [...messages, row])
  typeOut.typeOutMessage(id, text, core.setMessages, finish)
}

function takeMessage(parts: EngineParts, message: Fields): void {
  const { core, run, history, outgoing, flushBuffer, resyncNow } = parts
  const { currentUserId, currentUserName } = core.options
  const parsed = rowOf(parts, message)
  if (!parsed) return
  flushBuffer()
  // The sender's id decides when there is one. The name is only a fallback, and an empty name
  // doesn't match a user without one.
  const isMine = parsed.senderUserId
    ? parsed.senderUserId === currentUserId
    : isFilledText(message.sender_name) && message.sender_name === currentUserName
  const id = messageId(message)
  // The stored messages tell its name, and whose it is: an app may be called like the user. Until then the user's own
  // shows as it was typed.
  if (!id || (isMine && !parsed.senderUserId)) resyncNow('unnamed')
  // One's own message without an id can't be told apart from the row that was typed, so it is left
  // to the resync.
  if (!id && isMine) return
  const time = timeOf(message.timestamp)
  // Only moves forward. A message without a time takes the later of this and the local clock: with
  // 12:00:05 here and a local 11:59:50 it gets 12:00:05, and so doesn't sort before what the
  // service has already told.
  core.serviceTime = Math.max(core.serviceTime, time ?? 0)
  const row: ChatMessage = {
    ...parsed,
    id: id ?? localId('user'),
    workerName: parsed.workerName || (isMine && currentUserName) || '',
    timestamp: new Date(time ?? Math.max(Date.now(), core.serviceTime)),
    ...(isMine && { senderUserId: currentUserId }),
  }
  history.noteEvent(row.id)
  // Found before the insertion, as the forward is loaded further down only for a message that is
  // new here.
  const known = core.messages.find((other) => other.id === row.id)
  core.batch(() => {
    // The written row must be matched with the stored one before its status is merged. For a known
    // message only the status changes; its words stay as they are shown.
    if (known && isMine) outgoing.noteToldAgain(row.id)
    core.setMessages((messages) =>
      known
        ? changeMessage(messages, row.id, (shown) => ({
            ...shown,
            status: mergeMessageStatus(shown.status, row.status),
          }))
        : insertByTimestamp(messages, row),
    )
    // The agent waits for a person, and the message for the agent.
    if (isMine && row.status === 'queued' && hasToolCallAwaitingApproval(core.messages)) run.stopProcessing()
  })
  const { forwardedFrom } = parsed
  if (!known && forwardedFrom && !('source_accessible' in forwardedFrom)) void loadForward(core, row.id)
}

/**
 * Runs without being awaited, so a failure has to end in here. The row is looked up by its id once
 * the answer is there, since the list may have changed in the meantime.
 */
async function loadForward(core: EngineCore, id: string): Promise<void> {
  try {
    const forwardedFrom = await messagesApi.getForward(id)
    core.setMessages((messages) => changeMessage(messages, id, (row) => ({ ...row, forwardedFrom })))
  } catch {
    // The message shows what it came with.
  }
}
