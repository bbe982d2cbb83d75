/** A sign-in to a tool server that begins in the application and goes through the system's browser. */
import { afterAll, expect, it } from 'vitest'
import { sharedDesktop } from './kit/shared-desktop'
import { enterDesktop } from './kit/sign-in'
import { startWebApp } from './kit/web-app'

const desktop = await sharedDesktop()
/**
 * Served from the desktop's own practice workspace, so the sign-in that the browser finishes
 * belongs to the same data that the desktop shows.
 */
const web = await startWebApp(desktop.practice)
afterAll(() => web.stop())

it('comes back from the system browser with the connection', async () => {
  const { page } = desktop
  await enterDesktop(desktop)
  await page.getByRole('link', { name: 'Integrations' }).click()
  await page.getByLabel('Search apps').fill('Todoist')
  const row = page.getByRole('listitem').filter({ hasText: 'Todoist' })
  await row.getByRole('button', { name: 'Connect', exact: true }).click()
  // Read anew at each poll, since the address is recorded only some time after the click; the last
  // one opened counts.
  const openedUrl = async () => (await desktop.look()).openedUrls.at(-1)
  await expect.poll(openedUrl).toContain('authorize')

  const browser = await web.newPage()
  await browser.goto((await openedUrl())!)
  await browser.getByRole('link', { name: 'Allow', exact: true }).click()
  await browser.getByText('Opening the Orvel app').waitFor()
  const { pathname, search } = new URL(browser.url())
  await desktop.startAgain(`orvel://oauth${pathname}${search}`)
  await row.getByText('Connected', { exact: true }).waitFor()
})
