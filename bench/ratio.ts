const ROUNDS = 15

async function timeOf(work: () => unknown): Promise<number> {
  const begun = performance.now()
  await work()
  return performance.now() - begun
}

/** A program that ends also ends its measure, which would wait for ever. */
export const unlessEnded = <Result>(ended: Promise<unknown>, measured: Promise<Result>): Promise<Result> =>
  Promise.race([
    measured,
    ended.then(() => {
      throw new Error('The program ended while it was measured.')
    }),
  ])

/** How long some work takes, measured by other work in the same run. */
export const medianRatio = (work: () => unknown, yardstick: () => unknown): Promise<number> =>
  medianRatioOf(
    () => timeOf(work),
    () => timeOf(yardstick),
    ROUNDS,
  )

/**
 * The same for times that the two tell themselves. They take turns, so that what else the machine does meets
 * both alike, and the middle of many rounds counts.
 */
export async function medianRatioOf(
  measure: () => Promise<number>,
  yardstick: () => Promise<number>,
  rounds: number,
): Promise<number> {
  const ratios: number[] = []
  for (let round = 0; round < rounds; round++) ratios.push((await measure()) / (await yardstick()))
  return ratios.toSorted((a, b) => a - b)[Math.floor(rounds / 2)]!
}
