/** One turn of the agent: it does what its model says, and reports each step to the service. */
import { setTimeout as wait } from 'node:timers/promises'

import type { Move, Request, SingleMove } from '@practice/workspace/agents/agent-script'

import type { AgentCheckpoint } from './checkpoints'
import type { Hands } from './hands'
import type { Service } from './service'
import { type WorktreePlace, writeInWorktree } from './worktree'

export interface Turn {
  id: string
  question: string
  /** The first move that is not done. */
  place: number
}

/**
 * Milliseconds between two words of speech, and for an action that should seem to take time.
 */
const WORD_PAUSE = 35
const ACTION_PAUSE = 900

/** Gives what the turn waits for when it needs a person's answer; none when it came to its end. */
export async function carryOutTurn(
  { id, place, question }: Turn,
  {
    workspace,
    model,
    workspaceRoot,
    hands,
  }: { workspace: Service; model: Service; workspaceRoot: string; hands: Hands },
  signal: AbortSignal,
): Promise<Omit<AgentCheckpoint, 'session_id'> | null> {
  /** What the last page or window said that the agent has looked at. */
  let found = ''
  // A stop rejects the pause at once, and the error leaves `carryOutTurn` without the `end` call.
  const pause = (milliseconds: number) => wait(milliseconds, undefined, { signal })
  // The signal is checked before each report, so a turn that was stopped between two pauses does
  // not post another step.
  const report = <Answer>(place: number, what: string, body: object) => {
    signal.throwIfAborted()
    return workspace<Answer>('POST', `/agent/turns/${id}/steps/${place}/${what}`, body)
  }

  async function speak(place: number, words: string) {
    for (const { index, 0: piece } of words.matchAll(/\S+\s*/g)) {
      await report(place, 'words', { text: words.slice(0, index + piece.length) })
      await pause(WORD_PAUSE)
    }
  }

  /** Answers what went wrong. In a project without a repository, the service keeps the files. */
  async function write({ input }: Extract<Move, { kind: 'tool' }>): Promise<string | null> {
    // An error turns into the text of a failed result, so the turn goes on with its next move.
    try {
      const worktree = await workspace<WorktreePlace | null>('POST', `/agent/turns/${id}/worktree`)
      const file = input as { path: string; content: string }
      if (worktree) await writeInWorktree(workspaceRoot, worktree, file)
      return null
    } catch (error) {
      return (error as Error).message
    }
  }

  /** Whether the person agreed. */
  async function followAnswer(place: number, request: Request, answer: string): Promise<boolean> {
    // The refusal is the result of this step, and the spoken reply takes the next place. False
    // then makes the loop break, which still ends the turn at the service.
    if (answer === 'reject') {
      await report(place, 'result', { result: 'Tool execution request was denied.', outcome: 'denied' })
      await speak(place + 1, 'Understood, I leave it as it is.')
      return false
    }
    await pause(ACTION_PAUSE)
    // For a question, the person's answer is itself the result. Other requests bring their result
    // with them, and those of kind `client` are reported as failed.
    if (request.kind === 'ask') await report(place, 'result', { result: answer })
    else
      await report(place, 'result', {
        result: request.result,
        outcome: request.kind === 'client' ? 'failed' : 'completed',
      })
    return true
  }

  async function carryOut(place: number, move: Exclude<SingleMove, Request>) {
    switch (move.kind) {
      case 'say':
        // The first try is spoken in full, then `retry` is posted, and the real text follows at
        // the same place.
        if (move.firstTry) {
          await speak(place, move.firstTry)
          await report(place, 'retry', {})
        }
        // Each line of what was found gets its own quote mark: `a` and `b` on two lines become `>
        // a` and `> b`.
        await speak(
          place,
          move.quotes && found ? `${move.text}\n\n> ${found.replaceAll('\n', '\n> ')}` : move.text,
        )
        break
      case 'think':
        await report(place, 'thought', { text: move.text })
        await pause(ACTION_PAUSE)
        break
      case 'plan':
        await report(place, 'tool', { name: 'todo', input: { todos: move.todos } })
        await report(place, 'result', { result: '' })
        break
      case 'subagents': {
        const { agents } = move
        const input = { agents: agents.map(({ name, title }) => ({ name, title })) }
        await report(place, 'tool', { name: 'dispatch_subagents', input })
        // The inner report runs first, and what the service answers to it is posted as the result.
        await report(place, 'result', await report<object>(place, 'subagents', { agents }))
        break
      }
      default: {
        await report(place, 'tool', move)
        await pause(move.milliseconds)
        // Null means that the tool is neither the browser nor the computer, and the move is
        // handled below.
        const grasp = await hands(move.name, move.input, signal)
        if (grasp) {
          // A tool that shows no words leaves the earlier find in place for a later quote.
          found = grasp.found ?? found
          await report(place, 'result', grasp)
          break
        }
        // Only `write` has a real effect here. For another tool, or a write that succeeded, the
        // move itself is posted as the result.
        const failure = move.name === 'write' && (await write(move))
        await report(place, 'result', failure ? { result: failure, outcome: 'failed' } : move)
      }
    }
  }

  const moves = await model<SingleMove[]>('POST', '/moves', { message: question })
  // Begins at the turn's own place, so a turn taken up again does not repeat the moves already
  // done.
  for (; place < moves.length; place++) {
    const move = moves[place]!
    if (!('summary' in move)) {
      await carryOut(place, move)
      continue
    }
    const { tool_call_id, answer } = await report<{ tool_call_id: string; answer: string | null }>(
      place,
      'request',
      move,
    )
    // Without an answer the turn stays open: `end` is not called, and the caller saves what it
    // waits for. A later run that begins at this place posts the request again.
    if (answer === null) return { tool_call_id, kind: move.kind === 'ask' ? 'ask' : 'run_tool' }
    if (!(await followAnswer(place, move, answer))) break
  }
  await workspace('POST', `/agent/turns/${id}/end`)
  return null
}
