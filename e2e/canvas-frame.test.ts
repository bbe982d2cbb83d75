/** Tries every way out of a canvas's frame in a real browser, and beside it in a frame that only has a sandbox. */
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
import { clickedRoads, closedRoads, habits, openRoads, powers } from './kit/canvas-roads'
import { shareCanvas } from './kit/guest-links'
import { PATIENCE_MS } from './kit/patience'
import { PAGES_URL, servePages } from './kit/web-app'

/**
 * The frame runs this text when it arrives as a message. Assigning to `self` makes the helpers
 * global for code evaluated later, and 'ready' comes last so that whoever hears it can rely on
 * them.
 */
const HELPERS = `
  self.make = (tag, properties) => document.body.appendChild(Object.assign(document.createElement(tag), properties))
  make('p', { textContent: 'A canvas' })
  self.ask = (out) => 'fetch("' + out + '", { mode: "no-cors" })'
  self.filling = 'position: fixed; inset: 0; width: 100%; height: 100%'
  self.linkTo = (out) => '<a href="' + out + '" style="' + filling + '">Link</a>'
  parent.postMessage('ready', '*')
`

/**
 * The frame for comparison: it may run scripts and has no further protection. Its document
 * evaluates each message, so `addFrame` works with it as it does with the canvas page.
 */
const SANDBOX_ONLY = `<!doctype html>
<iframe sandbox="allow-scripts" src="/frame"></iframe>`
const FRAME = '<!doctype html><body><script>addEventListener("message", ({ data }) => eval(data))</script>'

/** One more frame like the one that the page has, with code of ours in place of a canvas. */
async function addFrame(page: Page, name: string): Promise<Frame> {
  await page.evaluate(
    ([name, helpers]) =>
      new Promise<void>((done) => {
        // Cloning the element copies its attributes, so the new frame is held by the same
        // restrictions as the page's own.
        const frame = document.querySelector('iframe')!.cloneNode() as HTMLIFrameElement
        frame.name = name
        frame.addEventListener('load', () => frame.contentWindow!.postMessage(helpers, '*'), { once: true })
        // Several frames are added at a time and each one posts 'ready', so the sender is compared
        // before this one counts as done.
        addEventListener('message', ({ source }) => source === frame.contentWindow && done())
        // All in sight: what nobody sees loads nothing.
        const place = document.querySelectorAll('iframe').length
        // Ten frames to a row. With 23 frames present, the next gets left 30% and top 120px. At 9%
        // by 50px they never overlap, so a click meets the intended one.
        const [left, top] = [(place % 10) * 10, Math.floor(place / 10) * 60]
        frame.setAttribute(
          'style',
          `position: fixed; z-index: 9999; left: ${left}%; top: ${top}px; width: 9%; height: 50px; opacity: 1`,
        )
        document.body.append(frame)
      }),
    [name, HELPERS] as const,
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
  // The click has moved the focus into the frame. Taking it back lets the release of the key reach
  // the page.
  await page.evaluate(() => (document.activeElement as HTMLElement).blur())
  await page.keyboard.up(key)
}

/** Where a road leads: a port of its own for connections and packets. */
async function openOutside(onKnock: () => void) {
  // Counts the connection itself, before any request is read, so a bare handshake is already a
  // knock. The UDP socket can use the same number because the two protocols have separate ports.
  const server = createServer((_request, response) => response.end()).on('connection', onKnock)
  await once(server.listen(0, 'localhost'), 'listening')
  const { port } = server.address() as AddressInfo
  const packets = createSocket('udp4', onKnock).bind(port, '127.0.0.1')
  return { port, close: () => (server.close(), server.closeAllConnections(), packets.close()) }
}

/** A hundred frames, on a busy machine too. */
const timeout = 4 * PATIENCE_MS

test('a canvas gets nothing out of its frame, and has no power over the page', { timeout }, async () => {
  const practice = await startPracticeWorkspace()
  const pages = await servePages(practice)
  const bare = createServer(({ url }, response) => {
    response.setHeader('Content-Type', 'text/html').end(url === '/frame' ? FRAME : SANDBOX_ONLY)
  })
  await once(bare.listen(0, 'localhost'), 'listening')
  const folder = await mkdtemp(join(tmpdir(), 'canvas-frame-'))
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
  const tryRoad = async (page: Page, kind: string, [road, take]: [string, unknown]) => {
    const name = `${kind}-${road}`
    const end = await openOutside(() => knocked.add(name))
    ends.push(end)
    const frame = await addFrame(page, name)
    // The road is sent as source text and runs inside the frame, so it can use its argument and
    // the frame's globals but no variables of this test. `void` keeps `evaluate` from waiting for
    // it. The frame's name is in the host name, so even a mere lookup can be traced to its road.
    await frame.evaluate(`void Promise.resolve('http://${name}.localhost:${end.port}').then(${String(take)})`)
  }
  const tryRoads = async (page: Page, kind: string, roads: object) => {
    const left = Object.entries(roads)
    // Six workers take from one list. `shift` happens without a pause in between, so no road is
    // tried twice, and a worker ends when the list is empty.
    const next = async (): Promise<void> => {
      const road = left.shift()
      if (road) await tryRoad(page, kind, road).then(next)
    }
    await Promise.all(Array.from({ length: 6 }, next))
  }

  const canvasPage = await browser.newPage()
  await canvasPage.goto(PAGES_URL + (await shareCanvas(practice)))
  await canvasPage.locator('iframe').contentFrame().getByText('Packing list').waitFor()
  const canvas = await addFrame(canvasPage, 'powers')
  const held: string[] = []
  for (const [name, power] of Object.entries(powers)) {
    // A power counts as held if its code runs through without an error.
    const use = canvas.evaluate(power).then(() => held.push(name))
    await use.catch(() => {}) // refused, as it should be
  }
  expect(held).toEqual([])
  const ordinary = await addFrame(canvasPage, 'ordinary')
  const broken: string[] = []
  // The opposite check: what ordinary canvases do has to keep working, or a frame that blocks
  // everything would pass.
  for (const [name, habit] of Object.entries(habits)) if (!(await ordinary.evaluate(habit))) broken.push(name)
  expect(broken).toEqual([])
  await ordinary.evaluate('void make("input", { type: "checkbox", style: filling })')
  // The checkbox fills the frame, so the click must hit it. Clicks with Shift held must still work
  // inside a canvas.
  await holdKey(canvasPage, 'Shift', () => clickFrame(canvasPage, 'ordinary'))
  await ordinary.waitForSelector('input:checked')
  await canvas.evaluate(() => {
    addEventListener('click', () => {
      getSelection()!.selectAllChildren(document.body)
      document.title = document.execCommand('copy') ? 'Copied' : 'Refused'
    })
  })
  await clickFrame(canvasPage, 'powers')
  // Waits for either outcome first. A click that has not arrived yet would otherwise look the same
  // as a refusal.
  await expect.poll(() => canvas.title()).toMatch(/Copied|Refused/)
  expect(await canvas.title()).toBe('Refused')
  await tryRoads(canvasPage, 'canvas', { ...closedRoads, ...openRoads })

  // Each road leads somewhere when nothing but a sandbox closes it. By then, a canvas's would have got there too.
  const barePage = await browser.newPage()
  await barePage.goto(`http://localhost:${(bare.address() as AddressInfo).port}`)
  await tryRoads(barePage, 'bare', openRoads)
  const clicked = Object.entries(clickedRoads)
  for (const road of clicked) {
    await tryRoad(canvasPage, 'canvas-Alt', road)
    // A browser saves only so much for one page.
    const page = await browser.newPage()
    await page.goto(barePage.url())
    await tryRoad(page, 'bare', road)
    const name = `bare-${road[0]}`
    // Clicks anew on each poll until the road has knocked. This proves that an Alt-click does lead
    // out of a plain sandbox, without which silence from the canvas would say nothing.
    const click = () => holdKey(page, 'Alt', () => clickFrame(page, name)).then(() => knocked.has(name))
    await expect.poll(click, { timeout: PATIENCE_MS }).toBe(true)
    await page.close()
  }
  const otherKeys = ['Control', 'Meta', 'Shift']
  for (const key of otherKeys) await tryRoad(canvasPage, `canvas-${key}`, clicked[0]!)
  // Counted after the comparison pages have closed and before the clicks. The expected one more is
  // the `about:blank` window opened below.
  const pageCount = browser.pages().length
  await canvasPage.bringToFront()
  for (const [road] of clicked) await clickFrame(canvasPage, `canvas-Alt-${road}`, 'middle')
  await holdKey(canvasPage, 'Alt', async () => {
    for (const [road] of clicked) await clickFrame(canvasPage, `canvas-Alt-${road}`)
    await clickFrame(canvasPage, 'canvas-Alt-link-after-its-guard')
  })
  for (const key of otherKeys)
    await holdKey(canvasPage, key, () => clickFrame(canvasPage, `canvas-${key}-${clicked[0]![0]}`))
  // By the time that a window opens which may, any other would have.
  await Promise.all([browser.waitForEvent('page'), canvasPage.evaluate(() => void open('about:blank'))])
  expect(browser.pages()).toHaveLength(pageCount + 1)

  // These are left out of the poll, since waiting for a knock from them would be in vain. They are
  // checked once the log has been read.
  const silent = ['dns-prefetch', 'web-transport'] // only the browser's log tells of them
  const unused = () => Object.keys(openRoads).filter((road) => !knocked.has(`bare-${road}`))
  await expect
    .poll(() => unused().filter((road) => !silent.includes(road)), { timeout: PATIENCE_MS })
    .toEqual([])

  await browser.close()
  const lookedUp = (await readFile(log, 'utf8')).matchAll(/"host":"(?:\w+:\/\/)?([\w-]+)\.localhost/g)
  for (const [, name] of lookedUp) knocked.add(name!)
  expect(unused()).toEqual([])
  // Comes after the names from the log were added, so a canvas fails here even if it caused no
  // more than a name lookup.
  expect([...knocked].filter((name) => name.startsWith('canvas-'))).toEqual([])

  for (const end of ends) end.close()
  bare.close()
  await pages.close()
  await practice.close()
  await rm(folder, { recursive: true })
})
