/** Decisions about what agents ask, in the windows of two people. */
import { expect, it } from 'vitest'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()

it('shows a decision to everybody at once, and lets the keyboard go on', async () => {
  // Two people, each in a page of their own; entering without an address gives Yara, whose name
  // appears below.
  const [yara, mina] = [await app.enter(), await app.enter('mina@northwind.example')]
  for (const page of [yara, mina]) {
    await page.getByTitle('Storefront').click()
    await page.getByText('Paused until you decide').waitFor()
  }
  await yara.keyboard.press('Tab')
  // Pressed by key, not clicked, since the test goes on to check where the keyboard's focus ends
  // up.
  await yara.getByRole('button', { name: 'Approve' }).press('Enter')
  for (const page of [yara, mina]) {
    await page.getByText('the preview of').waitFor()
    // Mina has done nothing, so her notice can vanish only because Yara's decision reached her
    // window.
    await expect.poll(() => page.getByText('Paused until you decide').count()).toBe(0)
  }
  // The message that the keyboard has left is at rest again.
  const toolbar = yara.getByRole('toolbar', { name: 'Message actions' })
  // Counted by computed opacity, because Playwright regards a fully transparent element as
  // visible.
  const shownToolbars = () =>
    toolbar.evaluateAll((all) => all.filter((one) => getComputedStyle(one).opacity !== '0').length)
  await expect.poll(shownToolbars).toBe(0)
  // Typing goes to whatever has the focus, so the text box must have received it before the next
  // line.
  await yara.getByRole('textbox').and(yara.locator(':focus')).waitFor()
  await yara.keyboard.type('Close the old issues')
  await yara.keyboard.press('Enter')
  await mina.getByText('3 actions need approval').waitFor()
  // Here the roles change: Yara asked, and Mina decides on the three actions together.
  await mina.getByRole('button', { name: 'Approve all' }).click()
  for (const page of [yara, mina]) await page.getByText('each with a word of thanks').waitFor()
  await yara.getByRole('textbox').fill('Set up the payment key')
  await yara.keyboard.press('Enter')
  await yara.getByLabel('Value for PAYMENT_API_KEY').fill('key')
  await yara.keyboard.press('Enter')
  await yara.getByText('Saved by Yara Olsen').waitFor()
  // The focus must return to the text box after a value has been saved too, as it did after the
  // approval.
  await yara.getByRole('textbox').and(yara.locator(':focus')).waitFor()
})

it('keeps what was decided and answered to be read, also in a channel and after a reload', async () => {
  const page = await app.enter()
  // In a channel the agent is addressed by name, so each request starts with the mention.
  const ask = async (words: string) => {
    await page.getByRole('textbox', { name: 'Message the team' }).fill(`@orvel ${words}`)
    await page.keyboard.press('Enter')
  }
  await page.getByText('finance', { exact: true }).click()
  await ask('Fill in the stock list')
  await page.getByRole('button', { name: "Don't allow" }).click()
  await page.getByText('I leave it as it is').waitFor()
  await ask('Ask me what matters')
  // Three questions follow one another: one choice, several choices, and an answer in one's own
  // words. The two choices of the second are later read as one entry, `The team, The press`.
  await page.getByText('That it lasts').click()
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.getByText('The team', { exact: true }).click()
  await page.getByText('The press', { exact: true }).click()
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.getByPlaceholder('Type your answer...').fill('Be kind')
  await page.getByRole('button', { name: 'Submit' }).click()
  // The same checks run on the live page and again after a reload, when the page has to rebuild
  // the cards from what was kept.
  for (const reload of [false, true]) {
    if (reload) await page.reload()
    await page.getByText('I keep that in mind').waitFor()
    // Anchored at both ends, so that a longer text containing one of these phrases does not count.
    // One refusal and three answers make four.
    const told = page.getByText(/^(Not allowed by Yara Olsen|That it lasts|The team, The press|Be kind)$/)
    await expect.poll(() => told.count()).toBe(4)
    // What followed from an answer stands below it.
    expect(await page.getByRole('main').innerText()).toMatch(
      /Not allowed by.+I leave it as it is.+Be kind.+I keep that/s,
    )
  }
})

it('leaves a card where it is while the tool that was allowed runs, between what led to it and what follows', async () => {
  const page = await app.enter()
  await page.getByTitle('Weekly numbers').click()
  await page.getByRole('textbox', { name: 'Type your message' }).fill('Publish the preview')
  await page.keyboard.press('Enter')
  // Position and width are compared in whole pixels. The height is left out, so the card may grow
  // or shrink while the tool runs.
  const place = async () => {
    const { x, y, width } = (await page.getByText('Publish the branch checkout-speed').last().boundingBox())!
    return [x, y, width].map(Math.round)
  }
  const approve = page.getByRole('button', { name: 'Approve', exact: true })
  // Hovering scrolls the button into view if needed. Doing so before measuring keeps the later
  // click from moving the page between the two measurements.
  await approve.hover()
  const before = await place()
  // Holds the approval back until the test calls `answer`. The promise's executor runs at once, so
  // the real function is in place before the route can need it.
  let answer = () => {}
  const isAnswered = new Promise<void>((resolve) => (answer = resolve))
  await page.route('**/approve', async (route) => {
    await isAnswered
    await route.continue()
  })
  await approve.click()
  // The request is still held here, so the card is measured while the tool counts as running.
  await page.getByText('Running tool…').waitFor()
  expect(await place()).toEqual(before)
  answer()
  await page.getByText('is up. It opens in').waitFor()
  // Mina enters after the decision and opens the same path, so the order must also hold for
  // somebody who did not see it happen.
  const colleague = await app.enter('mina@northwind.example')
  await colleague.goto(new URL(page.url()).pathname)
  // The `s` flag lets the gaps span lines. The request must come first, then the decision, then
  // the result.
  const order = /needs your approval\..+Approved by Yara Olsen.+the preview of/s
  for (const reader of [page, colleague])
    await expect.poll(() => reader.getByRole('main').innerText()).toMatch(order)
})

it('makes what an agent proposes once, also where the page was loaded anew before the agent knew', async () => {
  const page = await app.enter()
  await page.getByTitle('Weekly numbers').click()
  await page.getByRole('textbox', { name: 'Type your message' }).fill('Prepare the summer sale')
  await page.keyboard.press('Enter')
  const create = page.getByRole('button', { name: 'Create channel' })
  await create.waitFor()
  // Describes the failure to arrange: a POST to `/tool-calls` answered with 503, so that the first
  // decision fails on its way to the agent.
  const order = { path: '/tool-calls', method: 'POST', status: 503, body: {} }
  await app.pull('next-calls', order)
  // Waited for from before the click, so that the refusal cannot slip by.
  const refusal = page.waitForResponse('**/respond')
  await create.click()
  expect((await refusal).status()).toBe(503)
  await page.reload()
  // The card must still offer its button after the reload, because the failed attempt decided
  // nothing that the agent knows of.
  await create.click()
  await page.getByText('Approved by Yara Olsen').first().waitFor()
  // Two clicks, one channel: a second `summer-sale` would mean that the repeated decision was
  // carried out twice.
  await expect.poll(() => page.getByText('summer-sale', { exact: true }).count()).toBe(1)
})

it('connects an app that an agent suggests, and lets the agent go on by itself', async () => {
  const page = await app.enter()
  await page.getByTitle('Hiring').click()
  await page.getByRole('textbox', { name: 'Type your message' }).fill('Connect the issue tracker')
  await page.keyboard.press('Enter')
  // The listener is in place before the click that opens the popup; its promise is awaited
  // afterwards.
  const signIn = page.waitForEvent('popup')
  await page.getByRole('button', { name: 'Connect Linear' }).click()
  await (await signIn).getByRole('link', { name: 'Allow', exact: true }).click()
  await page.getByText('I look through the open issues').waitFor()
  // The pause must end without another message from the person.
  await expect.poll(() => page.getByText('Paused until you').count()).toBe(0)
})

it('takes an answer under the bell at once, and goes back to the row of its question', async () => {
  const page = await app.enter()
  await page.getByTitle('Hiring').click()
  await page.getByRole('textbox', { name: 'Type your message' }).fill('Ask me what matters')
  await page.keyboard.press('Enter')
  await page.getByText('That it lasts').waitFor()
  // Leaves the conversation, so that the question is answered from the notifications and not from
  // its own card.
  await page.getByText('design', { exact: true }).click()
  await page.getByRole('button', { name: /^Notifications/ }).click()
  await page.getByRole('button', { name: 'Answer', exact: true }).first().press('Enter')
  // Opening the answer must move the focus into its field.
  await page.getByRole('dialog').locator('input:focus').waitFor()
  await page.keyboard.press('Escape')
  // Escape closes the answer but not the dialog around it, and the focus belongs on the question's
  // row again. Polled, as the focus may move a moment later.
  const focused = page.getByRole('dialog').locator('button:focus')
  await expect.poll(() => focused.innerText()).toContain('Needs your answer')
})
