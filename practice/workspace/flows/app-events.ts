/** What happens in the connected apps of a workspace, and the flows that wait for it. */
import type { FlowTriggerConfig } from '@/core/flow-graph'

import { startRun } from './flow-runs'
import { flows, triggerOf } from './flows'
import type { StoredFlow } from './flows'
import { sampleOf } from './provider-tools'
import { newsOf } from '../seed/flow-apps'
import type { World } from '../world'

export interface AppEvent {
  provider: string
  /** Of the event. */
  name: string
  record: Readonly<Record<string, unknown>>
}

const PAUSE_MS = 10 * 60_000

const isListening = (flow: StoredFlow): boolean =>
  flow.isSubscribed && flow.valid && triggerOf(flow).type === 'integration'

/** A filter holds for what the record tells. Those of a polled tool are what it is asked. */
const fits = ({ filters }: FlowTriggerConfig, { provider, record }: AppEvent): boolean =>
  provider.startsWith('mcp-') ||
  Object.entries(filters ?? {}).every(
    ([name, value]) => !Object.hasOwn(record, name) || record[name] === value,
  )

/** Starts the flows that wait for the event, and says how many they are. */
export function happenInApp(world: World, event: AppEvent): number {
  const started = [...flows(world).values()].filter((flow) => {
    const config = triggerOf(flow)
    const { provider, name } = config.trigger_ref ?? {}
    return isListening(flow) && provider === event.provider && name === event.name && fits(config, event)
  })
  for (const flow of started) startRun(world, flow, event.record)
  return started.length
}

/** For a service that goes on by itself: every flow that listens hears of something now and then. */
export function letAppsGoOn(world: World): void {
  const now = world.now().getTime()
  for (const flow of flows(world).values()) {
    if (flow.nextNewsAt > now || !isListening(flow)) continue
    flow.nextNewsAt = now + PAUSE_MS
    const { trigger_ref, output_schema } = triggerOf(flow)
    const news = newsOf[`${trigger_ref?.provider}.${trigger_ref?.name}`]
    startRun(world, flow, news?.[flow.runs.length % news.length] ?? sampleOf(output_schema))
  }
}
