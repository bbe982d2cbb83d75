/** Each account has sites of its own in the in-app browser. */
import { readdirSync } from 'node:fs'

import { talkTo } from '@practice/workspace/testing'
import { afterAll, expect, it } from 'vitest'

import { sharedDesktop } from './kit/shared-desktop'
import { enterDesktop, signInOnDesktop } from './kit/sign-in'
import { startSite } from './kit/site'

const site = await startSite()
afterAll(() => site.close())
const desktop = await sharedDesktop()

it('keeps the sites of an account whose session ends, and leaves the next one nothing after a sign-out', async () => {
  const { page, act, look, practice } = desktop
  const [yara, mina] = practice.sampleAccounts
  const panel = page.getByRole('complementary', { name: 'Browser' })
  const openBrowser = () => act({ do: 'choose menu item', item: 'Toggle Browser' })
  // Needs a panel that shows a fresh tab, and returns once the tab has taken the title of the
  // site, which means that the page has arrived.
  const visit = async (path: string, title: string) => {
    await panel.getByRole('tab', { name: 'New Tab', selected: true }).waitFor()
    await panel.getByLabel('Address bar').fill(site.url + path)
    await page.keyboard.press('Enter')
    await panel.getByRole('tab', { name: title, selected: true }).waitFor()
  }
  /** Whether each window shows. */
  const windows = async () => (await look()).windows.map(({ isVisible }) => isVisible)

  await enterDesktop(desktop, yara)
  await openBrowser()
  await visit('/login', 'Signed in')
  await panel.getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Pop out page' }).click()
  await expect.poll(windows).toEqual([true, true])

  // The session is ended at the workspace, without a sign-out in the application. This is the case
  // in which the sites must be kept.
  await talkTo(practice).call('/practice/end-sessions', {}, { email: yara!.email })
  await page.getByRole('link', { name: 'Flows' }).click()
  await page.getByRole('button', { name: 'Continue in browser' }).waitFor()
  // The second window is hidden but still listed. After the same person signs in again, it shows
  // once more along with the tab, without a new visit to the site.
  await expect.poll(windows).toEqual([true, false])
  await signInOnDesktop(desktop, yara!)
  await page.getByRole('link', { name: 'Flows' }).waitFor()
  await openBrowser()
  await panel.getByRole('tab', { name: 'Signed in', selected: true }).waitFor()
  expect(await windows()).toEqual([true, true])

  await act({ do: 'choose menu item', item: 'Settings' })
  await page.getByRole('button', { name: 'Sign out' }).click()
  await enterDesktop(desktop, mina)
  // After a real sign-out one entry is left, not `[true, false]`: the popped-out window is gone,
  // not hidden.
  expect(await windows()).toEqual([true])
  await openBrowser()
  // The title is what the site makes of its visitor. "nobody" means that the login of the account
  // before did not carry over.
  await visit('/who', 'nobody')
  expect(await panel.getByRole('tab').count()).toBe(1)
  /** How many have files of their sites here. */
  const owners = () => {
    const paths = readdirSync(desktop.home, { recursive: true, encoding: 'utf8' })
    // Files count by the folder of their owner: `orvel-browser-a/Default/x` and
    // `orvel-browser-a/Default/y` give one. An empty `Default` does not count, as the pattern
    // wants something below it.
    return new Set(paths.flatMap((path) => /orvel-browser-[\w-]+(?=\/Default\/.)/.exec(path)?.[0] ?? [])).size
  }
  // Polled, because the files of the account that signed out may go a little later than its
  // windows.
  await expect.poll(owners).toBe(1)
})
