/*
 * Signs the desktop application in through a browser, with both using the same practice service.
 * The desktop opens an address, the browser follows it to a link, and that link starts the desktop
 * again to finish the sign-in. Two attempts are begun; the link of the first must be refused and
 * that of the second accepted.
 */
import { afterAll, expect, it } from 'vitest'
import { sharedDesktop } from './kit/shared-desktop'
import { signIn } from './kit/sign-in'
import { startWebApp } from './kit/web-app'

const desktop = await sharedDesktop()
const web = await startWebApp(desktop.practice)
afterAll(() => web.stop())

/** Where the application sent the system's browser last. */
const openedUrl = async () => (await desktop.look()).openedUrls.at(-1)

it('signs the desktop in through the system browser, for its latest attempt alone', async () => {
  const { page } = desktop
  await page.getByRole('button', { name: 'Continue in browser' }).click()
  await page.getByText('Finish signing in in your browser.').waitFor()
  await expect.poll(openedUrl).toBeDefined()
  const firstAttempt = await openedUrl()
  await page.getByRole('button', { name: 'Open the browser again' }).click()
  await expect.poll(openedUrl).not.toBe(firstAttempt)

  const browser = await web.newPage()
  /** Follows the way through the browser to the link that brings the user back. */
  const comeBack = async (url: string) => {
    await browser.goto(url)
    const link = browser.getByRole('link', { name: 'Open Orvel', exact: true })
    const email = browser.getByLabel('Email')
    await link.or(email).waitFor()
    // A browser that is signed in already shows the link at once, so the form is filled in when it
    // appears and skipped otherwise.
    if (await email.isVisible()) await signIn(browser, desktop.practice.sampleAccounts[0]!)
    await desktop.startAgain((await link.getAttribute('href'))!)
  }
  await comeBack(firstAttempt!)
  await page.getByText("This sign-in link doesn't match this app or has expired.").waitFor()
  await comeBack((await openedUrl())!)
  await page.getByRole('heading', { name: 'Welcome, Yara Olsen' }).waitFor()
})
