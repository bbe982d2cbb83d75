/** The pages on which people talk with agents and with each other, as their users go about them. */
import { stableId } from '@practice/workspace/world'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openAgentThread } from './kit/agent-thread'
import { pressOn } from './kit/message-bar'
import { sharedWebApp } from './kit/shared-web-app'

/**
 * Drives the conversation pages in a browser against one practice workspace that these tests have
 * in common. A test gets its page from app.enter or openAgentThread and acts on it by role, title
 * and label, as a user would. What the service has stored is read straight from `world`, which
 * lives in the test's own process. Failures and broken connections come from levers, through
 * app.pull, or from routes laid over the page's own calls; either has to be in place before the
 * action that it is meant to hit.
 */
const app = await sharedWebApp()
const { world } = app.practice

/**
 * The field's name changes with the page, so its first word decides. The anchor keeps "Commit
 * message" out. "Reconnecting" is not matched either, so a test that breaks the connection needs a
 * locator of its own.
 */
const composer = (page: Page) => page.getByRole('textbox', { name: /^(Type|Message|What)/ })
/**
 * The id that stands in the page's address and in the service's paths, so both can be spelled out
 * without looking the project up.
 */
const STOREFRONT = stableId('project storefront')

/**
 * Presses Enter and returns without waiting for the message to go out. Callers wait for its effect
 * themselves.
 */
async function write(page: Page, text: string): Promise<void> {
  await composer(page).click()
  await page.keyboard.type(text)
  await page.keyboard.press('Enter')
}

test('a first message makes one agent, whose changes are committed and reviewed', async () => {
  const page = await app.enter()
  // Taken before anything is made, so that the check below is about the difference and not about
  // what the workspace began with.
  const before = world.conversations.size
  await page.getByTitle('Storefront').hover()
  await page.getByRole('button', { name: 'New thread in Storefront' }).click()
  await composer(page).click()
  await page.keyboard.type('Speed up the checkout page')
  // Pressed again before the thread stands, and gone on with.
  let goOn = () => {}
  // The executor runs at once, so goOn is the real resolver before the route below can be called.
  const isWritten = new Promise<void>((resolve) => (goOn = resolve))
  // Holds the call that makes the thread until goOn is called. The second Enter and the further
  // typing thus surely fall into the time when there is no thread yet.
  await page.route('**/threads', (call) => isWritten.then(() => call.continue()))
  await page.keyboard.press('Enter')
  await page.keyboard.press('Enter')
  await page.keyboard.type('But not')
  goOn()
  await page.getByRole('heading', { name: 'Speed up the checkout page' }).waitFor()
  // What was typed during the wait belongs to the next message: it must be in the field after the
  // move to the new thread, and not in the message sent.
  await expect.poll(() => composer(page).textContent()).toBe('But not')
  // After a reload the page has to get the conversation from the service again, so the answer
  // can't be a leftover of the page's own state.
  await page.reload()
  await page.getByText('Shall I publish a preview?').waitFor()
  expect(world.conversations.size).toBe(before + 1)
  // A Map keeps the order of insertion, so the last key is the newest conversation.
  const [id] = [...world.conversations.keys()].slice(-1)
  // Enter was pressed twice, yet one user message may be stored.
  expect(world.messages.get(id!)!.filter(({ role }) => role === 'user')).toHaveLength(1)
  expect(new URL(page.url()).pathname).toBe(`/p/${STOREFRONT}/${id}`)

  await page.getByRole('button', { name: 'Commit', exact: true }).click()
  // A locator is looked up anew at each use, so this one serves the commit dialog and later the
  // one for the pull request.
  const dialog = page.getByRole('dialog')
  await dialog.getByText('README.md').waitFor()
  await dialog.getByRole('textbox', { name: 'Commit message' }).fill('Count the cart once')
  await dialog.getByRole('button', { name: 'Commit', exact: true }).click()
  await page.getByRole('button', { name: 'Push' }).click()
  await page.getByRole('button', { name: 'Create PR' }).click()
  await expect
    .poll(() => dialog.getByRole('textbox', { name: 'Title' }).inputValue())
    .toBe('Count the cart once')
  await dialog.getByRole('button', { name: 'Create PR' }).click()
  await page.getByRole('button', { name: 'View PR', exact: true }).waitFor()
})

test('whoever has gone on learns that no agent was made, and finds the message', async () => {
  const page = await app.enter()
  await page.getByTitle('Storefront').hover()
  await page.getByRole('button', { name: 'New thread in Storefront' }).click()
  const path = `/projects/${STOREFRONT}/threads`
  // Ordered before the message is written: the next POST to this path is held, and gets its 503
  // only with 'release-calls'.
  await app.pull('next-calls', { path, method: 'POST', status: 503, isHeld: true })
  await write(page, 'Count the visitors')
  await page.getByTitle('launch', { exact: true }).click()
  await page.getByRole('heading', { name: 'launch' }).waitFor()
  // Released only once the other channel is open, so the failure finds the user on a page that has
  // nothing to do with the message.
  await app.pull('release-calls')
  await page.getByText("Couldn't start the agent").waitFor()
  await page.getByRole('button', { name: 'Open message' }).click()
  await expect.poll(() => composer(page).textContent()).toBe('Count the visitors')
})

test('two people write with each other, and see what the other changes', async () => {
  // Two separate sessions at the same workspace; what one of them does must reach the other
  // without a reload.
  const [yara, jonas] = [await app.enter(), await app.enter('jonas@northwind.example')]
  await yara.getByText('Jonas Oduya', { exact: true }).click()
  await jonas.getByText('Yara Olsen', { exact: true }).click()
  await write(yara, 'Lunch?')
  await jonas.getByText('Lunch?').waitFor()
  await composer(yara).click()
  // Shift+Enter breaks the line and Enter sends, which makes one message of two lines.
  for (const key of ['1', 'Shift+Enter', '2', 'Enter']) await yara.keyboard.press(key)
  const list = jonas.getByRole('paragraph').filter({ hasText: /^1\s2$/ })
  // The filter would accept a space between the digits as well. innerText gives line breaks as
  // they are rendered, so this proves that the break has survived.
  expect(await list.innerText()).toBe('1\n2')
  await write(jonas, 'Yes')
  await yara.getByText('Yes', { exact: true }).waitFor()

  await composer(jonas).click()
  // Left unsent on purpose: editing goes on in the same field, and this draft has to come back
  // when the edit is done.
  await jonas.keyboard.type('half a thought')
  await pressOn(jonas.locator('[data-message-id]', { hasText: 'Yes' }).last(), 'Edit message')
  await jonas.getByText('Editing message').waitFor()
  // Typed without a click, so the edit must have put the focus into the field, with the caret
  // behind "Yes".
  await jonas.keyboard.type(', at noon')
  await jonas.keyboard.press('Enter')
  await yara.getByText('Yes, at noon').waitFor()
  await expect.poll(() => composer(jonas).textContent()).toBe('half a thought')
})

test('a message that cannot go yet says why, and stays', async () => {
  const { pull } = app
  /** At one go: a page that connects in between would know both for a moment. */
  const connectAnew = (isSilent: boolean) => pull('drop-sockets', { silent: isSilent })
  const page = await app.enter()
  await page.getByText('Jonas Oduya', { exact: true }).click()
  // The field is renamed while the connection is away. Both names are needed to keep hold of the
  // same field throughout.
  const field = page.getByRole('textbox', { name: /^(Message Jonas|Reconnecting)/ })
  await write(page, 'Good morning')
  // The session has been there then. Before, it would take what is written.
  await expect
    .poll(() => [...app.practice.world.messages.values()].flat().map(({ content }) => content))
    .toContain('Good morning')
  await field.click()
  await page.keyboard.type('Are you there?')
  const status = page.getByRole('status').getByText('Your message stays here')
  // After a silent drop the page stays without a working connection until connectAnew(false)
  // below.
  await connectAnew(true)
  await status.waitFor()
  await page.keyboard.press('Enter')
  // Enter may neither send the text nor clear it while the connection is away.
  expect(await field.textContent()).toBe('Are you there?')

  await connectAnew(false)
  // Has to be awaited before Enter, which would otherwise be refused as it was above.
  await status.waitFor({ state: 'detached' })
  await page.keyboard.press('Enter')
  await page.locator('[data-message-id]', { hasText: 'Are you there?' }).waitFor()
  const mark = page.getByRole('img', { name: 'Not sent yet' })
  // Waiting for 'detached' succeeds at once when there is no mark, so the message itself is
  // awaited first.
  await mark.waitFor({ state: 'detached' })

  // The line is dead, and the page can't know it yet.
  await pull('silence-sockets')
  await write(page, 'Still there?')
  await mark.waitFor()
  // Nothing is pressed again after this: the new connection alone must carry the waiting message
  // out.
  await connectAnew(false)
  await mark.waitFor({ state: 'detached' })
  await page.getByText('Still there?').waitFor()
})

test('a known conversation opens where it was left, with its draft', async () => {
  // Long enough to scroll far away from the end. The index starts at 0, so the texts run from
  // "Message 1" to "Message 120".
  const answers = Array.from({ length: 120 }, (_, n) => `Message ${n + 1}\n\nwith a second line`)
  const { page } = await openAgentThread(app, ...answers)
  await page.getByText('Message 120').waitFor()
  await composer(page).click()
  await page.keyboard.type('To be continued')

  const area = page.locator('[data-chat-scroll]')
  const messages = area.locator('[data-message-id]')
  // Gives the text of the first row that reaches more than 8 pixels below the upper edge of the
  // area, and its distance from that edge. With the edge at 100, a row ending at 106 is skipped;
  // one from 60 to 140 counts, at -40. All is measured in one call, so no scrolling comes in
  // between. At least one row must be there.
  const firstSeen = () =>
    messages.evaluateAll((rows) => {
      const top = rows[0]!.closest('[data-chat-scroll]')!.getBoundingClientRect().top
      const row = rows.find((row) => row.getBoundingClientRect().bottom > top + 8)!
      return [row.textContent, Math.round(row.getBoundingClientRect().top - top)]
    })
  // The wheel turns whatever lies under the pointer, so the pointer has to be over the messages
  // first.
  await area.hover()
  await page.mouse.wheel(0, -3000)
  await page.getByRole('button', { name: 'Scroll to bottom' }).waitFor()
  // The view has come to rest.
  let left = await firstSeen()
  await expect
    .poll(async () => {
      // Two readings in a row must agree. Arrays are never equal by identity, hence the comparison
      // as strings. The last reading stays in `left` as the position to be found again.
      const now = await firstSeen()
      const isStill = String(now) === String(left)
      left = now
      return isStill
    })
    .toBe(true)
  await page.getByText('launch', { exact: true }).click()
  await page.getByRole('heading', { name: 'launch' }).waitFor()
  // The same row must come back at nearly the same height: a precision of -1 allows a difference
  // of less than 5 pixels.
  await page.goBack()
  await page.getByRole('heading', { name: 'Opening hours' }).waitFor()
  // Half a pixel may be rounded up or down.
  await expect.poll(firstSeen).toEqual([left[0], expect.closeTo(Number(left[1]), -1)])
  await expect.poll(() => composer(page).textContent()).toBe('To be continued')
})

test('a channel keeps its members when they could not be loaded', async () => {
  const page = await app.enter()
  const launch = [...world.conversations.values()].find(({ title }) => title === 'launch')!
  // Fails the reading of members alone; any other method on this path still reaches the service.
  await page.route(`**/api/topics/${launch.id}/members`, (route) =>
    route.request().method() === 'GET' ? route.fulfill({ status: 500 }) : route.continue(),
  )
  await page.getByText('launch', { exact: true }).click()
  await page.getByRole('button', { name: 'Channel participants', exact: true }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('alert').getByText("Couldn't load people").waitFor()
  // Without the loaded list the dialog doesn't know who belongs to the channel, so saving must not
  // be possible.
  expect(await dialog.getByRole('button', { name: 'Save' }).isDisabled()).toBe(true)

  // Has to go before "Try again" is pressed, or the second attempt would fail like the first.
  await page.unroute(`**/api/topics/${launch.id}/members`)
  await dialog.getByRole('button', { name: 'Try again' }).click()
  await dialog.getByText('5 people', { exact: true }).waitFor()
})

test('another tool posts into a channel until its webhook is deleted', async () => {
  const page = await app.enter()
  await page.getByText('launch', { exact: true }).click()
  await page.getByRole('button', { name: 'Show channel settings', exact: true }).click()
  await page.getByRole('tab', { name: 'Webhooks' }).click()
  await page.getByRole('button', { name: 'Add webhook', exact: true }).click()
  await page.getByRole('textbox', { name: 'Name' }).fill('Build bot')
  await page.keyboard.press('Enter')
  // Only the path of the shown address is used. The test puts it behind the workspace's own
  // address and posts there itself, past the page.
  const { pathname } = new URL(await page.getByLabel('Webhook URL', { exact: true }).innerText())
  await page.getByRole('button', { name: 'Done', exact: true }).click()
  // Sends the same body before and after the deletion, so the webhook's existence is all that
  // differs between the two results.
  const post = async () => {
    const body = JSON.stringify({ text: 'Build 12 is green' })
    const headers = { 'content-type': 'application/json' }
    return (await fetch(app.practice.url + pathname, { method: 'POST', headers, body })).ok
  }
  expect(await post()).toBe(true)
  await page.getByText('Build 12 is green').waitFor()

  await page.getByRole('button', { name: 'More actions for Build bot' }).click()
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  await page.getByRole('button', { name: 'Delete', exact: true }).click()
  // The deletion must have gone through before the next post, which could otherwise still be
  // accepted.
  await page.getByText('No webhooks yet').waitFor()
  expect(await post()).toBe(false)
})

test('each channel opens without its settings, and a project with its panel', async () => {
  const page = await app.enter()
  // The width tells an open panel from a closed one that stays in the document. Without a panel
  // the result is undefined, so the check for 0 can't pass before the panel of "design" is there.
  const settingsOf = (channel: string) =>
    page.locator(`aside[aria-label="${channel} settings"]`).evaluateAll(([panel]) => panel?.clientWidth)
  await page.getByText('launch', { exact: true }).click()
  await page.getByRole('button', { name: 'Show channel settings', exact: true }).click()
  await expect.poll(() => settingsOf('launch')).toBeGreaterThan(0)
  await page.getByText('design', { exact: true }).click()
  await expect.poll(() => settingsOf('design')).toBe(0)
  await page.reload()
  await page.getByTitle('Storefront').click()
  await page.getByRole('complementary', { name: 'Storefront panel' }).waitFor()
})

test('a message is forwarded to people and a conversation at once', async () => {
  const page = await app.enter()
  await page.getByText('Jonas Oduya', { exact: true }).click()
  await write(page, 'Read this')
  await pressOn(page.locator('[data-message-id]', { hasText: 'Read this' }), 'Forward message')

  const dialog = page.getByRole('dialog')
  const field = dialog.getByRole('combobox', { name: 'Forward to' })
  // The dialog itself has the focus here, not the field. The keys typed next must still end up in
  // the field, from the first letter on.
  await dialog.and(page.locator(':focus')).waitFor()
  await page.keyboard.type('ines@')
  expect(await field.inputValue()).toBe('ines@')
  await field.press('Enter')
  // Mina is chosen twice, once as a person and once through a conversation. Teo, whom nobody picks
  // by name, comes in with that conversation.
  for (const group of ['People', 'Direct messages']) {
    await field.click()
    await dialog.getByRole('group', { name: group }).getByText('Mina Kovacs').last().click()
  }
  await field.click()
  // Closes the list alone.
  await field.press('Escape')
  // Escape must leave the dialog open; the next step still writes into it.
  await expect.poll(() => dialog.getByRole('option').count()).toBe(0)
  // A note of mere spaces counts as none: the body checked below holds destinations and nothing
  // else.
  await dialog.getByRole('textbox', { name: 'Add a note' }).fill('  ')

  // Both waits begin before the button is pressed, as a request that has already gone out would be
  // missed.
  const opened = page.waitForRequest(
    (request) => request.url().endsWith('/dms') && request.method() === 'POST',
  )
  const sent = page.waitForRequest(/\/forward$/)
  await dialog.getByRole('button', { name: 'Forward', exact: true }).click()
  const { user_ids } = (await opened).postDataJSON() as { user_ids: string[] }
  const names = user_ids.map((id) => world.accounts.get(id)?.name)
  // The set below would hide a person named twice, so the length is checked too: four ids for four
  // people, the sender among them.
  expect(names).toHaveLength(4)
  expect(new Set(names)).toEqual(new Set(['Ines Marchetti', 'Mina Kovacs', 'Teo Engel', 'Yara Olsen']))
  expect((await sent).postDataJSON()).toEqual({ destinations: [{ thread_id: expect.any(String) }] })
  // Not all of them may read what it was forwarded from.
  await page.getByText("You don't have access to this message").waitFor()
})

test('people discuss what an agent has written beside it, and learn why replies are missing', async () => {
  const { page, thread } = await openAgentThread(app, 'The new plan costs 9 a month.')
  await page.getByText('The new plan costs').hover()
  // Read by the route at each call, so setting it to false is enough to let the second attempt
  // through.
  let isClosed = true
  // Leaves out paths with the thread's own id, so the thread keeps loading while the discussion
  // beside it fails.
  const isDiscussion = ({ pathname }: URL) =>
    pathname.startsWith('/api/messages/') && !pathname.includes(thread.id)
  await page.route(isDiscussion, (route) =>
    isClosed && route.request().method() === 'GET'
      ? route.fulfill({ status: 400, json: { error: 'The store is closed' } })
      : route.continue(),
  )
  await page.getByRole('button', { name: 'Discuss this message' }).click()
  const panel = page.getByRole('complementary', { name: 'Discussion' })
  await panel.getByText('The store is closed').waitFor()
  isClosed = false
  await panel.getByRole('button', { name: 'Try again' }).click()
  await panel.getByText('Talk it over with your team.').waitFor()

  await panel.getByRole('textbox', { name: /^Reply/ }).click()
  await page.keyboard.type('Is that too much?')
  await page.keyboard.press('Enter')
  await panel.getByText('Is that too much?').waitFor()
  // The reply is counted at the message in the thread as well, not just shown in the panel.
  await expect.poll(() => page.getByRole('button', { name: '1 reply' }).count()).toBe(1)
})

test('shows and hides the side panel in a narrow window too', async () => {
  const page = await app.enter()
  await page.getByTitle('Storefront').click()
  await page.getByRole('textbox', { name: 'Type your message' }).waitFor()
  await page.setViewportSize({ width: 500, height: 800 })
  const panel = page.getByRole('complementary', { name: 'Storefront panel' })
  await page.getByRole('button', { name: 'Show side panel' }).click()
  await panel.getByText('Worktrees').waitFor()
  await page.getByRole('button', { name: 'Hide side panel' }).click()
  // A hidden panel stays in the document and is marked inert. An attribute without a value reads
  // as '', and a missing one as null.
  await expect.poll(() => panel.getAttribute('inert')).toBe('')

  // Nor does it come back over the page where a window has become narrow at a channel, whose settings stay hidden.
  await page.setViewportSize({ width: 1280, height: 800 })
  await expect.poll(() => panel.getAttribute('inert')).toBe(null)
  await page.getByTitle('launch', { exact: true }).click()
  // Goes narrow, wide and narrow again. The sidebar's button changes its name at 720 pixels, so
  // waiting for it makes sure that the page has taken in the new width before the settings are
  // checked.
  for (const width of [500, 1280, 500]) {
    await page.setViewportSize({ width, height: 800 })
    await page.getByRole('button', { name: width < 720 ? 'Expand sidebar' : 'Collapse sidebar' }).waitFor()
    await page.getByRole('button', { name: 'Show channel settings' }).waitFor()
  }
  await page.getByRole('button', { name: 'Expand sidebar' }).click()
  await page.getByTitle('Storefront').click()
  // Asks only that the panel is in the document, since it is expected to be hidden.
  await panel.waitFor({ state: 'attached' })
  expect(await panel.getAttribute('inert')).toBe('')

  // Whoever has room for it finds it as it was in their last window that had.
  const wide = await page.context().newPage()
  // The size is set before the address is opened, so the page is wide from its first layout. It
  // shares its storage with the first page, being in the same browser context.
  await wide.setViewportSize({ width: 1280, height: 800 })
  await wide.goto(page.url())
  const widePanel = wide.getByRole('complementary', { name: 'Storefront panel' })
  await widePanel.getByText('Worktrees').waitFor()
  expect(await widePanel.getAttribute('inert')).toBe(null)
})

test('a direct message has its new name everywhere; who is refused one learns why', async () => {
  const page = await app.enter()
  await page.getByTitle('Jonas Oduya', { exact: true }).click()
  const heading = page.getByRole('heading', { name: 'Jonas Oduya' })
  await heading.hover()
  await page.getByRole('button', { name: 'Name this conversation' }).click()
  const dialog = page.getByRole('dialog', { name: 'Rename conversation' })
  await dialog.getByRole('textbox', { name: 'Name' }).fill('Lunch')
  // Refuses only the next PUT. The second press on "Save" goes through, with the name still in the
  // dialog.
  await app.pull('next-calls', { path: new URL(page.url()).pathname, method: 'PUT', status: 403 })
  await dialog.getByRole('button', { name: 'Save' }).click()
  // The text comes with the ordered answer, so the dialog must show the service's reason and not
  // one of its own.
  await dialog.getByText('Ordered answer 403.').waitFor()
  await dialog.getByRole('button', { name: 'Save' }).click()
  await page.getByRole('heading', { name: 'Lunch' }).first().waitFor()
  await expect.poll(() => page.getByTitle('Lunch', { exact: true }).count()).toBe(1)
})

test('what is written to a new agent on a worktree stays when its row is pressed, and begins anew for the next', async () => {
  const page = await app.enter()
  await page.getByTitle('Storefront').click()
  const worktree = page.getByRole('region', { name: 'tax-2027' })
  // Opens a new agent on the worktree and returns once its row and its field are there. The button
  // is reached by way of the worktree's row, which has to be hovered first.
  const begin = async () => {
    await worktree.getByRole('button', { name: /tax-2027/ }).hover()
    await worktree.getByRole('button', { name: 'New thread on worktree' }).click()
    await worktree.getByTitle('New agent').waitFor()
    await page.getByRole('textbox', { name: /^What/ }).waitFor()
  }
  await begin()
  await composer(page).click()
  await page.keyboard.type('Round down')
  // Pressing the row of the agent that is already open may not count as beginning another.
  await worktree.getByTitle('New agent').click()
  await page.getByRole('button', { name: 'Send message' }).hover()
  expect(await composer(page).textContent()).toContain('Round down')
  await begin()
  await expect.poll(() => composer(page).textContent()).not.toContain('Round down')
  // Beginning anew sets the former text aside, and "Undo" must bring it back.
  await page.getByRole('button', { name: 'Undo' }).click()
  await expect.poll(() => composer(page).textContent()).toContain('Round down')
})
