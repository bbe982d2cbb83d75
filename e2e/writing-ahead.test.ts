/** Whoever has called for a page writes on at once. What they write is for that page, however late it comes. */
import { stableId } from '@practice/workspace/world'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { sharedWebApp } from './kit/shared-web-app'

/**
 * One app and one practice world serve all tests here, so what a test sends or makes stays for
 * those after it. Checks on the world therefore look for particular words or count from a number
 * taken beforehand.
 */
const app = await sharedWebApp()

/**
 * Matches the script files of the three kinds of conversation page by the start of their names. If
 * such a file were named otherwise, it would no longer be held, and the tests would type into a
 * page that is already there.
 */
const CONVERSATIONS = /\/assets\/(?:project-thread|conversation-page|dm-page)-/
/**
 * The key of a thread names its project too, so thread('Tax rates for 2027') ends in the id of
 * 'thread storefront Tax rates for 2027'.
 */
const thread = (title: string) =>
  `/p/${stableId('project storefront')}/${stableId(`thread storefront ${title}`)}`
/**
 * A locator is looked up anew at each use, so the same call finds the field of whatever page is
 * shown by then.
 */
const field = (page: Page) => page.getByRole('main').locator('[role=textbox]')
/**
 * Nothing is trimmed, so a space at the end counts in the comparisons.
 */
const written = (page: Page) => field(page).evaluate((element) => element.textContent)
const hasFocus = (page: Page) => field(page).evaluate((element) => element === document.activeElement)

/** Has what the pages ask for wait until the answer is called. */
async function hold(page: Page, address: RegExp): Promise<() => void> {
  // The function given to a Promise runs at once, so the real resolver has taken the place of this
  // empty one before anything is returned.
  let letGo = () => {}
  const isLetGo = new Promise<void>((resolve) => (letGo = resolve))
  // All matching requests wait for the same promise. Once it is resolved it stays so, and later
  // requests pass straight through. Requests sent before this line are not caught, so hold must
  // come before the step that asks.
  await page.route(address, (route) => isLetGo.then(() => route.continue()))
  return letGo
}

/** At home, while the code of all conversations is on its way until it is let go. */
async function enterWithoutConversations() {
  const page = await app.enter()
  const letGo = await hold(page, CONVERSATIONS)
  // The first visit may already have loaded the code of the conversations. Only after a reload
  // does the page have to ask for it again, now through the hold.
  await page.reload()
  await page.getByTitle('Storefront').waitFor()
  // The code of the home page is not held, so its field comes and takes the keyboard. Each test
  // that starts here thus leaves a field that works for a page that isn't there yet.
  await expect.poll(() => hasFocus(page)).toBe(true)
  return { page, letGo }
}

/**
 * The name goes into the pattern as it is, so it must have no characters that are special there.
 * The table below passes only the page, which leaves the project at 'Hiring'.
 */
const newThread = async (page: Page, project = 'Hiring') => {
  await page.getByRole('button', { name: new RegExp(`^${project}`) }).hover()
  await page.getByRole('button', { name: `New thread in ${project}` }).click()
}
const openChannel = (page: Page) => page.getByTitle('launch', { exact: true }).click()
const find = async (page: Page, text: string, kind: RegExp) => {
  await page.keyboard.press('Control+k')
  await page.getByRole('dialog').getByRole('combobox').fill(text)
  // Enter is pressed only when a fitting result is listed. The case of an Enter that comes before
  // the answer has a test of its own below.
  await page.getByRole('option', { name: kind }).first().waitFor()
  await page.keyboard.press('Enter')
}

test.each([
  ['a new thread', newThread, /\/new\b/],
  ['a channel', openChannel, /\/topics\//],
  ['a channel that was searched for', (page: Page) => find(page, 'launch', /launch/), /\/topics\//],
  ['a person who was searched for', (page: Page) => find(page, 'Mina Kovacs', /Mina/), /\/dms\//],
])('what is written on the way to %s stands there', async (_, go, path) => {
  const { page, letGo } = await enterWithoutConversations()
  await go(page)
  // Backspace has to work on letters that have no field yet: 'Fix the lok' becomes 'Fix the lo',
  // and 'ck ' makes it 'Fix the lock '. The space at the end shows that the text is handed over
  // untrimmed.
  await page.keyboard.type('Fix the lok')
  await page.keyboard.press('Backspace')
  await page.keyboard.type('ck ')
  // Let go only after the last key, so that none of these can have reached the real field by
  // itself.
  letGo()
  await page.waitForURL(path)
  await expect.poll(() => written(page)).toBe('Fix the lock ')
  // These keys go to the real field. They come out right only if it has the keyboard and the caret
  // stands behind the text that was handed over.
  await page.keyboard.type('now')
  expect(await written(page)).toBe('Fix the lock now')
})

test('the field of a page that is at hand has the keyboard at once, also after a search', async () => {
  const page = await app.enter()
  // Opening one channel first brings the code that the next one needs, so nothing has to be waited
  // for after the search.
  await page.getByTitle('design', { exact: true }).first().click()
  await find(page, 'launch', /launch/)
  // Typed right after Enter, without waiting for address or focus. A field that took the keyboard
  // late would miss the first letters.
  await page.keyboard.type('It is on')
  await expect.poll(() => written(page)).toBe('It is on')
})

const newChannel = (page: Page) => page.getByRole('button', { name: 'New channel' }).click()
/** The name has reached its field, however fast it was typed. */
const channelIsBeingMade = (page: Page) =>
  page.locator('[aria-label="New channel name"][aria-busy="true"]').waitFor()
const newMessage = (page: Page) => page.getByRole('button', { name: 'New direct message' }).click()

test.each([
  ['the name of a new channel', newChannel, 'New channel name'],
  ['the search for people', newMessage, 'Search people'],
])('%s takes nothing that was written for a page before', async (_, callFor, label) => {
  const { page, letGo } = await enterWithoutConversations()
  // Held separately from the conversations, so that 'Mina' can be typed while neither the thread's
  // page nor the picker has come.
  const showPicker = await hold(page, /\/assets\/people-picker-/)
  await newThread(page)
  await page.keyboard.type('For the thread')
  await callFor(page)
  await page.keyboard.type('Mina')
  // The picker is let go first, while the thread still waits. If both texts were kept in one
  // place, 'For the thread' would turn up in this field.
  showPicker()
  await expect
    .poll(() =>
      page
        .getByRole('textbox', { name: label })
        .or(page.getByRole('combobox', { name: label }))
        .inputValue(),
    )
    .toBe('Mina')
  // Only now can the thread's field come, and it must get its own words without 'Mina'.
  letGo()
  await expect.poll(() => written(page)).toBe('For the thread')
})

/**
 * Unlike find, this waits for nothing between the keys, so Enter may come before any result does.
 */
const searchAgain = async (page: Page) => {
  await page.keyboard.press('Control+k')
  await page.keyboard.type('launch')
  await page.keyboard.press('Enter')
}

test.each([
  ['in the sidebar', openChannel],
  ['by the search', searchAgain],
])('whoever opens the open conversation again %s writes on there', async (_, again) => {
  const page = await app.enter()
  await openChannel(page)
  await expect.poll(() => hasFocus(page)).toBe(true)
  await page.keyboard.type('It is ')
  await again(page)
  // The page is open already, so no new field comes that could take the keyboard. It has to return
  // to the old one, behind 'It is ', for the two parts to make 'It is on'.
  await page.keyboard.type('on')
  await expect.poll(() => written(page)).toBe('It is on')
})

test('a new thread that is called for while the one before is being made has letters of its own', async () => {
  const page = await app.enter()
  // The end of the pattern keeps it to the address that threads are made at; addresses below a
  // single thread pass.
  const start = await hold(page, /\/api\/projects\/[^/]+\/threads$/)
  await newThread(page)
  await page.keyboard.type('Sort the stamps')
  await page.keyboard.press('Enter')
  // The message is shown although its request is still held, so the first thread is on its way
  // when the second is called for.
  await page.getByRole('main').getByText('Sort the stamps', { exact: true }).waitFor()
  await newThread(page)
  await page.keyboard.type('Sort the ')
  start()
  // Read from the world behind the server and not from the page, which shows a message before it
  // has arrived.
  const said = () => [...app.practice.world.messages.values()].flat().map(({ content }) => content)
  await expect.poll(said).toContain('Sort the stamps')
  // The second half is typed after the first thread has been made. Had its answer emptied or
  // replaced the field, 'Sort the coins' would not come out whole.
  await page.keyboard.type('coins')
  await expect.poll(() => written(page)).toBe('Sort the coins')
  // The answer for the first thread must not take the user from the second, which has no address
  // of its own yet.
  expect(page.url()).toMatch(/\/new\b/)
})

test('two channels that are made one right after the other keep their names and words apart', async () => {
  const page = await app.enter()
  // Matches /api/topics with or without a query, but not the address of a single topic such as
  // /api/topics/1.
  const create = await hold(page, /\/api\/topics(?:\?|$)/)
  for (const name of ['coins', 'maps']) {
    await newChannel(page)
    await page.keyboard.type(name)
    await page.keyboard.press('Enter')
    await page.keyboard.type(`About ${name}`)
    // Without this wait the next round could press 'New channel' before the first name has been
    // taken up.
    await channelIsBeingMade(page)
  }
  create()
  await page.waitForURL(/\/topics\//)
  // Both channels are opened in turn, so words that had gone to the wrong one, or been joined,
  // would show in either.
  for (const name of ['maps', 'coins']) {
    await page.getByTitle(name, { exact: true }).click()
    await expect.poll(() => written(page)).toBe(`About ${name}`)
  }
})

const pickMina = async (page: Page) => {
  await page.getByRole('button', { name: 'New direct message' }).click()
  await page.getByRole('dialog').getByRole('combobox').fill('Mina')
  await page.getByRole('option', { name: /Mina/ }).first().click()
  // Stops with Mina picked but not yet written to. The Enter that does this belongs to the test,
  // which has to set its hold before it.
  await page.getByRole('button', { name: /^Message Mina/ }).waitFor()
}
/**
 * Only moves the keyboard to the entry. Opening it is left to the Enter in the test.
 */
const focusNextThread = (page: Page) => page.getByTitle('Faster checkout page', { exact: true }).focus()
const focusHome = (page: Page) => page.getByRole('link', { name: 'Home' }).focus()

// Each row gives the page to start from, the requests to hold, how to get ready for Enter, and the
// path that must be reached.
test.each([
  [
    'the next thread',
    thread('Tax rates for 2027'),
    /\/api\//,
    focusNextThread,
    thread('Faster checkout page'),
  ],
  ['Home', `/topics/${stableId('channel northwind launch')}`, /\/assets\/home-/, focusHome, '/'],
  ['somebody who was picked', '/', /\/api\/dms/, pickMina, `/dms/${stableId('dm northwind yara mina')}`],
])('what is written after Enter has opened %s stands there', async (_, from, address, choose, path) => {
  const page = await app.enter()
  await page.goto(from)
  // The starting page takes the keyboard when it comes. If that happened after choose, Enter would
  // go to its field instead.
  await expect.poll(() => hasFocus(page)).toBe(true)
  await choose(page)
  // Set after choose, whose own requests must still be answered, such as the search for Mina. Only
  // what Enter asks for is to wait.
  const letGo = await hold(page, address)
  await page.keyboard.press('Enter')
  await page.keyboard.type('Fix the lock')
  letGo()
  // Compares the whole path, since a pattern for '/' would fit any address.
  await page.waitForURL((url) => url.pathname === path)
  await expect.poll(() => written(page)).toBe('Fix the lock')
})

test('Enter sends what was written on the way, to nobody else', async () => {
  const { page, letGo } = await enterWithoutConversations()
  // Despite its name this lists the project ids of the conversations, one for each.
  const titles = () => [...app.practice.world.conversations.values()].map(({ project_id }) => project_id)
  const before = titles().length
  await newThread(page)
  await page.keyboard.type('Sort the letters')
  await page.keyboard.press('Enter')
  await page.keyboard.type('and answer them')
  // The address names the new thread's project although its page is still held, so it can be read
  // before anything is let go.
  const project = /\/p\/([^/]+)\/new\b/.exec(page.url())![1]
  letGo()
  await page.getByRole('main').getByText('Sort the letters', { exact: true }).waitFor()
  // The part in brackets rules out /new, so this waits until the thread has been made and has an
  // address of its own.
  await page.waitForURL(new RegExp(`/p/${project}/(?!new\\b)`))
  // Enter divides the text: what came before it is sent, and what came after stays in the field
  // unsent.
  await expect.poll(() => written(page)).toBe('and answer them')
  // Exactly one conversation has been added, in the project that was chosen. A second one, or one
  // in another project, would make the lists differ.
  expect(titles().slice(before)).toEqual([project])
})

test('a word that is being composed is finished before it goes to its field', async () => {
  const { page, letGo } = await enterWithoutConversations()
  await newThread(page)
  // Playwright's keyboard has no steps for composing, so the input is sent over the DevTools
  // protocol, which ties this test to Chromium.
  const keyboard = await page.context().newCDPSession(page)
  const compose = (text: string) =>
    keyboard.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  await compose('に')
  letGo()
  // The field arrives in the middle of a word. Moving the keyboard there at this moment would
  // break the composition off.
  await field(page).waitFor()
  await compose('にほ')
  // Ends the composition with its final text. The field must then hold just '日本', with no 'に' left
  // over from the steps before.
  await keyboard.send('Input.insertText', { text: '日本' })
  await expect.poll(() => written(page)).toBe('日本')
  expect(await hasFocus(page)).toBe(true)
})

test('whoever goes elsewhere meanwhile finds in each place what was written for it', async () => {
  const { page, letGo } = await enterWithoutConversations()
  await newThread(page)
  // The address of the new thread, kept for the way back. In this test the name hides the helper
  // above.
  const thread = page.url()
  await page.keyboard.type('For the new thread')
  await openChannel(page)
  await page.keyboard.type('For the channel')
  letGo()
  await expect.poll(() => written(page)).toBe('For the channel')
  // This loads the whole app anew, so the words must have been kept somewhere that outlasts the
  // page's memory.
  await page.goto(thread)
  await expect.poll(() => written(page)).toBe('For the new thread')
})

test('what was written at home before its field came is there for whoever comes back', async () => {
  const page = await app.enter()
  const letGo = await hold(page, /\/assets\/home-/)
  await page.reload()
  // The sidebar shows before the home page's code has come, so there is something to click while
  // home has no field.
  await page.getByTitle('Storefront').waitFor()
  await page.keyboard.type('Sort the letters')
  await openChannel(page)
  await page.waitForURL(/\/topics\//)
  // Let go only after home has been left, so its field first appears on the way back.
  letGo()
  await page.goto('/')
  await expect.poll(() => written(page)).toBe('Sort the letters')
})

test('where the page can’t come nothing that is typed presses anything, and the words are kept', async () => {
  const page = await app.enter()
  // The requests fail instead of waiting, so the page shows that it can't come and offers to
  // reload.
  await page.route(CONVERSATIONS, (route) => route.abort())
  await page.reload()
  await page.getByTitle('Storefront').waitFor()
  await newThread(page)
  await page.keyboard.type('Fix it')
  const reload = page.getByRole('button', { name: 'Reload' })
  await reload.waitFor()
  // Space and Enter would press a button that has the keyboard. The wait below checks that
  // 'Reload' is still there after both.
  await page.keyboard.type(' today ')
  await page.keyboard.press('Enter')
  await reload.waitFor()
  // Without this the reload would fail in the same way.
  await page.unroute(CONVERSATIONS)
  await reload.click()
  // The words from before and after the failure are joined; the space typed last is not among
  // them.
  await expect.poll(() => written(page)).toBe('Fix it today')
})

test('the name of a new channel and its first message are written in one go', async () => {
  const page = await app.enter()
  const letGo = await hold(page, /\/api\/topics(?:\?|$)/)
  const made: unknown[] = []
  // Notes the title of each POST. Those without a body or title give undefined, which is filtered
  // out below.
  page.on('request', (request) => request.method() === 'POST' && made.push(request.postDataJSON()?.title))
  await page.getByRole('button', { name: 'New channel' }).click()
  await page.keyboard.type('letters')
  await page.keyboard.press('Enter')
  await page.keyboard.type('Who sorts them?')
  letGo()
  await page.waitForURL(/\/topics\//)
  await expect.poll(() => written(page)).toBe('Who sorts them?')
  // One channel has been made, under the name as it stood at Enter; the message went neither into
  // the name nor into a second request.
  expect(made.filter(Boolean)).toEqual(['letters'])
})

test('Enter before there is an answer opens the first result of what was typed, not of its first letters', async () => {
  const page = await app.enter()
  await page.keyboard.press('Control+k')
  const palette = page.getByRole('dialog', { name: 'Global Search' })
  await page.keyboard.type('de')
  // The results for 'de' must be there first, for they are what a hasty Enter could open by
  // mistake.
  await palette.getByRole('option', { name: 'design' }).waitFor()
  // Selects the old text, so that 'launch' replaces it instead of making 'delaunch'.
  await page.keyboard.press('Control+a')
  // Set after the first answer, so that only the search for the new text waits.
  const letGo = await hold(page, /\/api\/search/)
  await page.keyboard.type('launch')
  await page.keyboard.press('Enter')
  await page.keyboard.type('Good morning')
  letGo()
  await page.waitForURL(/\/topics\//)
  // The address alone would fit 'design' as well. This message tells that the right channel was
  // opened.
  await page.getByRole('main').getByText('The newsletter is ready').waitFor()
  await expect.poll(() => written(page)).toBe('Good morning')
})

test('what was written to somebody whose page was given up goes to nobody else', async () => {
  const page = await app.enter()
  await openChannel(page)
  await expect.poll(() => hasFocus(page)).toBe(true)
  await page.keyboard.press('Control+k')
  const palette = page.getByRole('dialog', { name: 'Global Search' })
  await page.keyboard.type('Ines')
  await palette.getByRole('option', { name: 'ines@northwind' }).waitFor()
  // Ines is found already; what waits now is the opening of the conversation with her.
  const letGo = await hold(page, /\/api\/dms/)
  await palette.getByRole('option', { name: 'ines@northwind' }).click()
  await page.keyboard.type('For you alone')
  await page.keyboard.press('Enter')
  // Gives the page up while its request is still held, with words and an Enter already typed for
  // it.
  await page.keyboard.press('Escape')
  await palette.waitFor({ state: 'hidden' })
  await expect.poll(() => hasFocus(page)).toBe(true)
  letGo()
  await page.getByTitle('Ines Marchetti', { exact: true }).click()
  // The words wait unsent in the conversation they were meant for, in spite of the Enter.
  await expect.poll(() => written(page)).toBe('For you alone')
  await openChannel(page)
  await page.waitForURL(/\/topics\//)
  // The channel was open when the words were typed, so its field is where they could have strayed.
  await expect.poll(() => written(page)).toBe('')
  const said = [...app.practice.world.messages.values()].flat().map(({ content }) => content)
  expect(said).not.toContain('For you alone')
})

test('what is written for a new channel goes to no page that comes meanwhile', async () => {
  const page = await app.enter()
  await page.getByTitle('Jonas Oduya', { exact: true }).click()
  await expect.poll(() => hasFocus(page)).toBe(true)
  // Set while a direct conversation is open, so that after the reload it is this page that is
  // still to come.
  const showPage = await hold(page, CONVERSATIONS)
  await page.reload()
  await page.getByTitle('Storefront').waitFor()
  const create = await hold(page, /\/api\/topics(?:\?|$)/)
  await page.getByRole('button', { name: 'New channel' }).click()
  await page.keyboard.type('parcels')
  await page.keyboard.press('Enter')
  await page.keyboard.type('Who ')
  // The page of the direct conversation comes while the channel is still being made. Its field
  // must not take the keyboard from the message.
  showPage()
  await field(page).waitFor()
  await page.keyboard.type('sorts ')
  create()
  await page.waitForURL(/\/topics\//)
  // The message is typed in three parts: before the other page came, after it, and after the
  // channel was made. All must end up in one field.
  await page.keyboard.type('them?')
  await expect.poll(() => written(page)).toBe('Who sorts them?')
  await page.getByTitle('Jonas Oduya', { exact: true }).click()
  await page.waitForURL(/\/dms\//)
  await expect.poll(() => written(page)).toBe('')
})

test('an agent that has started doesn’t come between a new channel and its first message', async () => {
  const page = await app.enter()
  await expect.poll(() => hasFocus(page)).toBe(true)
  const start = await hold(page, /\/api\/projects\/[^/]+\/threads$/)
  await page.keyboard.type('Sort the parcels')
  await page.keyboard.press('Enter')
  const create = await hold(page, /\/api\/topics(?:\?|$)/)
  await page.getByRole('button', { name: 'New channel' }).click()
  await page.keyboard.type('post')
  await page.keyboard.press('Enter')
  await page.keyboard.type('Who sorts them?')
  // The thread is made while the message for the channel is being written. Its answer must not
  // lead the user away.
  start()
  const said = () => [...app.practice.world.messages.values()].flat().map(({ content }) => content)
  await expect.poll(said).toContain('Sort the parcels')
  create()
  await page.waitForURL(/\/topics\//)
  await expect.poll(() => written(page)).toBe('Who sorts them?')
})

test('a search finds a message for a new channel kept there, and not where it was written', async () => {
  const page = await app.enter()
  await expect.poll(() => hasFocus(page)).toBe(true)
  const create = await hold(page, /\/api\/topics(?:\?|$)/)
  await page.getByRole('button', { name: 'New channel' }).click()
  await page.keyboard.type('stamps')
  await page.keyboard.press('Enter')
  await page.keyboard.type('Who has some?')
  await channelIsBeingMade(page)
  // Goes to another channel while the new one is still held, so the search takes the keyboard from
  // the unfinished message.
  await find(page, 'launch', /launch/)
  await page.waitForURL(/\/topics\//)
  create()
  await page.getByTitle('stamps', { exact: true }).click()
  await expect.poll(() => written(page)).toBe('Who has some?')
})

test('whoever presses “Home” at home writes there', async () => {
  const page = await app.enter()
  await expect.poll(() => hasFocus(page)).toBe(true)
  await page.getByRole('link', { name: /Home$/ }).click()
  // The click moves the keyboard to the link, and no new page comes that would bring it back to
  // the field.
  await expect.poll(() => hasFocus(page)).toBe(true)
})

test('the search takes nothing that was written for the page before it was called', async () => {
  const page = await app.enter()
  const letGo = await hold(page, /\/assets\/home-/)
  await page.reload()
  await page.getByTitle('Storefront').waitFor()
  await page.keyboard.type('Sort the letters')
  // Home has no field yet. The end of the test expects these words still in it, so this Enter must
  // not send them.
  await page.keyboard.press('Enter')
  await page.keyboard.press('Control+k')
  await page.keyboard.type('parka')
  const search = page.getByRole('dialog', { name: 'Global Search' }).getByRole('combobox')
  // Only what was typed after the call is in the search, although the words for home were still
  // waiting for their field.
  await expect.poll(() => search.inputValue()).toBe('parka')
  letGo()
  await page.keyboard.press('Escape')
  await expect.poll(() => written(page)).toBe('Sort the letters')
})

test('whoever looks into a menu while writing writes on after Escape', async () => {
  const page = await app.enter()
  await page.goto(thread('Faster checkout page'))
  await expect.poll(() => hasFocus(page)).toBe(true)
  await page.keyboard.type('Fix')
  await page.getByRole('button', { name: /^Model: / }).click()
  await page.getByRole('menu').waitFor()
  await page.keyboard.press('Escape')
  await expect.poll(() => hasFocus(page)).toBe(true)
  // Goes on behind 'Fix', so both the text and the place of the caret must outlast the visit to
  // the menu.
  await page.keyboard.type(' the lock')
  expect(await written(page)).toBe('Fix the lock')
})

test('whoever has picked a reaction while writing writes on, and finds it by what was typed on the way', async () => {
  const page = await app.enter()
  // By now the sidebar lists newer channels in its place.
  await page.goto(`/topics/${stableId('channel northwind launch')}`)
  await expect.poll(() => hasFocus(page)).toBe(true)
  await page.keyboard.type('Well')
  const message = page.getByRole('main').locator('[data-message-id]').last()
  // Holds all further code, so the dialog opens before its search field is there and 'rocket' is
  // typed ahead of it.
  const letGo = await hold(page, /\/assets\//)
  await message.hover()
  await message.getByRole('button', { name: 'More reactions' }).click()
  const reactions = page.getByRole('dialog', { name: 'Reactions' })
  await reactions.waitFor()
  await page.keyboard.type('rocket')
  letGo()
  await expect.poll(() => reactions.getByRole('textbox').inputValue()).toBe('rocket')
  await page.keyboard.press('Enter')
  await expect.poll(() => hasFocus(page)).toBe(true)
  await page.keyboard.type(' done')
  // The reaction goes to the message alone: 'Well' and ' done' meet with nothing in between.
  expect(await written(page)).toBe('Well done')
})

test('a page without a field leaves the keyboard where it was', async () => {
  const page = await app.enter()
  await expect.poll(() => hasFocus(page)).toBe(true)
  const letGo = await hold(page, /\/assets\/skills-/)
  const skills = page.getByRole('link', { name: 'Skills' })
  await skills.focus()
  await page.keyboard.press('Enter')
  letGo()
  await page.getByRole('main').getByRole('heading', { name: 'Skills', level: 1 }).waitFor()
  // With no field to go to, the keyboard must stay on the link and not get lost when the page
  // changes.
  await expect.poll(() => skills.evaluate((element) => element === document.activeElement)).toBe(true)
})

test('whoever is at the buttons of a panel while a page is on its way stays there', async () => {
  const { page, letGo } = await enterWithoutConversations()
  await newThread(page)
  await page.getByRole('button', { name: /^Notifications, / }).click()
  const unread = page.getByRole('dialog').locator('button', { hasText: /^Unread/ })
  await unread.focus()
  await page.keyboard.press('Enter')
  // After all that the press has led to.
  const isStill = (element: Element) =>
    new Promise((resolve) => setTimeout(() => resolve(element === document.activeElement)))
  expect(await unread.evaluate(isStill)).toBe(true)
  letGo()
  await page.waitForURL(/\/new\b/)
  await field(page).waitFor()
  // The thread's field has come by now. It takes the keyboard only from somebody who hasn't moved
  // it elsewhere meanwhile.
  expect(await unread.evaluate(isStill)).toBe(true)
})
