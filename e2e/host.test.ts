/** The desktop host with the application's own pages in a real Chromium. */
import { expect, it } from 'vitest'

import { sharedDesktop } from './kit/shared-desktop'

const FAULT = 'a fault of the host'
/**
 * The error is thrown from a signal handler, where no caller can catch it, so it reaches the host
 * as an uncaught exception.
 */
const failWhenTold = `process.on('SIGUSR2', () => { throw new Error('${FAULT}') })`
/** What the host allows three times a minute may take longer than that on a busy machine. */
const slowClock = `const { now } = Date; const begun = now(); Date.now = () => begun + (now() - begun) / 10`
/**
 * The module given to --import runs before the host's own code, so the host sees the slowed clock
 * from the start: 60 real seconds pass as 6. Encoding keeps spaces out of the value, since
 * NODE_OPTIONS is split at them.
 */
const NODE_OPTIONS = `--import=data:text/javascript,${encodeURIComponent(`${failWhenTold}; ${slowClock}`)}`

/**
 * One host serves all the tests below, and they build on its state in order; the one that ends it
 * has to stay last.
 */
const desktop = await sharedDesktop({ env: { NODE_OPTIONS } })
const { page } = desktop
await page.getByRole('heading').first().waitFor()

const mainWindow = async () => (await desktop.look()).windows[0]!

it('lives on in the tray when its window closes, and a second launch shows the same page', async () => {
  // The title lives only in the loaded document. Finding it again after the second launch shows
  // that the window was hidden and not loaded anew.
  await page.evaluate(() => (document.title = 'kept'))
  await desktop.act({ do: 'close window', id: (await mainWindow()).id })
  expect(await mainWindow()).toMatchObject({ isVisible: false })
  expect((await desktop.look()).tray?.toolTip).toBe('Orvel')

  expect(await desktop.startAgain()).toBe(0)
  await expect.poll(mainWindow).toMatchObject({ isVisible: true, isFocused: true })
  expect(await page.title()).toBe('kept')
})

it('serves nothing outside the pages’ folder', async () => {
  const found = await page.evaluate(async () => {
    // An escaped slash keeps "..%2f" from being folded away by the browser, as a plain "../" would
    // be, so the host receives the path as written. The last path shows that the 404s are not its
    // answer to everything.
    const answers = ['/foo%2f..%2f..%2fsecret.txt', '/..%2fpackage.json', '/assets/none.js', '/index.html']
    return Promise.all(answers.map(async (path) => (await fetch(path)).status))
  })
  expect(found).toEqual([404, 404, 404, 200])
})

it('gives its bridge to the top frame alone', async () => {
  // The left side is read in the page, the right side in the test's own process: the host must run
  // on the same Node version as the tests.
  expect(await page.evaluate(() => desktopBridge?.versions)).toEqual({
    runtime: process.versions.node,
    engine: expect.stringMatching(/^\d+\./),
    script: expect.stringMatching(/^\d+\./),
  })
  const inFrame = await page.evaluate(async () => {
    const frame = document.createElement('iframe')
    // The frame loads one of the application's own pages, so its origin is no reason for lacking
    // the bridge; only its place below the top is.
    frame.src = '/index.html'
    document.body.append(frame)
    await new Promise((resolve) => frame.addEventListener('load', resolve))
    // This has to be read before the frame is removed, because contentWindow is null afterwards.
    const found = typeof (frame.contentWindow as typeof globalThis & Window).desktopBridge
    frame.remove()
    return found
  })
  expect(inFrame).toBe('undefined')
})

it('keeps its window on its own pages and hands links to the system browser', async () => {
  const url = page.url()
  for (const [href, told] of [
    ['https://outside.example/followed', 'https://outside.example/…'],
    ['mailto:someone@outside.example', 'mailto:…'],
    ['about:blank', 'about:…'],
  ] as const) {
    await page.evaluate((to) => (location.href = to), href)
    // Waiting for each log line keeps one navigation from overtaking the previous one. The log
    // names the scheme and host but shortens the rest to "…".
    await expect.poll(desktop.readLog).toContain(`[warn] [nav] blocked renderer navigation to ${told}`)
  }
  await page.evaluate(() => window.open('https://outside.example/opened'))
  await page.evaluate(() => desktopBridge?.openExternal('https://outside.example/asked'))
  await page.evaluate(() => desktopBridge?.openExternal('file:///etc/passwd'))
  // The list is compared whole, so it also proves what was not handed over: the mailto and about
  // addresses, and the file path asked for through the bridge.
  await expect
    .poll(async () => (await desktop.look()).openedUrls)
    .toEqual(['followed', 'opened', 'asked'].map((path) => `https://outside.example/${path}`))
  expect(page.url()).toBe(url)
  expect((await desktop.look()).windows).toHaveLength(1)
})

it('writes the warnings of its pages to the log, without credentials', async () => {
  const token = 'a1B2'.repeat(10)
  await page.evaluate((secret) => console.warn(JSON.stringify({ workspace_token: secret })), token)
  await expect.poll(() => desktop.readLog()).toContain('[renderer WARN] {"workspace_token":"[redacted]"}')
  expect(desktop.readLog()).not.toContain(token)
})

it('goes on after a fault that nobody handles, also with nobody at the terminal', async () => {
  // Splitting a text at something it contains twice gives three pieces, hence the minus one.
  const faults = () => desktop.readLog().split(`uncaught exception Error: ${FAULT}`).length - 1
  // With the reading end gone, whatever the host writes to stderr fails, and that must not end it
  // either.
  desktop.process.stderr?.destroy()
  // Equal signals that are still pending can merge into one, so each fault must show in the log
  // before the next is sent.
  for (const count of [1, 2, 3]) {
    desktop.process.kill('SIGUSR2')
    await expect.poll(faults).toBe(count)
  }
  expect((await desktop.look()).windows).toHaveLength(1)
})

it('opens a link of the application in the running window', async () => {
  const visited: string[] = []
  // Listening starts before the launch, or a quick navigation could be missed. The link's code
  // arrives as desktop_code, its state unchanged.
  page.on('framenavigated', (frame) => visited.push(frame.url()))
  expect(await desktop.startAgain('orvel://auth?code=C&state=S')).toBe(0)
  await expect
    .poll(() => visited)
    .toContainEqual(expect.stringMatching(/#\/auth\/callback\?desktop_code=C&state=S$/))
})

it('loads a crashed page again, three times a minute', async () => {
  // The heading must appear at the start of every round, so the first three crashes are each
  // followed by a reload; the fourth brings the log line instead. A new connection is made each
  // time because a crashed page object is of no further use.
  for (let crash = 1; crash <= 4; crash++) {
    const context = await desktop.connect()
    const [crashing] = context.pages()
    await crashing!.getByRole('heading').first().waitFor()
    const debug = await context.newCDPSession(crashing!)
    debug.send('Page.crash').catch(() => {}) // nobody is left to answer
    await crashing!.waitForEvent('crash')
  }
  await expect.poll(() => desktop.readLog()).toContain('[renderer] crash loop — not reloading again')
})

it('ends whole from the tray', async () => {
  await desktop.act({ do: 'choose tray item', item: 'Quit' }).catch(() => {}) // it may end before it answers
  expect(await desktop.ended).toBe(0)
})
