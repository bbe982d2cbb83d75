const ROUNDS = 15

async function timeOf(work: () => unknown): Promise<number> {
  const begun = performance.now()
  await work()
  return performance.now() - begun
}

/**
 * How long some work takes, measured by other work in the same run. The two take turns, so that what else the
 * machine does meets both alike, and the middle of many rounds counts.
 */
export async function medianRatio(work: () => unknown, yardstick: () => unknown): Promise<number> {
  const ratios: number[] = []
  for (let round = 0; round < ROUNDS; round++) ratios.push((await timeOf(work)) / (await timeOf(yardstick)))
  return ratios.toSorted((a, b) => a - b)[Math.floor(ROUNDS / 2)]!
}
