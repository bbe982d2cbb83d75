/** Several people, or one in several windows, edit the same at the same time. */
import { talkTo } from '@practice/workspace/testing'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()

/**
 * Only clicks. Callers wait for the outcome themselves, as it may be "Saved" or a note about a
 * conflict.
 */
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
  // The wait for the new page starts before window.open, or its event could be missed. With
  // noopener the window gets no copy of the session storage, so it shares only what the whole
  // browser shares.
  const [herOther] = await Promise.all([
    yara.context().waitForEvent('page'),
    yara.evaluate((path) => void window.open(path, '_blank', 'noopener'), pathname),
  ])
  // Mina opens the skill before Yara has written anything, so her draft rests on the older text.
  const mina = await app.enter('mina@northwind.example')
  await mina.goto(pathname)
  const write = async (page: Page, text: string) => {
    await page.getByRole('textbox', { name: 'SKILL.md' }).focus()
    await page.keyboard.press('Control+End')
    await page.keyboard.type(text)
  }
  await write(mina, 'Milk comes last.')
  // Types nothing, but leaves the caret in this window at the end of the text as it is before
  // Yara's sentence arrives.
  await write(herOther, '')
  await write(yara, 'Warm the pot first.')
  await herOther.getByText('Warm the pot first.').waitFor()
  // What arrives takes the cursor nowhere.
  await herOther.keyboard.type('Boil water. ')
  // The caret stayed in front of what arrived, so "Boil water. " stands before "Warm the pot
  // first." and not behind it.
  await yara.getByText('Boil water. Warm the pot first.').waitFor()
  await save(yara)
  await yara.getByText('Saved', { exact: true }).waitFor()

  // Yara has saved since Mina began, so this save has to end in a note that shows the other text,
  // not in an overwrite.
  await save(mina)
  const note = mina.getByRole('alert').filter({ hasText: 'Somebody else has changed SKILL.md' })
  await note.getByText('Warm the pot first.').waitFor()
  await note.getByRole('button', { name: 'Take theirs' }).click()
  await note.waitFor({ state: 'detached' })
  // Taking theirs gave up her own sentence, so she writes it again, now behind the saved text and
  // with a space between.
  await write(mina, ' Milk comes last.')
  await save(mina)
  await mina.getByText('Saved', { exact: true }).waitFor()
  await mina.reload()
  await expect.poll(() => mina.getByText('Warm the pot first. Milk comes last.').count()).toBe(1)
})

test('whoever writes in a channel that somebody archives keeps the text in reach', async () => {
  const { call, signIn } = talkTo(app.practice)
  const mina = await signIn('mina@northwind.example')
  const yara = await signIn('yara@northwind.example')
  const { body } = await call('/api/topics', mina, { title: 'autumn', users: [yara.userId] })
  const page = await app.enter()
  await page.goto(`/topics/${body.id}`)
  await page.getByRole('textbox', { name: /^Message the team/ }).fill('A long thought')
  // The body is undefined because the method comes after it. The channel goes while the text is
  // still unsent.
  await call(`/api/topics/${body.id}`, mina, undefined, 'DELETE')
  await page.getByText('Conversation not found').waitFor()
  await page.getByText('A long thought').waitFor()
  // After a reload the text can only come from storage, not from the page that was open before.
  await page.reload()
  await expect.poll(() => page.getByText('A long thought').count()).toBe(1)
})

test('whoever is let into a project reads the thread that was closed to them', async () => {
  const { call, signIn } = talkTo(app.practice)
  const mina = await signIn('mina@northwind.example')
  const { userId } = await signIn('yara@northwind.example')
  const { body: project } = await call('/api/projects', mina, { name: 'Closed' })
  const threads = `/api/projects/${project.id}/threads`
  const { body: thread } = await call(threads, mina, { title: 'Plans', agent_type: 'cloud' })
  const page = await app.enter()
  await page.goto(`/p/${project.id}/${thread.id}`)
  // The refusal has to show before access is given. Otherwise the page might load with access
  // already there, and the change would go untested.
  await page.getByText("You don't have access to this conversation").waitFor()
  const users = [{ user_id: mina.userId }, { user_id: userId }]
  await call(`/api/projects/${project.id}/members`, mina, { users, groups: [] }, 'PUT')
  // Nothing reloads the page in between: it has to notice the new access by itself.
  await page.getByRole('textbox', { name: 'What should we do?' }).waitFor()
  expect(await page.getByText("Couldn't load the messages").count()).toBe(0)
})
