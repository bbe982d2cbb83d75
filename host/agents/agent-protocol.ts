/** What passes between the host and a local agent: one JSON object a line, both ways. */
import type { GitSessionStatus } from '../bridge'

export type AgentStdinMessage =
  | { type: 'set_workspace_token'; token: string }
  | { type: 'set_llm_key'; key: string }
  /** Without a type: wakes the session. */
  | { session_id: string }
  | { type: 'stop'; session_id: string }
  | {
      type: 'git_status'
      request_id: string
      session_id: string
      project_id: string
      workspace_id: string
      authenticated_clone_url?: string
      default_branch: string
      allow_base_ahead_fallback: boolean
    }

type AgentStdoutEvent =
  | { type: 'workspace_token_expired' }
  | { type: 'llm_key_expired' }
  | ({ type: 'git_status_result'; request_id: string } & GitSessionStatus)

const EXIT_TEXT_LIMIT = 300
const EVENT_NAME = /"(workspace_token_expired|llm_key_expired|git_status_result)"/

/** None for log text, which shares the agent's output with the events. */
export function parseAgentLine(line: string): Partial<AgentStdoutEvent> | null {
  // Parsing is slow, above all when it fails: an agent that prints a lot of anything else would hold up the host.
  if (!line.startsWith('{') || !EVENT_NAME.test(line)) return null
  try {
    return JSON.parse(line)
  } catch {
    return null
  }
}

/** Quotes the newest telling line of standard error, else its newest line. */
export function agentExitError(code: number, stderrTail: readonly string[]): string {
  const line = stderrTail.findLast((one) => /panicked|error/i.test(one)) ?? stderrTail.at(-1)
  return line ? `Exited with code ${code}: ${line.slice(0, EXIT_TEXT_LIMIT)}` : `Exited with code ${code}`
}
