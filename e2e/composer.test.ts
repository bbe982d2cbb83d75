/** Writing a message in a real browser: caret, chips, clipboard and input methods are its doing. */
import { stableId } from '@practice/workspace/world'
import { expect, test } from 'vitest'
import { mainThreadMeter } from '../bench/main-thread'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()
/**
 * The field puts this behind a mention by itself, so it turns up in expected texts where nobody
 * typed a blank.
 */
const NO_BREAK_SPACE = '\u00a0'

/**
 * Finds the thread by its title in the practice world, opens it by its ids and leaves the caret in
 * the field. The helpers it returns act on whatever has the focus, so a test that moves the focus
 * has to bring it back before it types or pastes.
 */
async function openThread(title = 'Tax rates for 2027') {
  const page = await app.enter()
  const { world } = app.practice
  const { id, project_id } = [...world.conversations.values()].find((one) => one.title === title)!
  await page.goto(`/p/${project_id}/${id}`)
  const field = page.getByRole('textbox', { name: 'Type your message' })
  await field.click()
  return {
    page,
    field,
    keys: page.keyboard,
    mina: `<<user:${stableId('user mina')}>>`,
    // The option has to be there before Enter is pressed: with no menu open, Enter sends the
    // message.
    mention: async (typed: string, name: string) => {
      await page.keyboard.type(typed)
      await page.getByRole('option', { name, exact: true }).waitFor()
      await page.keyboard.press('Enter')
    },
    // The browser inserts nothing for an event that a script has made, so the text gets into the
    // field only through the page's own paste handling. That takes the event to be cancelable, as
    // a real one is.
    paste: (text: string) =>
      page.evaluate((text) => {
        const clipboardData = new DataTransfer()
        clipboardData.setData('text/plain', text)
        document.activeElement!.dispatchEvent(
          new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }),
        )
      }, text),
    // Reads the text as the field shows it, with mentions as names. `sent` reads what arrived in
    // the practice world, with mentions as markup.
    written: () => field.evaluate((element) => element.textContent),
    sent: () => world.messages.get(id)!.findLast(({ role }) => role === 'user')!,
  }
}

test('a mention is one letter to the keyboard, and its markup in the message', async () => {
  const { field, keys, mina, mention, written, sent } = await openThread()
  await mention('hi @mi', 'Mina Kovacs')
  await keys.type('!')
  expect(await written()).toBe(`hi @Mina Kovacs${NO_BREAK_SPACE}!`)
  // The first Backspace takes the "!", the second the mention together with its space, which
  // leaves "hi ". Each is a step of its own for undo, so two undos bring back the whole text and
  // one redo takes away only the "!".
  await keys.press('Backspace')
  await keys.press('Backspace')
  expect(await written()).toBe('hi ')
  await keys.press('Control+z')
  await keys.press('Control+z')
  expect(await written()).toBe(`hi @Mina Kovacs${NO_BREAK_SPACE}!`)
  await keys.press('Control+Shift+z')
  expect(await written()).toBe(`hi @Mina Kovacs${NO_BREAK_SPACE}`)

  // Over the chip and its space with two steps, and a letter before it.
  await keys.press('ArrowLeft')
  await keys.press('ArrowLeft')
  await keys.type('x')
  expect(await written()).toBe(`hi x@Mina Kovacs${NO_BREAK_SPACE}`)
  // A click on the chip selects it without its space, so Delete leaves the space standing, unlike
  // the Backspace above.
  await field.getByText('@Mina Kovacs').click()
  await keys.press('Delete')
  expect(await written()).toBe(`hi x${NO_BREAK_SPACE}`)
  await keys.press('Control+z')
  await keys.press('End')
  // Shift+Enter starts a new line, where Enter alone would send.
  await keys.press('Shift+Enter')
  // What goes leaves its line to what comes.
  await mention('@mi', 'Mina Kovacs')
  await keys.press('Backspace')
  await keys.type('bye')
  await keys.press('Enter')
  // The chip goes out as markup, its space goes with it unchanged, and the second line holds only
  // what was typed after the mention was deleted.
  await expect.poll(() => sent().content).toBe(`hi x${mina}${NO_BREAK_SPACE}\nbye`)
  await expect.poll(written).toBe('')
})

test('the caret can stand before a mention that begins a line', async () => {
  const { field, keys, mina, mention, written, sent } = await openThread()
  const chip = field.getByText('@Mina Kovacs')
  await keys.type('a')
  await keys.press('Shift+Enter')
  await mention('@mi', 'Mina Kovacs')
  // The mention is the first thing on its line, so there is no text before it for the caret to
  // stand in. The letter typed next has to land there all the same.
  await keys.press('Home')
  await keys.type('b')
  // A break made with Shift+Enter is no character in the field's text, so "a", the break and "b"
  // read as "ab". Only the message at the end shows the line breaks.
  expect(await written()).toBe(`ab@Mina Kovacs${NO_BREAK_SPACE}`)
  await keys.press('Backspace')

  // The mention is one step wide here too, and the line break before it one more.
  for (const key of ['ArrowRight', 'ArrowLeft', 'ArrowLeft', 'ArrowRight']) await keys.press(key)
  // From before the mention, the four keys go behind it, back before it, over the break to the end
  // of the first line, and down again. The "c" therefore stands on the second line, right before
  // the mention.
  await keys.type('c')
  expect(await written()).toBe(`ac@Mina Kovacs${NO_BREAK_SPACE}`)
  await keys.press('Backspace')
  // This one takes the break and joins the lines, which the text cannot show. The undo below
  // brings the break back; had the key done nothing, the undo would return the "c", and the
  // message would not begin with "a\nd".
  await keys.press('Backspace')
  expect(await written()).toBe(`a@Mina Kovacs${NO_BREAK_SPACE}`)
  await keys.press('Control+z')

  await chip.click()
  await keys.press('Delete')
  await keys.type('d')
  await keys.press('Control+End')
  await keys.press('Shift+Enter')
  await mention('@mi', 'Mina Kovacs')
  // The mention's own space is the last thing in the field and is missing from the message, while
  // the one after "d" is kept: blanks at the very end are not sent.
  await keys.press('Enter')
  await expect.poll(() => sent().content).toBe(`a\nd${NO_BREAK_SPACE}\n${mina}`)
})

test('mentions are copied with the text, and stand as names elsewhere', async () => {
  const { page, keys, mina, mention, written, sent } = await openThread('Numbers for week 14')
  // Without these permissions the page could not read the clipboard back below.
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await mention('for @mi', 'Mina Kovacs')
  await keys.press('Control+a')
  await keys.press('Control+x')
  expect(await written()).toBe('')
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe('for @Mina Kovacs ')
  // The plain text on the clipboard has only the name, yet pasting has to give mentions again: the
  // message is expected to hold the markup twice.
  await keys.press('Control+v')
  await keys.press('Control+v')

  await page.evaluate(() => {
    // Both forms are offered, and only the plain one may be used. Its tags stay literal text,
    // "\r\n" becomes "\n", and the break at the end is gone from the message, which leaves
    // "<b>Big</b>\nnews".
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/html', '<h1>Big</h1><script>document.title = "run"</script>')
    clipboardData.setData('text/plain', '<b>Big</b>\r\nnews\r\n')
    const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
    document.activeElement!.dispatchEvent(paste)
  })
  await keys.press('Enter')
  const copied = `for ${mina}${NO_BREAK_SPACE}`
  await expect.poll(() => sent().content).toBe(`${copied}${copied}<b>Big</b>\nnews`)
})

test('a pasted log lies in few enough pieces to be written on, and goes at once', async () => {
  const { page, field, keys, paste, written } = await openThread()
  const log = Array.from({ length: 50_000 }, (_, n) => `Line ${n} of a log that somebody has pasted whole`)
  await paste(log.join('\n'))
  await keys.type('!')
  expect(await written()).toBe(`${log.join('\n')}!`)
  // One node for each line would make 50,000. Fewer than 2,100 means that a node holds about 24
  // lines or more on average.
  expect(await field.evaluate((element) => element.childNodes.length)).toBeLessThan(2100)

  // The two ways of emptying the field are measured against each other and not against a fixed
  // time, so the test does not depend on the speed of the machine.
  const workOf = await mainThreadMeter(page)
  const takeAway = (key: string) =>
    workOf(async () => {
      await keys.press('Control+a')
      await keys.press(key)
    })
  const cut = await takeAway('Control+x')
  // The whole log has to be back, so that Delete starts from the same text as the cut did.
  await keys.press('Control+z')
  const deleted = await takeAway('Delete')
  expect(await written()).toBe('')
  expect(deleted).toBeLessThan(cut * 10)
})

test('a long text is written on like a short one', async () => {
  const { paste, keys, written } = await openThread()
  const lines = Array.from({ length: 30 }, (_, n) => `Line ${n} of what somebody has written elsewhere`)
  await paste(lines.join('\n'))
  await keys.type('!')
  expect(await written()).toBe(`${lines.join('\n')}!`)
  // From the last line to the first, each is joined to the one above, wherever the field parts them.
  for (let n = 0; n < 29; n++) {
    // After a join the caret stands where the two lines met, so Home leads to the start of the
    // upper one, ready for the next join. Thirty lines take 29 joins.
    await keys.press('Home')
    await keys.press('Backspace')
  }
  expect(await written()).toBe(`${lines.join('')}!`)
  await keys.press('Control+z')
  expect(await written()).toBe(`${lines[0]}\n${lines.slice(1).join('')}!`)
})

test('the caret goes up and down a long text, and what is selected over many lines is replaced', async () => {
  const { paste, keys, written } = await openThread()
  const lines = Array.from({ length: 60 }, (_, n) => `Line ${n} of what somebody has written elsewhere`)
  await paste(lines.join('\n'))
  await keys.type('!')
  for (let n = 0; n < 40; n++) await keys.press('ArrowUp')
  await keys.press('Home')
  await keys.type('up ')
  for (let n = 0; n < 20; n++) await keys.press('ArrowDown')
  await keys.press('Home')
  await keys.type('down ')
  // `with` returns a copy, so `lines` keeps the texts without the additions.
  const expected = lines.with(19, `up ${lines[19]}`).with(39, `down ${lines[39]}`)
  expect(await written()).toBe(`${expected.join('\n')}!`)

  await keys.press('Home')
  await keys.press('Control+Shift+Home')
  await keys.type('x')
  expect(await written()).toBe(`x${expected.slice(39).join('\n')}!`)
  await keys.press('Control+z')
  expect(await written()).toBe(`${expected.join('\n')}!`)
})

test('the keys of an input method are its own', async () => {
  const { page, keys, written, sent } = await openThread('Questions for the second interview')
  // The message object itself is kept: the later `toBe` compares identity, so even a new message
  // with the same content would be noticed.
  const before = sent()
  // Playwright's keyboard cannot compose text, so the compositions go through the DevTools
  // protocol, which only Chromium speaks.
  const browser = await page.context().newCDPSession(page)
  const compose = (text: string) =>
    browser.send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    })
  // The mention menu opens and closes once before anything is composed, so the Enter below also
  // shows that no menu is still waiting for it.
  await keys.type('@')
  await page.getByRole('option', { name: 'Orvel' }).waitFor()
  await keys.press('Backspace')
  await compose('に')
  await compose('にほん')
  // During a composition Enter belongs to the input method. It must neither send the message nor
  // break the line.
  await keys.press('Enter')
  expect(await written()).toBe('にほん')
  // Ends the composition, with the final text in place of "にほん".
  await browser.send('Input.insertText', { text: '日本' })
  expect(await written()).toBe('日本')
  expect(sent()).toBe(before)
  // All stages of the composition are one step for undo: the field is empty at once, without
  // passing through "にほん" or "に".
  await keys.press('Control+z')
  expect(await written()).toBe('')
  await keys.press('Control+y')
  await keys.press('Enter')
  await expect.poll(() => sent().content).toBe('日本')
})

test('menus tell screen readers which entry is active', async () => {
  const { page, field, keys } = await openThread()
  await keys.type('see /product')
  // Gives the entry's text only if two things agree: the field names the row as its active one,
  // and that row says it is selected. If either is missing, the result is null.
  const active = () =>
    field.evaluate((element) => {
      const row = document.getElementById(element.getAttribute('aria-activedescendant') ?? '')
      return row?.getAttribute('aria-selected') === 'true' ? row.textContent : null
    })
  // Those of the workspace come after the built-in ones.
  await page.getByRole('option', { name: /product.texts/i }).waitFor()
  // Read only after the workspace's entry has come, as the list would otherwise still grow and
  // `names` would miss some of it.
  const names = await page.getByRole('option').allTextContents()
  expect(names.at(-1)).toContain('Add skill…')
  expect(await active()).toBe(names[0])
  await keys.press('ArrowDown')
  await expect.poll(active).toBe(names[1])
  await keys.press('Escape')
  await expect.poll(active).toBe(null)
  await page.getByRole('listbox').waitFor({ state: 'detached' })
  await keys.press('Control+a')
  await keys.press('Backspace')
})

test('text and files stay until both are sent, whatever happens to the upload', async () => {
  const { page, field, keys, written, sent } = await openThread('Why do pictures load twice?')
  const files = page.getByRole('list', { name: 'Attached files' }).getByRole('listitem')
  await page
    .getByLabel('Files to attach')
    .setInputFiles(
      ['a b.txt', 'wrong.txt'].map((name) => ({ name, mimeType: 'text/plain', buffer: Buffer.from(name) })),
    )
  // Whoever takes a file back goes on writing.
  await page.getByRole('button', { name: 'Remove file wrong.txt' }).click()
  await keys.type('look')

  await app.pull('next-calls', { path: '/upload/chat', status: 500 })
  await field.press('Enter')
  await page.getByText('Failed to upload files').waitFor()
  // The failed upload gives back both parts, the one file that was not removed and the text.
  await expect.poll(() => files.count()).toBe(1)
  await expect.poll(written).toBe('look')

  // Interrupted by another start of the page, both are back.
  await page.route('**/api/upload/chat', () => {}, { times: 1 })
  // The route above neither answers nor passes the request on, so this upload hangs until the
  // reload breaks it off. With `times: 1` the next upload is free again.
  await field.press('Enter')
  // No file in the list means that the sending has begun. A reload before that would only test a
  // draft that was never sent.
  await expect.poll(() => files.count()).toBe(0)
  await page.reload()
  await expect.poll(() => files.count()).toBe(1)
  await expect.poll(written).toBe('look')

  // Left in mid-upload, it goes out all the same.
  let goOn = () => {}
  // Holds the upload until `goOn` is called. A promise runs its function at once, so `goOn`
  // already is the real one when the route is set up.
  const returned = new Promise<void>((resolve) => {
    goOn = resolve
  })
  await page.route('**/api/upload/chat', (route) => returned.then(() => route.continue()), { times: 1 })
  await field.press('Enter')
  await expect.poll(() => files.count()).toBe(0)
  await page.getByText('launch', { exact: true }).click()
  // The thread has to be off the screen before the upload may go on, or it would not finish in the
  // sender's absence.
  await page.getByText('look', { exact: true }).waitFor({ state: 'detached' })
  goOn()
  // The file's markup follows the text after a blank, and "a b.txt" has become "a_b.txt" there.
  await expect
    .poll(() => sent())
    .toMatchObject({
      content: 'look <<file:.orvel/attachments/a_b.txt>>',
      media: [expect.any(String)],
    })
})

test('a correction that is being written outlasts a look elsewhere and a reload', async () => {
  const page = await app.enter()
  await page.getByTitle('Jonas Oduya').first().click()
  await page.getByText('I asked Orvel to find out why.').hover()
  await page.getByRole('button', { name: /^Edit/ }).first().click()
  await page.getByText('Editing message').waitFor()
  // The last textbox is looked up anew at each use, so the same locator finds the correction again
  // after the change of thread and after the reload.
  const field = page.getByRole('textbox').last()
  await field.focus()
  await page.keyboard.press('End')
  await page.keyboard.type(' Soon')
  await page.getByTitle('design').first().click()
  await page.getByTitle('Jonas Oduya').first().click()
  const corrected = 'I asked Orvel to find out why. Soon'
  await expect.poll(() => field.textContent()).toBe(corrected)
  await page.reload()
  await expect.poll(() => field.textContent()).toBe(corrected)

  // Fills the browser's storage: the sizes go from 8,388,608 characters down to 1 by halves, and
  // one that does not fit is skipped for the next smaller one. Hardly any room is left for a
  // draft.
  await page.evaluate(() => {
    for (let length = 2 ** 23; length >= 1; length /= 2)
      try {
        localStorage.setItem(`rest-${length}`, ' '.repeat(length))
      } catch {
        // Half of it may fit.
      }
  })
  await field.focus()
  // 500 times 11 characters make 5,500 more, too many for the room that is left, so the page has
  // to say that it cannot keep them.
  await page.keyboard.insertText('er or later'.repeat(500))
  await page.getByText("Your text can't be kept here").waitFor()
})

test('the caret stays in view, and one blank stands behind a mention', async () => {
  const { page, field, keys, mention, written } = await openThread('Numbers for week 14')
  await mention('@mi', 'Mina Kovacs')
  // The typed blank takes the place of the one that came with the mention, so one ordinary blank
  // stands there and not two.
  await keys.type(' hello')
  expect(await written()).toBe('@Mina Kovacs hello')
  await keys.press('Shift+Enter')
  await page.evaluate(() => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', 'line\n'.repeat(60))
    const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
    document.activeElement!.dispatchEvent(paste)
  })
  // The pixels of text that still lie below the visible part. Close to 0 means that the field has
  // scrolled to its end, where the caret is after the paste.
  const below = () =>
    field.evaluate(({ scrollTop, scrollHeight, clientHeight }) => scrollHeight - clientHeight - scrollTop)
  await expect.poll(below).toBeLessThan(10)
  await keys.press('Control+Home')
  // The new line at the top has to leave the field up there and not scroll it back to the end.
  await keys.press('Shift+Enter')
  await expect.poll(() => field.evaluate(({ scrollTop }) => scrollTop)).toBeLessThan(100)
})

test('whoever reacts to a message while writing writes on', async () => {
  const page = await app.enter()
  await page.getByTitle('design', { exact: true }).first().click()
  const field = page.getByRole('textbox', { name: /^Message/ })
  await field.click()
  await page.keyboard.type('That is ')
  const row = page.getByText('I tried the product page').first()
  await row.hover()
  await page.getByTitle('React with ❤️').and(page.locator(':visible')).first().click()
  const reaction = page.getByRole('button', { name: '❤️ 1', pressed: true })
  await reaction.waitFor()
  // Nobody clicks into the field again, so these words arrive only if the caret is still, or once
  // more, behind "That is ". The same goes for "news" after the reaction is taken back.
  await page.keyboard.type('good ')
  await reaction.click()
  await reaction.waitFor({ state: 'detached' })
  await page.keyboard.type('news')
  expect(await field.textContent()).toBe('That is good news')
})

test('whoever closes a dialog writes on where the caret was, and what is dropped lands under the pointer', async () => {
  const { page, field, keys, written } = await openThread()
  await keys.type('It is on')
  await keys.press('ArrowLeft')
  await keys.press('ArrowLeft')
  await keys.press('Control+k')
  const search = page.getByRole('dialog')
  // Escape may be pressed only once the search has the focus, or the key would go to something
  // else.
  await search.getByRole('combobox').and(page.locator(':focus')).waitFor()
  await keys.press('Escape')
  await search.waitFor({ state: 'detached' })
  // The dialog may be gone a moment before the field has the focus again, and letters typed in
  // between would be lost.
  await page.locator('main [role=textbox]:focus').waitFor()
  await keys.type('still ')
  expect(await written()).toBe('It is still on')

  // The focus leaves the field first, so the place of the drop can come only from the pointer. It
  // lies one pixel into the text, before its first letter, and so "Yes. " goes to the front.
  await page.getByRole('button', { name: 'Insert emoji' }).focus()
  await field.evaluate((element) => {
    const text = document.createRange()
    text.selectNodeContents(element)
    const { left, top, height } = text.getBoundingClientRect()
    const dataTransfer = new DataTransfer()
    dataTransfer.setData('text/plain', 'Yes. ')
    const place = { clientX: left + 1, clientY: top + height / 2 }
    element.dispatchEvent(new DragEvent('drop', { ...place, dataTransfer, bubbles: true, cancelable: true }))
  })
  expect(await written()).toBe('Yes. It is still on')
})
