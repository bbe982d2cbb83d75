/*
 * Drives the rail of workspaces in a browser: rearranging tiles, switching while an answer is
 * late, signing in again after a session has ended, and keeping a draft with its workspace. The
 * tests start from enterAll, which signs in, adds the named workspaces and waits until their tiles
 * show. They then act through the small locators above it, and read the order of the rail as a
 * string of initials. Some also reach past the browser into the practice workspace, to hold calls,
 * end sessions or look up the expected titles.
 */
import { talkTo } from '@practice/workspace/testing'
import type { Page } from 'playwright-core'
import { beforeEach, expect, it } from 'vitest'
import { signIn } from './kit/sign-in'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()
// The tests found workspaces, hold calls and end sessions in one shared app, so each begins with a
// reset.
beforeEach(app.reset)

const rail = (page: Page) => page.getByRole('navigation', { name: 'Workspaces' })
const tiles = (page: Page) => rail(page).getByRole('listitem').getByRole('button')
/**
 * The name matches as a part, so "Northwind" also finds "Northwind (active workspace)".
 */
const tile = (page: Page, name: string) => rail(page).getByRole('button', { name })
const sidebar = (page: Page) => page.getByRole('complementary', { name: 'Home' })

const initials = async (page: Page) => (await tiles(page).allTextContents()).join(' ')

/** Yara in Northwind, with all her workspaces in the rail. */
async function enterAll(workspaces: readonly string[]): Promise<Page> {
  const page = await app.newPage()
  await page.goto('/login')
  await signIn(page, app.practice.sampleAccounts[0]!)
  await page.getByRole('button', { name: 'Northwind' }).click()
  await page.getByRole('link', { name: 'Add workspace' }).click()
  for (const name of workspaces) await page.getByRole('button', { name }).click()
  await page.getByRole('button', { name: 'Done' }).click()
  // Northwind adds one to the names given, and no more than four tiles show at first: one name
  // gives two tiles, five names give four.
  await expect.poll(() => tiles(page).count()).toBe(Math.min(4, workspaces.length + 1))
  return page
}

it('puts a held tile in another place, where it stays', async () => {
  const { call, signIn } = talkTo(app.practice)
  const yara = await signIn(app.practice.sampleAccounts[0]!.email)
  const founded = ['Tidal Works', 'Quill House', 'Ember Studio']
  for (const name of founded) await call('/api/orgs/create', yara, { name })
  const page = await enterAll(['Harbor Supply', 'Lumen Labs', ...founded])
  await expect.poll(() => initials(page)).toBe('N HS LL TW')
  // The field of the page takes the keyboard when it comes.
  await page.locator('main [role=textbox]:focus').waitFor()

  // The tile is gripped 20 pixels inside its corner. Moving from y + 20 to y - 70 carries it 90
  // pixels up, which passes the check for more than 60.
  const { x, y } = (await tile(page, 'Lumen Labs').boundingBox())!
  await page.mouse.move(x + 20, y + 20)
  await page.mouse.down()
  // The tile counts as dragged only after it has been held for a moment, so the pointer must not
  // move before the mark is there.
  await rail(page).locator('[data-dragged]').waitFor()
  await page.mouse.move(x + 20, y - 70, { steps: 4 })
  await expect.poll(async () => (await tile(page, 'Lumen Labs').boundingBox())!.y).toBeLessThan(y - 60)
  await page.mouse.up()
  await expect.poll(() => initials(page)).toBe('LL N HS TW')
  // From "LL N HS TW" the key moves HS one place up, past N.
  await tile(page, 'Harbor Supply').press('Alt+ArrowUp')
  await expect.poll(() => initials(page)).toBe('LL HS N TW')
  // Neither the drag nor the key may count as a click on a tile: Northwind is still the open
  // workspace.
  await sidebar(page).getByText('Search Northwind').waitFor()

  await page.reload()
  await expect.poll(() => initials(page)).toBe('LL HS N TW')
  await page.getByRole('button', { name: 'Show 2 more workspaces' }).click()
  // The two that did not fit follow behind the rearranged four.
  await expect.poll(() => initials(page)).toBe('LL HS N TW QH ES')
})

it('follows a change of mind while a workspace loads', async () => {
  const page = await enterAll(['Harbor Supply', 'Lumen Labs'])
  const refusals: string[] = []
  // Listening starts after the entry, so only answers to the switching are collected.
  page.on('response', (answer) => {
    if (answer.status() >= 400) refusals.push(answer.url())
  })
  await app.pull('next-calls', { path: '/topics', isHeld: true })
  // The wait is set up before the click that causes the request, and it keeps that very request
  // for later.
  const slow = page.waitForRequest('**/api/topics')
  await tile(page, 'Harbor Supply').click()
  await sidebar(page).getByText('Search Harbor Supply').waitFor()
  await tile(page, 'Lumen Labs').click()
  await sidebar(page).getByText('Search Lumen Labs').waitFor()
  await app.pull('release-calls')
  // Waits until the late answer for Harbor Supply is in. Only then can the sidebar show whether it
  // disturbed Lumen Labs.
  await (await slow).response()
  const lumen = [...app.practice.world.conversations.values()].filter(
    ({ kind, company_id }) =>
      kind === 'topic' && app.practice.world.companies.get(company_id)?.name === 'Lumen Labs',
  )
  for (const { title } of lumen) await sidebar(page).getByTitle(title, { exact: true }).waitFor()
  expect(refusals).toEqual([])
})

it('offers an expired account for a new sign-in, and leaves the other one alone', async () => {
  const page = await enterAll(['Lumen Labs'])
  const [, mina] = app.practice.sampleAccounts
  await page.goto('/login?mode=add-account')
  await signIn(page, mina!)
  await page.getByRole('button', { name: 'Harbor Supply' }).click()
  // Returns to the first account, so that the workspace in use is not the one whose session ends.
  await tile(page, 'Northwind').click()
  await sidebar(page).getByText('Search Northwind').waitFor()

  await app.pull('end-sessions', { email: mina!.email })
  await page.reload()
  await tile(page, 'Northwind (active workspace)').waitFor()
  await sidebar(page).getByText('Storefront').waitFor()
  await tile(page, `Harbor Supply (signed out — sign in as ${mina!.email})`).click()
  await expect.poll(() => page.getByLabel('Email').inputValue()).toBe(mina!.email)
  await signIn(page, mina!)
  await tile(page, 'Harbor Supply (active workspace)').waitFor()
})

it('keeps what was written on the way to a channel in the workspace of that channel', async () => {
  const page = await enterAll(['Harbor Supply'])
  // A handler that neither answers nor continues leaves the request open, so the code of the
  // conversation page never arrives. The reload makes the browser ask for it again under this
  // route.
  await page.route(/\/assets\/conversation-page-/, () => {})
  await page.reload()
  await page.getByTitle('launch', { exact: true }).click()
  await page.waitForURL(/\/topics\//)
  await page.keyboard.type('For Northwind')
  // Read before the switch, as the address names the other workspace afterwards.
  const northwind = new URL(page.url()).searchParams.get('company')
  await tile(page, 'Harbor Supply').click()
  const keys = () =>
    page.evaluate(() => Object.keys(localStorage).filter((key) => localStorage[key] === 'For Northwind'))
  // Exactly one key may hold the text, and it has to name Northwind. A second copy under Harbor
  // Supply would fail too.
  await expect.poll(keys).toEqual([expect.stringContaining(`:${northwind}:topic:`)])
})
