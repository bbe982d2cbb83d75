/** What people change is saved, however soon they leave. */
import { talkTo } from '@practice/workspace/testing'
import { stableId } from '@practice/workspace/world'
import type { Locator } from 'playwright-core'
import { expect, it } from 'vitest'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()

it('sends the last choice though the page closes while an earlier one is being saved', async () => {
  const page = await app.enter()
  const { world } = app.practice
  const project = world.projects.get(stableId('project storefront'))!
  // The long delay keeps the first save unanswered throughout the test, and its status would make
  // it fail in the end. Only a later save can therefore bring the second colour.
  const order = { path: `/projects/${project.id}`, method: 'PUT', delay: 600_000, status: 500 }
  await app.pull('next-calls', order)

  await page.goto(`/p/${project.id}/new`)
  await page.getByRole('button', { name: 'Project settings' }).click()
  const choose = (color: string) => page.getByRole('button', { name: color, exact: true }).click()
  // The wait begins together with the click, since the request could otherwise be gone before
  // anyone listens. Once both are done, the first save is on its way.
  await Promise.all([page.waitForRequest((request) => request.method() === 'PUT'), choose('Pink')])
  await choose('Amber')
  // Makes sure that the second choice was not already saved before the page is left, or the last
  // check would prove nothing.
  expect(project.meta?.color).not.toBe('amber')
  await page.goto('about:blank')
  // The project is looked up anew on each poll, in case saving replaces the object.
  await expect.poll(() => world.projects.get(project.id)?.meta?.color).toBe('amber')
})

it('leaves nothing to be sent again in another window, neither on its way nor once it has arrived', async () => {
  const page = await app.enter()
  // A page of the same context shares cookies and local storage with the first, as two windows of
  // one browser do.
  const other = await page.context().newPage()
  // Both pages go to the same path, and their fields come back in the same order: the first
  // page's, then the other's.
  const open = async (path: string, label: string) => {
    await Promise.all([page, other].map((one) => one.goto(path)))
    return [page, other].map((one) => one.getByRole('textbox', { name: label })) as [Locator, Locator]
  }
  // A textarea has a value, while an editable element has only its text. `??` keeps the empty
  // value of a cleared textarea, which is what the test waits for.
  const textOf = (field: Locator) =>
    field.evaluate((one: HTMLTextAreaElement) => one.value ?? one.textContent)

  const [first, second] = await open('/settings/help', 'Message')
  await page.getByLabel('Subject').fill('Help')
  await first.fill('It broke.')
  await expect.poll(() => textOf(second)).toBe('It broke.')
  // Sent from the window in which nothing was typed. The draft must then vanish from the one where
  // it was written.
  await other.getByRole('button', { name: 'Send message' }).click()
  await other.getByText('Message sent').waitFor()
  await expect.poll(() => textOf(first)).toBe('')

  const [mine, theirs] = await open('/', 'Describe a task')
  await mine.fill('Count the boats')
  await expect.poll(() => textOf(theirs)).toContain('Count the boats')
  // The thread is still being made.
  await app.pull('next-calls', { path: '/projects/', method: 'POST', delay: 600_000, status: 500 })
  await mine.press('Enter')
  // The request is still unanswered, so the draft has to go on sending and not on arrival.
  await expect.poll(() => textOf(theirs)).not.toContain('Count the boats')
})

// The rows differ in the last part of the address and in the word that the refusal uses for what
// is closed.
it.each([
  ['thread', stableId('thread hiring Questions for the second interview'), 'conversation'],
  ['new thread', 'new', 'project'],
])('offers what was written in a file beside a %s to whom the project is closed', async (_page, id, what) => {
  const page = await app.enter('mina@northwind.example')
  const { signIn, call } = talkTo(app.practice)
  const yara = await signIn('yara@northwind.example')
  const project = stableId('project hiring')
  // The request names the whole list of members, so leaving mina out closes the project to her and
  // naming her again lets her back in.
  const letIn = (...names: string[]) => {
    const users = names.map((name) => ({ user_id: stableId(`user ${name}`) }))
    return call(`/api/projects/${project}/members`, yara, { users }, 'PUT')
  }
  await page.goto(`/p/${project}/${id}`)
  await page.getByRole('tab', { name: 'Files' }).click()
  for (const name of ['support-lead', 'questions.md'])
    await page.getByRole('treeitem').filter({ hasText: name }).click()
  await page.getByRole('button', { name: 'Switch to Code view' }).click()
  await page.getByText('# First talk').click()
  // The text goes in at the place just clicked, without single key presses.
  await page.keyboard.insertText('My own words ')
  await page.getByLabel('Unsaved').waitFor()
  await page.getByRole('heading', { level: 1 }).click()

  // Access ends while the edit is still unsaved, which is the moment when it could be lost.
  await letIn('yara')
  await page.getByText(`You don't have access to this ${what}`).waitFor()
  const copy = page.getByRole('button', { name: 'Copy your text' })
  await copy.waitFor()
  // Leaving and coming back shows that the offer does not depend on the page staying open.
  await page.getByRole('link', { name: 'Home' }).click()
  await page.getByRole('heading', { name: 'What can I help with?' }).waitFor()
  await page.goBack()
  await copy.waitFor()
  expect(await page.getByLabel('your text', { exact: true }).textContent()).toContain('My own words')
  // Once she is let in again, the edit returns to the file as unsaved.
  await letIn('yara', 'mina')
  await page.getByLabel('Unsaved').waitFor()
})
