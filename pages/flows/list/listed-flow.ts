/** What the list of flows says of each, by its record and the workspace's schedules. */
import type { FlowRecord } from '@/core/endpoints/flows'
import type { FlowTriggerConfig } from '@/core/flow-graph'
import { textValue } from '@/core/json-record'
import type { Schedule } from '@/core/records'
import { flowTriggerConfig, normalizeFlowGraph } from '../builder/stored-graph'
import { isTriggerArmed } from '../steps/trigger-kinds'

export interface ListedFlow {
  flow: FlowRecord
  name: string
  trigger: FlowTriggerConfig | undefined
  /** The first that runs it, on or off. */
  schedule: Schedule | undefined
  /** The first that does so now. */
  enabledSchedule: Schedule | undefined
  /** None where schedules start it, and they could not be read. */
  isActive: boolean | undefined
}

export const flowNameOf = ({ version }: FlowRecord): string =>
  textValue(version?.display_name) ?? 'Untitled Flow'

/**
 * Keeps the order of the given list, on which "first" rests below. A schedule of another type is
 * left out even when its flow_id matches.
 */
const flowSchedulesOf = (flowId: string, schedules: readonly Schedule[]): Schedule[] =>
  schedules.filter(({ schedule_type, flow_id }) => schedule_type === 'flow' && flow_id === flowId)

/**
 * Skips disabled schedules: of one that is off and a later one that is on, this gives the later,
 * while the schedule field of ListedFlow holds the earlier.
 */
const enabledFlowSchedule = (flowId: string, schedules: readonly Schedule[]): Schedule | undefined =>
  flowSchedulesOf(flowId, schedules).find(({ enabled }) => enabled)

/**
 * Undefined for the schedules means that they could not be read. The look-ups then work on an
 * empty list, but isTriggerArmed receives undefined instead of false, so that "unknown" is not
 * mistaken for "off".
 */
export function listFlow(flow: FlowRecord, known: readonly Schedule[] | undefined): ListedFlow {
  const schedules = known ?? []
  const trigger = flowTriggerConfig(normalizeFlowGraph(flow.version?.trigger))
  const enabledSchedule = enabledFlowSchedule(flow.id, schedules)
  return {
    flow,
    name: flowNameOf(flow),
    trigger,
    schedule: flowSchedulesOf(flow.id, schedules)[0],
    enabledSchedule,
    isActive: isTriggerArmed({
      cfg: trigger,
      webhookEnabled: flow.webhook_enabled,
      triggerSubscriptionEnabled: flow.trigger_subscription_enabled,
      scheduled: known && enabledSchedule !== undefined,
    }),
  }
}

export type FlowFilter = 'all' | 'active' | 'inactive'

/**
 * A flow whose isActive is undefined appears under "all" only, as it equals neither true nor
 * false. An empty search keeps every name, because each string includes the empty one.
 */
export function filterFlows(
  flows: readonly ListedFlow[],
  { filter, search }: { filter: FlowFilter; search: string },
): ListedFlow[] {
  const words = search.trim().toLowerCase()
  return flows.filter(
    ({ name, isActive }) =>
      (filter === 'all' || isActive === (filter === 'active')) && name.toLowerCase().includes(words),
  )
}
