/** What the desktop runtime promises its host, tried on a small application in a real Chromium. */
import { resolve } from 'node:path'

import type { PageTransport } from '@host/runtime/page-transport'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'

import { canOpenDisplay, openDisplay } from './kit/display'
import { launchHost, type RunningHost } from './kit/host'
import { browserOf, processesOf } from './kit/processes'

/**
 * The callbacks given to `evaluate` run inside the page, where the preload script has exposed this
 * global. The declaration only gives them its type.
 */
declare const transport: PageTransport

/**
 * The script path is resolved from the working directory, so the tests must be started from the
 * folder that holds `e2e`. The `tsx` import lets Node run the TypeScript host.
 */
const launch = (env?: Record<string, string>) =>
  launchHost({ script: resolve('e2e/runtime/host.ts'), nodeArgs: ['--import', 'tsx'], env })

/**
 * One host serves the whole file, except for the test with a display of its own. It can be
 * reassigned because the crash test has to connect again.
 */
let host: RunningHost
beforeAll(async () => {
  host = await launch()
})
// Only the page starts afresh here. The host's list of heard events goes on growing across tests.
beforeEach(async () => {
  await host.page.goto('http://sample.localhost/start')
})
// The host is still undefined when its launch has failed.
afterAll(() => host?.stop())

/**
 * The list is asked for through the page's own bridge, so this works only while the page is alive
 * and has `transport`.
 */
const heard = () => host.page.evaluate(() => transport.invoke('heard', [])) as Promise<string[]>

it('carries requests, failures and pushes between the host and the top frame alone', async () => {
  const { page } = host
  const answers = await page.evaluate(async () => {
    // This listener throws on the first push. The second listener on the same channel must still
    // receive that push and the 99 after it.
    transport.on('counted', (count) => {
      if (count === 0) throw new Error('a fault of the page')
    })
    const counted: unknown[] = []
    // The host counts from 0 up to but not including 100, so 99 is the last push to wait for.
    const counting = new Promise((resolve) =>
      transport.on('counted', (count, bytes) => {
        // The first byte repeats the count. Bytes that arrived as another type would be noted as
        // false and fail the comparison.
        counted.push([count, bytes instanceof Uint8Array && bytes[0]])
        if (count === 99) resolve(null)
      }),
    )
    // Sent once both listeners are in place, or the first pushes could go unheard.
    transport.send('count', [100])
    await counting
    const [echo, bytes] = (await transport.invoke('echo', [{ a: 1 }, Uint8Array.of(0, 255)])) as [
      unknown,
      Uint8Array,
    ]
    return {
      echo,
      bytes: [...bytes],
      counted,
      failure: await transport.invoke('fail', []).catch((error: Error) => error.message),
      sender: await transport.invoke('sender', []),
    }
  })
  expect(answers).toEqual({
    echo: { a: 1 },
    bytes: [0, 255],
    counted: Array.from({ length: 100 }, (_, count) => [count, count]),
    failure: 'the very words',
    sender: 'sample://localhost/start',
  })
  // The fault reaches the host as a console message, apart from the answers above, hence the
  // polling.
  await expect.poll(heard).toContainEqual(expect.stringContaining('a fault of the page'))

  // A new hash loads no new document, so the bridge stays, but the address that the host sees as
  // the sender has to follow it.
  await page.evaluate(() => {
    location.hash = '#/elsewhere'
    document.body.innerHTML = '<iframe src="/inner"></iframe>'
  })
  const inner = page.frameLocator('iframe')
  await inner.getByRole('heading').waitFor()
  // `typeof` gives 'undefined' for a missing global, where naming it directly would throw.
  const found = await inner.locator('body').evaluate(() => [typeof transport, Object.keys(globalThis)])
  expect(found[0]).toBe('undefined')
  expect(found[1]).not.toContainEqual(expect.stringContaining('orvel'))
  expect(await page.evaluate(() => transport.invoke('sender', []))).toBe(
    'sample://localhost/start#/elsewhere',
  )
})

it('keeps a page where the host holds it', async () => {
  const { page } = host
  // The host cancels this in `will-navigate`, since the address is not one of its own.
  await page.evaluate(() => {
    location.href = 'http://localhost:9/away'
  })
  await expect.poll(heard).toContain('navigate http://localhost:9/away')
  // This address is the host's own and passes the first check. Its 302 answer leads outside and is
  // stopped in `will-redirect`.
  await page.evaluate(() => {
    location.href = '/redirect'
  })
  await expect.poll(heard).toContain('redirect http://localhost:9/away')
  expect(page.url()).toBe('http://sample.localhost/start')

  // An address of the host's own still loads, so the refusals above do not come from a page that
  // cannot navigate at all.
  await page.evaluate(() => {
    location.href = '/next'
  })
  await page.waitForURL('**/next')
  await expect.poll(heard).toContain('loaded sample://localhost/next')
})

it('asks the host about each new window, and shows none that it refuses', async () => {
  const { page, context } = host
  const follow = async (href: string) => {
    await page.evaluate((to) => {
      document.body.innerHTML = `<a href="${to}" target="_blank">Follow</a>`
    }, href)
    await page.getByRole('link').click()
  }
  await follow('https://example.com/outside')
  await follow('/inside')
  // The second link is awaited first. By then the earlier one is expected in the list too, so it
  // is checked without polling.
  await expect.poll(heard).toContain('open sample://localhost/inside')
  expect(await heard()).toContain('open https://example.com/outside')
  expect((await host.look()).windows).toHaveLength(1)

  // The host allows this one because its address contains 'child', and gives it the same options,
  // preload script included.
  await page.evaluate(() => window.open('/child', '', 'width=300'))
  const findChild = () => context.pages().find((one) => one.url().endsWith('/child'))
  await expect.poll(findChild).toBeDefined()
  const child = findChild()!
  expect(await child.evaluate(() => transport.invoke('sender', []))).toBe('sample://localhost/child')
  expect((await host.look()).windows).toHaveLength(2)
  await child.evaluate(() => window.close())
  // The host's count of windows and the browser's pages are both awaited, so that no child is left
  // over for the next test.
  await expect.poll(async () => (await host.look()).windows.length).toBe(1)
  await expect.poll(() => context.pages().length).toBe(1)
})

it('hides a window whose closing the host refuses, and brings back the same page', async () => {
  const { page } = host
  await page.evaluate(() => {
    document.title = 'kept'
  })
  const [window] = (await host.look()).windows
  await host.act({ do: 'focus window', id: window!.id })
  // The list is never emptied, so its length is kept to compare only what closing and showing the
  // window add.
  const before = (await heard()).length
  // The host's close handler prevents the closing and hides the window, as it is not quitting.
  expect((await host.act({ do: 'close window', id: window!.id })).windows).toMatchObject([
    { isVisible: false },
  ])
  await expect.poll(() => page.evaluate(() => document.visibilityState)).toBe('hidden')
  await host.act({ do: 'focus window', id: window!.id })
  await expect.poll(() => page.evaluate(() => document.visibilityState)).toBe('visible')
  // The served title is '/start'. 'kept' was set by script alone and would be lost if the page had
  // been loaded again.
  expect(await page.title()).toBe('kept')
  await expect.poll(async () => (await heard()).slice(before)).toEqual(['blur', 'focus'])
})

it('serves the menu’s shortcuts, ranges of files and only the permissions that the host grants', async () => {
  const { page } = host
  // The page learns of the shortcuts a moment after it has loaded.
  const heardAfterKey = () => page.keyboard.press('Control+n').then(heard)
  // Each poll presses the keys again, so 'new' may be heard several times.
  await expect.poll(heardAfterKey).toContain('new')
  // Both ends of a byte range count, so 2-4 of '0123456789' is '234'. The host's handler answers
  // with the full text and ignores the header.
  const found = await page.evaluate(async () => ({
    isSecure: isSecureContext,
    range: await fetch('/bytes', { headers: { Range: 'bytes=2-4' } }).then((response) => response.text()),
    permissions: await Promise.all(
      (['notifications', 'camera', 'geolocation'] as PermissionName[]).map(async (name) => {
        const { state } = await navigator.permissions.query({ name })
        return state
      }),
    ),
  }))
  expect(found).toEqual({ isSecure: true, range: '234', permissions: ['granted', 'granted', 'denied'] })
})

it('shares a screen only when the page’s own choice is one of the sources', async () => {
  const share = (choice: string | null) =>
    host.page.evaluate(async (id) => {
      // The host sends its sources while the request for a screen is pending, so the listener has
      // to come first.
      transport.on('sources', (sources) =>
        transport.send('chosen', [id === 'first' ? (sources as string[])[0] : id]),
      )
      // A refusal becomes the error's name, a string, which sets it apart from a stream below.
      const stream = await navigator.mediaDevices
        .getDisplayMedia({ audio: true })
        .catch((error) => error.name)
      return typeof stream === 'string'
        ? stream
        : stream.getTracks().map(({ kind }: MediaStreamTrack) => kind)
    }, choice)
  expect(await share(null)).toBe('NotAllowedError')
  // Reloading drops the first listener. It would answer null again, and the host takes only the
  // first choice it receives.
  await host.page.reload()
  expect(await share('first')).toEqual(['video'])
})

it('hands a second start over to the first', async () => {
  // The second process fails to get the single-instance lock and exits with 0. Its arguments are
  // passed to the first.
  expect(await host.startAgain('sample://localhost/link?a=1')).toBe(0)
  await expect.poll(heard).toContain('started again sample://localhost/link?a=1')
})

it.runIf(canOpenDisplay)('asks the host before a window’s own button closes it', async () => {
  const display = await openDisplay()
  const shown = await launch({ ORVEL_HEADLESS: '', DISPLAY: display.name })
  try {
    const { page } = shown
    await page.getByRole('heading', { name: 'Sample' }).waitFor()
    // Without a listener Playwright would dismiss the dialog by itself.
    page.on('dialog', () => {}) // the runtime answers, not Playwright
    await page.evaluate(() => (location.href = '/next'))
    await page.waitForURL('**/next')
    await page.getByRole('heading', { name: 'Sample' }).waitFor()
    const windows = async () => (await shown.look()).windows
    await expect.poll(windows).toMatchObject([{ isVisible: true }])
    // With `runBeforeUnload` this does not wait for the page to close, so the outcome is polled
    // for.
    await page.close({ runBeforeUnload: true })
    await expect.poll(windows).toMatchObject([{ isVisible: false }])
    // A closed page could not answer, so this also shows that the window was merely hidden.
    expect(await page.evaluate(() => document.title)).toBe('/next')
  } finally {
    await shown.stop()
    display.close()
  }
})

it('tells of a crashed page, which loads again with its bridge', async () => {
  // The session is opened beforehand, since it carries the command that brings the page down.
  const debug = await host.context.newCDPSession(host.page)
  debug.send('Page.crash').catch(() => {}) // nobody is left to answer
  await host.page.waitForEvent('crash')
  // Playwright's object for the crashed page is of no more use. The fresh connection replaces it
  // for the later tests and for `afterAll`.
  const context = await host.connect()
  host = { ...host, context, page: context.pages()[0]! }
  await host.page.getByRole('heading', { name: 'Sample' }).waitFor()
  expect(await heard()).toContain('gone crashed')
})

it.runIf(process.platform === 'linux')('ends with its browser, and leaves nothing running', async () => {
  // This has to be the last test, because the shared host does not outlive its browser.
  process.kill(browserOf(host, 'browser'), 'SIGKILL')
  expect(await host.ended).toBe(1)
  await expect.poll(() => processesOf(host)).toEqual([])
})
