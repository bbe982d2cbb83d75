/** How the agent here answers whoever builds a flow with it: it changes the flow, and says what it did. */
import type { Move } from '../agents/agent-script'
import { say, tool } from '../agents/agent-showcases'
import type { Conversation } from '../talks/conversation-records'
import { messagesOf, threadRecord } from '../talks/conversations'
import { changedFlow, surroundingsOf } from './flow-tool'
import { flows } from './flows'
import type { World } from '../world'

const HELP =
  'Tell me what should happen, one thing after the other: “Every Monday at 8, read the orders, sum them up and tell #launch”. ' +
  'I can also wait, search the web, remove the last step, or give the flow a name.'

/** Opening a flow asks for the thread of its agent, in which nothing may ever be said. */
export const isUnusedBuilder = (world: World, { id }: Conversation): boolean =>
  (world.messages.get(id)?.length ?? 0) === 0 &&
  [...flows(world).values()].some(({ threads }) => [...threads.values()].includes(id))

/** With its first message, the thread is one like others. */
function announceBuilder(world: World, conversation: Conversation): void {
  const { company_id, created_by, project_id } = conversation
  const frame = { type: 'thread_added', project_id, thread: threadRecord(conversation) }
  world.announce.toUser(company_id, created_by, frame)
}

/** None for a message that doesn't begin with the flow that it is about. */
export function flowMoves(world: World, conversation: Conversation, message: string): Move[] | undefined {
  const [, id = '', words = ''] = /^<<flow:([^>]+)>> ?([^]*)$/.exec(message) ?? []
  const flow = flows(world).get(id)
  if (flow?.company_id !== conversation.company_id) return undefined
  if (messagesOf(world, conversation).length === 1) announceBuilder(world, conversation)
  const { done, unaddressed } = changedFlow(flow, words, surroundingsOf(world, { conversation }))
  const open = unaddressed.map(
    (name) => ` I don’t know whom to tell with “${name}”: name a channel with #, or somebody with @.`,
  )
  if (done.length === 0) return [say(open.join('').trim() || HELP)]
  return [
    { kind: 'think', text: 'I look at the flow as it is, and at what is missing.' },
    tool('flows', { action: 'update', flow_id: id, change: words }, '', { milliseconds: 1800 }),
    say(`Done: I ${done.join(', and ')}.${open.join('')}`),
  ]
}
