/*
 * Takes a browser through the first steps after sign-up, against a practice service whose state
 * the test can read directly. Accounts are made over the service's API, so what happens in the
 * browser begins with the sign-in. The tests then follow the headings and buttons of the pages,
 * and compare them with the companies, mails and calls that the practice service holds. They share
 * one app, so what one test leaves there has to be cleared before the next.
 */
import { talkTo } from '@practice/workspace/testing'
import type { Page } from 'playwright-core'
import { beforeEach, expect, it } from 'vitest'
import { signIn } from './kit/sign-in'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()
// Two tests sign up the same address and another counts calls, so neither would hold on the
// leftovers of an earlier test.
beforeEach(app.reset)

/**
 * Playwright takes a name as a case-insensitive part of the whole unless it is exact; the headings
 * below keep that looser match.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const heading = (page: Page, name: string) => page.getByRole('heading', { name }).waitFor()

/** The window of somebody who has just signed up. */
async function signUp(email: string): Promise<Page> {
  const { call } = talkTo(app.practice)
  const { pending_id } = (await call('/api/auth/initiate-signup', {}, { email })).body
  // The code is taken from the newest mail, so nothing else may send one between the two calls.
  await call('/api/auth/verify-signup', {}, { pending_id, otp: app.practice.world.mail.at(-1)!.code })
  const { password } = app.practice.sampleAccounts[0]!
  await call('/api/auth/complete-signup', {}, { pending_id, firstName: 'Kim', lastName: 'Ito', password })
  const page = await app.newPage()
  await page.goto('/login')
  await signIn(page, { email, password })
  return page
}

it('sets a workspace up step by step, through Back, reloads and a lost network', async () => {
  const page = await signUp('kim@acme.example')
  await button(page, 'Create Workspace').click()
  const name = page.getByLabel('Workspace Name')
  // The suggestion is made of the first and last name given at sign-up.
  expect(await name.inputValue()).toBe("Kim Ito's Workspace")
  // Two spaces count as no name at all.
  await name.fill('  ')
  expect(await button(page, 'Create Workspace').isDisabled()).toBe(true)
  await name.fill('Acme')
  await page.context().setOffline(true)
  await page.keyboard.press('Enter')
  await page.getByText('Network error — check your connection and try again.').waitFor()
  await page.context().setOffline(false)
  // The name has to outlive the failed attempt, as it is not typed again. A double click that sent
  // two requests would show in the count of companies at the end.
  await button(page, 'Create Workspace').dblclick()

  // Nothing leads back to the form that would make a second workspace.
  await heading(page, "What's your role?")
  await page.goBack()
  await heading(page, "What's your role?")
  await page.goto('/')
  await heading(page, "What's your role?")
  await button(page, 'Finance').click()
  await button(page, 'Sales').click()
  // The roles exclude each other: pressing Sales has released Finance.
  expect(await page.getByRole('button', { pressed: true }).allInnerTexts()).toEqual(['Sales'])
  await button(page, 'Continue').click()

  await heading(page, 'How did you hear about us?')
  await page.goBack()
  await heading(page, "What's your role?")
  await page.goForward()
  await button(page, 'LinkedIn').click()
  await button(page, 'Continue').click()

  await heading(page, 'What are you looking for?')
  await page.reload()
  // The sentence names the role, so the earlier answers have to survive the reload.
  await page.getByText('Based on your Sales role, pick what you want help with.').waitFor()
  await button(page, 'Pipeline updates').click()
  await button(page, 'Call prep').click()
  await page.getByLabel('Anything more specific?').fill(' Weekly ')
  await page.context().setOffline(true)
  await button(page, 'Continue').click()
  await page.getByText('Failed to save your goals. Please try again.').waitFor()
  await page.context().setOffline(false)
  // The wait starts before the click, or a quick request could go unseen. The goals come in an
  // order other than that of the clicks, joined by "; ", and the typed words follow after ". "
  // without their outer spaces.
  const [request] = await Promise.all([
    page.waitForRequest('**/api/auth/onboarding'),
    button(page, 'Continue').click(),
  ])
  expect(request.postDataJSON()).toEqual({
    job_role: 'sales',
    how_heard: 'linkedin',
    goals: 'Call prep; Pipeline updates. Weekly',
  })

  await heading(page, 'Invite your team')
  await page.reload()
  await heading(page, 'Invite your team')
  // No field is clicked first: this works only if the focus is already in the first one, and after
  // "Add another email" in the new one.
  await page.keyboard.type('nobody')
  await page.keyboard.press('Enter')
  await page.getByText('Please enter at least one valid email address').waitFor()
  await button(page, 'Add another email').click()
  await page.keyboard.type('mo@acme.example')
  await page.keyboard.press('Enter')
  await page.getByText('This is no email address').waitFor()
  // One field takes several addresses, parted by a comma. This also replaces "nobody", which has
  // held up the valid address in the second field.
  await page.getByRole('textbox', { name: 'Email address 1' }).fill('lu@acme.example, jo@acme.example')
  await page.keyboard.press('Enter')
  await heading(page, 'Invites sent!')
  await page.getByText(app.practice.world.mail.at(-1)!.link!).waitFor()
  await button(page, 'Continue').click()
  await page.getByText('Search Acme').waitFor()
  expect([...app.practice.world.companies.values()].filter((one) => one.name === 'Acme')).toHaveLength(1)
})

it('makes one workspace, also where the answer got lost', async () => {
  const page = await signUp('kim@acme.example')
  await button(page, 'Create Workspace').click()
  // The service does the work, and only then is its answer thrown away: the page sees a network
  // error although the workspace exists.
  await page.route('**/api/orgs/create', async (route) => {
    await route.fetch({ url: `${app.practice.url}/api/orgs/create` })
    await route.abort()
  })
  await button(page, 'Create Workspace').click()
  await page.getByText('Network error').waitFor()
  // The route is still in place, so another create request would lose its answer too; the page has
  // to get on without it.
  await button(page, 'Create Workspace').click()
  await heading(page, "What's your role?")
  const names = [...app.practice.world.companies.values()].map(({ name }) => name)
  expect(names.filter((name) => name.startsWith('Kim'))).toEqual(["Kim Ito's Workspace"])
})

it("joins the workspace of the address's domain, at the second attempt", async () => {
  const page = await signUp('kim@northwind.example')
  await heading(page, 'Join your team')
  await app.pull('next-calls', { path: '/orgs/join', status: 500 })
  await button(page, 'Join Northwind').click()
  await page.getByText('Failed to join organization').waitFor()
  await button(page, 'Join Northwind').dblclick()
  await page.getByText('Search Northwind').waitFor()
  const { body: calls } = await talkTo(app.practice).call('/practice/calls')
  // One call is the failed attempt and one comes from the double click; a click that counted twice
  // would make three.
  expect(calls.filter(({ path }: { path: string }) => path === '/orgs/join')).toHaveLength(2)

  // Whoever has a workspace is sent on from the onboarding.
  await page.goto('/onboarding')
  await page.waitForURL((url) => url.pathname === '/')
})
