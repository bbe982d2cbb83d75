/** Asks an agent for the git state of a session's worktree. */
import { randomUUID } from 'node:crypto'

import { type LocalAgentRecord, writeToAgent } from './agent-record'
import type { GitSessionRef, GitSessionStatus } from './bridge'

export const GIT_STATUS_STDIN_TIMEOUT_MS = 20_000

export interface GitStatusQuery extends GitSessionRef {
  authenticatedCloneUrl?: string
  defaultBranch: string
  allowBaseAheadFallback: boolean
}

/** What the agent answers; none when it can't be asked or stays silent. */
export function askAgentForGitStatus(
  record: LocalAgentRecord,
  query: GitStatusQuery,
): Promise<GitSessionStatus | null> {
  // Ties an answer to its question, so several may be open with one agent at a time.
  const request_id = randomUUID()
  return new Promise((resolve) => {
    // The answer, the time limit and a failed write all end here. Whichever comes first settles
    // the promise and removes the entry, so nothing stays behind in the record.
    const complete = (answer: GitSessionStatus | null) => {
      clearTimeout(timer)
      record.pendingGitStatus.delete(request_id)
      resolve(answer)
    }
    // The null is handed to complete when the time is up.
    const timer = setTimeout(complete, GIT_STATUS_STDIN_TIMEOUT_MS, null)
    // Entered before the question is written, so that even an immediate answer finds it.
    record.pendingGitStatus.set(request_id, complete)
    try {
      writeToAgent(record, {
        type: 'git_status',
        request_id,
        session_id: query.sessionId,
        project_id: query.projectId,
        workspace_id: query.workspaceId,
        authenticated_clone_url: query.authenticatedCloneUrl,
        default_branch: query.defaultBranch,
        allow_base_ahead_fallback: query.allowBaseAheadFallback,
      })
      record.lastActivityAt = Date.now()
    } catch (error) {
      const reason = (error as Error).message
      console.warn(`[agent] git_status stdin write failed workspace=${record.workspaceId}: ${reason}`)
      // Ends at once instead of after 20 seconds. Callers get null and no rejection.
      complete(null)
    }
  })
}
