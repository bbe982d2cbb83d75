/** Agents that an agent sends out: each works in a session of its own, which the first one's page hears too. */
import type { Subagent } from './agent-script'
import type { Conversation } from '../talks/conversation-records'
import type { Run } from './turns'
import { omit } from '../fields'
import { newId, worldPart } from '../world'
import type { World } from '../world'

interface StoredSubagent {
  conversation: Conversation
  /** The message that sent it out. */
  replyId: string
  session_id: string
  assistant_message_id: string
  name: string
  title: string
  status: 'running' | 'done' | 'stopped'
  started_at: number
  result?: string
}

/** By session. */
const subagents = worldPart(() => new Map<string, StoredSubagent>())

/** Whoever may read the conversation may listen to its subagents. */
export const conversationOfSubagent = (world: World, sessionId: unknown): Conversation | undefined =>
  subagents(world).get(String(sessionId))?.conversation

export const subagentsOf = (world: World, replyId: string): object[] =>
  [...subagents(world).values()]
    .filter((one) => one.replyId === replyId)
    .map((one) => omit(one, 'conversation', 'replyId'))

async function work(
  world: World,
  run: Run,
  { name, title, tools, answer }: Subagent,
): Promise<StoredSubagent> {
  const { conversation, reply, stop } = run
  const agent: StoredSubagent = {
    conversation,
    replyId: reply.id,
    session_id: newId(),
    assistant_message_id: newId(),
    name,
    title,
    status: 'running',
    started_at: world.now().getTime(),
  }
  subagents(world).set(agent.session_id, agent)
  const tell = (type: string, data: object) =>
    world.announce.toSession(agent.session_id, {
      type,
      data: {
        session_id: agent.session_id,
        parent_session_id: conversation.session_id,
        parent_message_id: reply.id,
        message_id: agent.assistant_message_id,
        subagent_name: name,
        subagent_title: title,
        ...data,
      },
    })
  tell('subagent_started', {})
  try {
    for (const tool of tools) {
      const call = { tool_call_id: newId(), tool_name: tool.name, tool_arguments: JSON.stringify(tool.input) }
      tell('agent_status', call)
      tell('agent_tool_call', { ...call, tool_status: 'running' })
      // Time enough to look into what each of them does.
      await world.pause(7000, stop.signal)
      tell('agent_tool_call', { ...call, tool_status: 'completed', content: tool.result })
    }
    for (const piece of answer.match(/\S+\s*/g) ?? []) {
      await world.pause(60, stop.signal)
      tell('agent_message', { content: piece, delta: true })
    }
  } catch (failure) {
    agent.status = 'stopped'
    tell('agent_end', { status: 'stopped' })
    throw failure
  }
  Object.assign(agent, { status: 'done', result: answer })
  tell('agent_end', { content: answer, success: true })
  return agent
}

/** Has them work side by side; gives what the one who sent them out reads in the end. */
export async function runSubagents(world: World, run: Run, agents: readonly Subagent[]): Promise<string> {
  const done = await Promise.all(agents.map((agent) => work(world, run, agent)))
  return JSON.stringify(done.map((agent) => omit(agent, 'conversation', 'replyId', 'started_at')))
}
