/** Conversations of 5,000 messages, measured by one of 50 in the same page. */
import type { Page } from 'playwright-core'
import { withBenchPage } from './bench-page'
import { mainThreadMeter } from './main-thread'
import { medianRatioOf } from './ratio'

const ROUNDS = 9
const LONG = 5000
const SHORT = 50

const withConversationPage = <Result>(measure: (page: Page) => Promise<Result>): Promise<Result> =>
  withBenchPage('conversation', measure)

/**
 * Only `open` is metered: the messages are prepared beforehand, so making 5,000 of them doesn't
 * count as opening them.
 */
async function opener(page: Page) {
  const timeOf = await mainThreadMeter(page)
  const open = async (count: number): Promise<number> => {
    await page.evaluate((count) => window.bench.prepare(count), count)
    return timeOf(() => page.evaluate(() => window.bench.open()))
  }
  return { timeOf, open }
}

export const longConversationOpeningRatio = (): Promise<number> =>
  withConversationPage(async (page) => {
    const { open } = await opener(page)
    // An unmeasured opening, so that work done only the first time doesn't fall on the first
    // round.
    await open(SHORT)
    return medianRatioOf(
      () => open(LONG),
      () => open(SHORT),
      ROUNDS,
    )
  })

/** Of the page's main thread at one frame while old messages scroll by, in milliseconds. */
export const longestScrollingFrame = (): Promise<number> =>
  withConversationPage(async (page) => {
    const { timeOf, open } = await opener(page)
    await open(LONG)
    let longest = 0
    // Each step scrolls by 150, which makes 45,000 in all, and is metered by itself. The result is
    // the maximum and not a median, so a single slow step decides it.
    for (let frame = 0; frame < 300; frame++)
      longest = Math.max(longest, await timeOf(() => page.evaluate(() => window.bench.scroll(150))))
    return longest
  })
