/** What people teach their agents, and what other tools post into channels. */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()

test('a skill is offered where people write as soon as it is saved, and the agent follows it', async () => {
  const page = await app.enter()
  await page.getByRole('link', { name: 'Skills' }).click()
  await page.getByRole('button', { name: 'New skill' }).click()
  await page.getByLabel('Name').fill('tea')
  await page.getByLabel('Description').fill('When somebody wants tea.')
  await page.getByRole('button', { name: 'Create skill' }).click()
  await page.getByRole('button', { name: 'Edit' }).click()

  // Focusing and then pressing Control+End puts the caret behind whatever the editor already
  // holds, so the sentence is appended and splits nothing.
  await page.getByRole('textbox', { name: 'SKILL.md' }).focus()
  await page.keyboard.press('Control+End')
  await page.keyboard.type('Warm the pot first.')
  // The reload comes before the save on purpose of the check: the sentence can only be back if the
  // unsaved draft is kept outside the memory of the page.
  await page.reload()
  await page.getByText('Warm the pot first.').waitFor()
  await page.getByRole('button', { name: 'Save changes' }).click()
  // Without exact, the text would match as a part and in any case, so "Unsaved" would pass for
  // "Saved".
  await page.getByText('Saved', { exact: true }).waitFor()

  await page.getByRole('link', { name: 'Home' }).click()
  await page.getByRole('textbox', { name: /^Describe a task/ }).click()
  await page.keyboard.type('/tea')
  await page.getByRole('option', { name: /Tea/ }).click()
  // Choosing the option only completes the command in the field; Enter sends it.
  await page.keyboard.press('Enter')
  const answer = page.getByRole('blockquote')
  await expect.poll(() => answer.textContent()).toContain('Warm the pot first.')
})

test('two windows of one skill keep what is written in each, and save it together', async () => {
  const page = await app.enter()
  // A second page of the same context shares its storage and sign-in, as two windows of one
  // browser do.
  const other = await page.context().newPage()
  // The file button carries only the last part of the path and the editor the whole:
  // "references/clothes.md" is opened by "clothes.md".
  const write = async (window: Page, path: string, text: string) => {
    await window
      .getByRole('button', { name: path.split('/').at(-1)! })
      .first()
      .click()
    await window.getByRole('textbox', { name: path }).focus()
    await window.keyboard.press('Control+End')
    await window.keyboard.type(text)
  }
  for (const window of [page, other]) await window.goto('/skills/custom/product-texts/edit')
  await write(page, 'SKILL.md', 'First half')
  await write(other, 'references/clothes.md', 'A note.')
  // By now the other window has written to another file. If its draft had replaced the common one,
  // the first half would be missing here.
  await write(page, 'SKILL.md', ', second half.')
  await other.reload()
  await other.getByText('First half, second half.').waitFor()
  await other.getByRole('button', { name: 'clothes.md' }).first().click()
  await other.getByText('A note.').waitFor()
  // One window saves, though the note was typed in the other, whose mark has to go without a
  // reload.
  await page.getByRole('button', { name: 'Save changes' }).click()
  await other.getByLabel('Unsaved changes').first().waitFor({ state: 'detached' })
  await other.reload()
  await other.getByText('First half, second half.').waitFor()
  expect(await other.getByLabel('Unsaved changes').count()).toBe(0)
})

test('a post to the address of a webhook appears in its channel', async () => {
  const page = await app.enter()
  await page.getByTitle('launch').first().click()
  await page.getByRole('button', { name: 'Channel settings' }).click()
  await page.getByRole('tab', { name: 'Webhooks' }).click()
  await page.getByRole('button', { name: 'Add webhook' }).click()
  await page.getByLabel('Name').fill('Build server')
  await page.getByRole('button', { name: 'Create webhook' }).click()
  const url = (await page.getByLabel('Webhook URL', { exact: true }).textContent())!
  await page.getByRole('button', { name: 'Done' }).click()
  await expect.poll(() => page.content()).not.toContain(url)
  // The greedy pattern drops everything before the last "/api" and the lookahead keeps that part,
  // so only the host changes. The call is made by Node, hence without the session of the page.
  await fetch(url.replace(/^.*(?=\/api)/, app.practice.url), {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ text: 'The build is green.' }),
  })
  await page.getByText('The build is green.').waitFor()
})
