/** Turns stored messages, as a page of the history holds them, into the rows of a conversation. */
import { senderKeyOf } from '@/core/accounts/user-key'
import { isFilledText, isRecord, numericValue, parseJsonRecord, textOf, textValue } from '@/core/json-record'
import {
  isToolCallAwaitingApproval,
  PENDING_REPLY_MARKER,
  settleAnsweredUserMessages,
} from '../message/message-status'
import { fileConflictsOf } from '../message/file-conflicts'
import { planFromToolDetails } from '../message/plan'
import { toolCallPoliciesOf } from '../message/policy'
import { toolDetailFor } from './tool-call-rows'
import { isHiddenMetaTool } from '../steps/tool-names'
import { parseReactions } from '../message/message-edits'
import { mapChanged } from '@/core/map-changed'
import { isUuid } from '@/core/uuid'
import {
  JAM_MARKER,
  parseJamRecordMarker,
  stripJamMarker,
  stripJamRecordMarker,
} from '../message/jam-records'
import { stripUsageFooter } from './agent-text'
import type { Worker } from './assistant-rows'
import type {
  AgentTraceStep,
  ChatMessage,
  FileConflict,
  MessageStatus,
  ToolDetail,
} from '../message/chat-message'
import { hasContent, mediaRowId } from '../message/row-members'
import type { HistoryPage, RawHistoryMessage } from './stored-message'
import { isProgressPayload, mediaKeysOf } from './stream-events'
import { stepOfToolDetail } from './streaming-snapshots'
import { resolveSubagents } from './subagent-runs'
import { withTrace } from './trace-steps'

type Part = Record<string, unknown>

/**
 * Other stored values, including ones a newer backend might send, come out of messageStatusOf as
 * undefined, which is what makes its cast sound.
 */
const STATUSES: readonly unknown[] = ['queued', 'processing', 'paused', 'done', 'stopped']

export const messageStatusOf = (value: unknown): MessageStatus | undefined =>
  STATUSES.includes(value) ? (value as MessageStatus) : undefined

/** Milliseconds, of a number or a text. */
export function timeOf(value: unknown): number | undefined {
  // With neither a number nor a text to go by, the date is built from NaN, so its time is NaN too
  // and the caller gets undefined instead of a date in 1970.
  const time = new Date(numericValue(value) ?? textOf(value) ?? NaN).getTime()
  return Number.isNaN(time) ? undefined : time
}

/** Nothing for what is no message. */
export function toRawMessage(row: unknown): RawHistoryMessage | undefined {
  // A role is all that a row must have. The rest may be absent or of a wrong type and is then left
  // undefined, except content, which falls back to an empty text. toHistoryPage drops the rows
  // that fail here.
  if (!isRecord(row) || typeof row.role !== 'string') return undefined
  const { content, tool_calls, metadata, forward } = row
  const media = mediaKeysOf(row.media)
  // toolCallsOf reads call.function.name without a check of its own, so calls that hold no
  // function record have to go here.
  const calls = (Array.isArray(tool_calls) ? tool_calls : []).filter(
    (call): call is Part => isRecord(call) && isRecord(call.function),
  )
  // Empty lists of calls and media become undefined, so later code has only one form of "none" to
  // test. Both spellings of the tool call's id are kept, because collectToolResults tries one
  // after the other.
  return {
    role: row.role,
    content: Array.isArray(content) ? content.filter(isRecord) : (textOf(content) ?? ''),
    id: textOf(row.id),
    tool_calls: calls.length > 0 ? (calls as unknown as RawHistoryMessage['tool_calls']) : undefined,
    tool_call_id: textOf(row.tool_call_id),
    toolCallId: textOf(row.toolCallId),
    isError: typeof row.isError === 'boolean' ? row.isError : undefined,
    timestamp: timeOf(row.timestamp),
    sender_user_id: isFilledText(row.sender_user_id) ? senderKeyOf(row.sender_user_id) : undefined,
    sender_name: textOf(row.sender_name),
    status: messageStatusOf(row.status),
    in_reply_to: textOf(row.in_reply_to),
    media: media.length > 0 ? media : undefined,
    reactions: parseReactions(row.reactions),
    metadata: isRecord(metadata) ? metadata : undefined,
    forward: isRecord(forward) ? forward : undefined,
    edited_at: textOf(row.edited_at),
  }
}

/** An older backend answers with the bare list. */
export function toHistoryPage(answer: unknown): HistoryPage {
  // An answer that is neither a record nor a list ends as an empty page with hasMore false, since
  // the wrapped value fails the array test below.
  const page: Part = isRecord(answer) ? answer : { messages: answer }
  const rows = Array.isArray(page.messages) ? page.messages : []
  return {
    rawMessages: rows.map(toRawMessage).filter((row) => row !== undefined),
    contextUsage: isRecord(page.context_usage) ? page.context_usage : null,
    toolCalls: toolCallPoliciesOf(page.tool_calls),
    hasMore: page.has_more === true,
    nextBefore: textOf(page.next_before) ?? null,
  }
}

// Text and its marks

const REPLY_MARKER = /^\[\[reply_to_current\]\]\s*/
/**
 * The lazy group ends at the first "] -->", so text behind the marker is not swallowed, and the s
 * flag lets the list run over several lines. The group includes the brackets and is thus a JSON
 * list by itself.
 */
const CONFLICTS_MARKER = /<!-- orvel:file_conflicts:(\[.*?\]) -->/s

const partsOf = (content: RawHistoryMessage['content']): Part[] =>
  typeof content === 'string' ? [{ type: 'text', text: content }] : content

/**
 * The reply marker is cut at the start of each text part, not only of the first. Parts of other
 * types add nothing, and the texts are joined with no blank between them.
 */
const contentText = (content: RawHistoryMessage['content']): string =>
  partsOf(content)
    .map((part) => (part.type === 'text' ? (textOf(part.text) ?? '').replace(REPLY_MARKER, '') : ''))
    .join('')

const RESOLUTIONS: readonly unknown[] = ['keep', 'replace', 'write', 'rename']

/**
 * A conflict counts as settled only by an action from the list above: one with the action "keep"
 * is filtered out, while one with no resolution, or with an action that is not listed, is still
 * shown.
 */
const isUnresolved = (entry: unknown): boolean =>
  !(isRecord(entry) && isRecord(entry.resolution) && RESOLUTIONS.includes(entry.resolution.action))

/**
 * The marker holds a bare list but parseJsonRecord reads records, so the list is wrapped first:
 * [{…}] becomes {"conflicts":[{…}]}. Without a marker there is no JSON and no conflict is read.
 */
function markedConflicts(text: string): FileConflict[] {
  const json = CONFLICTS_MARKER.exec(text)?.[1]
  return fileConflictsOf(parseJsonRecord(json && `{"conflicts":${json}}`)?.conflicts)
}

/** What an agent's stored text says, and what its marks do. */
function readAgentText({ content, metadata, status }: RawHistoryMessage): Partial<ChatMessage> & {
  message: string
} {
  const text = contentText(content)
  const jamRecord = parseJamRecordMarker(text)
  const jamId = JAM_MARKER.exec(text)?.[1]
  const listed = metadata?.file_conflicts
  // A list in the metadata wins over the marker even when nothing of it is left after the filter.
  // Otherwise conflicts that the user has already resolved would come back from the marker in the
  // text.
  const fileConflicts = Array.isArray(listed)
    ? fileConflictsOf(listed.filter(isUnresolved))
    : markedConflicts(text)
  // The marks were all read from the full text above; only now are they cut from what is shown. A
  // mark that is stripped before it is read would be lost.
  let shown = jamRecord ? stripJamRecordMarker(text) : text
  if (jamId) shown = stripJamMarker(shown)
  shown = shown.replace(CONFLICTS_MARKER, '')
  // A placeholder or a progress payload is not an answer, so the message becomes empty. Such a row
  // survives isWorthARow only if it streams, is paused or has other content.
  const isUnwritten = shown.trim() === PENDING_REPLY_MARKER || isProgressPayload(shown)
  return {
    message: isUnwritten ? '' : stripUsageFooter(shown).trimEnd(),
    isStreaming: status === 'processing',
    jamRecord,
    jamId,
    fileConflicts: fileConflicts.length > 0 ? fileConflicts : undefined,
  }
}

/** Who posted a message that no user has written. */
function senderIconsOf(
  metadata: Record<string, unknown> | undefined,
): Pick<ChatMessage, 'senderIconUrl' | 'senderIconEmoji' | 'senderIsAgent'> {
  const url = textOf(metadata?.icon_url)
  // Only an https address is taken for the icon. Empty texts and a false comparison become
  // undefined, so senderIsAgent is either true or absent, never false.
  return {
    senderIconUrl: url?.startsWith('https://') ? url : undefined,
    senderIconEmoji: textOf(metadata?.icon_emoji) || undefined,
    senderIsAgent: metadata?.source === 'agent_post' || undefined,
  }
}

// Tool calls

type ToolResult = Pick<ToolDetail, 'result' | 'isError'>

const isToolRow = ({ role }: RawHistoryMessage): boolean => role === 'toolResult' || role === 'tool'

/**
 * Results are gathered from the whole page before any row is built, so a call finds its result
 * wherever in the page that stands. If two rows name the same call, the later one wins, and a row
 * that names none is ignored.
 */
function collectToolResults(rows: readonly RawHistoryMessage[]): Map<string, ToolResult> {
  const results = new Map<string, ToolResult>()
  for (const row of rows) {
    if (!isToolRow(row)) continue
    const first = typeof row.content === 'string' ? undefined : row.content[0]
    const id = row.tool_call_id ?? textOf(first?.toolCallId) ?? row.toolCallId
    if (id) results.set(id, { result: contentText(row.content), isError: row.isError ?? false })
  }
  return results
}

type ToolCall = Pick<ToolDetail, 'id' | 'name' | 'arguments'>

/**
 * Calls may be stored as parts of the content or in tool_calls; those of the content come first. A
 * part without a name is skipped, whereas a nameless entry of tool_calls is kept as
 * "unknown_tool". Only the latter bring arguments along.
 */
const toolCallsOf = ({ content, tool_calls = [] }: RawHistoryMessage): ToolCall[] => [
  ...partsOf(content).flatMap((part) => {
    const name = part.type === 'toolCall' ? textOf(part.name) : undefined
    return name ? [{ id: textOf(part.id) ?? textOf(part.toolCallId), name }] : []
  }),
  ...tool_calls.map((call) => ({
    id: textOf(call.id),
    name: textOf(call.function.name) || 'unknown_tool',
    arguments: textOf(call.function.arguments),
  })),
]

const UPLOAD_TOOL = 'upload_file'

/** The files that the agent has put into its answer. */
const historyUploadKeys = (calls: readonly ToolCall[], results: Map<string, ToolResult>): string[] =>
  mediaKeysOf(
    calls
      .filter(({ name }) => name === UPLOAD_TOOL)
      .map(({ id }) => {
        const text = results.get(id ?? '')?.result
        // The pattern helps when the result isn't a JSON record as a whole: from 'Done: {"key":
        // "a/b.png"}' it still takes a/b.png.
        return textOf(parseJsonRecord(text)?.key) ?? /"key"\s*:\s*"([^"]+)"/.exec(text ?? '')?.[1]
      }),
  )

/**
 * Uploads are left out because parseHistoryMessages shows them as a media row of their own. The
 * other calls get the result that was stored under their id, if there is one.
 */
const historyToolDetails = (calls: readonly ToolCall[], results: Map<string, ToolResult>): ToolDetail[] =>
  calls
    .filter(({ name }) => name !== UPLOAD_TOOL)
    .map(({ name, ...call }) => toolDetailFor(name, { ...call, ...results.get(call.id ?? '') }))

/** The tool calls, with the agent's words where it said them, as far as that is known. */
function traceFromToolDetails(details: readonly ToolDetail[], said: readonly Part[] = []): AgentTraceStep[] {
  // The filter makes a new array, which the splice below may empty without touching the caller's
  // details.
  const calls = details.filter(({ name }) => !isHiddenMetaTool(name))
  const steps = said.flatMap(({ type, name, id, arguments: input, ...step }, place): AgentTraceStep[] => {
    const words = type === 'message' || type === 'text' ? textValue(step.content ?? step.text) : undefined
    if (words) return [{ id: `said-${place}`, type: 'message', content: words, seeded: true }]
    // A part with an id is matched by name and id, one without by name and equal arguments.
    const call = calls.findIndex(
      (detail) => detail.name === name && (id ? detail.id === id : detail.arguments === input),
    )
    // A matched call is taken out of the list, so two equal calls pair up with two parts, and what
    // remains goes to the end. Said "Look", call A, "Now" with the details A and B gives the steps
    // "Look", A, "Now", B. A tool part that matches no detail leaves no step.
    return call < 0 ? [] : calls.splice(call, 1).map(stepOfToolDetail)
  })
  return [...steps, ...calls.map(stepOfToolDetail)]
}

/** Agents' rows that tell of tool calls and have no steps yet. */
export const seedTracesFromToolDetails = (messages: ChatMessage[]): ChatMessage[] => {
  return mapChanged(messages, (row) => {
    // A row that already has steps is passed over, so seeding a list twice doesn't double them.
    const lacksTrace = !row.isUser && !row.agentTrace?.length
    const trace = lacksTrace ? traceFromToolDetails(row.toolDetails ?? []) : []
    return trace.length > 0 ? withTrace(row, trace) : row
  })
}

function withToolCalls(row: ChatMessage, toolDetails: ToolDetail[], said: readonly Part[]): ChatMessage {
  const trace = traceFromToolDetails(
    toolDetails.filter(({ name }) => name !== 'todo'),
    said,
  )
  // These fields come after the spread row and replace its own. A message that is stored as
  // processing stops streaming here while one of its calls awaits approval, since the agent can't
  // go on until then.
  return {
    ...(trace.length > 0 ? withTrace(row, trace) : row),
    toolDetails,
    plan: planFromToolDetails(toolDetails),
    subagents: resolveSubagents(undefined, toolDetails, undefined, row.timestamp.getTime()),
    isStreaming: row.isStreaming && !toolDetails.some(isToolCallAwaitingApproval),
  }
}

// Rows

interface ParseOptions extends Worker {
  /**
   * Ids made from this prefix and a position repeat from call to call. Pages that are parsed apart
   * and then joined need different prefixes, or rows without a server id will clash.
   */
  idPrefix?: string
  resolveUserId: (userId: string) => string
  now?: number
}

/**
 * Rows of tools are not shown themselves; their text reaches the screen through the results that
 * collectToolResults has gathered.
 */
const SHOWN_ROLES: readonly string[] = ['user', 'assistant']

const isWorthARow = (row: ChatMessage): boolean =>
  hasContent(row) || row.isStreaming === true || row.status === 'paused'

/**
 * One stored message gives no row, one row, or two when the agent has uploaded files.
 */
export function parseHistoryMessages(
  rawMessages: readonly RawHistoryMessage[],
  { workerId, workerName, idPrefix = 'history', resolveUserId, now = Date.now() }: ParseOptions,
): ChatMessage[] {
  const results = collectToolResults(rawMessages)
  const rows: ChatMessage[] = []
  const seen = new Set<string>()
  for (const [index, raw] of rawMessages.entries()) {
    if (!SHOWN_ROLES.includes(raw.role) || raw.metadata?.source === 'onboarding_kickoff') continue
    const isUser = raw.role === 'user'
    // Only a UUID counts as the backend's id. Other messages are named by their place in the raw
    // list, skipped ones included: the third becomes history-text-2. They take no part in the
    // check for duplicates.
    const serverId = raw.id && isUuid(raw.id) ? raw.id : undefined
    // Pages that grow while they are read may hold a message twice.
    if (serverId && seen.has(serverId)) continue
    if (serverId) seen.add(serverId)
    const timestamp = new Date(raw.timestamp ?? now)
    const senderName = raw.sender_name || (raw.sender_user_id && resolveUserId(raw.sender_user_id)) || ''
    const spoken = isUser ? { message: contentText(raw.content) } : readAgentText(raw)
    const row: ChatMessage = {
      id: serverId ?? `${idPrefix}-text-${index}`,
      workerId,
      // People whom nobody has named yet are named by the list that shows them.
      workerName: isUser ? senderName : workerName,
      timestamp,
      isUser,
      ...spoken,
      media: raw.media,
      status: raw.status,
      reactions: raw.reactions,
      in_reply_to: raw.in_reply_to || undefined,
      forwardedFrom: raw.forward,
      editedAt: raw.edited_at,
      senderUserId: isUser ? raw.sender_user_id : undefined,
      ...(isUser && !raw.sender_user_id && senderIconsOf(raw.metadata)),
    }
    if (!isUser && serverId && !row.jamRecord && (row.message || row.jamId)) row.hasTrace = true
    const calls = isUser ? [] : toolCallsOf(raw)
    const details = historyToolDetails(calls, results)
    // Steps that the message brings along go before its content. A plain text gives no parts, so
    // it stays in the message and isn't told again in the trace.
    const said = raw.steps ?? (typeof raw.content === 'string' ? [] : raw.content)
    // A row with tool calls is kept even if it says nothing, since its steps are its content.
    if (details.length > 0) rows.push(withToolCalls(row, details, said))
    else if (isWorthARow(row)) rows.push(row)

    // This stands outside the choice above: files are shown even when the message itself was too
    // empty for a row, and behind it when it was not.
    const uploads = historyUploadKeys(calls, results)
    if (uploads.length > 0)
      rows.push({
        id: serverId ? mediaRowId(serverId) : `${idPrefix}-upload-${index}`,
        workerId,
        workerName,
        message: '',
        media: uploads,
        timestamp,
        isUser: false,
      })
  }
  return settleAnsweredUserMessages(rows)
}
