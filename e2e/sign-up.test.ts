import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { signIn } from './kit/sign-in'
import { startWebApp, type WebApp } from './kit/web-app'

let app: WebApp
beforeAll(async () => {
  app = await startWebApp()
})
beforeEach(() => fetch(`${app.practice.url}/practice/reset`, { method: 'POST' }))
afterAll(() => app.stop())

const PASSWORD = 'Orvel-practice-2'
const pathOf = (page: Page) => page.url().slice(new URL(page.url()).origin.length)
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const mails = () => app.practice.world.mail

/** Goes through the first two steps of the sign-up page. */
async function confirmAddress(page: Page, email?: string) {
  if (email) await page.getByLabel('Work email').fill(email)
  await button(page, 'Send verification code').click()
  await page.getByLabel('Verification code').waitFor()
  await page.keyboard.type(mails().at(-1)!.code!)
  await page.keyboard.press('Enter')
  await page.getByLabel('First name').waitFor()
}

async function createAccount(page: Page) {
  await page.getByLabel('First name').fill('Kim')
  await page.getByLabel('Password', { exact: true }).fill(PASSWORD)
  await page.keyboard.press('Enter')
}

it('creates an account with a code that comes by mail', async () => {
  const page = await app.newPage()
  await page.clock.install()
  await page.goto('/login')
  await page.getByRole('link', { name: 'Create account' }).click()
  await page.getByLabel('Work email').fill('yara@northwind.example')
  await page.keyboard.press('Enter')
  await page.getByText('An account with this email already exists.').waitFor()
  await page.getByLabel('Work email').fill('kim@acme.example')
  await page.keyboard.press('Enter')

  const code = page.getByLabel('Verification code')
  await code.waitFor()
  await page.keyboard.type('0a0 0-0001')
  expect(await code.inputValue()).toBe('000000')
  await page.keyboard.press('Enter')
  await page.getByText('This code is not right. Please check it.').waitFor()
  expect(await code.inputValue()).toBe('000000')

  await page.getByRole('button', { name: /^Resend in \d+s$/ }).dispatchEvent('click')
  await page.clock.runFor(60_000)
  expect(mails()).toHaveLength(1)
  await button(page, 'Resend code').click()
  await expect.poll(mails).toHaveLength(2)
  await page.keyboard.type(mails()[1]!.code!)
  await page.keyboard.press('Enter')

  await page.getByLabel('First name').waitFor()
  await page.keyboard.type('Kim')
  await page.getByLabel('Password', { exact: true }).fill('Orvelpractice2')
  await page.keyboard.press('Enter')
  await page.getByText('Password does not meet all requirements').waitFor()
  await page.getByText('○ Symbol').waitFor()
  await page.getByLabel('Password', { exact: true }).fill(PASSWORD)
  const [request] = await Promise.all([
    page.waitForRequest('**/api/auth/complete-signup'),
    button(page, 'Create account').dblclick(),
  ])
  expect(Object.keys(request.postDataJSON())).toEqual([
    'pending_id',
    'firstName',
    'lastName',
    'password',
    'timezone',
  ])
  await expect.poll(() => pathOf(page)).toBe('/onboarding')
})

it('keeps the details when the account could not be made, and goes on when it could not be loaded', async () => {
  const page = await app.newPage()
  await page.goto('/register')
  await confirmAddress(page, 'kim@acme.example')
  await page.context().setOffline(true)
  await createAccount(page)
  await page.getByText('Network error — check your connection and try again.').waitFor()
  expect(await page.getByLabel('First name').inputValue()).toBe('Kim')

  await page.context().setOffline(false)
  await page.route('**/api/auth/{me,orgs}', (route) => route.abort())
  await button(page, 'Create account').click()
  await page.getByText('Network error — check your connection and try again.').waitFor()
  expect(pathOf(page)).toBe('/login?email=kim%40acme.example')
  await page.unrouteAll()
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await expect.poll(() => pathOf(page)).toBe('/onboarding')
})
