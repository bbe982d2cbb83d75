/** Reading conversations in a browser: what stays in place, and what follows. */
import { newId } from '@practice/workspace/world'
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { addTalk } from './kit/agent-thread'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()

const PARAGRAPH = 'Some words about what was done, and why it had to be done that way. '

/** A thread of so many messages; `open` shows it, at one of them if asked. */
async function threadOf(length: number) {
  const { world } = app.practice
  // The texts are one to five paragraphs long: message 12 has 1 + 12 % 5 = 3. The heights
  // therefore differ, and no place can be worked out from the number of messages alone. The full
  // stop after the number keeps "Message 15." from matching message 155.
  const { thread, messages, path } = addTalk(
    world,
    'Long',
    length,
    (n) => `Message ${n}. ${PARAGRAPH.repeat(1 + (n % 5))}`,
  )
  const page = await app.enter()
  return {
    page,
    messages,
    // The event goes straight to the session's listeners and is not added to the messages that a
    // page reads.
    tell: (type: string, data: object) => world.announce.toSession(thread.session_id, { type, data }),
    /** Until then, what is told passes the page by. */
    open: async (messageId?: string) => {
      // The listeners are in place before the page is opened, or the frame that confirms the
      // subscription could be missed.
      const isListening = new Promise<void>((resolve) => {
        page.on('websocket', (socket) =>
          socket.on('framereceived', ({ payload }) => {
            const frame = String(payload)
            if (frame.includes('"subscribed"') && frame.includes(thread.session_id)) resolve()
          }),
        )
      })
      await page.goto(path + (messageId ? `?messageId=${messageId}` : ''))
      await isListening
    },
  }
}

const area = (page: Page) => page.getByRole('region', { name: 'Conversation' })
/**
 * This is 0 at the very end, and otherwise the number of pixels still hidden below the view.
 */
const distanceToEnd = (page: Page) =>
  area(page).evaluate(({ scrollHeight, scrollTop, clientHeight }) => scrollHeight - scrollTop - clientHeight)
/**
 * The position is measured from the top of the window, so it stays equal only if the text does not
 * move before the reader's eyes.
 */
const topOf = async (page: Page, text: string) => (await page.getByText(text).boundingBox())?.y

it('follows an answer until the reader leaves its end, and then holds still', async () => {
  // It ends with a question: an answer to none, and that nobody has stored, goes when the page reads anew.
  const { page, open, tell } = await threadOf(13)
  await open()
  await page.getByText('Message 12.').waitFor()
  // All parts carry this one id, so they grow a single answer.
  const message_id = newId()
  let said = 0
  const say = () =>
    tell('agent_message', { message_id, content: `Part ${said++}. ${PARAGRAPH.repeat(3)}\n\n`, delta: true })
  const sayMore = async (parts: number) => {
    for (let n = 0; n < parts; n++) say()
    // The counter has already moved on: after eight parts it is 8, and the last one shown is "Part
    // 7."
    await page.getByText(`Part ${said - 1}.`).waitFor()
  }
  tell('agent_start', { message_id })
  await sayMore(8)
  await expect.poll(() => distanceToEnd(page)).toBe(0)

  // The answer keeps growing while the wheel turns, so the reader has to get away from an end that
  // is still moving.
  const speaking = setInterval(say, 20)
  await area(page).hover()
  await page.mouse.wheel(0, -600)
  await page.getByRole('button', { name: 'Scroll to bottom' }).waitFor()
  clearInterval(speaking)
  // Waiting for one more part makes sure that those told by the timer are on the page before the
  // position is measured.
  await sayMore(1)
  const before = await topOf(page, 'Part 3.')
  await sayMore(10)
  // Ten parts come in below, and the text being read may not shift at all.
  expect(await topOf(page, 'Part 3.')).toBe(before)
  expect(await distanceToEnd(page)).toBeGreaterThan(48)

  await page.getByRole('button', { name: 'Scroll to bottom' }).click()
  await expect.poll(() => distanceToEnd(page)).toBe(0)
  // Going back to the end has to take up the following again.
  await sayMore(5)
  await expect.poll(() => distanceToEnd(page)).toBe(0)
})

it('keeps the newest message above a composer that grows', async () => {
  const { page, open } = await threadOf(12)
  await open()
  await page.getByText('Message 11.').waitFor()
  const field = page.getByRole('textbox', { name: 'Type your message' })
  // Shift+Enter starts a new line instead of sending, so the field becomes taller.
  for (let line = 0; line < 6; line++) await field.press('Shift+Enter')
  const room = async () => {
    const last = await page.getByText('Message 11.').boundingBox()
    // This is the gap between the lower edge of the last message and the upper edge of the field;
    // below zero, the field would cover the message.
    return (await field.boundingBox())!.y - last!.y - last!.height
  }
  await expect.poll(room).toBeGreaterThan(0)
  expect(await distanceToEnd(page)).toBe(0)
})

it('keeps what is read in its place while older messages come in above', async () => {
  const { page, open } = await threadOf(200)
  await open()
  await page.getByText('Message 199.').waitFor()
  // The page starts with only the newer part of the thread; message 149 is not in it, while 155
  // is.
  expect(await page.getByText('Message 149.').count()).toBe(0)
  // This goes close to the top of what is loaded, which brings in older messages.
  await area(page).evaluate((element) => element.scrollTo(0, 700))
  const read = 'Message 155.'
  const before = await topOf(page, read)
  // Nobody scrolls any further, so the way from 700 to over 2000 comes from the messages put in
  // above. The text being read has to stay where it was all the same, but for less than two
  // pixels.
  await expect.poll(() => area(page).evaluate(({ scrollTop }) => scrollTop)).toBeGreaterThan(2000)
  await expect.poll(async () => Math.abs((await topOf(page, read))! - before!)).toBeLessThan(2)
})

it('opens a long conversation at the message that a link names', async () => {
  const { page, open, messages } = await threadOf(400)
  await open(messages[90]!.id)
  await page.locator('.message-search-highlight').getByText('Message 90.').waitFor()
  const found = page.locator(`[data-message-id="${messages[90]!.id}"]`)
  const fromMiddle = async () => {
    const [message, view] = [await found.boundingBox(), await area(page).boundingBox()]
    const field = await page.getByRole('textbox', { name: 'Type your message' }).boundingBox()
    // The visible part reaches from the top of the area to the top of the field. With the area at
    // 50 and the field at 650 its middle is 350; a message at 300 with a height of 120 has its own
    // at 360, which gives 10.
    return Math.abs(message!.y + message!.height / 2 - (view!.y + field!.y) / 2)
  }
  await expect.poll(fromMiddle).toBeLessThan(60)
})

it('goes through a conversation by keys, and copies what was written', async () => {
  const { page, open } = await threadOf(40)
  // Without this the test could not read the clipboard at the end.
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await open()
  await page.getByText('Message 39.').waitFor()
  // The key is pressed in the field, yet it has to scroll the conversation.
  await page.getByRole('textbox', { name: 'Type your message' }).press('PageUp')
  await page.getByRole('button', { name: 'Scroll to bottom' }).waitFor()

  await area(page).press('End')
  await expect.poll(() => distanceToEnd(page)).toBe(0)
  await area(page).press('Tab')
  // Tab moves the focus to something inside the area, which must not pull the view from its end.
  expect(await distanceToEnd(page)).toBe(0)
  expect(await area(page).locator(':focus').count()).toBe(1)

  const frame = () => area(page).evaluate((element) => getComputedStyle(element).outlineStyle)
  await page.getByText('Message 39.').click()
  await page.keyboard.press('Escape')
  // After Escape the area has the focus, and the browser counts it as visible, but no frame may be
  // drawn. Coming by Tab has to draw one, so :focus-visible alone cannot decide it.
  expect(await area(page).evaluate((element) => element.matches(':focus-visible'))).toBe(true)
  expect(await frame()).toBe('none')
  await page.keyboard.press('Shift+Tab')
  await page.keyboard.press('Tab')
  expect(await frame()).toBe('solid')

  // The selection runs from the start of message 38 to the end of the last one, across all that
  // stands between the texts.
  await page.getByText('Message 38.').evaluate((first) => {
    const last = [...document.querySelectorAll('[data-message-id]')].at(-1)!
    getSelection()!.setBaseAndExtent(first, 0, last, last.childNodes.length)
  })
  await page.keyboard.press('Control+c')
  const copied = await page.evaluate(() => navigator.clipboard.readText())
  // Each message is copied as a line with name and time, then its text, with an empty line between
  // the two. The last part of the pattern lets no thumbs-up come along; the u flag makes that sign
  // count as one character.
  expect(copied).toMatch(/^Yara Olsen, .+\nMessage 38\..+\n\nOrvel, .+\nMessage 39\.[^👍]+$/u)
})

it('leaves a reader of older messages alone, until the reader writes', async () => {
  const { page, open, tell } = await threadOf(40)
  await open()
  await page.getByText('Message 39.').waitFor()
  await area(page).hover()
  await page.mouse.wheel(0, -900)
  await page.getByRole('button', { name: 'Scroll to bottom' }).waitFor()
  const read = 'Message 34.'
  const before = await topOf(page, read)
  const message = { role: 'user', sender_user_id: newId(), sender_name: 'Mina Kovacs', status: 'done' }
  tell('message', { ...message, id: newId(), content: 'News', timestamp: new Date().toISOString() })
  // The message has to be on the page, once, although the reader is far above it.
  await expect.poll(() => page.getByText('News', { exact: true }).count()).toBe(1)
  expect(await topOf(page, read)).toBe(before)

  await page.getByRole('textbox', { name: 'Type your message' }).click()
  await page.keyboard.type('Thanks')
  await page.keyboard.press('Enter')
  // Writing something oneself leads back to the end, which a message from somebody else must not
  // do.
  await expect.poll(() => distanceToEnd(page)).toBe(0)
})

it('is at rest with more short messages around the view than it likes to keep', async () => {
  const { page, messages, open } = await threadOf(120)
  const { sender_user_id } = messages[0]!
  // The messages are changed in place before the page opens, so it reads a thread of single lines
  // by one sender. Many more of them fit around the view than of the long ones.
  for (const [n, message] of messages.entries())
    Object.assign(message, { role: 'user', sender_user_id, content: `Line ${n}.` })
  await open()
  await page.getByText('Line 119.').waitFor()
  const changesWhileCalm = () =>
    area(page).evaluate(async (element) => {
      // What is counted are reports of added or removed elements, not changes of attributes.
      let changes = 0
      const observer = new MutationObserver(() => changes++)
      observer.observe(element, { childList: true, subtree: true })
      // Ten idle moments in a row give the page time for work it puts off. A list that kept adding
      // and dropping messages would go on being reported here.
      for (let n = 0; n < 10; n++) await new Promise((resolve) => requestIdleCallback(resolve))
      observer.disconnect()
      return changes
    })
  // The first rounds may still see the page loading, so the count is taken again until one round
  // is quiet.
  await expect.poll(changesWhileCalm).toBe(0)
})
