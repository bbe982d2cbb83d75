/** Tool calls on the rows of a conversation, and the rows that stand for nothing but tool calls. */
import type { ChatMessage, ToolDetail } from '../message/chat-message'
import { isToolCallAwaitingApproval } from '../message/message-status'
import { parseRunToolArguments } from '../steps/tool-arguments'
import { isRunTool } from '../steps/tool-names'

export const toolDetailFor = (
  name: string,
  fields: Pick<ToolDetail, 'id' | 'arguments' | 'result' | 'isError'>,
): ToolDetail => ({
  name,
  ...fields,
  runTool: isRunTool(name) ? parseRunToolArguments(fields.arguments) : undefined,
})

/** Stands in for an agent's message that hasn't come yet. */
export const toolCallMessageFor = (id: string, toolDetails: ToolDetail[], now = Date.now()): ChatMessage => ({
  id,
  message: '',
  workerId: 'main',
  workerName: 'Orvel',
  timestamp: new Date(now),
  isUser: false,
  isStreaming: false,
  status: 'paused',
  toolDetails,
})

export const isStandIn = ({ isUser, message, status, toolDetails = [] }: ChatMessage): boolean =>
  !isUser &&
  !message &&
  status === 'paused' &&
  toolDetails.length > 0 &&
  toolDetails.every(({ policy }) => policy)

/** A row pauses while one of its calls waits for a person's decision. */
export const attachToolDetails = (message: ChatMessage, toolDetails: ToolDetail[]): ChatMessage => {
  if (!toolDetails.some(isToolCallAwaitingApproval)) return { ...message, toolDetails }
  const isOpen = !message.status || message.status === 'processing'
  return { ...message, toolDetails, isStreaming: false, ...(isOpen && { status: 'paused' }) }
}

/** Each row goes directly behind the message, so the last of them comes to stand first. */
export const insertAfterLastUserMessage = (
  messages: ChatMessage[],
  rows: readonly ChatMessage[],
): ChatMessage[] => {
  if (rows.length === 0) return messages
  const place = messages.findLastIndex(({ isUser }) => isUser)
  if (place < 0) return [...messages, ...rows]
  const timestamp = new Date(messages[place]!.timestamp.getTime() + 1)
  return messages.toSpliced(place + 1, 0, ...rows.map((row) => ({ ...row, timestamp })).toReversed())
}
