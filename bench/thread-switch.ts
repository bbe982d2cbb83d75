import type { Page } from 'playwright-core'
import { addTalk } from '../e2e/kit/agent-thread'
import { startWebApp } from '../e2e/kit/web-app'
import { medianRatioOf } from './ratio'

const ROUNDS = 15
const LENGTH = 60
const TITLES = ['One thread', 'Another thread']

/** Two agent threads, both seen before. Going back shows the first, going forward the second. */
async function openThreads() {
  const app = await startWebApp()
  const page = await app.enter()
  for (const title of TITLES) {
    const { path } = addTalk(
      app.practice.world,
      title,
      LENGTH,
      (n) => `${title}, message ${n}: some words about **what** was done, and \`why\`.`,
    )
    if (title === TITLES[0]) await page.goto(path)
    else
      await page.evaluate((path) => {
        history.pushState({ usr: null, key: 'bench', idx: history.state.idx + 1 }, '', path)
        dispatchEvent(new PopStateEvent('popstate', { state: history.state }))
      }, path)
    await page.getByText(`${title}, message ${LENGTH - 1}:`).waitFor()
  }
  return { app, page }
}

/** Milliseconds until the other thread is in the picture. Functions with names of their own don't reach the page. */
const switchThread = (page: Page): Promise<number> =>
  page.evaluate(async (titles) => {
    const isSecond = document.querySelector('h1')?.textContent === titles[1]
    const next = titles[isSecond ? 0 : 1]!
    const begun = performance.now()
    if (isSecond) history.back()
    else history.forward()
    while (true) {
      const title = document.querySelector('h1')?.textContent
      const message = document.querySelector('[data-chat-scroll] [data-message-id]')?.textContent
      if (title === next && message?.includes(next)) break
      await new Promise(requestAnimationFrame)
    }
    await new Promise((resolve) => setTimeout(resolve))
    return performance.now() - begun
  }, TITLES)

/** The same two pages as mere documents, in a page that does nothing else. */
async function openDocuments(page: Page, bare: Page): Promise<() => Promise<number>> {
  const documents: string[] = []
  for (const _title of TITLES) {
    documents.push(await page.evaluate(() => document.body.innerHTML))
    await switchThread(page)
  }
  const head = await page.evaluate(() =>
    [...document.querySelectorAll('link[rel=stylesheet], style')].map(({ outerHTML }) => outerHTML).join(''),
  )
  await bare.route('**/bare', (route) =>
    route.fulfill({ contentType: 'text/html', body: `<!doctype html><head>${head}</head><body></body>` }),
  )
  await bare.goto('/bare')
  let shown = 0
  return () => {
    shown = 1 - shown
    return bare.evaluate(async (html) => {
      const begun = performance.now()
      document.body.innerHTML = html
      await new Promise(requestAnimationFrame)
      await new Promise((resolve) => setTimeout(resolve))
      return performance.now() - begun
    }, documents[shown]!)
  }
}

/** Going from one known thread to another, by a bare page that swaps two equal documents. */
export async function threadSwitchRatio(): Promise<number> {
  const { app, page } = await openThreads()
  try {
    const swap = await openDocuments(page, await app.newPage())
    return await medianRatioOf(() => switchThread(page), swap, ROUNDS)
  } finally {
    await app.stop()
  }
}

interface HeapSnapshot {
  snapshot: { meta: { node_fields: string[]; node_types: [string[]] } }
  nodes: number[]
}

/**
 * What a page's objects take. The machine code that the engine makes of busy functions is no part of it, nor what the
 * browser writes down for whoever measures: both grow with any work.
 */
async function heldBytes(page: Page): Promise<number> {
  const browser = await page.context().newCDPSession(page)
  const chunks: string[] = []
  browser.on('HeapProfiler.addHeapSnapshotChunk', ({ chunk }) => chunks.push(chunk))
  await browser.send('HeapProfiler.takeHeapSnapshot', { reportProgress: false })
  await browser.detach()
  const { snapshot, nodes }: HeapSnapshot = JSON.parse(chunks.join(''))
  const { node_fields: fields, node_types: types } = snapshot.meta
  const [type, size] = [fields.indexOf('type'), fields.indexOf('self_size')]
  let held = 0
  for (let node = 0; node < nodes.length; node += fields.length)
    if (!['code', 'native'].includes(types[0][nodes[node + type]!]!)) held += nodes[node + size]!
  return held
}

/** What the page holds after 200 switches, by what it held after 20. */
export async function switchMemoryRatio(): Promise<number> {
  const { app, page } = await openThreads()
  try {
    const heldAfter = async (switches: number) => {
      for (let n = 0; n < switches; n++) await switchThread(page)
      return heldBytes(page)
    }
    const early = await heldAfter(20)
    return (await heldAfter(180)) / early
  } finally {
    await app.stop()
  }
}
