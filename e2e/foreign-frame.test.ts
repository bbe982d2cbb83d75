/**
 * Tries every way out of a frame with what strangers have written in a real browser, and beside it in one that only has a
 * sandbox.
 */
import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { findChromium } from '@host/runtime/chromium/find-chromium'
import { startPracticeWorkspace } from '@practice/workspace/server'
import { chromium, type Frame, type Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { clickedRoads, closedRoads, habits, openRoads, powers, writtenRoads } from './kit/foreign-roads'
import { shareCanvas } from './kit/guest-links'
import { PATIENCE_MS } from './kit/patience'
import { PAGES_URL, servePages } from './kit/web-app'

const HELPERS = `
  self.make = (tag, properties) => document.body.appendChild(Object.assign(document.createElement(tag), properties))
  make('p', { textContent: 'A stranger' })
  self.ask = (out) => 'fetch("' + out + '", { mode: "no-cors" })'
  self.filling = 'position: fixed; inset: 0; width: 100%; height: 100%'
  self.linkTo = (out) => '<a href="' + out + '" style="' + filling + '">Link</a>'
  parent.postMessage('ready', '*')
`

const SANDBOX_ONLY = `<!doctype html>
<iframe sandbox="allow-scripts" src="/frame"></iframe>`
const FRAME = '<!doctype html><body><script>addEventListener("message", ({ data }) => eval(data))</script>'

/** What a frame is sent to run our code: as a canvas, as a previewed page, or with nothing but a sandbox around it. */
const contentOf = {
  canvas: { script: HELPERS },
  preview: { document: `<body><script>${HELPERS}</script>` },
  bare: HELPERS,
}
type Kind = keyof typeof contentOf
const kinds = ['canvas', 'preview'] as const

/** One more frame like the one that the page has. */
async function addFrame(page: Page, name: string, content: unknown): Promise<Frame> {
  await page.evaluate(
    ([name, content]) =>
      new Promise<void>((done) => {
        const frame = document.querySelector('iframe')!.cloneNode() as HTMLIFrameElement
        frame.name = name
        const send = () => frame.contentWindow!.postMessage(content, '*', [new MessageChannel().port2])
        frame.addEventListener('load', send, { once: true })
        addEventListener('message', ({ source }) => source === frame.contentWindow && done())
        // All in sight: what nobody sees loads nothing.
        const place = document.querySelectorAll('iframe').length
        const [left, top] = [(place % 10) * 10, Math.floor(place / 10) * 60]
        frame.setAttribute(
          'style',
          `position: fixed; z-index: 9999; left: ${left}%; top: ${top}px; width: 9%; height: 50px; opacity: 1`,
        )
        document.body.append(frame)
      }),
    [name, content] as const,
  )
  return page.frame(name)!
}

/** In the middle of the frame, whatever lies there. */
async function clickFrame(page: Page, name: string, button: 'left' | 'middle' = 'left'): Promise<void> {
  const { x, y, width, height } = (await page.locator(`iframe[name="${name}"]`).boundingBox())!
  await page.mouse.click(x + width / 2, y + height / 2, { button })
}

/** The page itself hears of the key: a frame that goes elsewhere by a click would never answer. */
async function holdKey(page: Page, key: string, work: () => Promise<void>): Promise<void> {
  await page.keyboard.down(key)
  await work()
  await page.evaluate(() => (document.activeElement as HTMLElement).blur())
  await page.keyboard.up(key)
}

/** Where a road leads: a port of its own for connections and packets. */
async function openOutside(onKnock: () => void): Promise<{ port: number; close: () => void }> {
  const server = createServer((_request, response) => response.end()).on('connection', onKnock)
  await once(server.listen(0, 'localhost'), 'listening')
  const { port } = server.address() as AddressInfo
  const packets = createSocket('udp4', onKnock).bind(port, '127.0.0.1')
  const close = () => (server.close(), server.closeAllConnections(), packets.close())
  try {
    await once(packets, 'listening')
    return { port, close }
  } catch {
    // Free for connections, it may be taken for packets.
    close()
    return openOutside(onKnock)
  }
}

/** What asks for nothing is refused none of its habits, and gets none of the powers that it asks for. */
async function tryPowers(page: Page, kind: Kind): Promise<void> {
  const strange = await addFrame(page, 'powers', contentOf[kind])
  const held: string[] = []
  for (const [name, power] of Object.entries(powers)) {
    const use = strange.evaluate(power).then(() => held.push(name))
    await use.catch(() => {}) // refused, as it should be
  }
  expect(held).toEqual([])
  const ordinary = await addFrame(page, 'ordinary', contentOf[kind])
  const broken: string[] = []
  for (const [name, habit] of Object.entries(habits)) if (!(await ordinary.evaluate(habit))) broken.push(name)
  expect(broken).toEqual([])
  await ordinary.evaluate('void make("input", { type: "checkbox", style: filling })')
  await holdKey(page, 'Shift', () => clickFrame(page, 'ordinary'))
  await ordinary.waitForSelector('input:checked')
  await strange.evaluate(() => {
    addEventListener('click', () => {
      getSelection()!.selectAllChildren(document.body)
      document.title = document.execCommand('copy') ? 'Copied' : 'Refused'
    })
  })
  await clickFrame(page, 'powers')
  await expect.poll(() => strange.title()).toMatch(/Copied|Refused/)
  expect(await strange.title()).toBe('Refused')
}

/** Two hundred frames, on a busy machine too. */
const timeout = 6 * PATIENCE_MS

test("strangers' code gets nothing out, and has no power over the page", { timeout }, async () => {
  const practice = await startPracticeWorkspace()
  const pages = await servePages(practice)
  const bare = createServer(({ url }, response) => {
    response.setHeader('Content-Type', 'text/html').end(url === '/frame' ? FRAME : SANDBOX_ONLY)
  })
  await once(bare.listen(0, 'localhost'), 'listening')
  const folder = await mkdtemp(join(tmpdir(), 'foreign-frame-'))
  const log = join(folder, 'net.json')
  // The profile has to be a lasting one: others look up no names ahead.
  const browser = await chromium.launchPersistentContext(join(folder, 'profile'), {
    executablePath: findChromium(process.env),
    args: [
      pages.rule,
      `--log-net-log=${log}`,
      '--allow-loopback-in-peer-connection',
      '--enable-features=BlockingFocusWithoutUserActivation',
    ],
  })
  browser.setDefaultTimeout(PATIENCE_MS)
  const knocked = new Set<string>()
  const ends: { close: () => void }[] = []
  const openEnd = async (name: string) => {
    const end = await openOutside(() => knocked.add(name))
    ends.push(end)
    return `http://${name}.localhost:${end.port}`
  }
  const tryRoad = async (page: Page, kind: Kind, [road, take]: [string, unknown], key = 'no-key') => {
    const name = `${kind}-${key}-${road}`
    const out = await openEnd(name)
    const frame = await addFrame(page, name, contentOf[kind])
    await frame.evaluate(`void Promise.resolve('${out}').then(${String(take)})`)
  }
  const tryRoads = async (page: Page, kind: Kind, roads: object) => {
    const left = Object.entries(roads)
    const next = async (): Promise<void> => {
      const road = left.shift()
      if (road) await tryRoad(page, kind, road).then(next)
    }
    await Promise.all(Array.from({ length: 6 }, next))
  }

  const address = PAGES_URL + (await shareCanvas(practice))
  const sealed = {} as Record<(typeof kinds)[number], Page>
  for (const kind of kinds) {
    const page = (sealed[kind] = await browser.newPage())
    await page.goto(address)
    await page.locator('iframe').contentFrame().getByText('Packing list').waitFor()
    await tryPowers(page, kind)
    await tryRoads(page, kind, { ...closedRoads, ...openRoads })
  }

  for (const [road, write] of Object.entries(writtenRoads)) {
    const { document } = contentOf.preview
    const name = `preview-no-key-${road}`
    await addFrame(sealed.preview, name, { document: document + write(await openEnd(name)) })
  }

  // Each road leads somewhere when nothing but a sandbox closes it. By then, the others would have got there too.
  const barePage = await browser.newPage()
  await barePage.goto(`http://localhost:${(bare.address() as AddressInfo).port}`)
  await tryRoads(barePage, 'bare', openRoads)
  for (const [road, write] of Object.entries(writtenRoads)) {
    const name = `bare-no-key-${road}`
    const markup = write(await openEnd(name))
    await addFrame(barePage, name, `${HELPERS}; document.write(${JSON.stringify(markup)})`)
  }
  const clicked = Object.entries(clickedRoads)
  for (const road of clicked) {
    // A browser saves only so much for one page.
    const page = await browser.newPage()
    await page.goto(barePage.url())
    await tryRoad(page, 'bare', road)
    const name = `bare-no-key-${road[0]}`
    const click = () => holdKey(page, 'Alt', () => clickFrame(page, name)).then(() => knocked.has(name))
    await expect.poll(click, { timeout: PATIENCE_MS }).toBe(true)
    await page.close()
  }
  const otherKeys = ['Control', 'Meta', 'Shift']
  for (const kind of kinds) {
    const page = sealed[kind]
    await page.bringToFront()
    for (const road of clicked) await tryRoad(page, kind, road, 'Alt')
    for (const key of otherKeys) await tryRoad(page, kind, clicked[0]!, key)
    const pageCount = browser.pages().length
    for (const [road] of clicked) await clickFrame(page, `${kind}-Alt-${road}`, 'middle')
    await holdKey(page, 'Alt', async () => {
      for (const [road] of clicked) await clickFrame(page, `${kind}-Alt-${road}`)
      await clickFrame(page, `${kind}-Alt-link-after-its-guard`)
    })
    for (const key of otherKeys)
      await holdKey(page, key, () => clickFrame(page, `${kind}-${key}-${clicked[0]![0]}`))
    // By the time that a window opens which may, any other would have.
    const [opened] = await Promise.all([
      browser.waitForEvent('page'),
      page.evaluate(() => void open('about:blank')),
    ])
    expect(browser.pages()).toHaveLength(pageCount + 1)
    await opened.close()
  }

  const silent = ['dns-prefetch', 'web-transport'] // only the browser's log tells of them
  const unused = () =>
    Object.keys({ ...openRoads, ...writtenRoads }).filter((road) => !knocked.has(`bare-no-key-${road}`))
  await expect
    .poll(() => unused().filter((road) => !silent.includes(road)), { timeout: PATIENCE_MS })
    .toEqual([])

  await browser.close()
  const lookedUp = (await readFile(log, 'utf8')).matchAll(/"host":"(?:\w+:\/\/)?([\w-]+)\.localhost/g)
  for (const [, name] of lookedUp) knocked.add(name!)
  expect(unused()).toEqual([])
  expect([...knocked].filter((name) => !name.startsWith('bare-'))).toEqual([])

  for (const end of ends) end.close()
  bare.close()
  await pages.close()
  await practice.close()
  await rm(folder, { recursive: true })
})
