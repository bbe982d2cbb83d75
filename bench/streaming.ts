import { findChromium } from '@host/runtime/chromium/find-chromium'
import { chromium, type Page } from 'playwright-core'
import { build, type Rolldown } from 'vite'
import { mainThreadMeter } from './main-thread'
import { medianRatioOf } from './ratio'
import type { streamingBench } from './streaming/page'

const ROUNDS = 7

/** The page with all that it draws with, as one script. */
async function pageScript(): Promise<string> {
  const { output } = (await build({
    configFile: false,
    logLevel: 'silent',
    resolve: { tsconfigPaths: true },
    define: { 'process.env.NODE_ENV': '"production"' },
    build: {
      write: false,
      rolldownOptions: {
        input: 'bench/streaming/page.tsx',
        output: { format: 'iife', codeSplitting: false },
      },
    },
  })) as Rolldown.RolldownOutput
  return output[0].code
}

type Answer = Parameters<typeof streamingBench.prepare>[0]

declare global {
  interface Window {
    streamingBench: typeof streamingBench
  }
}

async function compare(measured: Answer, yardstick: Answer): Promise<number> {
  const browser = await chromium.launch({ executablePath: findChromium(process.env) })
  try {
    const page: Page = await browser.newPage()
    await page.addScriptTag({ content: await pageScript() })
    const timeOf = await mainThreadMeter(page)
    const measure = (answer: Answer) => async () => {
      await page.evaluate((answer) => window.streamingBench.prepare(answer), answer)
      return timeOf(() => page.evaluate(() => window.streamingBench.draw()))
    }
    // The first time loads the highlighter and warms up the engine.
    for (const answer of [measured, yardstick]) await measure(answer)()
    return await medianRatioOf(measure(measured), measure(yardstick), ROUNDS)
  } finally {
    await browser.close()
  }
}

/** An answer of 50 kB that arrives in 1,000 pieces, by the same drawn whole once. */
export const streamingRatio = (): Promise<number> => compare('arriving', 'whole')
/** The same, by a renderer that is made for it. */
export const streamingReferenceRatio = (): Promise<number> => compare('arriving', 'reference')
