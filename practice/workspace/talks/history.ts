/** A conversation's past as its pages tell it: the messages, and what the agent did for each of its own. */
import { Refusal } from '../http/call'
import type { Conversation, StoredMessage } from './conversation-records'
import { messagesOf } from './conversations'
import { contextUsage, runSteps } from '../agents/turns'
import type { World } from '../world'

const MOST_ROWS = 100
const USUAL_ROWS = 50

/** The row of a message, followed by the results of the tools that it called. */
function rowsOf(world: World, message: StoredMessage): Record<string, unknown>[] {
  const calls = runSteps(world, message.id)
    .filter((step) => step.type === 'tool_call')
    .map((step, place) => ({ ...step, id: step.tool_call_id ?? `${message.id}:${place}` }))
  if (calls.length === 0) return [{ ...message }]
  const tool_calls = calls.map(({ id, name, arguments: input }) => ({
    id,
    function: { name, arguments: input },
  }))
  const results = calls
    .filter(({ status }) => status !== 'running')
    .map(({ id, content, status }) => ({
      role: 'tool',
      tool_call_id: id,
      content,
      isError: status === 'failed',
      timestamp: message.timestamp,
    }))
  return [{ ...message, tool_calls }, ...results]
}

/** The newest messages before the cursor, oldest first. */
export function historyPage(world: World, conversation: Conversation, query: URLSearchParams) {
  const messages = messagesOf(world, conversation)
  const before = query.get('before')
  const end = before ? messages.findIndex(({ id }) => id === before) : messages.length
  if (end < 0) throw new Refusal(400, 'There is no such place in this conversation.')
  const limit = Math.min(MOST_ROWS, Number(query.get('limit')) || USUAL_ROWS)
  const start = Math.max(0, end - limit)
  return {
    messages: messages.slice(start, end).flatMap((message) => rowsOf(world, message)),
    context_usage: conversation.kind === 'agent' ? contextUsage(world, conversation) : null,
    tool_calls: [],
    has_more: start > 0,
    next_before: start > 0 ? messages[start]?.id : null,
  }
}
