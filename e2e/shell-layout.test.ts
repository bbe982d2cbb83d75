/*
 * Checks how the frame around the pages behaves in a browser: the width of the sidebar, its place
 * in slim windows, the history, the change of workspace and the tabs of a project. The tests read
 * positions on the screen, addresses and local storage, often after a reload to see what was kept.
 * They share one app, and each enters it anew for its own page. Many steps wait for a button or
 * heading first, because the next click depends on the state it shows.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()

const sidebar = (page: Page) => page.getByRole('complementary', { name: 'Home' })
/**
 * The function runs in the page and cannot see the variables of the test, so the key is passed in
 * as an argument.
 */
const stored = (page: Page, key: string) => page.evaluate((key) => localStorage.getItem(key), key)
const pathOf = (page: Page) => new URL(page.url()).pathname

/** Drags the sidebar's edge until it is this wide. */
async function dragSidebar(page: Page, width: number) {
  const edge = page.getByRole('separator', { name: 'Resize sidebar' })
  // The mouse is pressed where hovering has left it, so this has to come before `mouse.down`.
  await edge.hover()
  const { x } = (await edge.boundingBox())!
  const start = x + 6
  // The target is the start plus the difference in width. With 280 now and 230 wanted, the pointer
  // ends 50 to the left of its start.
  const end = start + width - Number(await edge.getAttribute('aria-valuenow'))
  await page.mouse.down()
  // A stop halfway makes this a drag of several moves instead of a single jump.
  await page.mouse.move((start + end) / 2, 300)
  await page.mouse.move(end, 300)
  await page.mouse.up()
}

it('keeps the sidebar as wide as it was left', async () => {
  const page = await app.enter()
  await dragSidebar(page, 230)
  // 230 was asked for and 240 is kept, so the sidebar has a smallest width.
  expect(await stored(page, 'orvel:dashboard-sidebar-width')).toBe('240')
  await dragSidebar(page, 330)
  // Dragged this far in, the sidebar collapses. The 330 from before must outlast both that and the
  // reload.
  await dragSidebar(page, 150)
  await page.reload()
  await page.getByRole('button', { name: 'Expand sidebar' }).click()
  await expect.poll(async () => (await sidebar(page).boundingBox())?.width).toBe(330)
  await page.keyboard.press('Control+\\')
  await expect.poll(async () => (await sidebar(page).boundingBox())?.width).toBe(0)

  // Its edge now lies below the buttons of the title bar.
  await page.getByRole('link', { name: 'Settings', exact: true }).click()
  // Playwright clicks only what would really receive the click, so an edge lying over the button
  // would make this fail.
  await page.getByRole('button', { name: 'History' }).click()
  await page.getByRole('dialog', { name: 'Recent' }).waitFor()
})

it('leaves a page where it is until the next one has come', async () => {
  const page = await app.enter()
  const heading = page.getByRole('heading', { name: 'What can I help with?' })
  // The set stays in the page and is reached through a handle, so it can go on filling while the
  // test navigates.
  const places = await heading.evaluateHandle((shown) => {
    const places = new Set([shown.getBoundingClientRect().x])
    // A heading that was taken out of the document measures 0, which would count as a move. Hence
    // the check that it is still connected.
    const note = () => shown.isConnected && places.add(shown.getBoundingClientRect().x)
    new MutationObserver(note).observe(document.body, { childList: true, subtree: true })
    return places
  })
  await page.getByRole('link', { name: 'Schedules', exact: true }).click()
  await page.getByRole('heading', { name: 'Schedules' }).waitFor()
  // The set drops repeats, so a single entry means that the heading was never seen anywhere but at
  // its first position.
  expect(await places.evaluate((all) => [...all])).toHaveLength(1)
})

it('leaves the page its room when it opens the sidebar in a slim window', async () => {
  const page = await app.enter()
  await page.setViewportSize({ width: 500, height: 800 })
  const edges = async () => {
    const { x, width } = (await page.getByRole('main').boundingBox())!
    return [x, x + width]
  }
  // The collapsed sidebar takes the first 72 pixels, and the page reaches to the edge of the
  // window.
  await expect.poll(edges).toEqual([72, 500])
  await page.getByRole('button', { name: 'Expand sidebar' }).click()
  await page.getByRole('button', { name: 'Collapse sidebar' }).waitFor()
  await expect.poll(async () => (await sidebar(page).boundingBox())?.width).toBeGreaterThan(200)
  // The sidebar is now over 200 wide and yet the page has not moved, so it lies over the page.
  expect(await edges()).toEqual([72, 500])
  // A click on the page beside the sidebar closes it. The next step relies on that, as it looks
  // for the button to expand it.
  await page.mouse.click(480, 400)
  await page.getByRole('button', { name: 'Expand sidebar' }).click()
  await sidebar(page).getByTitle('launch', { exact: true }).click()
  await page.getByRole('button', { name: 'Expand sidebar' }).waitFor()

  // A new channel is named in the sidebar, over the home page.
  await page.goto('/getting-started')
  await page.getByRole('button', { name: 'Create channel' }).click()
  // Typing goes to whatever has the focus, so the test waits until the new field has it.
  await page
    .locator(':focus')
    .and(page.getByRole('textbox', { name: 'New channel name' }))
    .waitFor()
  await page.keyboard.type('slim')
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { name: 'slim' }).waitFor()
  await page.getByRole('button', { name: 'Expand sidebar' }).waitFor()
})

it('goes back and forward among its own pages, and lists the latest', async () => {
  const page = await app.enter()
  /** Until the page is there: one that is left before it shows counts as never visited. */
  const visit = async (entry: Locator) => {
    await entry.click()
    // Waits until the entry is marked as the current one.
    await entry.and(page.locator('[aria-current]')).waitFor()
  }
  for (const name of ['launch', 'support', 'design', 'finance', 'Mina Kovacs', 'Jonas Oduya'])
    await visit(sidebar(page).getByTitle(name, { exact: true }))
  await page.getByRole('heading', { name: 'Jonas Oduya' }).waitFor()
  const last = page.url()
  await page.getByRole('button', { name: 'Back' }).click()
  // The address changes a moment after the click, so it is polled for and not read once.
  await expect.poll(() => page.url()).not.toBe(last)
  await page.getByRole('button', { name: 'Forward', exact: true }).click()
  await expect.poll(() => page.url()).toBe(last)

  // A page outside of the shell, before the present one.
  await page.evaluate(() => {
    // The second address is relative and becomes '/login?later'. One step back from it is
    // '/login'.
    for (const address of ['/login', '?later']) history.pushState(null, '', address)
  })
  await page.goBack()
  // Going back must not stop at '/login' but end on the last page of the shell.
  await expect.poll(() => page.url()).toBe(last)
  await sidebar(page).waitFor()

  // This loads a new document, so the pages visited before it are in the list only if the history
  // outlasts a load.
  await page.goto('/settings/account')
  const sections = ['Appearance', 'Security', 'MCP Connections', 'Notifications', 'Team Members', 'Groups']
  for (const name of sections) await visit(page.getByRole('link', { name }))
  await page.getByRole('button', { name: 'History' }).click()
  const recent = page.getByRole('dialog', { name: 'Recent' })
  // The latest comes first. Six sections, 'Account' and five earlier pages make twelve, and
  // 'launch', the oldest visit, is no longer listed.
  await expect
    .poll(() => recent.getByRole('button').allTextContents())
    .toEqual([
      ...sections.toReversed(),
      'Account',
      'Jonas Oduya',
      'Mina Kovacs',
      'finance',
      'design',
      'support',
    ])
  await recent.getByText('finance').click()
  await page.getByRole('banner').getByRole('heading', { name: 'finance' }).waitFor()
})

it('leaves a workspace by its home, without asking the next one for anything of the last', async () => {
  const page = await app.enter()
  await page.getByRole('link', { name: 'Add workspace' }).click()
  await page.getByText('Harbor Supply').click()
  await page.getByRole('button', { name: 'Done' }).click()
  const workspaces = page.getByRole('navigation', { name: 'Workspaces' })
  await workspaces.getByRole('button', { name: 'Northwind' }).click()
  await sidebar(page).getByTitle('Storefront').click()
  await page.getByRole('tab', { name: 'Files' }).click()

  const refusals: string[] = []
  // Listening starts just before the switch, so only refusals from here on are counted.
  page.on('response', (answer) => {
    if (answer.status() >= 400) refusals.push(answer.url())
  })
  await workspaces.getByRole('button', { name: 'Harbor Supply' }).click()
  await sidebar(page).getByText('Search Harbor Supply').waitFor()
  expect(pathOf(page)).toBe('/')
  // Waits for the network to fall quiet, so that a late request to the wrong workspace is still
  // caught.
  await page.waitForLoadState('networkidle')
  expect(refusals).toEqual([])

  await page.getByRole('button', { name: 'History' }).click()
  // The entry belongs to the other workspace. Choosing it switches back, and again arrives at the
  // home page.
  await page.getByRole('dialog', { name: 'Recent' }).getByText('Faster checkout page').click()
  await sidebar(page).getByText('Search Northwind').waitFor()
  expect(pathOf(page)).toBe('/')
})

it('opens a project as it was left', async () => {
  const page = await app.enter()
  await sidebar(page).getByTitle('Storefront').click()
  await page.getByRole('tab', { name: 'Files' }).click()
  await page.reload()
  await page.getByRole('tab', { name: 'Files', selected: true }).waitFor()

  // As a page leaves it that can open files.
  await page.evaluate(() => {
    // The rest of the key is not known here, so it is found by its beginning.
    const key = Object.keys(localStorage).find((key) => key.startsWith('orvel:dashboard-project-tabs:'))!
    const views = JSON.parse(localStorage.getItem(key)!)
    // Every stored view gets the same tabs, so it does not matter which of them the page reads.
    for (const view of Object.values<object>(views))
      Object.assign(view, {
        tabs: [{ filePath: 'src/app.ts' }, { filePath: 'README.md' }],
        activeTab: 'README.md',
      })
    localStorage.setItem(key, JSON.stringify(views))
  })
  // The page reads the changed storage only when it loads again.
  await page.reload()
  await page.getByRole('tab', { name: 'README.md', selected: true }).waitFor()
  await page.setViewportSize({ width: 1440, height: 700 })
  const edge = page.getByRole('separator', { name: 'Resize file viewer' })
  // By then the page has heard of the new size.
  await expect.poll(() => edge.getAttribute('aria-valuenow')).toBe('600')
  // The field of the page takes the keyboard when it comes.
  await page.locator('main [role=textbox]:focus').waitFor()
  // The viewer is on the right, so moving its edge to the left makes it wider: 600 becomes 612.
  await edge.press('ArrowLeft')
  expect(await stored(page, 'orvel:dashboard-file-viewer-width')).toBe('612')
  await page.getByRole('button', { name: 'Close README.md' }).click()
  // With the active tab closed, the one that remains takes its place.
  await page.getByRole('tab', { name: 'app.ts', selected: true }).waitFor()
  // At 1099 the file's tab is hidden but not closed. It comes back at 1280 without being opened
  // again.
  await page.setViewportSize({ width: 1099, height: 700 })
  await page.getByRole('tab', { name: 'app.ts' }).waitFor({ state: 'hidden' })
  await page.setViewportSize({ width: 1280, height: 700 })
  await page.getByRole('tab', { name: 'app.ts' }).waitFor()
  await page.getByRole('button', { name: 'Back to files' }).click()
  await page.getByRole('tab', { name: 'Files', selected: true }).waitFor()
})
