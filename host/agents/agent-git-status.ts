/** Asks an agent for the git state of a session's worktree. */
import { randomUUID } from 'node:crypto'

import type { AgentStdinMessage } from './agent-protocol'
import { type LocalAgentRecord, writeToAgent } from './agent-record'
import type { GitSessionStatus, RequestArgs } from '../bridge'

const GIT_STATUS_STDIN_TIMEOUT_MS = 20_000

/** What the agent answers; none when it can't be asked or stays silent. */
export function askAgentForGitStatus(
  record: LocalAgentRecord,
  query: RequestArgs<'gitSessionStatus'>[0],
): Promise<GitSessionStatus | null> {
  const request_id = randomUUID()
  return new Promise((resolve) => {
    const complete = (answer: GitSessionStatus | null) => {
      clearTimeout(timer)
      record.pendingGitStatus.delete(request_id)
      resolve(answer)
    }
    const refuse = ({ message }: Error) => {
      console.warn(`[agent] git_status stdin write failed workspace=${record.workspaceId}: ${message}`)
      complete(null)
    }
    const timer = setTimeout(complete, GIT_STATUS_STDIN_TIMEOUT_MS, null)
    record.pendingGitStatus.set(request_id, complete)
    const request: AgentStdinMessage = {
      type: 'git_status',
      request_id,
      session_id: query.sessionId,
      project_id: query.projectId,
      workspace_id: query.workspaceId,
      authenticated_clone_url: query.authenticatedCloneUrl,
      default_branch: query.defaultBranch || 'main',
      allow_base_ahead_fallback: query.allowBaseAheadFallback !== false,
    }
    try {
      writeToAgent(record, request, (error) => error && refuse(error))
      record.lastActivityAt = Date.now()
    } catch (error) {
      refuse(error as Error)
    }
  })
}
