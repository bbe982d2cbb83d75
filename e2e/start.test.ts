/*
 * Checks what a visitor meets around the sign-in: the stored appearance ahead of the first paint,
 * the refusal of inline scripts, the list of licences, the redirects through the login and the
 * return of an OAuth flow. Each test takes a new page from one shared app and goes straight to a
 * path. Where a test needs prepared storage or a delayed script, it sets this up before goto, as
 * init scripts and routes only affect what loads after them.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { signIn } from './kit/sign-in'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()

/**
 * Cuts the origin off and leaves path, query and hash, still encoded as in the address bar.
 */
const pathOf = (page: Page) => page.url().slice(new URL(page.url()).origin.length)

it('shows the stored appearance before any script of the interface has run', async () => {
  const page = await app.newPage()
  await page.addInitScript(() => {
    localStorage.setItem('theme', 'dark')
    localStorage.setItem('orvel-color-theme', 'fjord-chic')
  })
  // With the bundles refused, only a script from elsewhere can have set the attributes. The stored
  // "fjord-chic" is expected to come out as "nordic-clarity", and the spacing is there although
  // none was stored.
  await page.route('**/assets/*.js', (route) => route.abort())
  await page.goto('/login')
  const root = page.locator('html.dark[data-color-theme="nordic-clarity"][data-spacing="cozy"]')
  expect(await root.count()).toBe(1)
})

it('paints nothing before the stored appearance is applied', async () => {
  const page = await app.newPage()
  // The delay makes a wrong order visible: a page that did not wait for this script would paint
  // well before its answer ends.
  await page.route('**/theme-init.js', async (route) => {
    await wait(300)
    await route.continue()
  })
  await page.goto('/login')
  const [applied, painted] = await page.evaluate(async () => {
    const firstPaint = new Promise<number>((resolve) => {
      new PerformanceObserver((list) => resolve(list.getEntries()[0]!.startTime)).observe({
        type: 'paint',
        buffered: true,
      })
    })
    // Both times count from the start of the same navigation, so they can be compared directly.
    const script = performance.getEntriesByName(
      `${location.origin}/theme-init.js`,
    )[0] as PerformanceResourceTiming
    return [script.responseEnd, await firstPaint] as const
  })
  expect(painted).toBeGreaterThan(applied)
})

it('runs no inline script', async () => {
  const page = await app.newPage()
  await page.goto('/login')
  // An inline script runs during append if it is allowed to, so the title read right after it
  // already tells the result.
  const ran = await page.evaluate(() => {
    const script = document.createElement('script')
    script.textContent = 'document.title = "taken over"'
    document.body.append(script)
    return document.title
  })
  expect(ran).not.toBe('taken over')
})

it.each([
  'react-router',
  '@nangohq/frontend',
  'heic-to',
  'recharts',
  'monaco-editor',
  '@fontsource-variable/inter',
])('names %s and its licence beside the pages', async (name) => {
  const page = await app.newPage()
  const answer = await page.goto('/licences.txt')
  expect(await answer?.text()).toMatch(new RegExp(`^${name} [\\d.]+ \\(.+\\)$`, 'm'))
})

it('leads through the sign-in to the page that was asked for, and out again', async () => {
  const page = await app.newPage()
  await page.goto('/select-workspace?invite=abc')
  await page.getByRole('heading', { name: 'Log in to Orvel' }).waitFor()
  expect(pathOf(page)).toBe('/login?next=%2Fselect-workspace%3Finvite%3Dabc')

  const [account] = app.practice.sampleAccounts
  await signIn(page, account!)
  await page.getByRole('button', { name: 'Northwind' }).click()
  await page.waitForURL((url) => url.pathname === '/')

  await page.goto('/preferences/notifications')
  await page.waitForURL('**/settings/notifications?company=*')
  await page.reload()
  await page.getByRole('heading', { name: 'Notifications' }).first().waitFor()
  await page.waitForURL('**/settings/notifications?company=*')

  await page.goto('/logout')
  await page.waitForURL('**/login')
})

it('hands an OAuth return over to the desktop application that began it', async () => {
  const page = await app.newPage()
  // The wait ends once the navigation is committed, not when the page has loaded.
  await page.goto('/app/integrations/mcp/callback?code=a&state=desktop.x', { waitUntil: 'commit' })
  await expect
    .poll(() => page.locator('#root').textContent())
    .toBe('Opening the Orvel app… You can close this tab.')
})
