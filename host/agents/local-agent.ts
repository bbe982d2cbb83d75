/** The local agents: one process a workspace, started when the pages ask for it. */
import { spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'

import { createAgentApi } from './agent-api'
import { claimCheckpointSessions } from './agent-checkpoints'
import { createAgentCredentials } from './agent-credentials'
import {
  type AgentCredentials,
  agentStateDir,
  getAgentBinaryPath,
  localAgentEnvironment,
} from './agent-environment'
import { askAgentForGitStatus } from './agent-git-status'
import { listenToAgent } from './agent-process'
import { type AgentStdinMessage, parseAgentLine } from './agent-protocol'
import { clearAgentTimers, isSameUser, type LocalAgentRecord, userOf, writeToAgent } from './agent-record'
import type { GitSessionStatus, HostAgentStatus, OperationResult, RequestArgs } from '../bridge'
import type { Host } from '../host'
import { guardProcessGroup } from '../process-group'
import { statusLocalGitSession } from '../projects/project-git-session'

/**
 * Each beat also retries a credentials refresh that has not been met yet.
 */
const AGENT_HEARTBEAT_INTERVAL_MS = 10_000
const AGENT_TOKEN_REFRESH_INTERVAL_MS = 600_000
/**
 * An agent must be silent for longer than this, and sweeps are 10 s apart, so a quiet one ends
 * about 30 to 40 s after its last activity. The same limit tells a sleep of the machine from a
 * late sweep.
 */
const IDLE_AGENT_SHUTDOWN_MS = 30_000
const IDLE_SWEEP_INTERVAL_MS = 10_000
const CHECKPOINT_PING_DELAY_MS = 250

export interface LocalAgents {
  stopAllLocalAgents(): void
  requestGitSessionStatus(query: RequestArgs<'gitSessionStatus'>[0]): Promise<GitSessionStatus>
}

/**
 * Registers the bridge handlers and starts the sweep at once, with all state in this closure. A
 * second call would therefore keep a second, separate set of agents. `spawnAgent` lets a caller
 * put another function in place of Node's spawn.
 */
export function createLocalAgents(host: Host, spawnAgent = spawn): LocalAgents {
  const { bridge, runtime } = host
  /** The agent of each workspace, running or ended. */
  const workspaceAgents = new Map<string, LocalAgentRecord>()
  /** The workspace that last asked for its agent, whether it got one or not. */
  let activeWorkspaceId: string | null = null
  /** The access token that last asked for a workspace's agent; none once the agent was stopped. */
  const askedWith = new Map<string, string>()

  // Compares the records themselves, not their ids: once a workspace has a new record, late events
  // of the old process no longer pass.
  const isCurrent = (record: LocalAgentRecord) => workspaceAgents.get(record.workspaceId) === record
  const api = createAgentApi(host)
  const { sendWorkspaceTokenToAgent, sendLlmKeyToAgent, refreshAgentCredentials } = createAgentCredentials(
    api,
    isCurrent,
  )

  /** Runs without a pause from the look-up to the new record, so a workspace never gets two processes. */
  function startLocalAgent(
    workspaceId: string,
    authToken: string,
    credentials: AgentCredentials,
    account: string | undefined,
  ): OperationResult {
    // A stop, or another account in the same workspace, may have come while the credentials were fetched.
    const latest = askedWith.get(workspaceId)
    // Compared by user and not as strings. If B asks for the workspace while A's credentials are
    // still being fetched, the map holds B's token and A's start ends here.
    if (latest === undefined || !isSameUser(latest, authToken))
      return { success: false, error: 'The agent was stopped before it had started' }
    // The record of an ended process stays in the map with `running: false`. It counts as none
    // here and is overwritten below.
    const before = workspaceAgents.get(workspaceId)
    const running = before?.status.running ? before : undefined
    // The same user keeps the process and only hands it the newly fetched credentials. Renewing
    // the activity time keeps the next sweep from ending an agent that was just asked for.
    if (running && isSameUser(running.authToken, authToken)) {
      Object.assign(running, { lastActivityAt: Date.now(), authToken })
      sendWorkspaceTokenToAgent(running, credentials.workspaceToken)
      sendLlmKeyToAgent(running, credentials.litellmKey)
      return { success: true }
    }
    // An agent started now would outlive the application.
    if (host.isQuitting) return { success: false, error: 'Orvel is quitting' }

    const binary = getAgentBinaryPath(runtime.facts)
    // Checked before the agent of another account is removed, so a missing binary leaves that one
    // running. Node reports a failed spawn by an event, which would come too late for this answer.
    if (!existsSync(binary)) {
      const error = `Local agent binary missing at ${binary}`
      console.error(`[agent] ${error}`)
      return { success: false, error }
    }
    // What works for one account gets no credentials of another.
    if (running) remove(running)
    // The same mark goes into the environment of the process and to the guard of its group, so the
    // two must stay equal.
    const mark = randomUUID()
    // Hides Node's global `process` for the rest of this function.
    const process = spawnAgent(binary, [], {
      env: { ...localAgentEnvironment(host, workspaceId, credentials, account), ORVEL_PROCESS_GROUP: mark },
      stdio: 'pipe',
      windowsHide: true,
      // A group of its own, so that it can be ended as one. On Windows this would open a console.
      detached: runtime.facts.platform !== 'win32',
    })
    const record: LocalAgentRecord = {
      workspaceId,
      process,
      endProcesses: guardProcessGroup(process, mark),
      status: { running: true },
      lastActivityAt: Date.now(),
      authToken,
      heartbeatTimer: undefined,
      tokenRefreshTimer: undefined,
      tokenRefreshInFlight: null,
      lastRefreshAt: 0,
      unmetRefresh: null,
      litellmKey: credentials.litellmKey,
      pendingGitStatus: new Map(),
    }
    // Must come before `follow`: the callbacks and the delayed ping take a record that is not in
    // the map for a replaced one and ignore it.
    workspaceAgents.set(workspaceId, record)
    follow(record)
    return { success: true }
  }

  // Ties the process to its record: output renews the activity time, lines go to `receive` and the
  // end goes to `ended`. It also starts the two timers that `withdraw` clears.
  function follow(record: LocalAgentRecord): void {
    const { workspaceId } = record
    listenToAgent(workspaceId, record.process, {
      onOutput: () => (record.lastActivityAt = Date.now()),
      onLine: (line) => receive(record, line),
      onEnd: (error) => ended(record, error),
    })
    // Reads the token from the record at each beat, so one that `agentSetAuthToken` has replaced
    // is used from the next beat on.
    const heartbeat = () => {
      void api.postAgentHeartbeat(record.authToken, workspaceId)
      if (record.unmetRefresh) void refreshAgentCredentials(record, record.unmetRefresh)
    }
    // The interval fires only after its first 10 s, so the first beat is sent by hand.
    heartbeat()
    record.heartbeatTimer = setInterval(heartbeat, AGENT_HEARTBEAT_INTERVAL_MS)
    record.tokenRefreshTimer = setInterval(
      () => void refreshAgentCredentials(record, 'scheduled'),
      AGENT_TOKEN_REFRESH_INTERVAL_MS,
    )
    // This timer is not kept on the record and nobody clears it. The check at the start of
    // `pingCheckpointSessions` makes it harmless once the agent has been removed.
    setTimeout(pingCheckpointSessions, CHECKPOINT_PING_DELAY_MS, record)
  }

  /** Reacts to a line of the agent's standard output. */
  function receive(record: LocalAgentRecord, line: string): void {
    const event = parseAgentLine(line)
    // The reason tells the refresh which credential the agent has found expired; the timer passes
    // 'scheduled' instead.
    if (event?.type === 'workspace_token_expired') void refreshAgentCredentials(record, 'rejected')
    if (event?.type === 'llm_key_expired') void refreshAgentCredentials(record, 'llm-rejected')
    // The callbacks wait under the id of their request. A result whose id has no callback is
    // dropped.
    if (event?.type === 'git_status_result')
      record.pendingGitStatus.get(event.request_id ?? '')?.(event as GitSessionStatus)
  }

  /** A process that was stopped or replaced meanwhile changes nothing by its end. */
  function ended(record: LocalAgentRecord, error?: string): void {
    // The second condition makes a repeated report of the same end do nothing, so the pages hear
    // of it once.
    if (!isCurrent(record) || !record.status.running) return
    withdraw(record)
    // The record stays in the map with its error, so a later `agentStatus` can still tell why the
    // agent ended.
    updateAgentStatus(record.workspaceId, { running: false, ...(error && { error }) })
  }

  // Shared by an end that came by itself and by a removal; the map is left to the caller. The
  // timers go first, or the next beat would announce the agent again after its heartbeat was
  // deleted.
  function withdraw(record: LocalAgentRecord): void {
    clearAgentTimers(record)
    record.endProcesses()
    void api.deleteAgentHeartbeat(record.authToken, record.workspaceId)
  }

  // Pushes even if there is no record, which is the case after a removal and for "*".
  function updateAgentStatus(workspaceId: string, status: HostAgentStatus): void {
    const record = workspaceAgents.get(workspaceId)
    if (record) Object.assign(record, { status, lastActivityAt: Date.now() })
    bridge.pushToAll('onAgentStatus', { workspaceId, ...status })
  }

  /** Doesn't wait for the end of the process. */
  function remove(record: LocalAgentRecord): void {
    // Taken out first, so that the end of the process, which comes later, finds its record no
    // longer current and pushes no second status.
    workspaceAgents.delete(record.workspaceId)
    withdraw(record)
    // On Windows, what an agent has started is found only while the agent itself is there.
    if (runtime.facts.platform !== 'win32') record.process.kill()
  }

  function stopLocalAgent(workspaceId: string): OperationResult {
    // Done even if there is no record yet: a start that still waits for its credentials then finds
    // no token and gives up. The stop itself answers with a failure in that case.
    askedWith.delete(workspaceId)
    const record = workspaceAgents.get(workspaceId)
    if (!record) return { success: false, error: 'Agent not running for this workspace' }
    remove(record)
    updateAgentStatus(workspaceId, { running: false })
    return { success: true }
  }

  // For an ended agent this includes the error it ended with. A workspace without a record is
  // simply not running.
  const getLocalAgentStatus = (workspaceId: string): HostAgentStatus =>
    workspaceAgents.get(workspaceId)?.status ?? { running: false }

  function stopAllLocalAgents(): void {
    askedWith.clear()
    // Each removal deletes from the map during the loop. A Map allows this and still visits the
    // entries that are left.
    for (const record of workspaceAgents.values()) remove(record)
    updateAgentStatus('*', { running: false })
  }

  let lastSweepAt = Date.now()
  // Ends agents that nobody uses. An agent silent for 25 s stays and one silent for 35 s goes,
  // unless its workspace was the last to ask for an agent.
  function sweepIdleAgents(): void {
    const now = Date.now()
    // After a sleep of the machine, its agents need a moment to go on.
    const hasSlept = now - lastSweepAt > IDLE_AGENT_SHUTDOWN_MS
    // Sweeps normally lie 10 s apart. After a gap of 10 minutes every activity time is set to now,
    // so no agent counts as idle in this round.
    lastSweepAt = now
    for (const record of workspaceAgents.values()) {
      if (hasSlept) record.lastActivityAt = now
      const { workspaceId, status, lastActivityAt } = record
      const isIdle = status.running && now - lastActivityAt > IDLE_AGENT_SHUTDOWN_MS
      // Ended agents are passed over too, which keeps their records and errors for `agentStatus`.
      if (!isIdle || workspaceId === activeWorkspaceId) continue
      console.log(`[agent] stopping idle agent for workspace ${workspaceId}`)
      stopLocalAgent(workspaceId)
    }
  }

  /** Whether the line was handed to the agent's input. */
  function tellSession(sender: string, workspaceId: string, sessionId: string, message: AgentStdinMessage) {
    const record = workspaceAgents.get(workspaceId)
    const about = `workspace=${workspaceId} session=${sessionId}`
    // Covers both a workspace without a record and a process without an input.
    if (!record?.process.stdin) {
      console.warn(`[agent] ${sender}: no agent for workspace ${workspaceId} (session=${sessionId})`)
      return false
    }
    try {
      // `accepted` is only logged; the answer is true whatever it says, as long as the write does
      // not throw.
      const accepted = writeToAgent(record, message)
      console.log(`[agent] ${sender}: wrote to stdin ${about} accepted=${accepted}`)
    } catch (error) {
      console.warn(`[agent] ${sender}: stdin.write threw ${about} err=${(error as Error).message}`)
      return false
    }
    // Talking to an agent counts as activity, but a write that failed does not put off the idle
    // stop.
    record.lastActivityAt = Date.now()
    return true
  }

  // A ping is a message without a type; only the session id is sent.
  const sendPingToAgent = (workspaceId: string, sessionId: string): boolean =>
    tellSession('sendPingToAgent', workspaceId, sessionId, { session_id: sessionId })

  const sendStopToAgent = (workspaceId: string, sessionId: string): boolean =>
    tellSession('sendStopToAgent', workspaceId, sessionId, { type: 'stop', session_id: sessionId })

  /** A new agent goes on with what the last one of its user left in the middle. */
  function pingCheckpointSessions(record: LocalAgentRecord): void {
    // Checked before the sessions are claimed, so an agent that was removed or replaced within the
    // 250 ms claims none.
    if (!isCurrent(record)) return
    const { workspaceId, authToken } = record
    const sessionIds = claimCheckpointSessions(agentStateDir(runtime.facts, workspaceId), userOf(authToken))
    if (sessionIds.length === 0) return
    console.log(`[agent] re-pinging ${sessionIds.length} checkpoint session(s) for workspace ${workspaceId}`)
    for (const sessionId of sessionIds) sendPingToAgent(workspaceId, sessionId)
  }

  bridge.trustedHandle('agentStart', async (_, { workspaceId, authToken, account, workspaceRpcAddr }) => {
    console.log(`[agent] start workspace=${workspaceId} rpc=${workspaceRpcAddr ?? 'default'}`)
    activeWorkspaceId = workspaceId
    // Stored before the wait below, because `startLocalAgent` compares against it afterwards to
    // notice a stop or another account.
    askedWith.set(workspaceId, authToken)
    try {
      const credentials = await api.fetchAgentConfig(authToken, workspaceId)
      // Runs inside the try, so a spawn that throws is also answered as a failed result instead of
      // a rejected request.
      return startLocalAgent(workspaceId, authToken, credentials, account)
    } catch (error) {
      console.error('[agent] start failed:', error)
      return { success: false, error: (error as Error).message }
    }
  })
  bridge.trustedHandle('agentSetAuthToken', (_, authToken): OperationResult => {
    if (typeof authToken !== 'string' || !authToken.trim())
      return { success: false, error: 'authToken is required' }
    // Agents of other users keep their tokens, and no match is still a success. Nothing is sent to
    // the processes here.
    for (const record of workspaceAgents.values())
      if (isSameUser(record.authToken, authToken)) record.authToken = authToken
    return { success: true }
  })
  bridge.trustedHandle('agentStop', (_, workspaceId): OperationResult => {
    console.log(`[agent] stop workspace=${workspaceId ?? 'all'}`)
    // Without a workspace id, all agents are stopped.
    if (workspaceId) return stopLocalAgent(workspaceId)
    stopAllLocalAgents()
    return { success: true }
  })
  bridge.trustedHandle('agentStatus', (_, workspaceId) => {
    if (workspaceId) return getLocalAgentStatus(workspaceId)
    // Ended records are left out: two running agents and one ended give a count of 2.
    const count = [...workspaceAgents.values()].filter(({ status }) => status.running).length
    return { running: count > 0, count }
  })
  bridge.trustedOn('agentPing', (_, workspaceId, sessionId) => {
    console.log(`[agent] ping workspace=${workspaceId} session=${sessionId}`)
    sendPingToAgent(workspaceId, sessionId)
  })
  bridge.trustedOn('agentStopSession', (_, workspaceId, sessionId) => {
    console.log(`[agent] stop session workspace=${workspaceId} session=${sessionId}`)
    sendStopToAgent(workspaceId, sessionId)
  })
  setInterval(sweepIdleAgents, IDLE_SWEEP_INTERVAL_MS)

  return {
    stopAllLocalAgents,
    async requestGitSessionStatus(query) {
      const record = workspaceAgents.get(query.workspaceId)
      // No running agent or an empty answer leads to the local git look-up. An answer with
      // `success: false` is still an answer and is returned as it is.
      const answer = record?.status.running && (await askAgentForGitStatus(record, query))
      return answer || statusLocalGitSession(query)
    },
  }
}
