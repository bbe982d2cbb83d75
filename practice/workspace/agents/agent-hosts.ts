/** Whose computers run a local agent for a workspace: they say so every ten seconds. */
import type { Conversation } from '../talks/conversation-records'
import { worldPart } from '../world'
import type { World } from '../world'

const SILENT_AFTER = 30_000

/** When each host last spoke, by workspace and user. */
const heartbeats = worldPart(() => new Map<string, Map<string, number>>())

export function noteHeartbeat(world: World, companyId: string, userId: string): void {
  const hosts = heartbeats(world).get(companyId) ?? new Map<string, number>()
  heartbeats(world).set(companyId, hosts.set(userId, world.now().getTime()))
}

export function endHeartbeat(world: World, companyId: string, userId: string): void {
  heartbeats(world).get(companyId)?.delete(userId)
}

export const agentHosts = (world: World, companyId: string): string[] =>
  [...(heartbeats(world).get(companyId) ?? [])]
    .filter(([, spokeAt]) => world.now().getTime() - spokeAt < SILENT_AFTER)
    .map(([userId]) => userId)

/** Whether the thread's agent runs on the computer of the person who began the thread. */
export const hasAgentHost = (world: World, { agent_type, company_id, created_by }: Conversation): boolean =>
  agent_type === 'local' && agentHosts(world, company_id).includes(created_by)

/** Has the thread's local agent take up what waits there, or stop what it does there. */
export const tellAgentHost = (
  world: World,
  { company_id, created_by, session_id }: Conversation,
  type: 'agent_ping' | 'agent_stop',
): void => world.announce.toHost(company_id, created_by, { type, session_id })
