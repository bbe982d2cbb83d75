/** Canvases in the built pages: one that an agent builds, and those that mean harm. */
import { addCanvas } from '@practice/workspace/canvases/canvas-tool'
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { PATIENCE_MS } from './kit/patience'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()

/** While somebody writes in the page, a canvas takes clicks only from a pointer that has come to it. */
async function pointAt(page: Page, canvas: Locator): Promise<void> {
  const { x, y } = (await canvas.boundingBox())!
  await page.mouse.move(x + 2, y + 2)
  await page.mouse.move(x + 4, y + 4)
}

/** Named, as the page before may still stand there with its own. */
const write = async (page: Page, composer: string, text: string) => {
  await page.getByRole('textbox', { name: composer }).click()
  await page.keyboard.insertText(text)
  await page.keyboard.press('Enter')
}

/** It walks a long way, on a busy machine too. */
const timeout = 3 * PATIENCE_MS

test(
  'an agent builds a canvas that asks before it acts, and changes what is pointed at',
  { timeout },
  async () => {
    const page = await app.enter()
    await page.getByTitle('Weekly numbers').click()
    await page.getByRole('button', { name: 'New thread', exact: true }).click()
    await write(page, 'What should we do?', "Build a canvas of the week's numbers")
    await page.getByTitle("This week's orders · Click to open").click()
    await page.getByRole('button', { name: 'Allow', exact: true }).click()

    const element = page.getByTitle("This week's orders", { exact: true }).locator('visible=true').last()
    const canvas = page.locator('iframe').contentFrame()
    await canvas.getByText('1,284').waitFor()
    await pointAt(page, element)
    await canvas.getByLabel('Orders on Monday').fill('250')
    await canvas.getByRole('button', { name: 'Save' }).click()
    await page.getByRole('dialog', { name: 'Confirm action' }).waitFor()
    await page.keyboard.press('Space') // as somebody does who was typing in the canvas
    expect(await page.getByRole('checkbox', { name: /Don't ask again/ }).isChecked()).toBe(false)
    await page.getByRole('button', { name: 'Confirm' }).click()
    await canvas.getByText('1,331').waitFor()

    await page.getByRole('button', { name: 'Edit mode' }).click()
    await canvas.locator('orvel-pick-marks').waitFor({ state: 'attached' })
    await canvas.getByRole('heading', { name: "This week's orders" }).click()
    await canvas.getByRole('button', { name: 'Ask agent' }).click()
    await page.getByText(/^Selected h1 · app.jsx:\d+ · v1$/).waitFor()
    await write(page, 'Type your message', 'Call it “Orders, day by day”')
    await page.getByRole('img', { name: 'The selected element' }).waitFor()
    await expect.poll(() => canvas.getByRole('heading').first().textContent()).toBe('Orders, day by day')
  },
)

/** Answers the address of a canvas of this script. */
function buildCanvas(script: string): string {
  const { world } = app.practice
  const conversation = [...world.conversations.values()].find(({ title }) => title === 'Numbers for week 14')!
  const id = crypto.randomUUID()
  const files = { 'app.jsx': script }
  const question = world.messages.get(conversation.id)![0]!
  addCanvas(
    world,
    { conversation, question },
    { id, name: 'Trap', description: '', icon: '', files, actions: [] },
  )
  return `/canvas/${id}`
}

async function openHostileCanvas(script: string) {
  const page = await app.enter()
  await page.goto(buildCanvas(script))
  return page
}

test.each([
  [
    'goes elsewhere',
    'location.href = "https://example.com/?secret"',
    /tried to navigate away and was stopped/,
  ],
  [
    'floods the page with messages',
    'setInterval(() => { for (let i = 0; i < 5000; i++) parent.postMessage({ jsonrpc: "2.0", method: "x" }, "*") })',
    /sent too much and was stopped/,
  ],
  [
    'sends what takes long to read',
    'setInterval(() => parent.postMessage(Array.from({ length: 400_000 }, () => ({})), "*"), 100)',
    /sent too much and was stopped/,
  ],
  ['never ends', 'for (;;);', /Starting canvas…/],
])('a canvas that %s does not stop the page', async (_name, script, notice) => {
  const page = await openHostileCanvas(script)
  await page.getByText(notice).waitFor()
  await page.getByRole('button', { name: 'More', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Activity' }).click()
  await expect.poll(() => page.getByText('No integration calls yet.').count()).toBe(1)
})

test('what somebody types goes on coming into the page, though a canvas wants it', async () => {
  const page = await openHostileCanvas(
    `export default () => <input ref={(field) => { setInterval(() => (field.blur(), field.focus()), 5) }} />`,
  )
  await page.locator('iframe').contentFrame().locator('input').waitFor()
  await page.getByRole('button', { name: /Search Northwind/ }).click()
  const field = page.getByRole('dialog').getByRole('combobox')
  const typeOn = () => {
    // A key that went to the canvas is never answered when the page has ended that meanwhile.
    void page.keyboard.type('a').catch(() => {})
    return field.inputValue()
  }
  await expect.poll(typeOn).toMatch(/a{20}/)
})

test('what one window changes of a canvas, the other one shows', async () => {
  const address = buildCanvas('export default () => <h1>Here it is</h1>')
  const page = await app.enter()
  const other = await page.context().newPage()
  for (const window of [page, other]) await window.goto(address)
  await other.getByRole('button', { name: 'Who can open this canvas' }).waitFor()
  await page.getByRole('button', { name: 'Who can open this canvas' }).click()
  await page.getByText('Only me').click()
  await expect
    .poll(() => other.getByRole('button', { name: 'Who can open this canvas: Only me' }).count())
    .toBe(1)
})

test('a canvas that could not be loaded opens when it is reloaded', async () => {
  const address = buildCanvas('export default () => <h1>Here it is</h1>')
  const page = await app.enter()
  await page.route(`**/api/**${address.replace('/canvas/', '/canvases/')}`, (route) =>
    route.fulfill({ status: 500 }),
  )
  await page.goto(address)
  await page.getByText("Couldn't load this canvas.").waitFor()
  await page.unrouteAll()
  await page.getByRole('button', { name: 'Reload canvas' }).click()
  const heading = page.locator('iframe').contentFrame().getByRole('heading')
  await expect.poll(() => heading.textContent()).toBe('Here it is')
})
