import { findChromium } from '@host/runtime/chromium/find-chromium'
import { chromium, type Page } from 'playwright-core'
import { build, type Rolldown } from 'vite'
import { medianRatioOf } from './ratio'
import type { measures } from './streaming/page'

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

async function compare(measured: keyof typeof measures, yardstick: keyof typeof measures): Promise<number> {
  const browser = await chromium.launch({ executablePath: findChromium(process.env) })
  try {
    const page: Page = await browser.newPage()
    await page.addScriptTag({ content: await pageScript() })
    const measure = (name: keyof typeof measures) => () =>
      page.evaluate((name) => (globalThis as unknown as { measures: typeof measures }).measures[name](), name)
    // The first time loads the highlighter and warms up the engine.
    for (const name of [measured, yardstick]) await measure(name)()
    return await medianRatioOf(measure(measured), measure(yardstick), ROUNDS)
  } finally {
    await browser.close()
  }
}

/** An answer of 50 kB that arrives in 1,000 pieces, by the same drawn whole once. */
export const streamingRatio = (): Promise<number> => compare('arriving', 'whole')
/** The same, by a renderer that is made for it. */
export const streamingReferenceRatio = (): Promise<number> => compare('arriving', 'reference')
