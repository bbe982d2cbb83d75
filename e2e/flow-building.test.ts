/** Somebody who has never built a flow makes one that reads numbers, has them summed up and tells a channel. */
import { flows } from '@practice/workspace/flows/flows'
import type { FlowGraph } from '@/core/flow-graph'
import { talkTo } from '@practice/workspace/testing'
import { expect, it } from 'vitest'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()

/**
 * Makes an empty flow through the API instead of the screen, signed in as the first sample
 * account, and returns its id. Tests that change a flow of their own leave the sample flows as
 * they are.
 */
async function newFlow(): Promise<string> {
  const { call, signIn } = talkTo(app.practice)
  const { body } = await call('/api/flows', await signIn(app.practice.sampleAccounts[0]!.email), {
    display_name: 'Numbers',
  })
  return body.id
}

async function openFlow(id: string) {
  const page = await app.enter()
  // Wide enough for all steps: a panel would lie over the last ones.
  await page.setViewportSize({ width: 2100, height: 860 })
  await page.goto(`/flows/${id}`)
  return page
}

/**
 * Finds the sample flow in the backend's own data, by its name. The tests read from this record
 * what has been saved, not what the page shows.
 */
const digest = () =>
  [...flows(app.practice.world).values()].find(({ display_name }) => display_name === 'Monday digest')!

it('builds a flow with the mouse, and writes in it what earlier steps hand on', async () => {
  const id = await newFlow()
  const page = await openFlow(id)
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  const pick = async (field: string, option: string) => {
    await page.getByRole('combobox', { name: field }).click()
    await page.getByRole('option', { name: option }).click()
  }
  // Adds behind the last step, as the last “Add a step” button stands at the end. It returns only
  // when the “Step name” field holds the new step's name; before that, the next field looked up by
  // its label could still belong to the step chosen earlier.
  const addStep = async (name: string) => {
    await page.getByRole('button', { name: 'Add a step' }).last().click()
    await page.getByRole('dialog').getByRole('button', { name }).first().click()
    await page
      .getByRole('textbox', { name: 'Step name' })
      .and(page.locator(`[value="${name}"]`))
      .waitFor()
  }

  await page.getByText('Manual trigger').first().click()
  await press('Replace trigger')
  await page.getByRole('button', { name: 'On a schedule' }).click()
  // Pressing a day that is chosen takes it out. With Tuesday to Friday gone Monday is left, which
  // is the 1 at the end of the expected `0 9 * * 1`; the 0 and the 9 stand for nine o'clock.
  for (const day of ['Tue', 'Wed', 'Thu', 'Fri']) await press(day)
  await pick('Project', 'Weekly numbers')

  await addStep('HTTP Request')
  await page.getByRole('textbox', { name: 'URL' }).click()
  await page.keyboard.type('https://shop.example/week')

  await addStep('Run Agent')
  await page.getByRole('textbox', { name: 'Prompt' }).click()
  // Two braces open the list of what earlier steps hand on, and the letters after them narrow it.
  // Enter must wait for the option to show, as it would otherwise go into the text.
  await page.keyboard.type('Sum up {{ bod')
  await page.getByRole('option', { name: 'body' }).first().waitFor()
  await page.keyboard.press('Enter')
  await page.keyboard.type('in a line')

  await addStep('Send Message')
  await pick('Destination', 'Channel')
  await pick('Channel', 'launch')
  await page.getByRole('textbox', { name: 'Message' }).click()
  // The second way to the same list: an `@` in place of the braces, and the pointer in place of
  // Enter.
  await page.keyboard.type('@respo')
  await page.getByRole('option', { name: 'response' }).first().click()

  const stored = () => flows(app.practice.world).get(id)!
  const nodes = () => (stored().trigger as FlowGraph).nodes
  // There is no button to save by, so the backend is asked until the last thing written has
  // arrived. The fourth node may not exist there yet, hence the `?.`. Once its message is in, the
  // other steps are compared without waiting.
  await expect.poll(() => nodes()[3]?.config.message).toMatch(/^{{ steps\..+\.output\.response }}/)
  const [trigger, request, agent, message] = nodes().map(({ config }) => config)
  expect(trigger).toMatchObject({ type: 'recurring', schedule: { cron: '0 9 * * 1' } })
  expect(request?.url).toBe('https://shop.example/week')
  expect(agent?.prompt).toBe(`Sum up {{ steps.${nodes()[1]!.id}.output.body }}\u00A0in a line`)
  expect(message?.message).toBe(`{{ steps.${nodes()[2]!.id}.output.response }}\u00A0`)
  expect(stored().valid).toBe(true)
})

it('keeps chips and the caret while a text is written around them', async () => {
  const flow = digest()
  const page = await openFlow(flow.id)
  await page.getByText('Sum them up').first().click()
  const prompt = page.getByRole('textbox', { name: 'Prompt' })
  const { keyboard } = page
  // Reads `flow.trigger` anew on each call, so that polling sees what has been saved since. A list
  // of nodes kept from the start could be out of date.
  const stored = () => (flow.trigger as FlowGraph).nodes.find(({ id }) => id === 'summary')!.config.prompt
  const before = stored()
  // The stored form of a chip. What is done to the value is appended to its path:
  // `reference('.sub(2d)')` gives `{{ steps.numbers.output.body.sub(2d) }}`.
  const reference = (chain = '') => `{{ steps.numbers.output.body${chain} }}`

  await prompt.focus()
  await keyboard.press('ControlOrMeta+a')
  await keyboard.type('On {{ body')
  await page.getByRole('option').first().waitFor()
  await keyboard.press('Tab')
  // Takes away the space that came with the chip. This is why the stored text goes from the
  // closing braces straight to the line break.
  await keyboard.press('Backspace')
  await keyboard.press('Enter')
  // Nothing is picked for these letters, so they stay plain text. The search is opened and closed
  // in the middle of the word: “ing” must then continue “noth” at the old caret and give `{{
  // nothing`.
  await keyboard.type('{{ noth')
  await keyboard.press('ControlOrMeta+k')
  await page.getByRole('dialog', { name: 'Global Search' }).getByRole('combobox').waitFor()
  await keyboard.press('Escape')
  await expect.poll(() => prompt.evaluate((field) => field === document.activeElement)).toBe(true)
  await keyboard.type('ing')
  await expect.poll(stored).toBe(`On ${reference()}\n{{ nothing`)

  await prompt.getByRole('button').click()
  await page.getByRole('button', { name: 'Format as date' }).click()
  // Minus two is stored as a subtraction, `.sub(2d)`. After Escape the focus is back in the text
  // with the caret right behind the chip, so “: ” lands between the chip and the line break.
  await page.getByLabel('Shift by').fill('-2')
  await keyboard.press('Escape')
  await expect.poll(() => prompt.evaluate((field) => field === document.activeElement)).toBe(true)
  await keyboard.type(': ')
  await expect.poll(stored).toBe(`On ${reference('.sub(2d)')}: \n{{ nothing`)

  // Undoing must reach back through typing, chip and date format alike, until the text from before
  // the first key is stored again.
  for (let edit = 0; edit < 12; edit++) await keyboard.press('ControlOrMeta+z')
  await expect.poll(stored).toBe(before)
})

it('takes what is written below and above a value that fills the text, and what is dropped on it', async () => {
  const flow = digest()
  const page = await openFlow(flow.id)
  const stored = () => (flow.trigger as FlowGraph).nodes.find(({ id }) => id === 'post')!.config.message
  // This message consists of one reference and nothing else, so there is no text beside the chip
  // that could be clicked to place the caret.
  const value = stored()
  await page.getByText('Tell the channel').first().click()
  const message = page.getByRole('textbox', { name: 'Message', exact: true })
  const { height } = (await message.boundingBox())!
  // Four pixels above the lower edge, below the chip: the caret has to go behind it. The later
  // click at 2, 2 has to put it in front.
  await message.click({ position: { x: 40, y: height - 4 } })
  await page.keyboard.type('That is all.')
  await message.click({ position: { x: 2, y: 2 } })
  await page.keyboard.type('News: ')
  // Takes the focus out of the message first, so that the drop has to find its place from the
  // pointer and not from a caret left there.
  await page.getByRole('textbox', { name: 'Step name' }).focus()
  // The drop is made by hand, as an event in the middle of the chip. The text may not split or
  // replace the chip; it goes behind it, and its own two spaces separate it from what stands on
  // either side.
  await message.getByRole('button').evaluate((chip) => {
    const { x, y, width, height } = chip.getBoundingClientRect()
    const dataTransfer = new DataTransfer()
    dataTransfer.setData('text/plain', ' (dropped) ')
    const place = { clientX: x + width / 2, clientY: y + height / 2 }
    chip.dispatchEvent(new DragEvent('drop', { ...place, dataTransfer, bubbles: true, cancelable: true }))
  })
  await expect.poll(stored).toBe(`News: ${String(value)} (dropped) That is all.`)
})

it('has an agent make a flow that tells somebody and a channel, and they hear it', async () => {
  const page = await openFlow(await newFlow())
  const builder = page.getByRole('region', { name: 'AI Builder' })
  // Types up to the first letters of a name and takes the option by Enter. While the list is open
  // Enter picks from it; the next Enter, with both names in place, sends the request.
  const mention = async (typed: string, name: string) => {
    await page.keyboard.type(typed)
    await page.getByRole('option', { name }).first().waitFor()
    await page.keyboard.press('Enter')
  }
  await builder.getByRole('textbox').click()
  await mention('tell @Min', 'Mina Kovacs')
  await mention('and post it to #supp', 'support')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Post it to #support' }).waitFor()
  await page.getByRole('button', { name: 'Run', exact: true }).click()
  await page.getByText('Run succeeded').first().waitFor()
  await page.goto('/')
  await page.getByTitle('support').first().click()
  const told = page.getByText('Hello! This flow has just run.')
  await told.waitFor()
  // Waiting proves that the message came, counting that it came once. A step carried out twice
  // would leave two of them in the channel.
  expect(await told.count()).toBe(1)
})
