/** One turn of the agent: it does what its model says, and reports each step to the service. */
import { setTimeout as wait } from 'node:timers/promises'

import type { Move, Request } from '@practice/workspace/agent-script'

import type { AgentCheckpoint } from './checkpoints'
import type { Service } from './service'
import { type WorktreePlace, writeInWorktree } from './worktree'

export interface Turn {
  id: string
  question: string
  /** The first move that is not done. */
  place: number
}

const WORD_PAUSE = 35
const ACTION_PAUSE = 900

/** Gives what the turn waits for when it needs a person's answer; none when it came to its end. */
export async function carryOutTurn(
  { id, place, question }: Turn,
  { workspace, model, workspaceRoot }: { workspace: Service; model: Service; workspaceRoot: string },
  signal: AbortSignal,
): Promise<Omit<AgentCheckpoint, 'session_id'> | null> {
  const pause = (milliseconds: number) => wait(milliseconds, undefined, { signal })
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

  async function useTool(place: number, name: string, input: object, result: string, milliseconds: number) {
    await report(place, 'tool', { name, input })
    await pause(milliseconds)
    const failure = name === 'write' && (await write(input as { path: string; content: string }))
    await report(place, 'result', { result: failure || result, failed: Boolean(failure) })
  }

  /** Answers what went wrong. In a project without a repository, the service keeps the file. */
  async function write(file: { path: string; content: string }): Promise<string | null> {
    try {
      const worktree = await workspace<WorktreePlace | null>('POST', `/agent/turns/${id}/worktree`)
      if (worktree) await writeInWorktree(workspaceRoot, worktree, file)
      return null
    } catch (error) {
      return (error as Error).message
    }
  }

  /** Whether the person agreed. */
  async function followAnswer(place: number, request: Request, answer: string): Promise<boolean> {
    if (answer === 'reject') {
      await report(place, 'result', { result: 'Tool execution request was denied.', failed: true })
      await speak(place + 1, 'Understood, I leave it as it is.')
      return false
    }
    await pause(ACTION_PAUSE)
    await report(place, 'result', { result: request.kind === 'question' ? answer : request.result })
    return true
  }

  const moves = await model<Move[]>('POST', '/moves', { message: question })
  for (; place < moves.length; place++) {
    const move = moves[place]!
    if (move.kind === 'say') await speak(place, move.text)
    else if (move.kind === 'plan') await useTool(place, 'todo', { todos: move.todos }, '', 0)
    else if (move.kind === 'tool') await useTool(place, move.name, move.input, move.result, move.milliseconds)
    else {
      const { tool_call_id, answer } = await report<{ tool_call_id: string; answer: string | null }>(
        place,
        'request',
        move,
      )
      if (answer === null) return { tool_call_id, kind: move.kind === 'question' ? 'ask' : 'run_tool' }
      if (!(await followAnswer(place, move, answer))) break
    }
  }
  await workspace('POST', `/agent/turns/${id}/end`)
  return null
}
