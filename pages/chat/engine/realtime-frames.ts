/** Tells an engine what a frame of its conversation means. The order of the questions matters. */
import { senderKeyOf } from '@/core/accounts/user-key'
import { isFilledText, isRecord, textOf, textValue } from '@/core/json-record'
import { messagesApi } from '@/core/endpoints/messages'
import { lookUp } from '@/core/look-up'
import type { RealtimeFrame } from '@/core/realtime/frame-routes'
import { appliedFlowFromToolResult } from './steps/flow-results'
import {
  hasQueuedUserMessage,
  hasToolCallAwaitingApproval,
  isLocalEcho,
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
  isSameText,
  moveMessageToOrder,
  reconcileUserEcho,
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
import { noteStored } from './service-clock'
import type { ToolCallSync } from './tool-call-sync'
import type { createTypeOut } from './rows/type-out'
import { type WrittenFileSet, writtenFilePath } from './written-files'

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
  resyncNow: (reason: string) => void
}

type Fields = Record<string, unknown>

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

export function handleRealtimeFrame(parts: EngineParts, frame: RealtimeFrame): void {
  const { core, run, toolCalls, resyncNow } = parts
  core.lastActivityAt = Date.now()
  if (frame.type === 'resync_required') {
    resyncNow('server')
    return
  }
  if (takesQueue(frame) && hasQueuedUserMessage(core.messages)) resyncNow('queued-taken')

  switch (frame.type) {
    case 'client_tool_cancelled':
    case 'client_tool_call':
      void toolCalls.refreshToolCallSnapshots(core.toolThreadId)
      return
    case 'group_mention_notice': {
      const notice = parseGroupMentionNotice(frame)
      if (!notice) return
      const others = core.state.groupMentionNotices.filter(({ messageId }) => messageId !== notice.messageId)
      core.set({ groupMentionNotices: [...others, notice] })
      return
    }
    case 'error': {
      const message = textOf(frame.message)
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
  const change = lookUp(CHANGES, textOf(frame.type) ?? '')
  if (change) change(parts, frame, textOf(frame.message_id) ?? '')
  else handleAgentWork(parts, frame)
}

type Change = (parts: EngineParts, frame: RealtimeFrame, messageId: string) => void

/** Changes of single messages, of the queue and of runs. */
const CHANGES: Readonly<Record<string, Change>> = {
  reaction_updated({ actions, flushBuffer }, frame, id) {
    if (!id) return
    flushBuffer()
    actions.takeReactions(id, parseReactions(frame.reactions) ?? [])
  },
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

function followStatus(parts: EngineParts, id: string, status: MessageStatus, frame: RealtimeFrame): void {
  const { core, run, history, toolCalls, writtenFiles } = parts
  const thread = core.runThreadId
  history.noteEvent(id)
  core.setMessages((messages) =>
    settleOnRunStatus(
      applyMessageStatus(messages, id, status, timeOf(frame.timestamp), Date.now(), parts.outgoing.sentAs),
      id,
      status,
      textOf(frame.content),
    ),
  )
  const result = core.messages.findLast((message) => message.id === id)?.status
  if (status === 'processing') {
    if (result !== 'done' && result !== 'stopped') {
      run.beginRun(thread)
      run.startProcessing(thread)
    }
    return
  }
  if (status === 'queued') return
  void toolCalls.refreshToolCallSnapshots(core.toolThreadId)
  if (!isRunIdle(core.messages)) return
  if (status !== 'paused') writtenFiles.tell(core.options)
  run.stopProcessing()
  if (status === 'paused') return
  run.finishRun(thread)
  // Its last words may be on their way, or it has none: the stored messages tell.
  const isUnsaid = core.messages.some((row) => !row.isUser && row.isStreaming && !row.message.trim())
  if (isUnsaid || result === undefined) parts.resyncNow('unsaid')
}

/** A turn may fail before it has said anything: the reason is all that there is to show. */
function tellFailure({ core, run }: EngineParts, { type, data }: RealtimeFrame): void {
  if (type !== 'agent_end' || !isRecord(data) || data.parent_message_id || data.status === 'stopped') return
  const isStopped = core.messages.some(({ id, status }) => id === data.message_id && status === 'stopped')
  const error = textValue(data.error)
  if (error && !isStopped && !run.isBeingStopped) core.set({ error })
}

/** What an agent does, and whole messages of agents and people. */
function handleAgentWork(parts: EngineParts, frame: RealtimeFrame): void {
  const { core, run, history, writtenFiles, enqueueProgressEvent, flushBuffer } = parts
  const event = normalizeProgressEvent(frame) ?? progressEventFromContent(frame)
  if (event) {
    run.noteSignOfLife()
    if (event.type === 'stream_start') history.heardWhole.add(event.message_id)
    writtenFiles.add(writtenFilePath(event))
    const flow = event.type === 'agent_step' ? appliedFlowFromToolResult(event) : undefined
    if (flow) core.options.onFlowApplied?.(flow)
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
  const message: Fields = isRecord(frame.data) ? { ...frame, ...frame.data } : frame
  if (message.role === 'assistant') takeAnswer(parts, message)
  else if (message.role === 'user' && !takeEcho(parts, message)) takeMessage(parts, message)
}

const messageId = ({ id, message_id }: Fields): string | undefined => textOf(id) ?? textOf(message_id)

/** Whether the message was the user's own, and has found the row that showed it already. */
function takeEcho(parts: EngineParts, message: Fields): boolean {
  const { core, run, history, outgoing } = parts
  const { currentUserId, currentUserName } = core.options
  const { sender_user_id: sender, sender_name } = message
  const isMine = sender
    ? isFilledText(sender) && senderKeyOf(sender) === currentUserId
    : sender_name !== undefined && sender_name === currentUserName
  if (!isMine) return false
  const stableId = messageId(message)
  if (!stableId) return true
  parts.flushBuffer()
  const before = core.messages
  const time = timeOf(message.timestamp)
  const content = textOf(message.content)
  const echo = {
    stableId,
    content,
    status: messageStatusOf(message.status),
    reactions: parseReactions(message.reactions),
    senderUserId: currentUserId,
    timestamp: time === undefined ? undefined : new Date(time),
  }
  const reconciled = reconcileUserEcho(before, echo, outgoing.sentAsTold(content ?? ''))
  const noteArrival = () => outgoing.noteArrival(stableId, content ?? '', isFilledText(message.edited_at))
  if (reconciled === before) {
    noteArrival()
    return false
  }
  const { clientId } = reconciled.find(({ id }) => id === stableId) ?? {}
  const written = before.find(({ id }) => id === clientId)
  if (written && time !== undefined) noteStored(written.timestamp.getTime(), time)
  history.noteEvent(stableId)
  core.batch(() => {
    core.setMessages(() => moveMessageToOrder(reconciled, stableId))
    noteArrival()
    // The agent waits for a person, and the message for the agent.
    if (message.status === 'queued' && hasToolCallAwaitingApproval(reconciled)) run.stopProcessing()
  })
  return true
}

const rowOf = ({ core }: EngineParts, message: Fields): ChatMessage | undefined => {
  const raw = toRawMessage(message)
  const { resolveUserId } = core.options.history
  return raw && parseHistoryMessages([raw], { ...core.worker, resolveUserId })[0]
}

/** What has streamed in may come again whole, and without its id. */
function idOfSame({ core }: EngineParts, { message }: ChatMessage): string | undefined {
  const lastAsked = core.messages.findLastIndex(({ isUser }) => isUser)
  return core.messages.slice(lastAsked + 1).find((row) => row.message.trim() === message.trim())?.id
}

function takeAnswer(parts: EngineParts, message: Fields): void {
  const { core, run, flushBuffer } = parts
  const thread = core.runThreadId
  flushBuffer()
  core.touchActivity(thread)
  const content = textOf(message.content) ?? ''
  if (!content.trim()) {
    run.finishRun(thread)
    return
  }
  const parsed = rowOf(parts, message)
  if (!parsed || isProgressPayload(content)) return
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

const answersOther = (row: ChatMessage, { in_reply_to }: ChatMessage): boolean =>
  Boolean(row.in_reply_to && in_reply_to && row.in_reply_to !== in_reply_to)

/** A whole message of the agent ends what streamed in of it, or is typed out when nothing did. */
function showAnswer(parts: EngineParts, answer: ChatMessage): void {
  const { core, run, typeOut } = parts
  const { id, message: text, media, reactions, fileConflicts, status, hasTrace, in_reply_to } = answer
  const extras: Partial<ChatMessage> = {
    ...(in_reply_to && { in_reply_to }),
    ...(media && { media }),
    ...(reactions && { reactions }),
    ...(fileConflicts && { fileConflicts }),
  }
  /** The question is answered; the agent may have more to do. */
  const finish = () =>
    core.batch(() => {
      const thread = core.runThreadId
      core.setMessages((messages) => markReplyTargetDone(messages, id))
      if (thread) run.finishRun(thread)
      if (isRunIdle(core.messages)) run.stopProcessing()
    })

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
  core.setMessages((messages) => [...messages, row])
  typeOut.typeOutMessage(id, text, core.setMessages, core.worker, finish)
}

function takeMessage(parts: EngineParts, message: Fields): void {
  const { core, history, outgoing, flushBuffer } = parts
  const { currentUserId, currentUserName, workerId } = core.options
  const id = messageId(message) ?? localId('user')
  const parsed = rowOf(parts, message)
  if (!parsed) return
  const known = core.messages.find((row) => row.id === id)
  if (known) {
    // A status that came first has given its name to a message of the user's: the stored ones tell which is whose.
    if (!isSameText(outgoing.sentAs(known) ?? known.message, parsed.message)) parts.resyncNow('misnamed')
    return
  }
  const sender = parsed.senderUserId
  const name =
    textOf(message.sender_name) || (sender && sender === currentUserId ? currentUserName : parsed.workerName)
  flushBuffer()
  history.noteEvent(id)
  core.setMessages((messages) => {
    const index = messages.findIndex((row) => isLocalEcho(row) && isSameText(row.message, parsed.message))
    const echo = sender && sender !== currentUserId ? undefined : messages[index]
    if (!echo) return insertByTimestamp(messages, { ...parsed, id, workerName: name })
    return messages.with(index, {
      ...echo,
      id,
      workerId,
      workerName: name || echo.workerName,
      timestamp: parsed.timestamp,
      reactions: parsed.reactions,
      status: parsed.status ?? echo.status,
    })
  })
  const { forwardedFrom } = parsed
  if (forwardedFrom && !('source_accessible' in forwardedFrom)) void loadForward(core, id)
}

async function loadForward(core: EngineCore, id: string): Promise<void> {
  try {
    const forwardedFrom = await messagesApi.getForward(id)
    core.setMessages((messages) => changeMessage(messages, id, (row) => ({ ...row, forwardedFrom })))
  } catch {
    // The message shows what it came with.
  }
}
