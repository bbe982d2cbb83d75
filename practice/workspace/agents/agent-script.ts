/** What agents here do with a message: a few moves, chosen by what the message asks for. */
import { askedFor, meantBy, menu, say, showcases, tool } from './agent-showcases'
import { changingCanvas } from './canvas-showcases'
import { machineShowcases } from './machine-showcases'

export type Move =
  | {
      kind: 'say'
      text: string
      /** What comes out first, and is taken back as the agent begins again. */
      firstTry?: string
      /** Adds what the browser or the computer has shown last. */
      quotes?: boolean
    }
  | { kind: 'think'; text: string }
  | { kind: 'plan'; todos: { content: string; status: string }[] }
  | {
      kind: 'tool'
      name: string
      input: Record<string, unknown>
      result: string
      milliseconds: number
      /** "denied" when the project doesn't allow it at all. */
      outcome?: 'completed' | 'failed' | 'denied'
      /** What somebody else has written into the same file meanwhile. */
      meanwhile?: string
    }
  | { kind: 'subagents'; agents: Subagent[] }
  /** Actions that one look at the agent's access holds together. */
  | { kind: 'approvals'; requests: Extract<Request, { kind: 'approval' }>[] }
  /** Takes the message up anew, with the tools that have been connected meanwhile. */
  | { kind: 'again' }
  | Request

/** An agent that another one sends out for a part of its work. */
export interface Subagent {
  name: string
  title: string
  tools: { name: string; input: Record<string, unknown>; result: string }[]
  answer: string
}

/** A move that goes on only when somebody else has had a say. */
export type Request =
  /** An action of a connected service that a person must allow. */
  | {
      kind: 'approval'
      provider: string
      action: string
      input: Record<string, unknown>
      summary: string
      result: string
    }
  /** An app of the person's own computer that the agent wants to operate. */
  | { kind: 'app'; summary: string; input: Record<string, unknown>; result: string }
  /** Something that only a person knows or may do. */
  | { kind: 'ask'; summary: string; input: Record<string, unknown> }
  /** Work for the person's own Chrome. */
  | { kind: 'client'; name: string; summary: string; input: Record<string, unknown>; result: string }

/** What an agent can do by itself, one move after the other. */
export type SingleMove = Exclude<Move, { kind: 'approvals' | 'again' }>

export const singleMoves = (moves: readonly Move[]): SingleMove[] =>
  moves.flatMap((move) => {
    if (move.kind === 'again') return { kind: 'say', text: 'Good. Ask me once more, and I use it.' }
    return move.kind === 'approvals' ? move.requests : move
  })

const wantsFile = (message: string): boolean =>
  /\b(write|add|create|save)\b.*\b(file|notes?|readme|[\w-]+\.[a-z]\w*)\b/is.test(message)

/** An agent on the user's own machine is told where the practice sites lie. */
export function movesFor(message: string, sites?: string): readonly Move[] {
  const change = changingCanvas(message)
  if (change) return change
  const atMachine = askedFor(message, machineShowcases) ?? meantBy(message, machineShowcases)
  if (atMachine)
    return sites
      ? atMachine.moves(sites)
      : [say('That takes an agent on your own machine: begin a thread with the local agent.')]
  const asked = askedFor(message, showcases)
  if (asked) return asked.moves
  if (wantsFile(message)) return writing(message)
  const meant = meantBy(message, showcases)
  if (meant) return meant.moves
  if (/\b(what|which) (tools|can you)\b|\bhelp\b/i.test(message))
    return [say(menu([...showcases, ...machineShowcases]))]
  if (/\b(which|choose|decide|or)\b.*\?/i.test(message))
    return askedFor('Ask me what matters', showcases)!.moves
  if (/^\W*(hi|hello|hey|good (morning|afternoon|evening))\b/i.test(message))
    return [say('Hello! Ask me “What can you do?”, and I show you all of it.')]
  const quoted = message.length > 80 ? `${message.slice(0, 80)}…` : message
  return [
    say(`I follow a script here, and “${quoted}” isn’t in it. Ask me “What can you do?” to see all of it.`),
  ]
}

/** Leaves a file that can be looked at, committed and pushed. It holds what stands in quotes, if anything does. */
function writing(message: string): Move[] {
  const path = /[\w./-]*\w\.\w+/.exec(message)?.[0] ?? 'notes.md'
  const content = `${(/[“"]([^”"]+)[”"]/.exec(message)?.[1] ?? message).trim()}\n`
  return [
    tool('write', { path, content }, `Wrote ${path}`),
    say(`Done: \`${path}\` is written. Look at it, and commit it when you like it.`),
  ]
}
