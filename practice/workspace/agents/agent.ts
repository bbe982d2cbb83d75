/**
 * Who answers a message: a local agent where the thread's owner runs one, else the scripted agent here. Agents
 * answer in agent threads, and elsewhere when a message mentions them: one turn at a time in a conversation, the
 * others wait in its queue.
 */
import { finishTool } from './agent-files'
import { hasAgentHost, tellAgentHost } from './agent-hosts'
import { movesFor } from './agent-script'
import type { Move, Request } from './agent-script'
import { say } from './agent-showcases'
import type { Conversation, MessageStatus, StoredMessage } from '../talks/conversation-records'
import { messagesOf } from '../talks/conversations'
import { beginRequest, decision, endRequest } from './decisions'
import { flowMoves } from '../flows/flow-building'
import { overviewMoves } from './overview'
import { runSubagents } from './subagents'
import { skillMoves } from './skill-use'
import {
  addThought,
  addWords,
  beginTool,
  beginWords,
  closeTurn,
  endTool,
  isBusy,
  openTurn,
  showPlan,
  takeWordsBack,
} from './turns'
import type { Run, RunStep } from './turns'
import { toolServerMoves } from './tool-use'
import { newId } from '../world'
import type { World } from '../world'

/** Whether a message calls the agent: all do in an agent thread, elsewhere those that mention it. */
export function invokesAgent(conversation: Conversation, content: string): boolean {
  return conversation.kind === 'agent' || /<<orvel>>|@orvel\b/i.test(content)
}

/** Nothing goes on before a person has settled what the agent's last answer has left open. */
const isHeldByConflict = (messages: readonly StoredMessage[]): boolean => {
  const conflicts = messages.findLast(({ role }) => role === 'assistant')?.metadata?.file_conflicts
  return Array.isArray(conflicts) && conflicts.some((conflict) => !conflict.resolution)
}

/** The status of a new message that calls the agent. */
export function statusInQueue(world: World, conversation: Conversation): MessageStatus {
  const messages = messagesOf(world, conversation)
  const isTaken = messages.some((message) => isBusy(message) || message.status === 'queued')
  return isTaken || isHeldByConflict(messages) ? 'queued' : 'processing'
}

/** The oldest message that waits for an agent; none while a turn is running. */
export function nextQuestion(world: World, conversation: Conversation): StoredMessage | undefined {
  const messages = messagesOf(world, conversation)
  const isAnswered = (id: string) => messages.some((message) => message.in_reply_to === id)
  if (messages.some((message) => message.role === 'assistant' && isBusy(message))) return undefined
  if (isHeldByConflict(messages)) return undefined
  return messages.find(
    (message) => ['queued', 'processing'].includes(message.status) && !isAnswered(message.id),
  )
}

/** Has the oldest message that waits taken up, unless a turn is running. */
export function takeNextTurn(world: World, conversation: Conversation): void {
  const question = nextQuestion(world, conversation)
  if (!question) return
  if (hasAgentHost(world, conversation)) tellAgentHost(world, conversation, 'agent_ping')
  else beginTurn(world, conversation, question, movesIn(world, conversation, question))
}

function movesIn(world: World, conversation: Conversation, { sender_user_id, content }: StoredMessage) {
  const caller = { world, companyId: conversation.company_id, userId: sender_user_id ?? '' }
  return (
    flowMoves(world, conversation, content) ??
    toolServerMoves(caller, content) ??
    skillMoves(caller, content) ??
    overviewMoves(world, conversation, content) ??
    movesFor(content)
  )
}

/** Answers the message with these moves; `steps` are those that the turn has behind it. */
export function beginTurn(
  world: World,
  conversation: Conversation,
  question: StoredMessage,
  moves: readonly Move[] | Promise<readonly Move[]>,
  steps: RunStep[] = [],
): void {
  void answerWith(world, openTurn(world, conversation, question, { steps }), moves)
}

/** Goes through the moves of a turn that has been opened, and ends it. */
export async function answerWith(
  world: World,
  run: Run,
  moves: readonly Move[] | Promise<readonly Move[]>,
): Promise<void> {
  let status: 'done' | 'stopped' = 'done'
  try {
    for (const move of await moves) if (!(await carryOutMove(world, run, move))) break
  } catch (failure) {
    if (!run.stop.signal.aborted) console.error(failure)
    status = 'stopped'
  }
  closeTurn(world, run, status)
  takeNextTurn(world, run.conversation)
}

/** Whether the turn goes on: a person's refusal ends it. */
async function carryOutMove(world: World, run: Run, move: Move): Promise<boolean> {
  switch (move.kind) {
    case 'say': {
      const step = beginWords(run)
      if (move.firstTry) {
        await speak(world, run, step, move.firstTry)
        takeWordsBack(world, run, step)
      }
      await speak(world, run, step, move.text)
      return true
    }
    case 'think':
      addThought(run, move.text)
      await world.pause(900, run.stop.signal)
      return true
    case 'plan':
      showPlan(world, run, move.todos)
      return true
    case 'tool': {
      const step = beginTool(world, run, move.name, move.input)
      await world.pause(move.milliseconds, run.stop.signal)
      finishTool(world, run, step, move)
      return true
    }
    case 'subagents': {
      const agents = move.agents.map(({ name, title }) => ({ name, title }))
      const step = beginTool(world, run, 'dispatch_subagents', { agents })
      endTool(world, run, step, await runSubagents(world, run, move.agents))
      return true
    }
    case 'approvals': {
      const accessRunId = newId()
      const begun = move.requests.map((request) => ({
        request,
        ...beginRequest(world, run, request, accessRunId),
      }))
      const outcomes = await Promise.all(begun.map((one) => conclude(world, run, one)))
      return outcomes.some((isAllowed) => isAllowed) || decline(world, run)
    }
    case 'again': {
      const { conversation, question } = run
      const caller = { world, companyId: conversation.company_id, userId: question.sender_user_id ?? '' }
      const moves = await toolServerMoves(caller, question.content)
      for (const next of moves ?? [say('It isn’t connected yet, so I leave it for now.')])
        if (!(await carryOutMove(world, run, next))) return false
      return true
    }
    default:
      return (
        (await conclude(world, run, { request: move, ...beginRequest(world, run, move) })) ||
        decline(world, run)
      )
  }
}

async function speak(world: World, run: Run, step: RunStep, words: string): Promise<void> {
  for (const piece of words.match(/\S+\s*/g) ?? []) {
    await world.pause(35, run.stop.signal)
    addWords(world, run, step, piece)
  }
}

interface BegunRequest extends ReturnType<typeof beginRequest> {
  request: Request
}

/** Waits until a person has allowed the action or answered the question; tells whether it may go on. */
async function conclude(world: World, run: Run, { request, step, isAsked }: BegunRequest): Promise<boolean> {
  const answer = isAsked ? await decision(world, run, step) : 'allow'
  if (answer === 'reject') {
    endTool(world, run, step, 'Tool execution request was denied.', 'denied')
    return false
  }
  await world.pause(900, run.stop.signal)
  endRequest(world, run, step, request, answer)
  return true
}

async function decline(world: World, run: Run): Promise<false> {
  await speak(world, run, beginWords(run), 'Understood, I leave it as it is.')
  return false
}
