/** The in-app browser from the pages’ side of the bridge, in the application as users start it. */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import type { BrowserTabState, DesktopBridge } from '@host/bridge'
import { afterAll, beforeAll, expect, it } from 'vitest'

import { startDesktop, type Desktop } from './kit/desktop'
import { startSite, type Site } from './kit/site'

/**
 * The name exists in the application's page, not in this process. The declaration gives types to
 * callbacks that `evaluate` sends there, and reading it anywhere else would throw.
 */
declare const desktopBridge: DesktopBridge

type Browser = DesktopBridge['browser']
/**
 * Methods whose names begin with `on` are dropped: they take callbacks, and a function cannot be
 * passed through `evaluate` as an argument.
 */
type Call = { [Name in keyof Browser as Name extends `on${string}` ? never : Name]: Browser[Name] }

/**
 * The tests share this home folder, and the first one restarts the application on it. Tabs and
 * profiles therefore carry over from one test to the next, and the order of the tests matters.
 */
const home = mkdtempSync(join(tmpdir(), 'orvel-browser-'))
/**
 * Reassigned when the first test restarts the application. Helpers read it at the moment of the
 * call, so they reach the instance that runs now.
 */
let desktop: Desktop
let site: Site
beforeAll(async () => {
  site = await startSite()
  desktop = await startDesktop({ home })
})
// Either variable is still unset if `beforeAll` failed early, hence the optional calls. The folder
// goes last, once the application has stopped writing to it.
afterAll(async () => {
  await desktop?.stop()
  await site?.close()
  rmSync(home, { recursive: true, force: true, maxRetries: 5 })
})

/**
 * `evaluate` takes a single argument, so the name and the arguments travel as one pair and are
 * spread again inside the page.
 */
const call = <Name extends keyof Call>(name: Name, ...args: Parameters<Call[Name]>) =>
  desktop.page.evaluate(
    ([name, args]) => (desktopBridge.browser[name] as (...given: unknown[]) => unknown)(...args),
    [name, args] as const,
  ) as ReturnType<Call[Name]>

/**
 * Throwing on failure narrows the result, so callers get the id and tabs without checking. The
 * tabs are a snapshot from the moment of opening; `tabs` below asks afresh.
 */
async function openProfile() {
  const opened = await call('openProfile', {})
  if (!opened.success) throw new Error(opened.error)
  return { profileId: opened.profile.id, tabs: opened.tabs }
}

const tabs = async (profileId: string): Promise<BrowserTabState[]> => call('listTabs', { profileId })

it('shows a page beside the interface, freezes it under overlays, and keeps its tabs and logins', async () => {
  await call('setViewportBounds', { x: 500, y: 100, width: 600, height: 500 })
  const { profileId, tabs: first } = await openProfile()
  expect(first).toMatchObject([{ title: 'New Tab', isActive: true }])
  const tab = { profileId, tabId: first[0]!.id }
  // The start page settles before the navigation. The `canGoBack: true` expected after a single
  // `navigate` needs it as an entry in the history.
  await expect.poll(() => tabs(profileId)).toMatchObject([{ isLoading: false }])
  await call('navigate', { ...tab, url: `${site.url}/login` })
  await expect
    .poll(() => tabs(profileId))
    .toMatchObject([
      { title: 'Signed in', isLoading: false, favicon: `${site.url}/icon.png`, canGoBack: true },
    ])

  const view = desktop.page.locator('[data-guest-view]')
  await expect.poll(() => view.boundingBox()).toEqual({ x: 500, y: 100, width: 600, height: 500 })
  const frozen = await call('setOverlaySuppressed', { suppressed: true })
  expect(frozen).toMatchObject({
    count: 1,
    freezeDataUrl: expect.stringMatching(/^data:image\/jpeg;base64,/),
  })
  // `count` does not wait, so the view must already be gone from the page when the suppressing
  // call resolves. The JPEG in its answer is what can be shown meanwhile.
  expect(await view.count()).toBe(0)
  await call('setOverlaySuppressed', { suppressed: false })
  await view.waitFor()

  // No tab is named here, and the bookmark is later expected to be titled 'Signed in'. It has to
  // be added before `createTab` makes 'Linked' the active tab.
  await call('addBookmark', { profileId })
  await call('createTab', { profileId, url: `${site.url}/linked` })
  await expect.poll(() => tabs(profileId)).toMatchObject([{}, { title: 'Linked', isActive: true }])
  await desktop.stop()
  // Read after the stop, so that it shows what really outlives the process. No polling is needed,
  // because nothing writes any more.
  expect(readFileSync(join(home, '.config', 'orvel', 'browser-profiles.json'), 'utf8')).toContain('/linked')
  desktop = await startDesktop({ home })

  await call('setViewportBounds', { x: 500, y: 100, width: 600, height: 500 })
  const again = await openProfile()
  expect(again.profileId).toBe(profileId)
  expect(again.tabs.map(({ id }) => id)).toContain(tab.tabId)
  expect(await call('listBookmarks', { profileId })).toMatchObject([{ title: 'Signed in' }])
  // The old `tab` still addresses the right tab because its id survived the restart. The title
  // 'ada' shows that the login made at `/login` did, too.
  await call('navigate', { ...tab, url: `${site.url}/who` })
  await expect.poll(() => tabs(profileId)).toMatchObject([{ title: 'ada' }, { title: 'Linked' }])
})

it('asks the user before a site gets the camera, and opens a page once more in a window', async () => {
  await call('setViewportBounds', { x: 500, y: 100, width: 600, height: 500 })
  const { profileId, tabs: open } = await openProfile()
  const tab = { profileId, tabId: open[0]!.id }
  const { page } = desktop
  for (const [button, title] of [
    ['Deny', 'NotAllowedError'],
    ['Allow', 'live'],
  ] as const) {
    // Each round loads the page again, so it asks again. The second round also proves that a
    // denial is not remembered: otherwise no question would appear to answer with 'Allow'.
    await call('navigate', { ...tab, url: `${site.url}/camera` })
    const question = page.getByRole('alertdialog', { name: 'Allow camera?' })
    await question.getByText(`${new URL(site.url).host} wants to use your camera.`).waitFor()
    await question.getByRole('button', { name: button }).click()
    // The two rounds expect different titles, so one left over from 'Deny' cannot pass for the
    // result of 'Allow'.
    await expect.poll(async () => (await tabs(profileId))[0]?.title).toBe(title)
  }

  await call('navigate', { ...tab, url: `${site.url}/linked` })
  await expect.poll(async () => (await tabs(profileId))[0]?.title).toBe('Linked')
  await call('openTabInWindow', tab)
  // A function, so that each poll looks through the pages again. Until the window exists it gives
  // undefined, which simply fails that attempt.
  const popout = () => desktop.context.pages().find((one) => one !== page)
  await expect.poll(() => popout()?.title()).toBe('Linked')
  await popout()!.locator('[data-guest-view]').waitFor()
})

it('opens a tab with what a form sends there, and asks the site once', async () => {
  await call('setViewportBounds', { x: 500, y: 100, width: 600, height: 500 })
  const { profileId, tabs: open } = await openProfile()
  const tab = { profileId, tabId: open[0]!.id }
  await call('navigate', { ...tab, url: `${site.url}/forms` })
  // The empty object stands for the 'Linked' tab kept from the first test: the array has to match
  // in length, so there must be two tabs here.
  await expect.poll(() => tabs(profileId)).toMatchObject([{ title: 'Forms', isLoading: false }, {}])
  // Emptied in place, because the site goes on adding to this same array.
  site.visits.length = 0
  const sent: string[] = []
  // The named form is sent twice on purpose: each sending has to open a tab of its own, so the
  // list ends with two 'way: named' entries.
  for (const [y, title] of [
    [25, 'file: order.txt, way: blank'],
    [65, 'way: named'],
    [65, 'way: named'],
  ] as const) {
    sent.push(title)
    // Sending a form leaves another tab in front, so the one with the forms has to return before
    // the next click can hit it.
    await call('activateTab', tab)
    await desktop.page.locator('[data-guest-view]').click({ position: { x: 30, y } })
    const opened = async () => (await tabs(profileId)).slice(open.length)
    await expect.poll(async () => (await opened()).map((one) => one.title)).toEqual(sent)
  }
  // Three sendings, three requests. A tab that fetched its page a second time would raise the
  // count.
  expect(site.visits.filter((path) => path === '/sent')).toHaveLength(3)
})

it('lets a site fill its place and open a pop-up, and shows its developer tools in a window', async () => {
  await call('setViewportBounds', { x: 500, y: 100, width: 600, height: 500 })
  const { profileId } = await openProfile()
  const created = await call('createTab', { profileId, url: `${site.url}/windows` })
  if (!created.success) throw new Error(created.error)
  const tab = { profileId, tabId: created.tab.id }
  const { page, context } = desktop
  const view = page.locator('[data-guest-view]')
  await expect
    .poll(async () => (await tabs(profileId)).at(-1))
    .toMatchObject({ title: 'Windows', isLoading: false })
  // A loop rather than `find`, since titles come as promises and a promise counts as true for any
  // page.
  const windowOf = async (title: string) => {
    for (const other of context.pages()) if ((await other.title()) === title) return other
    return undefined
  }

  // Samples the pixel 9 in from the right and bottom edges of the canvas. Pure red (255, 0, 0)
  // gives a difference of 255, above 200, so slightly altered shades still count. Blue after the
  // click means that the site fills its place, and Escape has to bring red back.
  const lowerCorner = () =>
    view.evaluate(({ shadowRoot }) => {
      const canvas = shadowRoot!.querySelector('canvas')!
      const [red = 0, , blue = 0] = canvas
        .getContext('2d')!
        .getImageData(canvas.width - 9, canvas.height - 9, 1, 1).data
      return red - blue > 200 ? 'red' : blue - red > 200 ? 'blue' : 'other'
    })
  await expect.poll(lowerCorner).toBe('red')
  await view.click({ position: { x: 30, y: 65 } })
  await expect.poll(lowerCorner).toBe('blue')
  await page.keyboard.press('Escape')
  await expect.poll(lowerCorner).toBe('red')

  await view.click({ position: { x: 30, y: 25 } })
  await expect.poll(() => windowOf('Signed in')).toBeDefined()

  await call('openDevTools', tab)
  await expect.poll(() => windowOf('DevTools')).toBeDefined()
  const tools = (await windowOf('DevTools'))!
  // Reads the four bytes of each pixel as one number, so the size of the set is the number of
  // different colours. An empty canvas gives 1; more than 100 means that the tools have really
  // been drawn.
  const countColours = () =>
    tools.locator('[data-guest-view]').evaluate(({ shadowRoot }) => {
      const { width, height } = shadowRoot!.querySelector('canvas')!
      const drawn = shadowRoot!.querySelector('canvas')!.getContext('2d')!.getImageData(0, 0, width, height)
      return new Set(new Uint32Array(drawn.data.buffer)).size
    })
  await expect.poll(countColours).toBeGreaterThan(100)
  // Closing the tab has to take its developer tools window along.
  await call('closeTab', tab)
  await expect.poll(() => windowOf('DevTools')).toBeUndefined()

  // There is no page to load where a new tab leads to a file.
  await call('createTab', { profileId, url: `${site.url}/file` })
  await expect.poll(async () => (await tabs(profileId)).at(-1)).toMatchObject({ isLoading: false })
})
