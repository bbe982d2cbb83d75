/**
 * The automations of a workspace and their runs. Nothing ticks here: how far a run has come follows from the time
 * that has passed since it began.
 */
import type { FlowRecord, FlowRun, FlowStepResult } from '@/core/endpoints/flows'
import type { FlowGraph, FlowNode } from '@/core/flow-graph'

import { Refusal } from './call'
import type { CallContext } from './call'
import { requireCompany } from './people'
import { samples } from './seed/flows'
import type { FlowSeed } from './seed/flows'
import { isoNow, newId, stableId, worldPart } from './world'
import type { World } from './world'

/**
 * No status is kept here. runRecord works out at each read how far the run has come, from
 * startedAt, the steps and what cut it short.
 */
interface StoredRun {
  id: string
  startedAt: number
  /** The steps on its way, in order. */
  steps: FlowNode[]
  input: unknown
  /**
   * The name of a step, not its id. Left out, or naming no step on the way, it lets the run
   * succeed.
   */
  failsAt?: string | undefined
  error?: string | undefined
  stoppedAt?: number
}

export interface StoredFlow {
  id: string
  company_id: string
  display_name: string
  /**
   * The graph, or null for a flow that has just been made. startRun casts it to a FlowGraph once
   * it has seen that the flow is valid.
   */
  trigger: unknown
  valid: boolean
  updated_at: string
  /** Earlier names and graphs, the newest first. */
  versions: { display_name: string; trigger: unknown; created_at: string }[]
  /** The secret part of its webhook's address. */
  webhookSecret: string | null
  isWebhookOn: boolean
  isSubscribed: boolean
  /** The conversation with the agent that builds it, by user. */
  threads: Map<string, string>
  /** Newest first. */
  runs: StoredRun[]
}

/**
 * Every step takes equally long, so a run of four steps is over 3600 ms after its start.
 */
const STEP_MS = 900
const MINUTE = 60_000

export const flows = worldPart((world) => new Map(samples.map((sample) => seedFlow(world, sample))))

/**
 * Derived from the name, so that sampleFlows can point at a seeded flow without having a world at
 * hand.
 */
const idOf = (name: string): string => stableId(`flow ${name}`)

/**
 * The spread of newFlow comes first, so that what the sample knows replaces the blanks, the random
 * id among them.
 */
function seedFlow(world: World, sample: FlowSeed): [string, StoredFlow] {
  const now = world.now().getTime()
  const flow: StoredFlow = {
    ...newFlow(stableId(`workspace ${sample.workspace}`), sample.name),
    id: idOf(sample.name),
    trigger: sample.graph,
    valid: true,
    updated_at: new Date(now - sample.minutesAgo * MINUTE).toISOString(),
    isSubscribed: sample.isArmed ?? false,
  }
  // The order of the sample is kept, so its runs have to be listed newest first. One of five
  // minutes ago starts at now - 300,000 ms and follows the same clock as a run started by hand.
  flow.runs = sample.runs.map(({ minutesAgo, failsAt, error }) => ({
    id: newId(),
    startedAt: now - minutesAgo * MINUTE,
    steps: wayThrough(sample.graph),
    input: {},
    failsAt,
    error,
  }))
  return [flow.id, flow]
}

/**
 * A flow begins as not valid, and startRun refuses it until that changes. The empty updated_at is
 * for the caller to fill in, as seedFlow and addFlow do.
 */
const newFlow = (company_id: string, display_name: string): StoredFlow => ({
  id: newId(),
  company_id,
  display_name,
  trigger: null,
  valid: false,
  updated_at: '',
  versions: [],
  webhookSecret: null,
  isWebhookOn: false,
  isSubscribed: false,
  threads: new Map(),
  runs: [],
})

export function addFlow(context: CallContext, name: string): StoredFlow {
  // A name of nothing but spaces is trimmed to an empty string, which || replaces and ?? would let
  // through.
  const flow = newFlow(requireCompany(context), name.trim() || 'Untitled Flow')
  flow.updated_at = isoNow(context.world)
  flows(context.world).set(flow.id, flow)
  return flow
}

export const flowsOf = (context: CallContext): StoredFlow[] => {
  const companyId = requireCompany(context)
  return [...flows(context.world).values()].filter(({ company_id }) => company_id === companyId)
}

/**
 * It searches only the flows of the caller's company, so the flow of another company gives the
 * same 404 as an id that doesn't exist.
 */
export function requireFlow(context: CallContext): StoredFlow {
  const flow = flowsOf(context).find(({ id }) => id === context.params.id)
  if (!flow) throw new Refusal(404, 'There is no such flow.')
  return flow
}

export const flowRecord = (flow: StoredFlow): FlowRecord => ({
  id: flow.id,
  version: { display_name: flow.display_name, trigger: flow.trigger },
  run_count: flow.runs.length,
  updated_at: flow.updated_at,
  webhook_enabled: flow.isWebhookOn,
  webhook_configured: flow.webhookSecret !== null,
  trigger_subscription_enabled: flow.isSubscribed,
  trigger_poll_error: null,
})

/** The steps that a run comes by, each once. Of the branches of a router it takes the first that leads anywhere. */
function wayThrough({ nodes, edges }: FlowGraph): FlowNode[] {
  const byId = new Map(nodes.map((node) => [node.id, node]))
  // The set marks what has been visited and keeps the order of the way. A graph that leads back to
  // an earlier step therefore still comes to an end.
  const way = new Set<FlowNode>()
  const ahead = nodes.filter(({ type }) => type === 'TRIGGER')
  while (ahead.length > 0) {
    const node = ahead.shift()!
    if (way.has(node)) continue
    way.add(node)
    // An edge to a node that isn't in the graph is dropped here, before a router picks its first
    // branch.
    const next = edges.filter(({ from }) => from === node.id).flatMap(({ to }) => byId.get(to) ?? [])
    // What follows goes in front of what waits, so a branch is walked to its end before the next.
    // If the trigger leads to A and B, and A to C, the way is A, C, B.
    ahead.unshift(...(node.type === 'ROUTER' ? next.slice(0, 1) : next))
  }
  // The triggers were needed to set out from, but a run doesn't count them as steps.
  return [...way].filter(({ type }) => type !== 'TRIGGER')
}

export function startRun(context: CallContext, flow: StoredFlow): StoredRun {
  if (!flow.valid)
    throw new Refusal(400, 'This flow is not complete.', { details: ['A step needs its settings.'] })
  // The way is fixed at the start: a run goes on with its steps when flow.trigger is replaced
  // later.
  const steps = wayThrough(flow.trigger as FlowGraph)
  const startedAt = context.world.now().getTime()
  const run: StoredRun = { id: newId(), startedAt, steps, input: context.body.input ?? {} }
  flow.runs.unshift(run)
  announceRun(context.world, flow)
  return run
}

export function stopRun(context: CallContext, flow: StoredFlow, run: StoredRun): void {
  // Only the first stop counts. One that comes after the last step changes nothing, as runRecord
  // takes the earlier of the two ends.
  run.stoppedAt ??= context.world.now().getTime()
  announceRun(context.world, flow)
}

/**
 * The message says only which flow has changed, not how. It is sent when a run starts or is
 * stopped, not as steps go by.
 */
const announceRun = (world: World, { company_id, id }: StoredFlow): void =>
  world.announce.toCompany(company_id, { type: 'run_updated', kind: 'flow', parent_id: id })

/** What a step of this kind might hand on. */
function sampleOutput({ type, config }: FlowNode, run: StoredRun): unknown {
  switch (type) {
    case 'HTTP':
      return { status_code: 200, body: { orders: 1284, returns: 31 }, headers: {}, response_time_ms: 212 }
    case 'AI':
      return { response: '1,284 orders, up 6 %. Returns of the rain jacket doubled.' }
    case 'ROUTER':
      return { branch: (config.cases as { name: string }[])[0]?.name ?? 'default' }
    case 'CODE':
      return run.input
    case 'MESSAGE':
      return { session_id: newId(), message_id: newId(), destination: config.destination }
    default:
      return { status: 'done' }
  }
}

export function runRecord(world: World, run: StoredRun): FlowRun {
  const { id, startedAt, steps, failsAt, stoppedAt } = run
  const failing = steps.findIndex(({ name }) => name === failsAt)
  // The failing step counts as reached: if the third of five steps fails, the run ends after
  // three.
  const reached = failing < 0 ? steps.length : failing + 1
  const end = Math.min(stoppedAt ?? Infinity, startedAt + reached * STEP_MS)
  const now = world.now().getTime()
  // Only whole steps count. With four steps, 2000 ms after the start, floor(2000 / 900) gives 2:
  // two are done and the third is the current one. Stopped at that moment, the run stays at 2 of
  // 4, and so counts as failed.
  const done = Math.min(reached, Math.floor((Math.min(now, end) - startedAt) / STEP_MS))
  const isOver = now >= end
  const isFailed = isOver && (failing >= 0 || done < reached)
  return {
    id,
    status: isFailed ? 'FAILED' : isOver ? 'SUCCESS' : 'RUNNING',
    started_at: new Date(startedAt).toISOString(),
    finished_at: isOver ? new Date(end).toISOString() : null,
    current_step: isOver ? null : steps[done]!.name,
    error: isFailed ? (run.error ?? 'The run was stopped.') : null,
    output: steps.slice(0, done).map((step, place): FlowStepResult => {
      const isFailure = place === failing
      return {
        step_name: step.name,
        node_id: step.id,
        success: !isFailure,
        output: isFailure ? null : sampleOutput(step, run),
        error: isFailure ? run.error : null,
      }
    }),
  }
}

const sampleRecord = (name: string): FlowRecord => ({ id: idOf(name), version: { display_name: name } })

/** Those that conversations and agents speak of. */
export const sampleFlows = {
  digest: sampleRecord('Monday digest'),
  returns: sampleRecord('Answer returns'),
}
