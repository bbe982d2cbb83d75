/**
 * What pages tell all comes by one pipe, and a page may tell without end: titles, requests, messages to its console,
 * events of its own making. So that no other page has to wait, one that goes on and on is slowed down until it tells
 * less.
 */
import type { Session } from '../connection'

const TURN_MS = 250
/** So much a page may tell in each turn, for as long as it likes. */
const EVENTS_PER_TURN = 100
/** So much at once, as a large site does while it loads. */
const MOST_AHEAD = 1000
/** It counts for one more event. */
const LARGE_EVENT = 10_000
const SLOWEST = 64

export function keepPace(session: Session): void {
  let ahead = 0
  let slowness = 1
  let turn: NodeJS.Timeout | undefined
  session.onEvent = (method, length) => {
    // The next picture comes when the last one has been answered.
    if (method === 'Page.screencastFrame') return
    ahead += 1 + length / LARGE_EVENT
    turn ??= setTimeout(endTurn, TURN_MS)
  }
  function endTurn() {
    ahead = Math.min(Math.max(0, ahead - EVENTS_PER_TURN), 2 * MOST_AHEAD)
    const wanted = ahead > MOST_AHEAD ? Math.min(SLOWEST, slowness * 2) : Math.max(1, slowness / 2)
    if (wanted !== slowness) session.tell('Emulation.setCPUThrottlingRate', { rate: wanted })
    slowness = wanted
    turn = ahead > 0 || slowness > 1 ? setTimeout(endTurn, TURN_MS) : undefined
  }
}
