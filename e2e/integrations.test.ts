/** Connecting what agents may reach, and an agent that uses it. */
import type { Locator, Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { sharedWebApp } from './kit/shared-web-app'

/**
 * All tests here use this one application, so what one of them connects may still be there for the
 * next. Each test connects a different service.
 */
const app = await sharedWebApp()

/** Searches the catalogue, and begins to connect what it finds. Answers the row. */
async function connect(page: Page, name: string): Promise<Locator> {
  await page.getByLabel('Search apps').fill(name)
  // The exact text keeps out rows that merely mention the name in a longer sentence. A locator
  // looks again at each use, so the returned row also follows later changes of the list.
  const row = page.getByRole('listitem').filter({ has: page.getByText(name, { exact: true }) })
  await row.getByRole('button', { name: 'Connect', exact: true }).click()
  return row
}

it('connects a tool server by signing in to it, and an agent looks something up there', async () => {
  const page = await app.enter()
  await page.getByRole('link', { name: 'Integrations' }).click()
  // Begins to listen before the click and is awaited only after it. A popup that opened while
  // nobody listened would be missed, and the wait would run out.
  const signIn = page.waitForEvent('popup')
  const row = await connect(page, 'Todoist')
  const popUp = await signIn
  // Registered before Allow is pressed for the same reason: the window may close by itself at
  // once. Its closing shows that the sign-in has run to its end.
  const closed = popUp.waitForEvent('close')
  await popUp.getByRole('link', { name: 'Allow', exact: true }).click()
  await closed
  await row.getByText('Connected', { exact: true }).waitFor()
  await row.getByRole('button', { name: /Todoist/ }).click()
  await page.getByText('Create item').waitFor()
  await expect.poll(() => page.getByRole('dialog').textContent()).toContain('Connected')
  await page.keyboard.press('Escape')

  await page.getByRole('link', { name: 'Home' }).click()
  await page.getByTitle('Hiring').click()
  await page.getByRole('textbox', { name: 'Type your message' }).fill('What is open in Todoist?')
  await page.keyboard.press('Enter')
  // Words that only the tool server's items would bring into the thread, so the agent must have
  // used the connection. They may show more than once, and a locator with several matches would
  // throw without first().
  await page.getByText('Checkout is slow on phones').first().waitFor()
})

it('ends a sign-in in the workspace in which it was begun, wherever the user is by then', async () => {
  const page = await app.enter()
  await page.getByRole('link', { name: 'Add workspace' }).click()
  await page.getByRole('button', { name: 'Harbor Supply' }).click()
  await page.getByRole('button', { name: 'Done' }).click()
  const rail = page.getByRole('navigation', { name: 'Workspaces' })
  await rail.getByRole('button', { name: 'Northwind' }).click()
  // A project of Northwind: once it shows, the switch is complete and the sign-in begins in the
  // right workspace.
  await page.getByTitle('Storefront').waitFor()
  await page.getByRole('link', { name: 'Integrations' }).click()
  const signIn = page.waitForEvent('popup')
  await connect(page, 'Canva')
  const popUp = await signIn
  const allow = popUp.getByRole('link', { name: 'Allow', exact: true })
  // The sign-in has to stand at its question before the workspace changes, or it would not have
  // been begun in Northwind for certain.
  await allow.waitFor()
  await rail.getByRole('button', { name: 'Harbor Supply' }).click()
  // Allow may be pressed only when Harbor Supply is really in front; otherwise the test could pass
  // without the user having moved away.
  await page.getByText('Search Harbor Supply').waitFor()
  const closed = popUp.waitForEvent('close')
  await allow.click()
  await closed
  await rail.getByRole('button', { name: 'Northwind' }).click()
  await page.getByTitle('Storefront').waitFor()
  await page.getByRole('link', { name: 'Integrations' }).click()
  await page.getByLabel('Search apps').fill('Canva')
  // Polled because the list fills in after the search. Exactly one is asked for: 0 means the
  // connection went elsewhere, 2 that another row claims it too.
  await expect.poll(() => page.getByRole('main').getByText('Connected', { exact: true }).count()).toBe(1)
})

it('takes a new key for a server of one’s own without leaving the dialog, and gives the focus back', async () => {
  const page = await app.enter()
  await page.goto('/app/integrations')
  await page.getByRole('button', { name: 'Add custom MCP' }).click()
  await page.getByRole('combobox', { name: 'Authentication' }).click()
  await page.getByRole('option', { name: 'API key' }).click()
  // Opened and chosen from by keyboard, so that the focus has a definite place to return to when
  // the inner dialog closes.
  await page.getByRole('combobox', { name: 'Secret for Authorization' }).press('Enter')
  await page.getByRole('option', { name: 'New secret…' }).press('Enter')
  const secret = page.getByRole('dialog', { name: 'Add Secret' })
  await secret.getByLabel('Name').fill('CRM_KEY')
  await secret.getByRole('textbox', { name: 'Value' }).fill('a-key-that-is-long')
  await page.keyboard.press('Enter')
  // One check for two things: the element in focus reads CRM_KEY only if the focus has left the
  // closed dialog and the new secret is already chosen where it lands.
  await expect.poll(() => page.locator(':focus').textContent()).toBe('CRM_KEY')
})

it('connects a service with a key, which can be tried again when the service refuses it', async () => {
  const page = await app.enter()
  await page.goto('/app/integrations')
  const row = await connect(page, 'Render')
  const dialog = page.getByRole('dialog', { name: 'Set up Render' })
  // The practice service refuses this key and takes the longer one below. The dialog has to stay
  // open in between, and fill replaces the refused key, so nothing needs clearing.
  await dialog.getByLabel('API key', { exact: true }).fill('short')
  await page.keyboard.press('Enter')
  await dialog.getByText('refused the key').waitFor()
  await dialog.getByLabel('API key', { exact: true }).fill('a-key-that-is-long')
  await page.keyboard.press('Enter')
  await row.getByText('Connected', { exact: true }).waitFor()
  await expect.poll(() => dialog.count()).toBe(0)
})

it('connects what an agent asks for, which then goes on with it by itself', async () => {
  const page = await app.enter()
  await page.getByTitle('Hiring').click()
  await page.getByRole('textbox', { name: 'Type your message' }).fill('What is open in Linear?')
  await page.keyboard.press('Enter')
  // The agent's request brings up the button, but the popup comes only with the click, so
  // listening from here on is early enough.
  const signIn = page.waitForEvent('popup')
  await page.getByRole('button', { name: 'Connect Linear' }).click()
  await (await signIn).getByRole('link', { name: 'Allow', exact: true }).click()
  await page.getByText('This is what Linear says').waitFor()
  // The notice may go a moment after the answer appears, hence the poll. Nothing is typed after
  // Allow, so the agent has gone on by itself.
  await expect.poll(() => page.getByText('Paused until you').count()).toBe(0)
})
