/*
 * Drives the global search by keyboard and mouse, and compares both what the palette shows and
 * which requests leave the page. The tests share one app, but enter it anew. Most go through
 * `openSearch`, which listens for requests before the palette opens and hands back a list that
 * goes on growing while the test types. The test of typing right after the shortcut enters by
 * itself, because `openSearch` would first wait for the palette.
 */
import { expect, it } from 'vitest'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()

/** Opens the search, and notes what it asks for. */
async function openSearch() {
  const page = await app.enter()
  const asked: string[] = []
  page.on('request', (request) => {
    const { pathname, search } = new URL(request.url())
    // Decoding turns `%2C` into a comma but leaves the plus that stands for a space, hence
    // `?q=parka+socks` in the expectations.
    if (pathname === '/api/search') asked.push(decodeURIComponent(search))
  })
  await page.keyboard.press('Control+k')
  const palette = page.getByRole('dialog', { name: 'Global Search' })
  await palette.getByText('Recent searches will appear here.').waitFor()
  return { page, palette, asked }
}

it('searches once the typing pauses, opens what was found, and remembers the search', async () => {
  const { page, palette, asked } = await openSearch()
  await page.keyboard.type('p')
  await palette.getByText('Type at least 2 characters to search.').waitFor()
  // In one piece: a busy machine would pause between the letters.
  await page.keyboard.insertText('arka socks')
  await palette.getByText('No matches for “parka socks”.').waitFor()
  // The exact list also shows that the single letter “p” asked for nothing.
  expect(asked).toEqual(['?q=parka+socks'])

  await page.keyboard.press('Control+a')
  await page.keyboard.insertText('parka')
  await palette.getByRole('option', { name: 'Ines Marchetti' }).waitFor()
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await expect.poll(() => page.url()).toMatch(/\/topics\/[^/]+\?messageId=[^&]+&q=parka&company=/)

  await page.keyboard.press('Control+k')
  await palette.getByRole('option', { name: 'parka' }).click()
  await palette.getByRole('option', { name: 'Ines Marchetti' }).waitFor()
  // After half a minute the same words are looked for anew.
  expect([...new Set(asked)]).toEqual(['?q=parka+socks', '?q=parka'])
})

it('says when the search is down, whatever it still finds', async () => {
  const { page, palette, asked } = await openSearch()
  const user = { id: 'u', source: { name: 'Abel' } }
  const headers = { 'X-Search-Degraded': 'true' }
  // The prepared answer does hold a user, so the count of 0 options below shows that a degraded
  // answer is not listed even in part.
  await app.pull('next-calls', { path: '/search', status: 200, body: { users: [user], total: 1 }, headers })
  await page.keyboard.type('ab')
  await palette.getByText('Search is unavailable right now.').waitFor()
  expect(await palette.getByRole('option').count()).toBe(0)
  expect(asked).toEqual(['?q=ab'])
})

it('narrows the search without leaving the text', async () => {
  const { page, palette, asked } = await openSearch()
  await page.keyboard.type('la')
  await palette.getByRole('option', { name: 'launch' }).waitFor()
  await palette.getByRole('button', { name: 'More search filters' }).click()
  await page
    .getByRole('dialog', { name: 'Search filters' })
    .getByRole('button', { name: 'Storefront' })
    .click()
  await page.keyboard.press('Escape')
  await palette.locator('input:focus').waitFor()
  await palette.getByRole('button', { name: 'People' }).click()
  await page.keyboard.type('x')
  await palette.getByText('No matches for “lax”.').waitFor()
  // The project's id differs from run to run. The pattern cuts away all that follows the name, so
  // a parameter after `project_id` would go unnoticed here.
  expect(asked.map((query) => query.replace(/project_id=.+/, 'project_id'))).toEqual([
    '?q=la',
    '?q=la&types=threads,messages&project_id',
    '?q=la&types=users&project_id',
    '?q=lax&types=users&project_id',
  ])
})

it('takes all that is typed after its key, also when it is pressed again', async () => {
  const page = await app.enter()
  await page.getByRole('button', { name: 'launch' }).click()
  await page.getByRole('textbox', { name: /^Message the team/ }).click()
  await page.keyboard.press('Control+k')
  await page.keyboard.type('first words')
  const field = page.getByRole('dialog', { name: 'Global Search' }).getByRole('combobox')
  expect(await field.inputValue()).toBe('first words')

  await page.keyboard.press('Control+k')
  await page.keyboard.type('other words')
  await page.keyboard.press('Enter')
  expect(await field.inputValue()).toBe('other words')
  // The message box had the focus before the shortcut, so keys that the search missed would have
  // ended up there, and Enter might have sent them.
  expect(await page.getByRole('main').getByText('other words').count()).toBe(0)
})

it('opens the row that one has gone to, also before there is an answer to what was typed since', async () => {
  const { page, palette } = await openSearch()
  await page.keyboard.insertText('la')
  await palette.getByRole('option', { name: 'launch' }).waitFor()
  // The handler neither answers nor continues the request, so the search for “lau” stays open and
  // the rows for “la” are all there is to choose from.
  await page.route('**/api/search?*', () => {})
  await page.keyboard.insertText('u')
  await page.keyboard.press('ArrowDown')
  await palette.getByRole('option', { name: 'Clean up old feature flags', selected: true }).waitFor()
  await page.keyboard.press('Enter')
  await expect.poll(() => page.getByRole('main').getByText('Eleven of 26.').count()).toBe(1)
})
