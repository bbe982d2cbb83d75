import type { Page } from 'playwright-core'

/**
 * Tells how many milliseconds of processor the page's main thread takes for some work. The clock would tell of the
 * machine, too: a thread that waits for its turn on a busy one has no work.
 */
export async function mainThreadMeter(
  page: Page,
): Promise<(work: () => Promise<unknown>) => Promise<number>> {
  const browser = await page.context().newCDPSession(page)
  await browser.send('Performance.enable')
  const spent = async () => {
    const { metrics } = await browser.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'ThreadTime')!.value * 1000
  }
  return async (work) => {
    const before = await spent()
    await work()
    return (await spent()) - before
  }
}
