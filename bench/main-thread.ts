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

interface TraceEvent {
  name: string
  pid: number
  tid: number
  args?: { name?: string }
  /** Microseconds by the clock of the thread. */
  tdur?: number
}

/** Milliseconds that the page's processor was at its longest task of that work, whatever else the machine did. */
export async function longestTask(page: Page, work: () => Promise<unknown>): Promise<number> {
  const chromium = page.context().browser()!
  await chromium.startTracing(page, { categories: ['toplevel', 'disabled-by-default-devtools.timeline'] })
  await work()
  const { traceEvents }: { traceEvents: TraceEvent[] } = JSON.parse(String(await chromium.stopTracing()))
  const main = traceEvents.find(({ name, args }) => name === 'thread_name' && args?.name === 'CrRendererMain')
  const tasks = traceEvents.filter(
    ({ name, pid, tid }) => name === 'RunTask' && pid === main?.pid && tid === main.tid,
  )
  if (tasks.length === 0) throw new Error('No task was traced.')
  return Math.max(...tasks.map(({ tdur = 0 }) => tdur)) / 1000
}
