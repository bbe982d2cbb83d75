import { mainWindowBridge } from './bridge'

/** Ends the workspaces' agents on this machine. One that does not run is none to end. */
export function stopLocalAgents(workspaceIds: Iterable<string>): void {
  for (const workspaceId of new Set(workspaceIds)) {
    mainWindowBridge()
      ?.agentStop?.(workspaceId)
      .catch((error: unknown) => console.warn('[agent] stop at sign-out failed', workspaceId, error))
  }
}
