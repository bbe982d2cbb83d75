/*
 * Goes through signing in with a password, a passkey and an identity provider, and through holding
 * two accounts at once and signing them out. The tests share one application, which `app.reset`
 * puts back before each of them, and each opens a new page. Trouble is made around the page: by
 * going offline, aborting requests, emptying a virtual passkey device or queueing answers with
 * `app.pull`. After an error the tests also check that the typed values are still there and that
 * the user can go on from the same place.
 */
import type { Page } from 'playwright-core'
import { beforeEach, expect, it } from 'vitest'
import { signIn } from './kit/sign-in'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()
beforeEach(app.reset)

const yara = () => app.practice.sampleAccounts[0]!
const mina = () => app.practice.sampleAccounts[1]!
/**
 * Keeps the query, which `pathname` would drop; some tests compare it, as in
 * '/select-workspace?from=add-workspace'.
 */
const pathOf = (page: Page) => page.url().slice(new URL(page.url()).origin.length)
/**
 * Matches a part of the name, regardless of case: 'Continue' also finds 'Continue with Google', so
 * `comeAgain` takes the first match.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name })

/** The heading's place on the page: it must not move between the steps. */
const headingTop = async (page: Page) => (await page.getByRole('heading').boundingBox())?.y

it('says beside the field what went wrong, and keeps what was typed', async () => {
  const page = await app.newPage()
  await page.goto('/login')
  const email = page.getByLabel('Email')
  const password = page.getByLabel('Password', { exact: true })
  const top = await headingTop(page)
  // Nothing is clicked before this key press, so the e-mail field must have the focus from the
  // start and keep it after the error for the address typed next.
  await page.keyboard.press('Enter')
  await page.getByText('Enter your email').waitFor()
  await page.keyboard.type(yara().email)
  await page.keyboard.press('Enter')

  await password.waitFor()
  await page.keyboard.type('not-the-one')
  await page.keyboard.press('Enter')
  await page.getByText('The e-mail address or the password is not right.').waitFor()
  expect(await password.inputValue()).toBe('not-the-one')
  // Compared with the place in the first step, while the password step shows an error: neither the
  // change of step nor the message may shift the heading.
  expect(await headingTop(page)).toBe(top)

  // The caret waits in the field, with the old text selected.
  await page.keyboard.type(yara().password)
  await page.context().setOffline(true)
  await page.keyboard.press('Enter')
  await page.getByText('Network error — check your connection and try again.').waitFor()
  await page.context().setOffline(false)
  // Goes back from the password step to the e-mail step, where the address must still be filled
  // in.
  await button(page, 'Not you?').click()
  expect(await email.inputValue()).toBe(yara().email)
})

it('goes on by itself when the network comes back after a sign-in', async () => {
  const page = await app.newPage()
  await page.goto('/login')
  // Blocks just the two requests that load the account and its workspaces. The sign-in itself goes
  // through, so the failure comes after it.
  await page.route('**/api/auth/{me,orgs}', (route) => route.abort())
  await signIn(page, yara())
  await page.getByText('Network error — check your connection and try again.').waitFor()
  await page.unrouteAll()
  // The browser was never offline here, so it fires no `online` event of its own. The page is told
  // by hand and must go on without another click.
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await expect.poll(() => pathOf(page)).toBe('/')
})

/** Signs Yara in with her password, and gives her a passkey that this page's own device keeps. */
async function addPasskey(page: Page) {
  // The virtual device is driven through the DevTools protocol, which Playwright offers for
  // Chromium. It confirms the user by itself, so no system prompt has to be answered.
  const device = await page.context().newCDPSession(page)
  await device.send('WebAuthn.enable')
  const { authenticatorId } = await device.send('WebAuthn.addVirtualAuthenticator', {
    options: {
      protocol: 'ctap2',
      transport: 'internal',
      hasResidentKey: true,
      hasUserVerification: true,
      isUserVerified: true,
    },
  })
  await page.goto('/login')
  await signIn(page, yara())
  const offer = page.getByRole('complementary', { name: 'Add a passkey' })
  await offer.getByRole('button', { name: 'Add a passkey' }).click()
  // The offer has to be gone before a test signs out, as a sign that the passkey has been stored.
  await offer.waitFor({ state: 'detached' })
  // Empties the device but tells the service nothing. The service still knows the passkey, so the
  // next sign-in asks for one that the device no longer has.
  return { losePasskey: () => device.send('WebAuthn.clearCredentials', { authenticatorId }) }
}

async function comeAgain(page: Page) {
  await button(page, 'Sign out').click()
  await page.waitForURL('**/login')
  await page.getByLabel('Email').fill(yara().email)
  // Stops after the address. With a passkey the sign-in has to start by itself from here, without
  // a password or another button.
  await button(page, 'Continue').first().click()
}

it('signs in with a passkey, and with the password once the passkey is gone', async () => {
  const page = await app.newPage()
  const { losePasskey } = await addPasskey(page)
  await comeAgain(page)
  await expect.poll(() => pathOf(page)).toBe('/select-workspace')

  // The device answers as for a dismissed prompt.
  await losePasskey()
  await comeAgain(page)
  const cancelled = page.getByText('Passkey action was cancelled or timed out. Please try again.')
  await cancelled.waitFor()
  await button(page, 'Use password instead').click()
  const password = page.getByLabel('Password', { exact: true })
  await password.fill(yara().password)
  // The password is typed but not sent before the passkey is tried again, to see that it survives
  // the way there and back.
  await button(page, 'Try passkey again').click()
  await cancelled.waitFor()
  await button(page, 'Use password instead').click()
  expect(await password.inputValue()).toBe(yara().password)
  await button(page, 'Sign in').click()
  await page.waitForURL('**/select-workspace')
})

it('converts passkeys for a browser that cannot', async () => {
  const page = await app.newPage()
  // Runs before the page's own scripts on each navigation, so the application finds these methods
  // missing from the start. `addPasskey` then needs the conversion for creating a passkey, and
  // `comeAgain` the one for using it.
  await page.addInitScript(() => {
    Object.assign(PublicKeyCredential, {
      parseCreationOptionsFromJSON: undefined,
      parseRequestOptionsFromJSON: undefined,
    })
    Object.assign(PublicKeyCredential.prototype, { toJSON: undefined })
  })
  await addPasskey(page)
  await comeAgain(page)
  await expect.poll(() => pathOf(page)).toBe('/select-workspace')
})

it('returns from an identity provider to the page that asked, and refuses whom it may not let in', async () => {
  const page = await app.newPage()
  await page.goto('/getting-started')
  await button(page, 'Continue with Microsoft').click()
  await page.getByText('Who are you?').waitFor()
  // Leaving the first provider with the browser's back button must bring back a page on which
  // another provider can still be chosen.
  await page.goBack()
  await button(page, 'Continue with Google').click()
  await page.getByLabel('E-mail address').fill('noor@invite-only.example')
  await button(page, 'Continue').click()
  await page.getByRole('heading', { name: 'Sign-up requires an invitation' }).waitFor()

  // `next` is encoded so that its own query stays part of it. Decoded it reads
  // '/select-workspace?from=add-workspace', which is where the sign-in has to end.
  await page.goto('/login?next=%2Fselect-workspace%3Ffrom%3Dadd-workspace')
  await button(page, 'Continue with Google').click()
  await page.getByRole('link', { name: 'Ravi Menon' }).click()
  await page.getByRole('heading', { name: 'Welcome, Ravi Menon' }).waitFor()
  expect(pathOf(page)).toBe('/select-workspace?from=add-workspace')
})

it('opens the page that asked for it, adds a second account, and signs the two out one by one', async () => {
  // An answer may come without a list of invitations, or with one to a workspace that is gone.
  for (const body of [{}, { invites: [{ invite_id: 'i1', company: null }] }])
    await app.pull('next-calls', { path: '/orgs/check', status: 200, body })
  const page = await app.newPage()
  await page.goto('/schedules?from=mail')
  await signIn(page, yara())
  await page.getByRole('heading', { name: 'Welcome, Yara Olsen' }).waitFor()
  await expect.poll(() => page.title()).toBe('Select workspace · Orvel')
  // Screen readers say where the user is now.
  await page.locator(':focus').filter({ hasText: 'Welcome, Yara Olsen' }).waitFor()
  await button(page, 'Northwind').click()
  // The address asked for before the sign-in comes back with its query, and the chosen workspace
  // is added as `company`.
  await page.waitForURL('**/schedules?from=mail&company=*')

  await page.goto('/select-workspace?from=add-workspace')
  await button(page, 'Sign in with a different account').click()
  await signIn(page, mina())
  await page.getByRole('heading', { name: 'Welcome, Mina Kovacs' }).waitFor()
  await button(page, 'Harbor Supply').click()
  // Compares the path alone, so a query behind it does not matter.
  await page.waitForURL((url) => url.pathname === '/')

  await page.goto('/select-workspace?from=add-workspace')
  await page.getByRole('heading', { name: 'Welcome, Yara Olsen' }).waitFor()
  // The two are Northwind, chosen as Yara, and Harbor Supply, chosen as Mina; the five count the
  // workspaces of both accounts together.
  await page.getByText('2 of 5 selected').waitFor()
  const ofMina = page.getByRole('region', { name: mina().email })
  expect(await ofMina.getByRole('button', { pressed: true }).allInnerTexts()).toEqual([
    expect.stringContaining('Harbor Supply'),
  ])
  // The role is part of the name here and tells Yara's button from others for Northwind. This
  // click and the next take away both chosen workspaces, 2 to 0, which must block 'Done'.
  await button(page, 'Northwind Owner').click()
  await ofMina.getByRole('button', { name: 'Harbor Supply' }).click()
  await page.getByText('Keep at least one workspace open').waitFor()
  expect(await button(page, 'Done').isDisabled()).toBe(true)

  // Signs out one account, Yara's. Mina's remains, so the page goes to '/' and not to the login
  // page; the second visit to '/logout' ends hers and leads there.
  await page.goto('/logout')
  await page.waitForURL((url) => url.pathname === '/')
  await page.goto('/select-workspace?from=add-workspace')
  await page.getByRole('heading', { name: 'Welcome, Mina Kovacs' }).waitFor()
  await page.goto('/logout')
  await page.waitForURL('**/login')
})
