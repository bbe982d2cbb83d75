/** Chance that comes again with its seed. */
export interface Dice {
  /** A whole number from 0 up to, but not including, the given one. */
  below(limit: number): number
  /** Whether something happens that does so in this share of all cases, from 0 to 1. */
  happens(share: number): boolean
  oneOf<Item>(items: readonly Item[]): Item
  /** One of the names, each as often as its weight says against the others. */
  weighted<Name extends string>(weights: Readonly<Record<Name, number>>): Name
}

export function rollDice(seed: number): Dice {
  let state = seed >>> 0
  // A counter whose bits are mixed well enough that neighbouring seeds have nothing in common.
  const share = (): number => {
    state = (state + 0x6d2b79f5) >>> 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
  const below = (limit: number) => Math.floor(share() * limit)
  return {
    below,
    happens: (chance) => share() < chance,
    oneOf: (items) => {
      if (items.length === 0) throw new RangeError('There is nothing to choose from.')
      return items[below(items.length)]!
    },
    weighted: <Name extends string>(weights: Readonly<Record<Name, number>>) => {
      const entries = Object.entries<number>(weights) as [Name, number][]
      let left = share() * entries.reduce((sum, [, weight]) => sum + weight, 0)
      const [name] = entries.find(([, weight]) => (left -= weight) < 0) ?? entries.at(-1)!
      return name
    },
  }
}
