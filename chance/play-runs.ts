import { expect } from 'vitest'
import { type Dice, rollDice } from './dice'

export interface Run extends Dice {
  readonly seed: number
  /** Notes what happens. A run that fails shows all of it. */
  log(line: string): void
}

const { ORVEL_CHANCE_RUNS, ORVEL_CHANCE_SEED } = process.env

/**
 * The body of a test that plays one run for each seed: the given ones, or as many as `npm run chance` asks for. What
 * fails says which seed brings it again.
 */
export function playRuns(seeds: readonly number[], play: (run: Run) => Promise<void>): () => Promise<void> {
  const first = Number(ORVEL_CHANCE_SEED ?? 1)
  const wanted = ORVEL_CHANCE_RUNS
    ? Array.from({ length: Number(ORVEL_CHANCE_RUNS) }, (_, place) => first + place)
    : seeds
  return async () => {
    const failures: string[] = []
    for (const seed of wanted) {
      const lines: string[] = []
      try {
        await play({ ...rollDice(seed), seed, log: (line) => lines.push(line) })
      } catch (error) {
        const reason = error instanceof Error ? (error.stack ?? error.message) : String(error)
        failures.push(`Seed ${seed}\n${lines.join('\n')}\n${reason}`)
        if (failures.length === MOST_FAILURES) break
      }
    }
    expect(failures.join('\n\n'), `${failures.length} runs failed`).toBe('')
  }
}

/** A few tell as much as all. */
const MOST_FAILURES = 5
