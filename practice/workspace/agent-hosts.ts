/** Whose computers run a local agent for a workspace: they say so every ten seconds. */
import { worldPart } from './world'
import type { World } from './world'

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
