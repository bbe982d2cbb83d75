/*
 * Follows people into a workspace by signing up or by invitation, and lets them set a new
 * password. The browser does what a user would, while the codes and links come from the mail that
 * the practice service keeps in its world, so a mail must have been sent before a test reads it.
 * `confirmAddress` and `createAccount` cover the sign-up steps and are used in that order.
 * `app.reset` runs before each test, and the first test counts on an empty mailbox.
 */
import { talkTo } from '@practice/workspace/testing'
import type { Page } from 'playwright-core'
import { beforeEach, expect, it } from 'vitest'
import { signIn } from './kit/sign-in'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()
beforeEach(app.reset)

const PASSWORD = 'Orvel-practice-2'
const pathOf = (page: Page) => page.url().slice(new URL(page.url()).origin.length)
/**
 * Matches the whole name, so 'Resend code' does not find the button while it still reads 'Resend
 * in' with the seconds.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const mails = () => app.practice.world.mail

/** Goes through the first two steps of the sign-up page. */
async function confirmAddress(page: Page, email?: string) {
  // Left out for an invitation, where the page has filled in the address and made it read-only.
  if (email) await page.getByLabel('Work email').fill(email)
  await button(page, 'Send verification code').click()
  // The code step appears after the request for a code, so the newest mail can be read from here
  // on. The code is typed without a click, which needs the field to have the focus.
  await page.getByLabel('Verification code').waitFor()
  await page.keyboard.type(mails().at(-1)!.code!)
  await page.keyboard.press('Enter')
  await page.getByLabel('First name').waitFor()
}

async function createAccount(page: Page) {
  await page.getByLabel('First name').fill('Kim')
  await page.getByLabel('Password', { exact: true }).fill(PASSWORD)
  // Returns without waiting for a result, since one caller expects an error and the other the
  // workspace. The last name stays empty.
  await page.keyboard.press('Enter')
}

it('creates an account with a code that comes by mail', async () => {
  const page = await app.newPage()
  // Installed before the page loads, so that the countdown for another code runs on this clock and
  // can be moved forward below.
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
  // The step and the address must survive a reload, although the code has not been entered yet.
  await page.reload()
  await page.getByText('We sent a 6-digit code to kim@acme.example').waitFor()
  // Seven digits with a letter, a space and a hyphen between them. Those three are dropped and the
  // digits are cut to six, so '0000001' becomes '000000'.
  await page.keyboard.type('0a0 0-0001')
  expect(await code.inputValue()).toBe('000000')
  await page.keyboard.press('Enter')
  await page.getByText('This code is not right. Please check it.').waitFor()
  expect(await code.inputValue()).toBe('000000')

  // A normal click would wait for the button to be enabled. The event is sent straight to it
  // instead, and the count of mails after the 60 seconds shows that it asked for no second code.
  await page.getByRole('button', { name: /^Resend in \d+s$/ }).dispatchEvent('click')
  await page.clock.runFor(60_000)
  expect(mails()).toHaveLength(1)
  await button(page, 'Resend code').click()
  await expect.poll(mails).toHaveLength(2)
  // Typed without clearing the field: after the resend it must have the focus, and the new code
  // must replace '000000'.
  await page.keyboard.type(mails()[1]!.code!)
  await page.keyboard.press('Enter')

  await page.getByLabel('First name').waitFor()
  await page.keyboard.type('Kim')
  // Has capitals, small letters and a digit but no symbol, so that is the requirement which must
  // stay marked as open.
  await page.getByLabel('Password', { exact: true }).fill('Orvelpractice2')
  await page.keyboard.press('Enter')
  await page.getByText('Password does not meet all requirements').waitFor()
  await page.getByText('○ Symbol').waitFor()
  await page.getByLabel('Password', { exact: true }).fill(PASSWORD)
  await page.getByText('Password does not meet all requirements').waitFor({ state: 'detached' })
  // The wait for the request starts before the click, or a fast request could be missed. The
  // double click checks that a second press does not keep the user from getting to the next page.
  const [request] = await Promise.all([
    page.waitForRequest('**/api/auth/complete-signup'),
    button(page, 'Create account').dblclick(),
  ])
  // Compares the names in their order, so reordering the fields of the request breaks this test.
  // `lastName` must be sent although it was never filled in; JSON would leave it out if it were
  // `undefined`.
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
  // Now the account can be created but not loaded. The page therefore ends at '/login' with the
  // network error, not back at the form, where a second try would meet an existing account.
  await page.route('**/api/auth/{me,orgs}', (route) => route.abort())
  await button(page, 'Create account').click()
  await page.getByText('Network error — check your connection and try again.').waitFor()
  expect(pathOf(page)).toBe('/login')
  await page.unrouteAll()
  // Aborted requests do not make the browser report a change of network, so the event is fired by
  // hand once the routes are gone.
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await expect.poll(() => pathOf(page)).toBe('/onboarding')
})

it('leads whoever opens an invitation to the workspace', async () => {
  const { call, signIn: signInByCall } = talkTo(app.practice)
  const owner = await signInByCall('yara@northwind.example')
  const invite = async (email: string) => {
    const { body } = await call('/api/orgs/invites', owner, { email })
    return new URL(body.invite_url)
  }
  const page = await app.newPage()
  const link = await invite('kim@acme.example')
  // Takes the path and query of the link alone, so it opens on the web application under test
  // whatever host the service wrote into it.
  await page.goto(link.pathname + link.search)
  await page.getByText('You are invited to Northwind').waitFor()
  // A `readonly` attribute without a value reads as an empty string, and a missing one as null, so
  // the test is for not null.
  expect(await page.getByLabel('Work email').getAttribute('readonly')).not.toBeNull()
  await confirmAddress(page)
  await createAccount(page)
  await page.getByText('Search Northwind').waitFor()

  const other = await invite('ravi@harborsupply.example')
  await page.goto(other.pathname + other.search)
  // Kim is still signed in when opening an invitation for somebody else, and has to sign out
  // before it can be used.
  await page.getByRole('heading', { name: 'Welcome, Kim' }).waitFor()
  await button(page, 'Sign out').click()
  await page.waitForURL('**/login')
  await page.goto(other.pathname + other.search)
  // The address is not typed: after the sign-out the invitation has to bring it along again.
  await button(page, 'Continue').click()
  // The first sample account's password is used for Ravi, so this relies on the sample accounts
  // sharing one.
  await page.getByLabel('Password', { exact: true }).fill(app.practice.sampleAccounts[0]!.password)
  await button(page, 'Sign in').click()
  await page.getByText('Search Northwind').waitFor()
  await page.goto('/logout')
  await page.waitForURL('**/login')
  // Kim has already joined with this link, and an invitation cannot be used twice.
  await page.goto(link.pathname + link.search)
  await page.getByText('This invite link is invalid or has expired.').waitFor()
})

it('sets a new password with a link that comes by mail', async () => {
  const page = await app.newPage()
  await page.goto('/reset-password?token=')
  await page.getByLabel('Email address').fill('Mina@Northwind.example')
  await page.keyboard.press('Enter')
  await page.getByText('If Mina@Northwind.example is registered').waitFor()
  await button(page, 'try again').click()
  // Going back must keep the address exactly as typed, capitals included.
  expect(await page.getByLabel('Email address').inputValue()).toBe('Mina@Northwind.example')

  const { pathname, search } = new URL(mails().at(-1)!.link!)
  await page.goto(pathname + search)
  const [password, repeated] = [page.getByLabel('New password'), page.getByLabel('Confirm password')]
  await password.fill(PASSWORD)
  await repeated.fill('another')
  await page.keyboard.press('Enter')
  await page.getByText('Passwords do not match').waitFor()
  // Typed straight after the error, which needs the second field to have the focus with its old
  // text selected. Otherwise the value would be 'another' with the password added, or the text
  // would land elsewhere.
  await page.keyboard.type(PASSWORD)
  expect(await repeated.inputValue()).toBe(PASSWORD)
  await page.keyboard.press('Enter')
  await page.getByText('Password updated!').waitFor()
  await page.waitForURL('**/login')
  // The reset was asked for with capitals in the address, and the sign-in uses small letters: both
  // must mean the same account.
  await signIn(page, { email: 'mina@northwind.example', password: PASSWORD })
  await page.getByRole('heading', { name: 'Welcome, Mina Kovacs' }).waitFor()

  // The link worked once and must now be refused, although the form still opens and the message
  // comes after sending it.
  await page.goto(pathname + search)
  await password.fill(PASSWORD)
  await repeated.fill(PASSWORD)
  await page.keyboard.press('Enter')
  await page.getByText('This link has expired. Ask for a new one.').waitFor()
  await page.getByRole('link', { name: 'Request a new link' }).click()
  await page.getByLabel('Email address').waitFor()
})
