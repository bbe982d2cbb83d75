/** Links lead to the workspace in which they were made, whoever opens them and wherever that person is. */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { pressOn } from './kit/message-bar'
import { signIn } from './kit/sign-in'
import { sharedWebApp } from './kit/shared-web-app'

/**
 * Checks in one shared web application that an address carrying `?company=` brings its reader to
 * that workspace. `goToHarbor` sets the scene for two of the scenarios: it takes the address of a
 * conversation in Northwind, then leaves the page in Harbor Supply, from where the links are
 * opened. The third scenario opens a link with an account that is not a member. Success shows in
 * the content and, where the workspace changes, in the name in the search field or in the kept
 * path.
 */
const app = await sharedWebApp()

const tile = (page: Page, name: string) =>
  page.getByRole('navigation', { name: 'Workspaces' }).getByRole('button', { name })
const searchOf = (page: Page, workspace: string) => page.getByText(`Search ${workspace}`)

/** Yara in Harbor Supply, and the address of #launch in Northwind as her browser showed it. */
async function goToHarbor(page: Page): Promise<string> {
  // Has to start in Northwind, where this conversation is.
  await page.getByTitle('launch').click()
  await page.getByText('The size chart is done too.').first().waitFor()
  // The messages may show before the address has its `?company=`, so it is read only after this.
  await expect.poll(() => page.url()).toMatch(/\/topics\/[^/]+\?company=/)
  const address = page.url()
  await page.getByRole('link', { name: 'Add workspace' }).click()
  await page.getByRole('button', { name: 'Harbor Supply' }).click()
  await page.getByRole('button', { name: 'Done' }).click()
  await tile(page, 'Harbor Supply').click()
  await searchOf(page, 'Harbor Supply').first().waitFor()
  return address
}

it('opens a link of another workspace there, from a message and from the address bar', async () => {
  const page = await app.enter()
  const address = await goToHarbor(page)
  await page.getByTitle('general').click()
  await page.getByRole('textbox', { name: 'Message the team' }).click()
  await page.keyboard.insertText(`Look at ${address}`)
  await page.keyboard.press('Enter')
  // The message shows the pasted address under this name, not as the address itself.
  await page.getByRole('link', { name: 'Conversation in Northwind' }).click()
  await page.getByText('The size chart is done too.').first().waitFor()
  await searchOf(page, 'Northwind').first().waitFor()

  // Back to Harbor Supply, so that the address bar also starts from the other workspace.
  await page.goBack()
  await page.getByRole('link', { name: 'Conversation in Northwind' }).waitFor()
  await searchOf(page, 'Harbor Supply').first().waitFor()
  await page.goto(address)
  await page.getByText('The size chart is done too.').first().waitFor()
  expect(page.url()).toBe(address)
})

it('says so to somebody outside of the workspace, and lets them go on as somebody who belongs to it', async () => {
  // Skips the first account, which `app.enter()` signs in by default.
  const [, mina] = app.practice.sampleAccounts
  const page = await app.enter()
  const lumen = [...app.practice.world.companies.values()].find(({ name }) => name === 'Lumen Labs')!
  // Adds a second account beside the first in the same browser. The page then works as the second,
  // which is why the refusal below names that one's email.
  await page.goto('/login?mode=add-account')
  await signIn(page, mina!)
  await page.getByRole('button', { name: 'Northwind' }).first().click()
  await page.getByTitle('Storefront').waitFor()
  await page.goto(`/flows?company=${lumen.id}`)
  await page.getByText(`${mina!.email} doesn't belong to it.`).waitFor()
  await page.getByRole('button', { name: 'Go on as Yara Olsen' }).click()
  await tile(page, 'Lumen Labs').waitFor()
  // The path has outlived the change of account: the link still ends at `/flows`.
  expect(new URL(page.url()).pathname).toBe('/flows')
})

it('copies links of messages and calls that lead people of another workspace there', async () => {
  const page = await app.enter()
  // Reading the clipboard from the page needs this grant. It belongs to the browser context, which
  // `enter` makes anew for each page.
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await page.getByTitle('launch').click()
  const message = page.locator('[data-message-id]', { hasText: 'The size chart is done too.' })
  await pressOn(message, 'Forward message')
  await page.getByRole('button', { name: 'Copy link' }).click()
  // Writing to the clipboard takes a moment; read earlier, it could still hold something else.
  await page.getByRole('button', { name: 'Copied' }).waitFor()
  const copied = await page.evaluate(() => navigator.clipboard.readText())
  await page.keyboard.press('Escape')

  // The wait for the popup starts before the click, so its event cannot slip by.
  const [call] = await Promise.all([
    page.waitForEvent('popup'),
    page.getByRole('button', { name: 'Start jam' }).click(),
  ])
  const ofCall = await call.getByLabel('Link to this jam').inputValue()

  await goToHarbor(page)
  await page.goto(copied)
  await message.waitFor()
  // The first link has led to Northwind, so the second needs a fresh start from Harbor Supply.
  await tile(page, 'Harbor Supply').click()
  await searchOf(page, 'Harbor Supply').first().waitFor()
  await page.goto(ofCall)
  // The popup is still open in the call, so the page finds the same person there already.
  await page.getByText("You're already in this meeting.").waitFor()
  expect(new URL(page.url()).pathname).toMatch(/^\/jam\/topics\//)
})
