/** What the host keeps of an agent. The record outlives its process, until a new start or a stop. */
import type { ChildProcess } from 'node:child_process'

import type { AgentStdinMessage } from './agent-protocol'
import type { GitSessionStatus, HostAgentStatus } from '../bridge'

export interface LocalAgentRecord {
  readonly workspaceId: string
  readonly process: ChildProcess
  /** Ends the process and all that it started. */
  readonly endProcesses: () => void
  status: HostAgentStatus
  /** When the agent last wrote to standard output, changed its state or was given work. */
  lastActivityAt: number
  /** The user's access token, for the backend calls on the agent's behalf. */
  authToken: string
  heartbeatTimer: NodeJS.Timeout | undefined
  tokenRefreshTimer: NodeJS.Timeout | undefined
  tokenRefreshInFlight: Promise<void> | null
  /** When the last refresh of the credentials began; 0 before the first. */
  lastRefreshAt: number
  /** Why the agent needs new credentials that could not be had yet. */
  unmetRefresh: string | null
  /** The model key that the agent holds; empty when it has none. */
  litellmKey: string
  /** What completes each git status request that the agent has not answered yet. */
  readonly pendingGitStatus: Map<string, (answer: GitSessionStatus | null) => void>
}

/**
 * Whether the pipe takes more at once. Throws when the agent has no input; a pipe that the agent has closed tells
 * `onWritten` alone.
 */
export function writeToAgent(
  { process }: LocalAgentRecord,
  message: AgentStdinMessage,
  onWritten?: (error?: Error | null) => void,
): boolean {
  if (!process.stdin) throw new Error('The agent has no input')
  return process.stdin.write(`${JSON.stringify(message)}\n`, onWritten)
}

/** Whether both tokens are of one person. Tokens that don't tell count as the same person's. */
export function isSameUser(token: string, other: string): boolean {
  return userOf(token) === userOf(other)
}

/** Empty for a token that doesn't tell. */
export function userOf(token: string): string {
  try {
    return String(JSON.parse(Buffer.from(token.split('.')[1] ?? '', 'base64url').toString())?.sub ?? '')
  } catch {
    return ''
  }
}

export function clearAgentTimers(record: LocalAgentRecord): void {
  clearInterval(record.heartbeatTimer)
  clearInterval(record.tokenRefreshTimer)
}
