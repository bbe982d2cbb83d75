/** Runs flows: step after step, along the branches that their routers take. */
import type { FlowRun, FlowStepResult } from '@/core/endpoints/flows'
import type { FlowGraph, FlowNode } from '@/core/flow-graph'

import { Refusal, text } from '../http/call'
import { omit } from '../fields'
import { flowSteps } from './flow-steps'
import { fillIn } from './flow-templates'
import type { Values } from './flow-templates'
import { flows } from './flows'
import type { StoredFlow, StoredRun } from './flows'
import { isoNow, newId } from '../world'
import type { World } from '../world'

/**
 * What the functions below share during one run. They change steps, store and run in place, so
 * what one step leaves there is seen by the next.
 */
interface RunningFlow {
  world: World
  flow: StoredFlow
  graph: FlowGraph
  run: StoredRun
  /**
   * The last output of each step, by node id. A later round of a loop overwrites what the round
   * before has left.
   */
  steps: Record<string, unknown>
  store: Record<string, unknown>
  input: unknown
  /** The flows that wait for this one. */
  callers: readonly StoredFlow[]
}

const STOPPED = 'The run was stopped.'

/** What the steps of a loop's body can read beside all others. */
type LoopValues = Partial<Pick<Values, 'item' | 'index' | 'items' | 'items_count'>>

export interface StartedRun {
  run: StoredRun
  /** Never fails: how it went stands in the run. */
  ended: Promise<void>
}

/**
 * An incomplete flow throws at once, not through ended. Otherwise the run is returned while it is
 * still going, already listed and announced.
 */
export function startRun(
  world: World,
  flow: StoredFlow,
  input: unknown = {},
  callers: readonly StoredFlow[] = [],
): StartedRun {
  if (!flow.valid)
    throw new Refusal(400, 'This flow is not complete.', { details: ['A step needs its settings.'] })
  const run: StoredRun = {
    id: newId(),
    status: 'RUNNING',
    started_at: isoNow(world),
    finished_at: null,
    current_step: null,
    error: null,
    output: [],
    stop: new AbortController(),
  }
  flow.runs.unshift(run)
  const graph = flow.trigger as FlowGraph
  return { run, ended: carryOut({ world, flow, graph, run, steps: {}, store: {}, input, callers }) }
}

/**
 * The controller that stops a run is of use only in here and is no part of the record.
 */
export const runRecord = (run: StoredRun): FlowRun => omit(run, 'stop')

/** The world is given up: nothing of it may go on. */
export function endFlowRuns(world: World): void {
  // Runs that are over are aborted too, which changes nothing in them.
  for (const { runs } of flows(world).values()) for (const { stop } of runs) stop.abort()
}

const announce = ({ world, flow }: RunningFlow): void =>
  world.announce.toCompany(flow.company_id, { type: 'run_updated', kind: 'flow', parent_id: flow.id })

async function carryOut(running: RunningFlow): Promise<void> {
  const { world, graph, run } = running
  announce(running)
  const end = (status: FlowRun['status'], error: string | null = null) =>
    Object.assign(run, { status, error, current_step: null, finished_at: isoNow(world) })
  try {
    const start = graph.nodes.find(({ type }) => type === 'TRIGGER')
    // A graph without a trigger has nothing to follow and ends as a success with no output.
    await follow(running, start ? nextOf(running, start) : [])
    end('SUCCESS')
  } catch (failure) {
    // After a stop, whatever a step threw on its way out gives way to the one text.
    end('FAILED', run.stop.signal.aborted ? STOPPED : (failure as Error).message)
  }
  announce(running)
}

/**
 * Without a branch every edge counts. With one, only those that carry its label, where an edge
 * without a label stands for "default".
 */
const nextOf = ({ graph }: RunningFlow, { id }: FlowNode, branch?: string): FlowNode[] =>
  graph.edges
    .filter(({ from, label }) => from === id && (branch === undefined || (label ?? 'default') === branch))
    .flatMap(({ to }) => graph.nodes.find((node) => node.id === to) ?? [])

/** Each step once, also where branches meet again. Gives what they have handed on. */
async function follow(running: RunningFlow, first: FlowNode[], loop: LoopValues = {}) {
  const ahead = [...first]
  const outputs: Record<string, unknown> = {}
  while (ahead.length > 0) {
    const node = ahead.shift()!
    // These outputs belong to this call alone. That is why the steps of a loop's body are taken
    // anew in each round, although running.steps has them already.
    if (Object.hasOwn(outputs, node.id)) continue
    const output = await takeStep(running, node, loop)
    outputs[node.id] = running.steps[node.id] = output
    const { branch } = (node.type === 'ROUTER' ? output : {}) as { branch?: string }
    // What follows goes in front, so a branch is finished before the next begins. The body of a
    // loop has been gone through by now, and only its edges labelled "done" lead on.
    ahead.unshift(...nextOf(running, node, node.type === 'LOOP' ? 'done' : branch))
  }
  return outputs
}

function valuesFor(
  { world, flow, graph, run, steps, store, input }: RunningFlow,
  node: FlowNode,
  loop: LoopValues,
): Values {
  // Where several edges lead here, the first one listed counts. If its step has left no output, as
  // the trigger never does, the step gets the input of the run.
  const before = graph.edges.find(({ to }) => to === node.id)?.from ?? ''
  const trigger = { input }
  return {
    now: world.now(),
    input: Object.hasOwn(steps, before) ? steps[before] : input,
    trigger,
    steps,
    store,
    run: { id: run.id },
    flow: { id: flow.id },
    ...loop,
  }
}

async function takeStep(running: RunningFlow, node: FlowNode, loop: LoopValues): Promise<unknown> {
  const { world, flow, run, store } = running
  const { signal } = run.stop
  // Makes a stop take hold before the next step, even if the last one paid no heed to the signal.
  signal.throwIfAborted()
  run.current_step = node.name
  const named = { step_name: node.name, node_id: node.id }
  // Each telling starts again from this list, so a later result of the step replaces its earlier
  // one. After two finished steps there are three entries, however often the third reports.
  const before = run.output
  const tell = (result: Partial<FlowStepResult>, earlier = before) => {
    run.output = [...earlier, { ...named, success: true, ...result }]
    announce(running)
  }
  const isLoop = node.type === 'LOOP'
  try {
    const values = valuesFor(running, node, loop)
    const config = fillIn(node.config, values) as Record<string, unknown>
    let output: unknown
    if (isLoop) output = await repeat(running, node, config.items)
    else if (node.type === 'SUB_FLOW') output = await runSubFlow(running, config)
    else {
      const step = flowSteps[node.type]
      if (!step) throw new Error(`Nobody here knows a step of the kind ${node.type}.`)
      output = await step(
        { world, flow, values, config, signal, tell: (part) => tell({ output: part }) },
        node,
      )
    }
    if (node.type === 'STORE') store[text(config.key)] = config.value
    // The body has added its own results in the meantime. Starting from the list before the loop
    // would lose them.
    tell({ output }, isLoop ? run.output : before)
    return output
  } catch (failure) {
    const error = signal.aborted ? STOPPED : (failure as Error).message
    // In a loop the step that failed has told of it.
    if (!isLoop || run.output === before) tell({ success: false, error })
    // Thrown on through any loops around it up to carryOut, so that no further step is taken.
    throw failure
  }
}

/**
 * One round after the other. For 3 and 4 the results are [{ square: 9 }, { square: 16 }], and an
 * empty list gives none and still goes on to "done". In a loop within a loop, the body sees only
 * the item of the inner one.
 */
async function repeat(running: RunningFlow, node: FlowNode, items: unknown) {
  if (!Array.isArray(items)) throw new Error('There is no list to go through.')
  const results: unknown[] = []
  for (const [index, item] of items.entries())
    results.push(
      await follow(running, nextOf(running, node, 'body'), { item, index, items, items_count: items.length }),
    )
  return { iterations: items.length, results }
}

async function runSubFlow(
  { world, flow, run, callers }: RunningFlow,
  config: Readonly<Record<string, unknown>>,
) {
  const child = flows(world).get(text(config.flow_id))
  // Covers an unknown id as well, since the company of no flow is undefined.
  if (child?.company_id !== flow.company_id) throw new Error('There is no such flow.')
  // If A runs B and B runs A, the second call finds A among those waiting and fails, where it
  // would otherwise go round without end.
  const waiting = [...callers, flow]
  if (waiting.includes(child)) throw new Error('A flow can’t run itself.')
  const { run: started, ended } = startRun(world, child, config.input, waiting)
  const stop = () => started.stop.abort()
  // Stopping the outer run stops the inner one. The listener is taken off afterwards, so that they
  // don't pile up when a loop runs many flows.
  run.stop.signal.addEventListener('abort', stop)
  await ended
  run.stop.signal.removeEventListener('abort', stop)
  // Waiting never throws, so only the status tells that the inner run has failed. The error thrown
  // here makes the calling step fail too.
  if (started.status !== 'SUCCESS') throw new Error(`“${child.display_name}” failed: ${started.error}`)
  return {
    run_id: started.id,
    flow_id: child.id,
    success: true,
    outputs: Object.fromEntries(started.output.map(({ node_id, output }) => [node_id, output])),
    results: started.output,
  }
}
