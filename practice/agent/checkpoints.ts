/** Notes of the sessions that wait for a person. After a new start, the host wakes the agent for each. */
import { mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

export interface AgentCheckpoint {
  session_id: string
  tool_call_id: string
  kind: 'ask' | 'run_tool'
}

export function createCheckpoints(workspaceRoot: string) {
  const folder = join(workspaceRoot, '.orvel', 'agent-state')
  mkdirSync(folder, { recursive: true })
  const prefix = (sessionId: string) => `${encodeURIComponent(sessionId)}.`

  return {
    save(checkpoint: AgentCheckpoint): void {
      const { session_id, tool_call_id } = checkpoint
      writeFileSync(join(folder, `${prefix(session_id)}${tool_call_id}.json`), JSON.stringify(checkpoint))
    },
    /** Forgets what the session waited for. */
    clear(sessionId: string): void {
      for (const name of readdirSync(folder))
        if (name.startsWith(prefix(sessionId))) rmSync(join(folder, name))
    },
  }
}

export type Checkpoints = ReturnType<typeof createCheckpoints>
