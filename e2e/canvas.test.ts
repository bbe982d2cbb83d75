/** Canvases in the built pages: one that an agent builds, and what windows show of it. */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { buildCanvas } from './kit/built-canvas'
import { PATIENCE_MS } from './kit/patience'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()

/** While somebody writes in the page, a canvas takes clicks only from a pointer that has come to it. */
async function pointAt(page: Page, canvas: Locator): Promise<void> {
  // The `!` rests on the canvas being visible, as boundingBox gives null for a hidden element. Two
  // moves are made, 2 and then 4 pixels in from the corner, so that the pointer also moves while
  // it is already over the canvas.
  const { x, y } = (await canvas.boundingBox())!
  await page.mouse.move(x + 2, y + 2)
  await page.mouse.move(x + 4, y + 4)
}

/** Named, as the page before may still stand there with its own. */
const write = async (page: Page, composer: string, text: string) => {
  // The click waits until a textbox of this name is there, so it also waits for the page that
  // brings it.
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

    // The exact title leaves out what was clicked above, whose title goes on with "· Click to
    // open". Several elements may still match, and boundingBox accepts only one, hence the last
    // visible one.
    const element = page.getByTitle("This week's orders", { exact: true }).locator('visible=true').last()
    // Locators in the frame are looked up at each use, so `canvas` stays good when the canvas is
    // built anew further down.
    const canvas = page.locator('iframe').contentFrame()
    await canvas.getByText('1,284').waitFor()
    await pointAt(page, element)
    await canvas.getByLabel('Orders on Monday').fill('250')
    await canvas.getByRole('button', { name: 'Save' }).click()
    await page.getByRole('dialog', { name: 'Confirm action' }).waitFor()
    await page.keyboard.press('Space') // as somebody does who was typing in the canvas
    // The Space must not have reached the dialog: it would have ticked this box, or pressed a
    // button and closed the dialog that the next line needs.
    expect(await page.getByRole('checkbox', { name: /Don't ask again/ }).isChecked()).toBe(false)
    await page.getByRole('button', { name: 'Confirm' }).click()
    await canvas.getByText('1,331').waitFor()

    const pick = async (element: Locator) => {
      await page.getByRole('button', { name: 'Edit mode' }).click()
      // The click counts as a pick only once edit mode has reached the frame, which the marks
      // show. They need only be attached, as waitFor would otherwise want them to have a visible
      // size.
      await canvas.locator('orvel-pick-marks').waitFor({ state: 'attached' })
      await element.click()
    }
    await pick(canvas.getByRole('heading', { name: "This week's orders" }))
    await canvas.getByRole('button', { name: 'Ask agent' }).click()
    // The line number is left open, but the version is not: the heading is picked in v1, and the
    // change to it makes the v2 that is expected when a bar is picked.
    await page.getByText(/^Selected h1 · app.jsx:\d+ · v1$/).waitFor()
    await write(page, 'Type your message', 'Call it “Orders, day by day”')
    await page.getByRole('img', { name: 'The selected element' }).waitFor()
    await expect.poll(() => canvas.getByRole('heading').first().textContent()).toBe('Orders, day by day')

    const colours = () =>
      canvas
        .locator('.recharts-bar-rectangle path')
        .evaluateAll((bars) => bars.map((bar) => getComputedStyle(bar).fill))
    // The chart is drawn a moment after the words.
    await expect.poll(colours).toHaveLength(7)
    // The first bar's colour is read before the change and serves as the measure: the last poll
    // ends when all seven bars have it. Computed styles give colours in one notation, so they
    // compare as strings.
    const [green] = await colours()
    await pick(canvas.locator('.recharts-bar-rectangle').last())
    await canvas.getByRole('button', { name: 'Ask agent' }).click()
    await page.getByText(/^Selected .* · v2$/).waitFor()
    await write(page, 'Type your message', 'Make the bars green')
    await expect.poll(colours).toEqual(Array.from({ length: 7 }, () => green))
  },
)

// The bar gets its colour from a variable on `main` through a style sheet, and the dark blue
// belongs to `main` as well. A picture made of the bare svg would have neither.
test('the agent sees a chart in its colours, and on what lies behind it', { timeout }, async () => {
  const address = buildCanvas(
    app,
    `export default () => <main style={{ '--bar': 'rgb(0, 128, 0)', background: 'rgb(0, 0, 128)' }}>
      <style>{'main .bar { fill: var(--bar) }'}</style>
      <svg width="200" height="100"><rect className="bar" width="100" height="100" /></svg>
    </main>`,
  )
  const page = await app.enter()
  await page.goto(address)
  const canvas = page.locator('iframe').contentFrame()
  await canvas.locator('svg').waitFor()
  await page.getByRole('button', { name: 'Edit mode' }).click()
  await canvas.locator('orvel-pick-marks').waitFor({ state: 'attached' })
  // The bar covers only the left 100 of 200 pixels, so a click at x = 150 hits the svg itself and
  // selects the whole chart.
  await canvas.locator('svg').click({ position: { x: 150, y: 50 } })
  await canvas.getByRole('button', { name: 'Ask agent' }).click()
  const preview = page.getByRole('img', { name: 'Preview of the selected element' })
  const colors = await preview.evaluate(async (picture) => {
    const { src } = picture as HTMLImageElement
    const image = await createImageBitmap(await (await fetch(src)).blob())
    const context = new OffscreenCanvas(image.width, image.height).getContext('2d')!
    context.drawImage(image, 0, 0)
    // One pixel is read at a quarter of the width and one at three quarters, whatever the scale of
    // the picture. In a picture 200 wide these are x = 50, on the bar, and x = 150, on the
    // background.
    return [0.25, 0.75].map((x) => [...context.getImageData(image.width * x, 9, 1, 1).data].join())
  })
  expect(colors).toEqual(['0,128,0,255', '0,0,128,255'])
})

test('what one window changes of a canvas, the other one shows', async () => {
  const address = buildCanvas(app, 'export default () => <h1>Here it is</h1>')
  const page = await app.enter()
  // A page of the same browser context shares its cookies, so the second window is signed in too.
  const other = await page.context().newPage()
  for (const window of [page, other]) await window.goto(address)
  // The other window has to be fully there before the change. Otherwise it could simply load the
  // new setting, and nothing would show that the change reaches an open page.
  await other.getByRole('button', { name: 'Who can open this canvas' }).waitFor()
  await page.getByRole('button', { name: 'Who can open this canvas' }).click()
  await page.getByText('Only me').click()
  await expect
    .poll(() => other.getByRole('button', { name: 'Who can open this canvas: Only me' }).count())
    .toBe(1)
})

test('a canvas that could not be loaded opens when it is reloaded', async () => {
  const address = buildCanvas(app, 'export default () => <h1>Here it is</h1>')
  const page = await app.enter()
  await page.route(`**/api/**${address.replace('/canvas/', '/canvases/')}`, (route) =>
    route.fulfill({ status: 500 }),
  )
  await page.goto(address)
  await page.getByText("Couldn't load this canvas.").waitFor()
  // The route has to go before the click, or the reload would be answered with 500 again.
  await page.unrouteAll()
  await page.getByRole('button', { name: 'Reload canvas' }).click()
  const heading = page.locator('iframe').contentFrame().getByRole('heading')
  await expect.poll(() => heading.textContent()).toBe('Here it is')
})
