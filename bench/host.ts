/** The desktop host beside the bare Chromium under it. */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

import type { Session } from '@host/runtime/chromium/connection'
import { preview } from 'vite'

import { startPracticeWorkspace } from '@practice/workspace/server'

import { startDesktop } from '../e2e/kit/desktop'
import { launchHost } from '../e2e/kit/host'
import { startWebApp } from '../e2e/kit/web-app'
import { openBarePage } from './bare-chromium'
import { medianRatioOf, unlessEnded } from './ratio'

const script = resolve('build/host.js')

/** In the clock that all processes share. */
const now = () => performance.timeOrigin + performance.now()

/** Until its window first paints, by the time until the same page does in a Chromium that opens it by itself. */
export async function coldStartRatio(): Promise<number> {
  const server = await preview({ logLevel: 'silent', preview: { port: 0, host: '127.0.0.1' } })
  const [url] = server.resolvedUrls!.local
  try {
    return await medianRatioOf(paintOfHost, () => paintOfChromium(url!), 9)
  } finally {
    await server.close()
  }
}

/** Until the lists of somebody who has signed in before show, by the time until a bare Chromium paints a page. */
export async function storedAccountRatio(): Promise<number> {
  const practice = await startPracticeWorkspace({ agentPace: 0 })
  const home = mkdtempSync(join(tmpdir(), 'orvel-bench-'))
  const server = await preview({ logLevel: 'silent', preview: { port: 0, host: '127.0.0.1' } })
  const [url] = server.resolvedUrls!.local
  const startOfApplication = async () => {
    const begun = now()
    const desktop = await startDesktop({ home, practice })
    await desktop.page.getByTitle('Storefront').waitFor()
    const shown = now()
    await desktop.stop()
    return shown - begun
  }
  try {
    const web = await startWebApp(practice)
    const [stored] = (await (await web.enter()).context().storageState()).origins
    await web.stop()
    const first = await startDesktop({ home, practice })
    await first.page.evaluate((items) => {
      for (const { name, value } of items) localStorage.setItem(name, value)
    }, stored!.localStorage)
    await first.stop()
    return await medianRatioOf(startOfApplication, () => paintOfChromium(url!), 9)
  } finally {
    await server.close()
    await practice.close()
    rmSync(home, { recursive: true, force: true, maxRetries: 5 })
  }
}

async function paintOfHost(): Promise<number> {
  const begun = now()
  const host = await launchHost({ script })
  const paint = firstPaint((expression) => host.page.evaluate(expression))
  const painted = await unlessEnded(host.ended, paint)
  await host.stop()
  return painted - begun
}

async function paintOfChromium(url: string): Promise<number> {
  const begun = now()
  const bare = await openBarePage(url)
  const paint = firstPaint((expression) => evaluate(bare.page, expression))
  const painted = await unlessEnded(bare.ended, paint)
  await bare.close()
  return painted - begun
}

/** Asks until there is an answer: the page may only be loading yet. */
async function firstPaint(ask: (expression: string) => Promise<unknown>): Promise<number> {
  const read = `performance.timeOrigin + performance.getEntriesByName('first-paint')[0]?.startTime`
  for (;;) {
    const painted = await ask(read).catch(() => null)
    if (typeof painted === 'number' && painted > 0) return painted
    await wait(20)
  }
}

async function evaluate(page: Session, expression: string): Promise<unknown> {
  return (await page.send('Runtime.evaluate', { expression, returnByValue: true })).result.value
}

const ASKED = 500

/** A request of the bridge and its answer, by an evaluation over the debugging protocol and its answer. */
export async function bridgeRequestRatio(): Promise<number> {
  const host = await launchHost({ script })
  const bare = await openBarePage('about:blank')
  const requests = () =>
    host.page.evaluate(async (count) => {
      const begun = performance.now()
      for (let asked = 0; asked < count; asked++) await desktopBridge!.takeDeepLink()
      return performance.now() - begun
    }, ASKED)
  const evaluations = async () => {
    const begun = performance.now()
    for (let asked = 0; asked < ASKED; asked++) await evaluate(bare.page, '0')
    return performance.now() - begun
  }
  try {
    return await medianRatioOf(requests, evaluations, 15)
  } finally {
    await host.stop()
    await bare.close()
  }
}
