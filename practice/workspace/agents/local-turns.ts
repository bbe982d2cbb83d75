/**
 * Turns that a local agent carries out. It reports each step by its place in the turn, and may report one again:
 * so a new process can go on where the last one was ended.
 */
import { nextQuestion, takeNextTurn } from './agent'
import { tellAgentHost } from './agent-hosts'
import type { Request } from './agent-script'
import { Refusal } from '../http/call'
import type { Conversation } from '../talks/conversation-records'
import { beginRequest, decision } from './decisions'
import { addThought, addWords, beginTool, beginWords, closeTurn, isBusy, openTurn, presentRun } from './turns'
import type { Run, RunStep } from './turns'
import { worldPart } from '../world'
import type { World } from '../world'

/** What people decided about the requests of local agents, by tool call. */
const answers = worldPart(() => new Map<string, string>())

/** The threads that a person's local agent works for. */
export const localThreads = (world: World, companyId: string, userId: string): Conversation[] =>
  [...world.conversations.values()].filter(
    (one) => one.agent_type === 'local' && one.company_id === companyId && one.created_by === userId,
  )

/** Calls the person's agent to every message that waits: it may have missed the first call. */
export function callAgain(world: World, companyId: string, userId: string): void {
  for (const thread of localThreads(world, companyId, userId)) takeNextTurn(world, thread)
}

/** Whether there is a turn to go on with, or a message to take up. */
export const isWaiting = (world: World, conversation: Conversation): boolean =>
  presentRun(world, conversation)?.isLocal ?? nextQuestion(world, conversation) !== undefined

/** The turn that an agent left in the middle, else one for the oldest message that waits. */
export function takeLocalTurn(world: World, conversation: Conversation): Run | null {
  const present = presentRun(world, conversation)
  if (present) return present.isLocal ? present : null
  const question = nextQuestion(world, conversation)
  if (!question) return null
  const run = openTurn(world, conversation, question, { isLocal: true })
  run.stop.signal.addEventListener('abort', () => endLocalTurn(world, run, 'stopped'))
  return run
}

/** The first step that is not behind the agent. */
export function placeOf({ steps }: Run): number {
  const open = steps.findIndex(({ type, status }) => type === 'tool_call' && status !== 'completed')
  return open < 0 ? Math.max(0, steps.length - 1) : open
}

export function endLocalTurn(world: World, run: Run, status: 'done' | 'stopped'): void {
  if (!isBusy(run.reply)) return
  closeTurn(world, run, status)
  takeNextTurn(world, run.conversation)
}

export const hearThought = (run: Run, place: number, text: string): RunStep =>
  stepAt(run, place, () => addThought(run, text))

/** `text` is all that the agent has said at this place so far. */
export function hearWords(world: World, run: Run, place: number, text: string): void {
  const step = stepAt(run, place, () => beginWords(run))
  const news = text.slice(step.content.length)
  if (news) addWords(world, run, step, news)
}

export const hearTool = (world: World, run: Run, place: number, name: string, input: object): RunStep =>
  stepAt(run, place, () => beginTool(world, run, name, input))

/** The person's answer; none as long as there is none: then the agent is woken for it. */
export function hearRequest(
  world: World,
  run: Run,
  place: number,
  request: Request,
): { tool_call_id: string; answer: string | null } {
  const step = stepAt(run, place, () => {
    const { step, isAsked } = beginRequest(world, run, request)
    const { tool_call_id = '' } = step
    if (!isAsked) answers(world).set(tool_call_id, 'allow')
    else
      decision(world, run, step).then(
        (answer) => {
          answers(world).set(tool_call_id, answer)
          tellAgentHost(world, run.conversation, 'agent_ping')
        },
        () => {}, // The turn was stopped: nobody waits for the answer.
      )
    return step
  })
  const { tool_call_id = '' } = step
  return { tool_call_id, answer: answers(world).get(tool_call_id) ?? null }
}

function stepAt({ steps, reply }: Run, place: number, begin: () => RunStep): RunStep {
  if (!isBusy(reply)) throw new Refusal(409, 'This turn is over.')
  if (place > steps.length) throw new Refusal(400, 'A turn has no gaps.')
  return steps[place] ?? begin()
}
