/*
 * Plays a random day, brings it to rest, and compares the stored messages with the written ones
 * and the old windows with a new one.
 */
import { expect, it } from 'vitest'
import { ConversationDay } from './conversation-day'
import { playRuns } from './play-runs'

it(
  'each message is stored once, and in the end every window shows what a new one shows',
  playRuns([1, 2, 3, 4, 5, 6, 7, 8], async (run) => {
    const day = new ConversationDay(run)
    await day.pass()
    await day.end()
    expect(day.stored.toSorted()).toEqual(day.written.toSorted())
    await day.comeBackEverywhere()
    const fresh = await day.openNewScreen()
    // Again, because windows that come back must not send anything a second time.
    expect(day.stored.toSorted()).toEqual(day.written.toSorted())
    for (const { shown } of day.screens) expect(shown).toEqual(fresh.shown)
    expect(fresh.shown.isAtWork).toBe(false)
    expect(day.shownTwice).toEqual([])
    fresh.kill()
    day.close()
  }),
)
