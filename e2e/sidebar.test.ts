/*
 * Drives the sidebar in real browser pages, often two at a time, and checks that what one person
 * does to channels, conversations, threads and projects shows up in the other page. `enter` opens
 * a signed-in page and returns helpers that look inside its sidebar, while typing goes to
 * whichever input has the focus. Some steps bypass the pages: messages are sent over a bare
 * socket, and a thread is pinned by writing to the browser's storage. All tests use one
 * application, and nothing here resets it between them, so a renamed or archived channel can still
 * matter to a later test.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import type { DmConversation } from '@/core/records'
import { talkTo } from '@practice/workspace/testing'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()

/** The sidebar of somebody who has just come in. */
async function enter(email: string) {
  const page = await app.enter(email)
  const sidebar = page.getByRole('complementary', { name: 'Home' })
  const section = (name: string) => sidebar.getByRole('region', { name, exact: true })
  return {
    page,
    row: (title: string) => sidebar.getByTitle(title, { exact: true }),
    section,
    // Gives the titles in the order of the page, so that tests can check sorting. `evaluateAll`
    // does not wait for rows and returns an empty list when there are none, so callers poll or
    // wait for a row first.
    titles: (name: string) =>
      section(name)
        .locator('button[title]')
        .evaluateAll((rows) => rows.map((row) => row.getAttribute('title'))),
    /** Into the field that has just opened, once it has the focus. */
    write: async (text: string) => {
      await page.locator('input:focus').waitFor()
      await page.keyboard.type(text)
      await page.keyboard.press('Enter')
    },
    chooseFor: async (title: string, item: string) => {
      // The right click opens the row's menu. Its items are looked up in the whole page, not
      // within the sidebar.
      await sidebar.getByTitle(title, { exact: true }).click({ button: 'right' })
      await page.getByRole('menuitem', { name: item, exact: true }).click()
    },
  }
}
const YARA = 'yara@northwind.example'
const MINA = 'mina@northwind.example'
const JONAS = 'jonas@northwind.example'
const pathOf = (page: Page) => new URL(page.url()).pathname

it('shows everybody what one person does to a channel', async () => {
  const [yara, mina] = await Promise.all([enter(YARA), enter(MINA)])
  await yara.chooseFor('design', 'Rename')
  await yara.write('brand')
  await mina.row('brand').waitFor()

  // Mina opens the channel before Yara archives it, so the test also covers losing the channel one
  // is looking at: her page must go back to '/'.
  await mina.row('support').click()
  await yara.chooseFor('support', 'Archive')
  await mina.row('support').waitFor({ state: 'detached' })
  await expect.poll(() => yara.titles('Channels')).toEqual(['launch', 'brand', 'finance'])
  await expect.poll(() => pathOf(mina.page)).toBe('/')

  await yara.page.getByRole('button', { name: 'New channel' }).click()
  await yara.write('ideas')
  // `and` asks for one element that is both the row with this title and the current one, so the
  // new channel must have been opened, not just listed.
  await yara.row('ideas').and(yara.page.locator('[aria-current]')).waitFor()
  await expect.poll(() => yara.titles('Channels')).toEqual(['ideas', 'launch', 'brand', 'finance'])
})

it('brings up whoever writes, and shows a new conversation to all who are in it', async () => {
  const { call, signIn, listen } = talkTo(app.practice)
  const [yara, mina] = await Promise.all([enter(YARA), enter(MINA)])
  const jonas = await signIn(JONAS)
  const { body: dms } = await call('/api/dms', jonas)
  // Conversations are named from the viewpoint of whoever asks, so in Jonas's list the one with
  // Yara bears her name.
  const { session_id } = dms.find(({ display_name }: DmConversation) => display_name === 'Yara Olsen')
  const phone = await listen(jonas)
  phone.send({ type: 'subscribe', channel: 'chat', session_id })
  // The message is sent after the service has confirmed the subscription to the conversation.
  await phone.next('subscribed')
  phone.send({ type: 'message', session_id, content: 'Lunch?' })
  await yara.row('Jonas Oduya').getByRole('img', { name: '1 unread' }).waitFor()
  await expect.poll(async () => (await yara.titles('Direct messages'))[0]).toBe('Jonas Oduya')

  await yara.page.getByRole('button', { name: 'New direct message' }).click()
  // The first two rounds each pick a person by typing part of the name and pressing Enter. The
  // empty one just presses Enter, which finishes the choice. Each round waits for the focused
  // field again.
  for (const name of ['mina', 'jonas', '']) await yara.write(name)
  await yara.row('Mina Kovacs, Jonas Oduya').and(yara.page.locator('[aria-current]')).waitFor()
  // The same conversation has another title for Mina: each member sees the names of the others,
  // without their own.
  await mina.row('Yara Olsen, Jonas Oduya').waitFor()
})

it('lets a pinned thread be renamed, forked and archived, and a new project join the others', async () => {
  // Two pages of the same user: `elsewhere` shows whether changes reach Yara where she did not
  // make them.
  const [yara, elsewhere] = await Promise.all([enter(YARA), enter(YARA)])
  const { page, row, section, write, chooseFor } = yara
  await chooseFor('launch', 'Pin')
  await pinThread(page, 'Faster checkout page')
  await row('Faster checkout page').waitFor()
  await expect.poll(() => yara.titles('Pinned')).toEqual(['launch', 'Faster checkout page'])

  await chooseFor('Faster checkout page', 'Rename')
  await write('Quick checkout')
  await elsewhere.row('Storefront').getByText('Quick checkout').waitFor()

  await chooseFor('Quick checkout', 'Fork')
  await page.getByRole('heading', { name: 'Quick checkout (fork)' }).waitFor()
  await expect.poll(() => pathOf(page)).toMatch(/^\/p\//)

  await row('Quick checkout').hover()
  // The button's name does not say which thread it archives, so the search is narrowed to the
  // Pinned section, where this is the only thread.
  await section('Pinned').getByRole('button', { name: 'Archive thread' }).click()
  await row('Quick checkout').waitFor({ state: 'detached' })
  await expect.poll(() => yara.titles('Pinned')).toEqual(['launch'])

  // In a low window the content of a dialog scrolls, and its buttons stay.
  await page.setViewportSize({ width: 1280, height: 400 })
  await page.getByRole('button', { name: 'New project' }).click()
  const create = page.getByRole('button', { name: 'Create project' })
  // `y` is the button's upper edge measured from the top of the window, which is 400 high here. A
  // button pushed down by the content would start at 400 or more.
  expect((await create.boundingBox())!.y).toBeLessThan(400)
  await page.getByRole('textbox', { name: 'Project name' }).fill('Winter sale')
  await page.setViewportSize({ width: 1280, height: 800 })
  await page.getByRole('combobox', { name: 'Access' }).click()
  await page.getByRole('option', { name: 'Leads' }).click()
  await create.click()
  await row('Winter sale').and(page.locator('[aria-current]')).waitFor()
  await elsewhere.row('Winter sale').waitFor()
})

it('is gone through by key: one stop a list, and a row that goes leaves the focus to the next', async () => {
  const { page, row, titles } = await enter(YARA)
  await row('launch').waitFor()
  // The field of the page takes the keyboard when it comes.
  await page.locator('main [role=textbox]:focus').waitFor()
  const [first, second, third] = await titles('Channels')
  // `name` matches a part of the button's name here, since `exact` is not set.
  const isFocused = (name: string) => page.locator(':focus').and(page.getByRole('button', { name })).waitFor()
  await page.getByRole('button', { name: 'New channel' }).focus()
  // Tab enters the list at its first row, ArrowDown goes to the second, and ArrowRight to the pin
  // button within that row. The next Tab must leave the whole list, not stop at the third row.
  for (const key of ['Tab', 'ArrowDown', 'ArrowRight']) await page.keyboard.press(key)
  await isFocused('Pin thread')
  await page.keyboard.press('Tab')
  await isFocused('Direct messages')
  for (const key of ['Shift+Tab', 'Shift+Tab']) await page.keyboard.press(key)
  await isFocused('New channel')
  // The list remembers where one was: coming back by Tab lands on the second row, not on the
  // first.
  await page.keyboard.press('Tab')
  await row(second!).and(page.locator(':focus')).waitFor()

  // Shift+F10 opens the context menu of the focused row, so the second channel is archived without
  // the mouse and the focus has to move on to the third.
  await page.keyboard.press('Shift+F10')
  await page.getByRole('menuitem', { name: 'Archive', exact: true }).press('Enter')
  await row(third!).and(page.locator(':focus')).waitFor()
  await expect.poll(() => titles('Channels')).not.toContain(second)
  // An empty list would pass the check above too, so the first channel must still be there.
  expect(await titles('Channels')).toContain(first)
})

/** As its project's panel does, beside what is pinned already. */
async function pinThread(page: Page, title: string) {
  // Looked up on the test's side. The function given to `evaluate` runs in the browser and cannot
  // see these variables, so the values are passed as its argument.
  const thread = [...app.practice.world.conversations.values()].find((one) => one.title === title)!
  await page.evaluate(
    (pin) => {
      // Some key with this prefix must exist already. Otherwise `getItem` gives null, and
      // spreading the parsed null throws.
      const key = Object.keys(localStorage).find((name) => name.startsWith('orvel:dashboard-pinned-threads'))!
      localStorage.setItem(key, JSON.stringify([...JSON.parse(localStorage.getItem(key)!), pin]))
    },
    { threadId: thread.id, threadType: 'agent', projectId: thread.project_id, pinnedAt: Date.now() },
  )
  // A page gets no `storage` event for what it writes itself, so it is loaded again to read the
  // new pin.
  await page.reload()
}

it('opens a project at its newest thread, also when it is pressed before its threads are known', async () => {
  // Takes over the stored sign-in of another page, so that the route below is in place before this
  // page loads anything.
  const page = await app.newPage(await (await app.enter()).context().storageState())
  // The promise's callback runs at once and replaces this empty function with `resolve`. Until
  // `answer()` is called, each request for a list of threads is held back.
  let answer = () => {}
  const isPressed = new Promise<void>((resolve) => (answer = resolve))
  // Matches addresses that end in `/threads` or go on with a query, but not `/threads/` followed
  // by an id.
  await page.route(/\/threads(\?|$)/, async (route) => {
    await isPressed
    await route.continue()
  })
  await page.goto('/')
  await page.getByTitle('Hiring', { exact: true }).click()
  // Typed while the threads are still held back. The text must not get lost when they arrive and
  // the thread opens.
  await page.keyboard.type('Who is next?')
  answer()
  const field = page.getByRole('textbox', { name: 'Type your message' })
  await expect.poll(() => field.textContent()).toBe('Who is next?')
})
