import { withBenchPage } from './bench-page'
import { mainThreadMeter } from './main-thread'
import { medianRatioOf } from './ratio'

const ROUNDS = 7

type Answer = Parameters<Window['streamingBench']['prepare']>[0]

const compare = (measured: Answer, yardstick: Answer): Promise<number> =>
  withBenchPage('streaming', async (page) => {
    const timeOf = await mainThreadMeter(page)
    const measure = (answer: Answer) => async () => {
      await page.evaluate((answer) => window.streamingBench.prepare(answer), answer)
      return timeOf(() => page.evaluate(() => window.streamingBench.draw()))
    }
    // The first time loads the highlighter and warms up the engine.
    for (const answer of [measured, yardstick]) await measure(answer)()
    return medianRatioOf(measure(measured), measure(yardstick), ROUNDS)
  })

/** An answer of 50 kB that arrives in 1,000 pieces, by the same drawn whole once. */
export const streamingRatio = (): Promise<number> => compare('arriving', 'whole')
/** The same, by a renderer that is made for it. */
export const streamingReferenceRatio = (): Promise<number> => compare('arriving', 'reference')
