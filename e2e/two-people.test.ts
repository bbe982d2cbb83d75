/** Several people, or one in several windows, edit the same at the same time. */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()

const save = async (page: Page) => {
  await page.getByRole('button', { name: 'Save changes' }).click()
}

test('a saved skill shows in every window, and replaces nothing that somebody else has written in it', async () => {
  const yara = await app.enter()
  await yara.goto('/skills')
  await yara.getByRole('button', { name: 'New skill' }).click()
  await yara.getByLabel('Name').fill('tea')
  await yara.getByLabel('Description').fill('When somebody wants tea.')
  await yara.getByRole('button', { name: 'Create skill' }).click()
  await yara.getByRole('button', { name: 'Edit' }).click()
  const { pathname } = new URL(yara.url())
  const [herOther] = await Promise.all([
    yara.context().waitForEvent('page'),
    yara.evaluate((path) => void window.open(path, '_blank', 'noopener'), pathname),
  ])
  const mina = await app.enter('mina@northwind.example')
  await mina.goto(pathname)
  const write = async (page: Page, text: string) => {
    await page.getByRole('textbox', { name: 'SKILL.md' }).focus()
    await page.keyboard.press('Control+End')
    await page.keyboard.type(text)
  }
  await write(mina, 'Milk comes last.')
  await write(herOther, '')
  await write(yara, 'Warm the pot first.')
  await herOther.getByText('Warm the pot first.').waitFor()
  // What arrives takes the cursor nowhere.
  await herOther.keyboard.type('Boil water. ')
  await yara.getByText('Boil water. Warm the pot first.').waitFor()
  await save(yara)
  await yara.getByText('Saved', { exact: true }).waitFor()

  await save(mina)
  const note = mina.getByRole('alert').filter({ hasText: 'Somebody else has changed SKILL.md' })
  await note.getByText('Warm the pot first.').waitFor()
  await note.getByRole('button', { name: 'Take theirs' }).click()
  await note.waitFor({ state: 'detached' })
  await write(mina, ' Milk comes last.')
  await save(mina)
  await mina.getByText('Saved', { exact: true }).waitFor()
  await mina.reload()
  await expect.poll(() => mina.getByText('Warm the pot first. Milk comes last.').count()).toBe(1)
})
