/** What a local agent says to the service while it works, and the model that tells it what to do. */
import { requireCredential } from '../agents/agent-credentials'
import { finishTool, worktreeOfThread } from '../agents/agent-files'
import { movesFor, singleMoves } from '../agents/agent-script'
import type { Request, Subagent } from '../agents/agent-script'
import { publicGet, publicPost, Refusal, text } from '../http/call'
import type { CallContext } from '../http/call'
import type { Conversation } from '../talks/conversation-records'
import {
  endLocalTurn,
  hearRequest,
  hearThought,
  hearTool,
  hearWords,
  isWaiting,
  localThreads,
  placeOf,
  takeLocalTurn,
} from '../agents/local-turns'
import { openRemote } from '../projects/repositories'
import { runSubagents } from '../agents/subagents'
import { toolServerMoves } from '../agents/tool-use'
import { findRun, presentRun, takeWordsBack } from '../agents/turns'
import type { Outcome, Run } from '../agents/turns'

/** The threads that the agent works for. */
function ownThreads(context: CallContext): Conversation[] {
  // Company and user come from the workspace credential, so a session or turn id in the path can
  // only select among the threads of that person in that company.
  const { companyId, userId } = requireCredential(context, 'workspace')
  return localThreads(context.world, companyId, userId)
}

/**
 * Searching only the caller's own threads gives somebody else's session the same 404 as one that
 * does not exist.
 */
function requireThread(context: CallContext): Conversation {
  const thread = ownThreads(context).find(({ session_id }) => session_id === context.params.sessionId)
  if (!thread) throw new Refusal(404, 'This agent works for no such session.')
  return thread
}

/**
 * The turn is looked up by id in the whole world and only then held against the caller's threads.
 * `includes` compares by identity, so `localThreads` has to hand out the same conversation objects
 * that the runs point to. An unknown turn, one that is not local and one of a foreign thread all
 * end in the same 404.
 */
function requireTurn(context: CallContext): Run {
  const threads = ownThreads(context)
  const run = findRun(context.world, context.params.turnId ?? '')
  if (!run?.isLocal || !threads.includes(run.conversation)) throw new Refusal(404, 'There is no such turn.')
  return run
}

/**
 * A place that is no number becomes NaN. Indexing `run.steps` with it gives undefined, which the
 * retry and result calls treat as an unknown step.
 */
const placeIn = ({ params }: CallContext): number => Number(params.place)

export const agentTurns = [
  /** The sessions in which something waits for the agent. */
  publicGet('/agent/sessions', (context) =>
    ownThreads(context)
      .filter((thread) => isWaiting(context.world, thread))
      .map(({ session_id }) => session_id),
  ),

  publicPost('/agent/sessions/:sessionId/turn', (context) => {
    // When no turn can be taken, the empty value itself is the answer, and the agent gets no id to
    // report under.
    const run = takeLocalTurn(context.world, requireThread(context))
    return run && { id: run.reply.id, question: run.question.content, place: placeOf(run) }
  }),

  /** Where the session has its worktree; none in a project without a repository. */
  publicPost('/agent/turns/:turnId/worktree', async (context) => {
    const { conversation } = requireTurn(context)
    const worktree = worktreeOfThread(context.world, conversation)
    const project = context.world.projects.get(conversation.project_id ?? '')
    // The remote is opened only once both the worktree and the project are known; without either,
    // the answer is null and not an error.
    if (!worktree || !project) return null
    const { session_id, branch_name } = worktree.record
    const { authenticatedUrl } = await openRemote(context.world, project)
    return { project_id: project.id, session_id, branch: branch_name, clone_url: authenticatedUrl }
  }),

  publicPost('/agent/sessions/:sessionId/stop', (context) => {
    const run = presentRun(context.world, requireThread(context))
    // This only raises the abort signal, and only for a local run. A thread without a present run
    // is no error, so stopping twice does no harm.
    if (run?.isLocal) run.stop.abort()
  }),

  publicPost('/agent/turns/:turnId/steps/:place/thought', (context) =>
    hearThought(requireTurn(context), placeIn(context), text(context.body.text)),
  ),

  publicPost('/agent/turns/:turnId/steps/:place/words', (context) =>
    hearWords(context.world, requireTurn(context), placeIn(context), text(context.body.text)),
  ),

  publicPost('/agent/turns/:turnId/steps/:place/retry', (context) => {
    const run = requireTurn(context)
    // A retry for a place that has no step yet has no words to take back and passes quietly.
    const step = run.steps[placeIn(context)]
    if (step) takeWordsBack(context.world, run, step)
  }),

  publicPost('/agent/turns/:turnId/steps/:place/tool', (context) => {
    const { name, input } = context.body
    hearTool(context.world, requireTurn(context), placeIn(context), text(name), input as object)
  }),

  publicPost('/agent/turns/:turnId/steps/:place/request', (context) =>
    hearRequest(context.world, requireTurn(context), placeIn(context), context.body as unknown as Request),
  ),

  /** The service itself has the subagents work, wherever the agent runs that sends them out. */
  publicPost('/agent/turns/:turnId/steps/:place/subagents', async (context) => {
    const run = requireTurn(context)
    // The request stays open until the subagents are done, because their result travels back in
    // this answer and not through the result call.
    return { result: await runSubagents(context.world, run, context.body.agents as Subagent[]) }
  }),

  publicPost('/agent/turns/:turnId/steps/:place/result', (context) => {
    const run = requireTurn(context)
    const step = run.steps[placeIn(context)]
    const { result, outcome, meanwhile } = context.body
    // Only a running step takes a result. A late report for a step that has already ended, or for
    // an unknown place, leaves the run as it is.
    if (step?.status !== 'running') return
    // Without an outcome the step counts as 'completed'. The key `meanwhile` is left out
    // altogether unless it is a string, so `finishTool` does not see it as an undefined value.
    finishTool(context.world, run, step, {
      result: text(result),
      outcome: (outcome as Outcome | undefined) ?? 'completed',
      ...(typeof meanwhile === 'string' && { meanwhile }),
    })
  }),

  publicPost('/agent/turns/:turnId/end', (context) =>
    endLocalTurn(context.world, requireTurn(context), 'done'),
  ),

  /** The gateway to the agent's model. */
  publicPost('/model/v1/moves', async (context) => {
    const message = text(context.body.message)
    // This call asks for the 'model' credential, where the calls on sessions and turns ask for
    // 'workspace'. Its fields are spread last, so they replace those of the same name in the
    // context. Only when `toolServerMoves` has nothing to say does the general script answer, with
    // a site address built from the host that the request was sent to.
    const own = await toolServerMoves({ ...context, ...requireCredential(context, 'model') }, message)
    return singleMoves(own ?? movesFor(message, `http://${context.headers.host}/site`))
  }),
]
