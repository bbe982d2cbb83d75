/** The sessions that the agent works in: each takes up one turn after the other, beside the other sessions. */
import type { Checkpoints } from './checkpoints'
import type { Hands } from './hands'
import type { Service } from './service'
import { carryOutTurn } from './turn'
import type { Turn } from './turn'

interface Surroundings {
  workspace: Service
  model: Service
  workspaceRoot: string
  checkpoints: Checkpoints
  hands: Hands
  log: (line: string) => void
}

export function createSessions({ workspace, model, workspaceRoot, checkpoints, hands, log }: Surroundings) {
  /** What each session does now, and after it what it was woken for meanwhile. */
  const work = new Map<string, Promise<void>>()
  // Holds the controller of each session's latest run. Each run makes a new one, so an earlier
  // stop does not end a later run.
  const stops = new Map<string, AbortController>()

  async function takeTurns(sessionId: string): Promise<void> {
    const stop = new AbortController()
    stops.set(sessionId, stop)
    for (;;) {
      // The service hands out the turns, and null ends the run. If this call fails, the line below
      // is not reached and the checkpoint stays.
      const turn = await workspace<Turn | null>(
        'POST',
        `/agent/sessions/${encodeURIComponent(sessionId)}/turn`,
      )
      checkpoints.clear(sessionId)
      if (!turn) return
      log(`session ${sessionId}: works on turn ${turn.id}`)
      const open = await carryOutTurn(turn, { workspace, model, workspaceRoot, hands }, stop.signal)
      if (open) {
        checkpoints.save({ session_id: sessionId, ...open })
        log(`session ${sessionId}: waits for a person`)
        return
      }
    }
  }

  return {
    wake(sessionId: string): void {
      // A wake during a run is chained after it, so a session has one run at a time. The catch
      // keeps the chain usable: after a failed run, the next wake still starts.
      const turns = (work.get(sessionId) ?? Promise.resolve())
        .then(() => takeTurns(sessionId))
        .catch((failure: Error) => log(`session ${sessionId}: ${failure.message}`))
      work.set(sessionId, turns)
    },
    async stop(sessionId: string): Promise<void> {
      // Aborting comes before the call to the service, so that the running turn reports no further
      // step while the service is being told.
      stops.get(sessionId)?.abort()
      checkpoints.clear(sessionId)
      await workspace('POST', `/agent/sessions/${encodeURIComponent(sessionId)}/stop`)
      log(`session ${sessionId}: stopped`)
    },
  }
}
