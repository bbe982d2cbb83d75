/*
 * Compares 20 rolls of two dice with equal seeds, and of two with neighbouring seeds, number and
 * name together.
 */
import { expect, it } from 'vitest'
import { rollDice } from './dice'

it('brings the same again with its seed, and something else with the next', () => {
  const rolls = (seed: number) => {
    const dice = rollDice(seed)
    return Array.from({ length: 20 }, () => [dice.below(1000), dice.weighted({ often: 9, seldom: 1 })])
  }
  expect(rolls(7)).toEqual(rolls(7))
  expect(rolls(7)).not.toEqual(rolls(8))
})
