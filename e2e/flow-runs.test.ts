/** What runs by itself: flows that an agent builds and people start, and prompts that the clock starts. */
import { flows } from '@practice/workspace/flows/flows'
import { schedules } from '@practice/workspace/schedules/schedules'
import { stableId } from '@practice/workspace/world'
import { expect, test } from 'vitest'
import { openAgentThread } from './kit/agent-thread'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()
const LAUNCH = stableId('channel northwind launch')

/**
 * Reads the contents of a channel's messages straight from the backend, in their stored order. The
 * channel must exist in the practice world.
 */
const postsIn = (channel: string) => app.practice.world.messages.get(channel)!.map(({ content }) => content)

test('a flow is built by talking, taken back, and run until its message has arrived', async () => {
  const page = await app.enter()
  await page.goto('/flows')
  await page.getByRole('button', { name: 'New flow' }).click()
  // Typed at once, without a click in the field or a wait for it. The comparison with the whole of
  // “Tidy up” then shows whether the first letters were lost while the page was still coming up.
  await page.keyboard.type('Tidy up')
  const builder = page.getByRole('region', { name: 'AI Builder' })
  await builder.getByText('What should this flow do?').waitFor()
  await expect.poll(() => builder.getByRole('textbox').innerText()).toBe('Tidy up')
  await page.keyboard.press('Control+a')
  await page.keyboard.press('Delete')
  // A flow has threads once somebody has talked to its builder. Words that were typed but never
  // sent must not have begun one, so no flow may have any at this point.
  const begun = [...flows(app.practice.world).values()].filter(({ threads }) => threads.size > 0)
  expect(begun, 'made by looking at it').toEqual([])
  const ask = async (words: string) => {
    await builder.getByRole('textbox').click()
    await page.keyboard.insertText(words)
    await page.keyboard.press('Enter')
  }
  const card = (name: string) => page.getByRole('button', { name, exact: false }).first()

  await ask('Read the orders, sum them up and tell launch')
  await card('Tell launch').waitFor()
  await ask('Remove the last step')
  await builder.getByText('removed “Tell launch”').waitFor()
  // The step must be gone before “Undo” is pressed. Otherwise the wait that follows could be met
  // by the old card, and would say nothing about its coming back.
  await card('Tell launch').waitFor({ state: 'detached' })
  await builder.getByRole('button', { name: 'Undo' }).click()
  await card('Tell launch').waitFor()
  await page.getByText('Saved', { exact: true }).waitFor()

  // Pressed twice on purpose: a double click must start one run. The list of flows confirms it
  // further down with “1 total”.
  await page.getByRole('button', { name: 'Run', exact: true }).dblclick()
  await page.getByText('Run succeeded').first().waitFor()
  // The last post holds a number that the request step has read, so the result has gone through
  // all the steps and not merely through the last one.
  expect(postsIn(LAUNCH).at(-1)).toContain('1284 orders came in')

  await page.getByRole('link', { name: 'Flows', exact: true }).first().click()
  await page.getByRole('button', { name: /^Recent runs: 1 total, 0 of the last 1 failed/ }).click()
  await page.getByRole('link', { name: 'View all 1 runs' }).click()
  await page.getByRole('tab', { name: 'History', selected: true }).waitFor()
  await page.getByRole('button', { name: /3 steps/ }).click()
  await page.getByText('Showing on canvas').waitFor()
})

test('a flow stands beside the conversation that speaks of it, step by step', async () => {
  // The agent's answer names the flow by its id in a marker, `<<flow:…>>`. The conversation shows
  // a button with the flow's name in its place, and this opens the panel.
  const { page, panel } = await openAgentThread(app, `Here it is: <<flow:${stableId('flow Monday digest')}>>`)
  await page.getByRole('button', { name: 'Monday digest' }).last().click()
  await panel.getByText(/^On · 4 steps · updated/).waitFor()
  await panel.getByRole('button', { name: 'Tell the channel' }).click()
  await panel.getByRole('heading', { name: 'Tell the channel' }).waitFor()
  // Beside a conversation the settings can be looked at but not changed; the way to change them is
  // the link to the builder, followed at the end.
  expect(await panel.getByRole('combobox', { name: 'Destination' }).isDisabled()).toBe(true)
  await panel.getByText('Outputs available downstream').click()
  await panel.getByText('message_id').waitFor()
  await panel.getByRole('button', { name: 'Back to flow' }).click()
  await panel.getByRole('link', { name: 'Open builder' }).click()
  await page.getByRole('button', { name: 'Save' }).waitFor()
})

test('a prompt is scheduled, and runs when its time has come', async () => {
  const page = await app.enter()
  await page.goto('/schedules')
  await page.getByRole('button', { name: 'New schedule' }).click()
  // The text is inserted wherever the focus is, so the field must have it first.
  await page.getByRole('textbox', { name: 'Prompt' }).and(page.locator(':focus')).waitFor()
  await page.keyboard.insertText('What is new in the shop?')
  await page.getByLabel('Name').fill('News')
  await page.getByRole('combobox', { name: 'Project' }).click()
  await page.getByRole('option', { name: 'Weekly numbers' }).click()
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.getByRole('combobox', { name: 'Repeat' }).click()
  await page.getByRole('option', { name: 'Every few minutes' }).click()
  await page.getByRole('spinbutton', { name: 'Run every' }).fill('1')
  await page.getByRole('button', { name: 'Create schedule' }).click()
  await page.getByRole('button', { name: 'News', exact: true }).click()

  const schedule = [...schedules(app.practice.world).values()].find(({ name }) => name === 'News')!
  // Saves the test a minute of waiting. The prompt repeats every minute, and setting the time up
  // to which it has been carried out back by 60,000 milliseconds makes one run due now.
  schedule.carriedOutUntil -= 60_000
  await page
    .getByRole('button', { name: /completed/i })
    .first()
    .click()
  const run = page.getByRole('complementary', { name: 'Schedule run' })
  await run.getByText('What is new in the shop?').waitFor()
  await run.getByText('“News” ran as planned.').last().waitFor()
  await page.keyboard.press('Escape')
  await expect.poll(() => run.count()).toBe(0)
})
