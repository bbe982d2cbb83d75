/** The first minute of a newcomer: from the home page to an agent at work. */
import { expect, test } from 'vitest'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()
const PLACEHOLDER = /^Describe a task/

/**
 * Read straight from the practice world, so a thread counts by what the workspace holds and not by
 * what the page shows.
 */
const threadTitles = () => [...app.practice.world.conversations.values()].map(({ title }) => title)

test('one press fills in a question, another sends it once and shows the agent’s answer', async () => {
  const page = await app.enter()
  const field = page.getByRole('textbox', { name: PLACEHOLDER })
  const written = () => field.evaluate((element) => element.textContent)
  // The workspace is shared by the tests here, so only the growth of this number says anything.
  const before = threadTitles().length
  await page.getByRole('button', { name: 'Summarize the current state' }).click()
  await expect.poll(written).toBe('Summarize the current state of this project')
  // The second click of the pair comes while the first may still be sending; the count below must
  // rise by one, not two.
  await page.getByRole('button', { name: 'Start agent' }).dblclick()
  await page.waitForURL(/\/p\/[^/]+\/[^/]+$/)
  await page.getByRole('main').getByText('Nothing has been begun here yet.').waitFor()
  expect(threadTitles()).toHaveLength(before + 1)
  // Back on the home page the field must be empty, so what was sent does not return as a draft.
  await page.goto('/')
  expect(await written()).toBe('')
})

test('an agent starts also where a newer version has taken the place of this one on the server', async () => {
  const page = await app.enter()
  const code = /\/assets\/first-message-/
  const fetched = () => page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name))
  // The file must have arrived before the route below answers 404 for it. From then on only the
  // copy that the page already holds can start the agent.
  await expect.poll(async () => (await fetched()).some((name) => code.test(name))).toBe(true)
  await page.route(code, (route) => route.fulfill({ status: 404 }))
  await page.getByRole('textbox', { name: PLACEHOLDER }).fill('Plan the party')
  await page.keyboard.press('Enter')
  await page.waitForURL(/\/p\/[^/]+\/[^/]+$/)
  await page.getByRole('main').getByText('Plan the party', { exact: true }).waitFor()
})

test('whoever has picked a project goes on writing', async () => {
  const page = await app.enter()
  const picker = page.getByRole('combobox', { name: 'Project', exact: true })
  const field = page.getByRole('textbox', { name: PLACEHOLDER })
  const hasFocus = () => field.evaluate((element) => element === document.activeElement)
  await picker.click()
  await page.getByRole('option', { name: 'Hiring', exact: true }).click()
  await expect.poll(hasFocus).toBe(true)
  await picker.focus()
  await page.keyboard.press('Enter')
  await page.getByRole('option', { name: 'Hiring', exact: true }).waitFor()
  // Escape picks nothing, so focus stays on the picker, and the next Enter opens the list again.
  await page.keyboard.press('Escape')
  await expect.poll(() => picker.evaluate((element) => element === document.activeElement)).toBe(true)

  await page.keyboard.press('Enter')
  await page.getByRole('option', { name: 'Personal', exact: true }).press('Enter')
  await expect.poll(hasFocus).toBe(true)
  // The keys go to whatever has focus. An exact match also shows that the Enter which chose the
  // option left no line break in the field.
  await page.keyboard.type('Plan')
  await expect.poll(() => field.innerText()).toBe('Plan')
})
