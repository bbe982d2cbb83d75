/** A site as the desktop shows it in its own window, beside the bare pictures that the engine makes of it. */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { resolve } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

import type { Session } from '@host/runtime/chromium/connection'
import type { PageTransport } from '@host/runtime/page-transport'

import { launchHost, type RunningHost } from '../e2e/kit/host'
import { openBarePage } from './bare-chromium'
import { medianRatioOf } from './ratio'

/**
 * Lives in the page alone: the functions that name it are sent there by `page.evaluate`, and
 * nothing may call it in this process.
 */
declare const transport: PageTransport

/** The view in the window of `guest-host.ts`. */
const SIZE = { width: 600, height: 500 }
/**
 * Serves as the rest before a measure and as the pause between two looks. A long pause costs no
 * accuracy, since pictures carry their own times.
 */
const REST_MS = 300
/**
 * The page scrolls for this long, the measure waits for this long and divides by it, so all three
 * have to use the same number.
 */
const SCROLLING_MS = 1000

/** Each key changes its colour, and nothing else moves unless it scrolls. */
const site = `<!doctype html><title>Long</title><body style="font: 15px sans-serif">
${'<p><b>A line</b> with a <a href="/">link</a> and some words</p>'.repeat(3000)}
<script>
let keys = 0
addEventListener('keydown', () => (document.body.style.background = ++keys % 2 ? '#fed' : '#def'))
function scroll(ms) {
  const begun = performance.now()
  requestAnimationFrame(function step() {
    scrollBy(0, 20)
    if (performance.now() - begun < ms) requestAnimationFrame(step)
    else scrollTo(0, 0)
  })
}
</script>`

/** What shows pictures of the site. */
interface Screen {
  press(): Promise<unknown>
  scroll(): Promise<unknown>
  /** The times at which pictures have come since the last look. */
  takePictures(): Promise<number[]> | number[]
}

/** Until a pressed key shows, by the time in which the engine alone makes a picture of it. */
export const guestKeyRatio = (): Promise<number> =>
  withScreens((shown, bare) =>
    medianRatioOf(
      () => timeToPicture(shown),
      () => timeToPicture(bare),
      15,
    ),
  )

/** The time between two pictures of a scrolling site, by that between two which the engine makes. */
export const guestScrollingRatio = (): Promise<number> =>
  withScreens((shown, bare) =>
    medianRatioOf(
      () => timeBetweenPictures(shown),
      () => timeBetweenPictures(bare),
      7,
    ),
  )

/**
 * Counted from the epoch, so that a time taken here can be subtracted from one taken in a page,
 * whose `performance.now()` starts elsewhere.
 */
const now = () => performance.timeOrigin + performance.now()

async function timeToPicture(screen: Screen): Promise<number> {
  await wait(REST_MS)
  // Drops the pictures that came before the key; one of them would otherwise be taken for the
  // answer and give a negative time.
  await screen.takePictures()
  const begun = now()
  await screen.press()
  for (;;) {
    // Takes the earliest picture since the key and its own time, not that of the look: a key at
    // 1000 with a picture at 1016 gives 16, even if it is found at 1300.
    const [first] = await screen.takePictures()
    if (first) return first - begun
    await wait(REST_MS)
  }
}

async function timeBetweenPictures(screen: Screen): Promise<number> {
  await wait(REST_MS)
  await screen.takePictures()
  await screen.scroll()
  // The call that starts the scrolling returns while the frames still run, so the time has to be
  // waited out here.
  await wait(SCROLLING_MS)
  // Fifty pictures in 1000 ms give 20 ms. Without any picture the result is Infinity.
  return SCROLLING_MS / (await screen.takePictures()).length
}

async function withScreens<Result>(measure: (shown: Screen, bare: Screen) => Promise<Result>) {
  const server = createServer((_, response) => response.setHeader('Content-Type', 'text/html').end(site))
  // Port 0 lets the system choose a free one, which `address()` can tell only after this event.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  const host = await launchHost({
    script: resolve('e2e/runtime/guest-host.ts'),
    nodeArgs: ['--import', 'tsx'],
  })
  const bare = await openBarePage(url)
  try {
    return await measure(await openView(host, url), await castPictures(bare.page))
  } finally {
    await host.stop()
    await bare.close()
    // Connections that the two browsers left open would keep the server from closing.
    server.closeAllConnections()
    server.close()
  }
}

/**
 * Loads the site through the host's page, and hooks that page's canvas to learn when pictures are
 * drawn.
 */
async function openView({ page }: RunningHost, url: string): Promise<Screen> {
  await page.getByRole('heading', { name: 'Around' }).waitFor()
  // `page.evaluate` hands over a single argument, hence the pair that is taken apart again in the
  // page.
  const guest = (call: string, given: string) =>
    page.evaluate(([name, value]) => transport.invoke('guest', [name, value]), [call, given] as const)
  await guest('load', url)
  // 'Long' is the title of the site itself, so the state can show it only after the document has
  // got that far.
  while (
    (await page.evaluate(() => transport.invoke('state', []) as Promise<{ title: string }>)).title !== 'Long'
  )
    await wait(50)
  // Each `drawImage` on a 2D canvas first draws as before and then notes the time of the next
  // animation frame. The list is global so that `takePictures` can reach it from a later
  // evaluation.
  await page.evaluate(`{
    globalThis.pictures = []
    const { drawImage } = CanvasRenderingContext2D.prototype
    CanvasRenderingContext2D.prototype.drawImage = function (...given) {
      drawImage.apply(this, given)
      requestAnimationFrame(() => pictures.push(performance.timeOrigin + performance.now()))
    }
  }`)
  // Gives the view the focus, since `press` types into whatever has it.
  await page.mouse.click(500, 300)
  return {
    press: () => page.keyboard.press('a'),
    scroll: () => guest('run', `scroll(${SCROLLING_MS})`),
    // `splice(0)` empties the list as it returns it, so each look gets just what came since the
    // last.
    takePictures: () => page.evaluate<number[]>('pictures.splice(0)'),
  }
}

async function castPictures(page: Session): Promise<Screen> {
  const pictures: number[] = []
  await page.send('Emulation.setDeviceMetricsOverride', { ...SIZE, deviceScaleFactor: 1, mobile: false })
  page.on('Page.screencastFrame', ({ sessionId }) => {
    // Chromium holds back further frames until those it sent are acknowledged; without this the
    // cast would dry up.
    page.tell('Page.screencastFrameAck', { sessionId })
    pictures.push(now())
  })
  // Begins only after the listener is in place, so that the first frame is heard.
  await page.send('Page.startScreencast', { format: 'jpeg', quality: 88 })
  return {
    async press() {
      for (const type of ['keyDown', 'keyUp'] as const)
        await page.send('Input.dispatchKeyEvent', { type, key: 'a', code: 'KeyA', windowsVirtualKeyCode: 65 })
    },
    // The site's script declares a global `scroll` of its own, which stands in for the window's
    // and takes milliseconds.
    scroll: () => page.send('Runtime.evaluate', { expression: `scroll(${SCROLLING_MS})` }),
    takePictures: () => pictures.splice(0),
  }
}
