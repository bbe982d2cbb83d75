/** Pages made for measuring, built as the application is. */
import { mkdtempSync, rmSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'

import { findChromium } from '@host/runtime/chromium/find-chromium'
import { chromium, type Page } from 'playwright-core'
import { build, preview } from 'vite'

/** Builds the page below `bench/pages/` and opens it. */
export async function withBenchPage<Result>(
  name: string,
  measure: (page: Page) => Promise<Result>,
): Promise<Result> {
  // Each run builds into a directory of its own, so runs side by side don't overwrite each other.
  const outDir = mkdtempSync(join(tmpdir(), 'orvel-bench-'))
  // Build and preview share this configuration. The page's name has to be put into the HTML before
  // Vite looks for the scripts it refers to, hence the order `pre`.
  const config = {
    root: 'bench/pages',
    configFile: resolve('vite.config.ts'),
    publicDir: resolve('public'),
    plugins: [
      {
        name: 'page',
        transformIndexHtml: { order: 'pre', handler: (html: string) => html.replace('%PAGE%', name) },
      } as const,
    ],
  }
  await build({
    ...config,
    logLevel: 'error',
    build: { outDir, emptyOutDir: true, chunkSizeWarningLimit: 1e6 },
  })
  // Port 0 lets the system pick a free one, which is read back from the server for the address
  // below.
  const server = await preview({ ...config, logLevel: 'silent', build: { outDir }, preview: { port: 0 } })
  const browser = await chromium.launch({ executablePath: findChromium(process.env) })
  try {
    const page = await browser.newPage({ viewport: { width: 900, height: 900 } })
    await page.goto(`http://localhost:${(server.httpServer.address() as AddressInfo).port}`)
    return await measure(page)
  } finally {
    // The browser goes first so that it holds no connection to the server, and the files go last,
    // when nothing serves them any more.
    await browser.close()
    await server.close()
    rmSync(outDir, { recursive: true, force: true })
  }
}
