/** Conversations of 5,000 messages, measured by one of 50 in the same page. */
import type { Page } from 'playwright-core'
import { withBenchPage } from './bench-page'
import { medianRatioOf } from './ratio'

const ROUNDS = 9
const LONG = 5000
const SHORT = 50

export const withConversationPage = <Result>(measure: (page: Page) => Promise<Result>): Promise<Result> =>
  withBenchPage('conversation', measure)

export const longConversationOpeningRatio = (): Promise<number> =>
  withConversationPage(async (page) => {
    const open = (count: number) => () => page.evaluate((count) => window.bench.open(count), count)
    await open(SHORT)()
    return medianRatioOf(open(LONG), open(SHORT), ROUNDS)
  })

/** The longest frame while old messages scroll by, in milliseconds. */
export const longestScrollingFrame = (): Promise<number> =>
  withConversationPage(async (page) => {
    await page.evaluate((count) => window.bench.open(count), LONG)
    return Math.max(...(await page.evaluate(() => window.bench.scroll(300, 150))))
  })
