/** The local agents: one process a workspace, started when the pages ask for it. */
import type { GitSessionRef, GitSessionStatus, OperationResult } from './bridge'
import type { Host } from './host'
import { statusLocalGitSession } from './project-git-session'

export interface LocalAgents {
  stopAllLocalAgents(): void
  requestGitSessionStatus(options: GitStatusQuery): Promise<GitSessionStatus>
}

export interface GitStatusQuery extends GitSessionRef {
  authenticatedCloneUrl?: string
  defaultBranch?: string
  allowBaseAheadFallback?: boolean
}

/**
 * Registers the agents' bridge members as it is called. The handlers start no process and keep
 * nothing, so each answer depends on the arguments alone.
 */
export function createLocalAgents({ bridge }: Host): LocalAgents {
  const unavailable = { success: false, error: 'Local agents are not available in this version.' } as const
  const done: OperationResult = { success: true }
  bridge.trustedHandle('agentStart', () => unavailable)
  // A token of blanks counts as none: `'  '` gets the error, as a missing one does.
  bridge.trustedHandle('agentSetAuthToken', (_, authToken) =>
    authToken?.trim() ? done : { success: false, error: 'authToken is required' },
  )
  // Without a workspace the call means all of them, and having none to stop is a success; a named
  // one is reported as not running.
  bridge.trustedHandle('agentStop', (_, workspaceId) =>
    workspaceId ? { success: false, error: 'Agent not running for this workspace' } : done,
  )
  // Only the question about all workspaces gets a `count`.
  bridge.trustedHandle('agentStatus', (_, workspaceId) =>
    workspaceId ? { running: false } : { running: false, count: 0 },
  )
  bridge.trustedOn('agentPing', (_, workspaceId) =>
    console.warn(`[agent] no agent for workspace ${workspaceId}`),
  )
  bridge.trustedOn('agentStopSession', (_, workspaceId) =>
    console.warn(`[agent] no agent for workspace ${workspaceId}`),
  )
  return { stopAllLocalAgents() {}, requestGitSessionStatus: statusLocalGitSession }
}
