/*
 * Tries the settings pages of a shared web app, by what one window does to another and by what an
 * account may still do afterwards. The tests enter through `app.enter`, and most then go to a
 * section with `open`. Two of them hold a second page, one of the same account and one of another,
 * and wait there for the effect of a change made in the first. The last stays in a single page and
 * uses the session again after its password has changed.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'

import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()

/**
 * Waiting for the heading keeps the next step from acting on the section that is being left.
 */
const open = async (page: Page, section: string) => {
  await page.getByRole('link', { name: 'Settings', exact: true }).click()
  await page.getByRole('link', { name: section, exact: true }).click()
  await page.getByRole('heading', { name: section, level: 1 }).waitFor()
}

it('shows what is set in one window in the others at once', async () => {
  const page = await app.enter()
  // The wait for the new page starts before it is opened, so that its event is not missed. With
  // 'noopener' the windows hold no reference to each other, so changes must reach the other one by
  // another way.
  const [other] = await Promise.all([
    page.context().waitForEvent('page'),
    page.evaluate(() => void window.open('/settings/account', '_blank', 'noopener')),
  ])
  await other.getByLabel('Display name').waitFor()

  await open(page, 'Account')
  await page.getByLabel('Display name').fill('Yara O.')
  // The new name is left unsaved here on purpose, to see whether it is still in the field on
  // return.
  await page.getByRole('link', { name: 'Appearance' }).click()
  await page.getByRole('button', { name: 'Apply Blueprint theme' }).click()
  await other.locator('html[data-color-theme=blueprint]').waitFor()

  // The look at another section has taken nothing away.
  await page.getByRole('link', { name: 'Account', exact: true }).click()
  await page.getByRole('button', { name: 'Save changes' }).click()
  await expect.poll(() => other.getByLabel('Display name').inputValue()).toBe('Yara O.')
})

it('takes a section away from somebody who may no longer see it', async () => {
  const owner = await app.enter()
  const admin = await app.enter('mina@northwind.example')
  await open(admin, 'Usage')
  await admin.getByText('Token usage trend').waitFor()

  await open(owner, 'Team Members')
  await owner.getByRole('combobox', { name: 'Role for Mina Kovacs' }).click()
  await owner.getByRole('option', { name: 'Member' }).click()
  // The new role must show before the other account refreshes, or that request could still be
  // answered under the old one.
  await expect
    .poll(() => owner.getByRole('combobox', { name: 'Role for Mina Kovacs' }).textContent())
    .toBe('Member')

  await admin.getByRole('button', { name: 'Refresh usage' }).click()
  await admin.getByRole('heading', { name: 'Account', level: 1 }).waitFor()
  // Waits until the link is gone from the document, as hiding it would not be enough.
  await admin.getByRole('link', { name: 'Usage' }).waitFor({ state: 'detached' })
})

it('changes the password, and the account goes on in this window', async () => {
  const page = await app.enter()
  await open(page, 'Security')
  await page.getByRole('button', { name: 'Change' }).click()
  await page.getByLabel('Current password').fill(app.practice.sampleAccounts[0]!.password)
  // Labels match by part and without regard to case, so 'New password' would also find 'Confirm
  // new password' if it were not exact.
  await page.getByLabel('New password', { exact: true }).fill('Another-1')
  await page.getByLabel('Confirm new password').fill('Another-1')
  await page.keyboard.press('Enter')
  await page.getByText('Password changed successfully.').waitFor()
  await open(page, 'Secrets')
  // Showing a secret after the change checks that the session still works without a new sign-in.
  await page.getByRole('button', { name: 'Show PAYMENTS_API_KEY' }).click()
  expect(await page.getByText(/^practice-/).textContent()).toMatch(/payments_api_key$/)
})
