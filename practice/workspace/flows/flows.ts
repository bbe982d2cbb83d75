/** The automations of a workspace, and the runs that they have behind them. */
import type { FlowRecord, FlowRun, FlowStepResult } from '@/core/endpoints/flows'
import type { FlowGraph, FlowNode, FlowTriggerConfig } from '@/core/flow-graph'

import { withId } from '../http/call'
import type { CallContext } from '../http/call'
import { ownRecords, requireCompany } from '../people/people'
import { nextFiring } from '../schedules/cron'
import { schedules } from '../schedules/schedules'
import { flowIdOf, samples } from '../seed/flows'
import type { FlowSeed } from '../seed/flows'
import { isoNow, newId, stableId, worldPart } from '../world'
import type { World } from '../world'

/**
 * A run as it is kept in memory. Its `stop` lets code outside the run end it, as deleteFlow does
 * for each run of a flow.
 */
export interface StoredRun extends FlowRun {
  output: FlowStepResult[]
  /** Ends one that goes on. */
  stop: AbortController
}

export interface StoredFlow {
  id: string
  company_id: string
  created_by: string
  display_name: string
  /** Its graph; none before the first save. */
  trigger: unknown
  valid: boolean
  /**
   * Empty as newFlow makes it, so whoever stores a flow has to set it.
   */
  updated_at: string
  /** Earlier names and graphs, the newest first. */
  versions: { display_name: string; trigger: unknown; created_at: string }[]
  /** The secret part of its webhook's address. */
  webhookSecret: string | null
  isWebhookOn: boolean
  isSubscribed: boolean
  /** When an app that it listens to next has something for it. */
  nextNewsAt: number
  /** The conversation with the agent that builds it, by user. */
  threads: Map<string, string>
  /** Newest first. */
  runs: StoredRun[]
}

/** About as long as each step takes. */
export const STEP_MS = 900
const MINUTE = 60_000
const FIRST_NEWS_MS = 10 * MINUTE

/**
 * Keyed by flow id, with an entry for each sample; seedFlow gives the pairs that the Map is built
 * from.
 */
export const flows = worldPart((world) => new Map(samples.map((sample) => seedFlow(world, sample))))

function seedFlow(world: World, sample: FlowSeed): [string, StoredFlow] {
  const now = world.now().getTime()
  const flow: StoredFlow = {
    ...newFlow(stableId(`workspace ${sample.workspace}`), stableId(`user ${sample.owner}`), sample.name),
    id: flowIdOf(sample.name),
    trigger: sample.graph,
    valid: true,
    updated_at: new Date(now - sample.minutesAgo * MINUTE).toISOString(),
    isSubscribed: sample.isArmed ?? false,
    nextNewsAt: now + FIRST_NEWS_MS,
  }
  // Relies on the trigger being the first node of a sample's graph, and on a schedule there having
  // both a cron and a timezone.
  const { schedule } = sample.graph.nodes[0]!.config as FlowTriggerConfig
  flow.runs = sample.runs.map((run) => {
    const time = now - run.minutesAgo * MINUTE
    // A scheduled flow's run starts at the firing that nextFiring gives for the sample's time, so
    // that it fits the cron. Without a schedule, or when there is no such firing, the sample's own
    // time stands.
    const due = schedule && nextFiring(schedule.cron!, schedule.timezone!, time)
    return pastRun(sample.graph, due ?? time, run)
  })
  return [flow.id, flow]
}

/**
 * Builds its arrays and its map anew on each call, so no two flows share them. The result is not
 * stored yet: addFlow and seedFlow fill in what differs and see to it that it gets into `flows`.
 */
const newFlow = (company_id: string, created_by: string, display_name: string): StoredFlow => ({
  id: newId(),
  company_id,
  created_by,
  display_name,
  trigger: null,
  valid: false,
  updated_at: '',
  versions: [],
  webhookSecret: null,
  isWebhookOn: false,
  isSubscribed: false,
  nextNewsAt: 0,
  threads: new Map(),
  runs: [],
})

/**
 * A name of blanks only trims to '' and becomes 'Untitled Flow'. The flow has no graph and is not
 * valid until changeFlow brings new values for both.
 */
export function addFlow(context: CallContext, name: string): StoredFlow {
  const flow = newFlow(requireCompany(context), context.userId, name.trim() || 'Untitled Flow')
  flow.updated_at = isoNow(context.world)
  flows(context.world).set(flow.id, flow)
  return flow
}

export const flowsOf = (context: CallContext): StoredFlow[] => ownRecords(context, flows(context.world))

/**
 * Searches only what flowsOf gives, so a flow left out there is answered with the same 404 as an
 * id that does not exist.
 */
export const requireFlow = (context: CallContext): StoredFlow =>
  withId(flowsOf(context), context.params.id, 'flow')

/**
 * Tells whether there is a webhook secret, but not the secret itself. Of the runs it gives just
 * the number.
 */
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
  const way = new Set<FlowNode>()
  const ahead = nodes.filter(({ type }) => type === 'TRIGGER')
  while (ahead.length > 0) {
    const node = ahead.shift()!
    // Branches may meet again and edges may form a loop. Skipping a node that was seen keeps it to
    // one visit and lets the walk end.
    if (way.has(node)) continue
    way.add(node)
    // An edge to an id that no node has adds nothing, so the branch that a router takes is the
    // first whose target exists.
    const next = edges.filter(({ from }) => from === node.id).flatMap(({ to }) => byId.get(to) ?? [])
    // Goes in at the front, so one branch is walked to its end before the next begins: with the
    // edges T→A, T→B and A→C from a trigger T, the way is A, C, B.
    ahead.unshift(...(node.type === 'ROUTER' ? next.slice(0, 1) : next))
  }
  return [...way].filter(({ type }) => type !== 'TRIGGER')
}

/** What a step might have handed on. */
const pastOutputs: Readonly<Record<string, unknown>> = {
  HTTP: { status_code: 200, headers: {}, body: { orders: 1284, returns: 31 }, response_time_ms: 212 },
  AI: { response: '1,284 orders, up 6 %. Returns of the rain jacket doubled.' },
  ROUTER: { branch: 'Refund' },
}

function pastRun(
  graph: FlowGraph,
  startedAt: number,
  { failsAt, error }: FlowSeed['runs'][number],
): StoredRun {
  const way = wayThrough(graph)
  // Is -1 when no failure is given, and also when `failsAt` names no step on the way; the run then
  // counts as a success with all its steps.
  const failing = way.findIndex(({ name }) => name === failsAt)
  // Steps after the failing one never ran. If the third of four fails, `failing` is 2, three steps
  // are kept and the run ends 2,700 ms after its start.
  const steps = failing < 0 ? way : way.slice(0, failing + 1)
  return {
    id: newId(),
    status: failing < 0 ? 'SUCCESS' : 'FAILED',
    started_at: new Date(startedAt).toISOString(),
    finished_at: new Date(startedAt + steps.length * STEP_MS).toISOString(),
    error: error ?? null,
    output: steps.map(({ id, name, type }, place) => ({
      step_name: name,
      node_id: id,
      success: place !== failing,
      output: place === failing ? null : (pastOutputs[type] ?? { status: 'done' }),
      error: place === failing ? error : null,
    })),
    stop: new AbortController(),
  }
}

/** Takes over a new name and graph, and lets a schedule run what is to run by the clock. */
export function changeFlow(
  world: World,
  flow: StoredFlow,
  change: { display_name: string; trigger: FlowGraph; valid: boolean },
): void {
  // Read before Object.assign overwrites them. The old `updated_at` dates the version, so its
  // `created_at` tells when that state was saved, not when it was replaced.
  const { display_name, trigger, updated_at } = flow
  flow.versions.unshift({ display_name, trigger, created_at: updated_at })
  Object.assign(flow, change, { updated_at: isoNow(world) })
  // Has to follow the assignment, because it reads the new graph and name from the flow.
  keepSchedule(world, flow)
}

export function deleteFlow(world: World, flow: StoredFlow): void {
  for (const { stop } of flow.runs) stop.abort()
  flows(world).delete(flow.id)
  // A schedule points to its flow by id only, so it would outlive the flow without this.
  for (const schedule of schedulesOfFlow(world, flow)) schedules(world).delete(schedule.id)
}

const schedulesOfFlow = (world: World, { id }: StoredFlow) =>
  [...schedules(world).values()].filter(({ flow_id }) => flow_id === id)

/** What starts the flow. */
export const triggerOf = ({ trigger }: StoredFlow): FlowTriggerConfig =>
  (trigger as FlowGraph | null)?.nodes.find(({ type }) => type === 'TRIGGER')?.config ?? {}

/**
 * Brings the schedule in line with the trigger: a recurring one with a cron and a project makes or
 * updates it, any other trigger deletes it. If there was none and none is needed, it returns
 * without announcing anything.
 */
function keepSchedule(world: World, flow: StoredFlow): void {
  const { type, schedule } = triggerOf(flow)
  const [known] = schedulesOfFlow(world, flow)
  if (type === 'recurring' && schedule?.cron && schedule.project_id) {
    const id = known?.id ?? newId()
    // The order of the fields matters. `known` overrides the defaults above it, so an existing
    // schedule keeps its `enabled`, `runs` and `carriedOutUntil`, while the name, project, cron
    // and timezone below it always come from the flow.
    schedules(world).set(id, {
      id,
      company_id: flow.company_id,
      created_by: flow.created_by,
      schedule_type: 'flow',
      flow_id: flow.id,
      enabled: true,
      runs: [],
      carriedOutUntil: world.now().getTime(),
      ...known,
      name: flow.display_name,
      project_id: schedule.project_id,
      cron_expression: schedule.cron,
      timezone: schedule.timezone ?? 'UTC',
    })
  } else if (known) schedules(world).delete(known.id)
  else return
  // An updated or deleted schedule is announced under its own id, a new one under the id of the
  // flow.
  const frame = { type: 'run_updated', kind: 'schedule', parent_id: known?.id ?? flow.id }
  world.announce.toCompany(flow.company_id, frame)
}
