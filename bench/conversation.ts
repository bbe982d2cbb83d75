/** Conversations of 5,000 messages, measured by one of 50 in the same page. */
import { mkdtempSync, rmSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'

import { findChromium } from '@host/runtime/chromium/find-chromium'
import { chromium, type Page } from 'playwright-core'
import { build, preview } from 'vite'
import { medianRatioOf } from './ratio'

const ROUNDS = 9
const LONG = 5000
const SHORT = 50

export async function withConversationPage<Result>(
  measure: (page: Page) => Promise<Result>,
): Promise<Result> {
  const outDir = mkdtempSync(join(tmpdir(), 'orvel-bench-'))
  const config = { root: 'bench/conversation', configFile: resolve('vite.config.ts') }
  await build({
    ...config,
    logLevel: 'error',
    build: { outDir, emptyOutDir: true, chunkSizeWarningLimit: 1e6 },
  })
  const server = await preview({ ...config, logLevel: 'silent', build: { outDir }, preview: { port: 0 } })
  const browser = await chromium.launch({ executablePath: findChromium(process.env) })
  try {
    const page = await browser.newPage({ viewport: { width: 900, height: 900 } })
    await page.goto(`http://localhost:${(server.httpServer.address() as AddressInfo).port}`)
    await page.waitForFunction(() => 'bench' in window)
    return await measure(page)
  } finally {
    await browser.close()
    await server.close()
    rmSync(outDir, { recursive: true, force: true })
  }
}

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
