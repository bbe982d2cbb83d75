/** Building a flow: by key and by pointer, and without ever saving by hand. */
import type { FlowGraph } from '@/core/flow-graph'
import { flows } from '@practice/workspace/flows/flows'
import { stableId } from '@practice/workspace/world'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()
const DIGEST = stableId('flow Monday digest')

/** The steps as the backend has them, in the order in which they follow each other. */
function savedSteps(): string[] {
  // Follows the edges from the first node, the trigger, because the order in the list of nodes
  // need not be that of the steps. It ends at a step that no edge leaves. Where several leave one
  // step the first found is taken, so this suits flows without branches; a circle would never end.
  const { nodes, edges } = flows(app.practice.world).get(DIGEST)!.trigger as FlowGraph
  const names: string[] = []
  for (let id: string | undefined = nodes[0]!.id; id; id = edges.find(({ from }) => from === id)?.to)
    names.push(nodes.find((node) => node.id === id)!.name)
  return names
}

/**
 * Returns when the trigger's card is there, since the address alone doesn't mean that the flow has
 * been drawn.
 */
async function openDigest(page: Page) {
  await page.goto(`/flows/${DIGEST}`)
  await page.getByRole('button', { name: 'Every Monday' }).waitFor()
}

test('steps are put in by key alone, and what was typed last outlives leaving the page', async () => {
  const page = await app.enter()
  await openDigest(page)
  await page.getByRole('button', { name: 'Save' }).focus()
  // Tells where the focus is by the text of the button around it, or by an empty text if it is in
  // no button.
  const reached = () => page.evaluate(() => document.activeElement?.closest('button')?.textContent ?? '')
  // Walks backwards from “Save” until a card takes the focus, so the number of stops in between
  // may change without breaking the test. If the card can't be reached by key, the loop goes on
  // until the test's time is up.
  while (!(await reached()).includes('Every Monday')) await page.keyboard.press('Shift+Tab')
  // From the card the arrow leads to the place behind it, where Enter offers a new step. That is
  // why “Web Fetch” ends up second, between the trigger and “Read the numbers”.
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('Enter')
  await page.getByRole('dialog', { name: 'Add a step' }).waitFor()
  await page.keyboard.type('web fet')
  await page.keyboard.press('Enter')
  await expect.poll(reached).toContain('Web Fetch')

  await page.getByRole('textbox', { name: 'Step name' }).fill('Read the news')
  // Leaves at once, without waiting for a sign that the name is saved. What is still pending must
  // be sent on the way out, or the backend would keep the step under its first name.
  await page.getByRole('link', { name: 'Flows', exact: true }).first().click()
  await expect
    .poll(savedSteps)
    .toEqual(['Every Monday', 'Read the news', 'Read the numbers', 'Sum them up', 'Tell the channel'])
  await page.goBack()
  await page.getByRole('button', { name: 'Read the news' }).waitFor()
})

test('two windows of one flow take nothing from each other, nor does one that closes at once', async () => {
  const page = await app.enter()
  const other = await page.context().newPage()
  await openDigest(page)
  await openDigest(other)
  // Leaves the name field open. Only the window that must end its editing presses “Done editing
  // name” later, before the last name is checked.
  const rename = async (window: Page, name: string) => {
    await window.getByRole('button', { name: 'Rename flow' }).click()
    const field = window.getByRole('textbox', { name: 'Flow name' })
    await field.fill(name)
    // A window that closes before it has taken the text in has nothing to save.
    await expect.poll(() => field.inputValue()).toBe(name)
  }
  // Two different things are changed in two windows, a step here and the flow's name there. Each
  // window must show the other's change, and the backend must hold both.
  await other.getByRole('button', { name: 'Read the numbers' }).click()
  await other.getByRole('textbox', { name: 'Step name' }).fill('Read all numbers')
  await rename(page, 'Digest')
  await page.getByRole('button', { name: 'Read all numbers' }).waitFor()
  await other.getByRole('heading', { name: 'Digest' }).waitFor()
  expect(savedSteps()).toContain('Read all numbers')

  // Set up before the name is typed, because the answer could come before anybody waits for it.
  // The new name in the request's body tells this save from earlier ones.
  const isSaved = other.waitForResponse(
    (answer) => answer.request().postData()?.includes('Digest of the week') ?? false,
  )
  await rename(other, 'Digest of the week')
  // A browser waits half a second for what a closing window still sends, which a busy machine may not have.
  await other.evaluate(() => void window.dispatchEvent(new PageTransitionEvent('pagehide')))
  // Closing must wait for the answer: the window that sent the request would otherwise be gone
  // while it is still under way.
  await isSaved
  await other.close()
  await page.getByRole('button', { name: 'Done editing name' }).click()
  await expect.poll(() => flows(app.practice.world).get(DIGEST)!.display_name).toBe('Digest of the week')
  // The save from the closing window carried a new name for the flow. It must not have brought
  // back an older name for the step.
  expect(savedSteps()).toContain('Read all numbers')
})

test('a flow that could not be saved says why, and is saved with the next edit', async () => {
  const page = await app.enter()
  // Wide enough for all steps, so that nothing moves under the pointer.
  await page.setViewportSize({ width: 1700, height: 860 })
  await openDigest(page)
  // Refuses just the saving of this flow, a PUT, with a 409. Other requests to the same address go
  // through, so the page can still load it.
  await page.route(`**/api/flows/${DIGEST}`, (route) =>
    route.request().method() === 'PUT'
      ? route.fulfill({ status: 409, json: { error: 'Somebody archived this flow', details: ['Ask Mina.'] } })
      : route.continue(),
  )
  await page.getByRole('button', { name: 'Sum them up' }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  const banner = page.getByRole('alert').filter({ hasText: 'Somebody archived this flow' })
  await banner.getByText('Ask Mina.').waitFor()
  // From here on saving works again, but nothing is sent by this alone. The rename is the next
  // edit, and the deletion that was refused before has to reach the backend along with it.
  await page.unrouteAll()
  await page.getByRole('button', { name: 'Rename flow' }).click()
  await page.keyboard.type('Digest')
  await banner.waitFor({ state: 'hidden' })
  await expect.poll(savedSteps).not.toContain('Sum them up')
  await page.getByText('Saved', { exact: true }).waitFor()
})

test('in a narrow window the AI Builder lies over the flow only while somebody wants it there', async () => {
  const page = await app.enter()
  await page.setViewportSize({ width: 900, height: 860 })
  await openDigest(page)
  const builder = page.getByRole('region', { name: 'AI Builder' })
  await page.getByRole('button', { name: 'Every Monday' }).click()
  await page.getByRole('textbox', { name: 'Step name' }).waitFor()
  // Twice, because opening for the second time must work like the first: the greeting is there and
  // the field has the focus. Between the rounds the builder has to be out of the page, not just
  // hidden.
  for (const _ of ['first', 'second']) {
    await page.getByRole('button', { name: 'Open AI Builder' }).click()
    await builder.getByText('What should this flow do?').waitFor()
    await builder.getByRole('textbox').and(page.locator(':focus')).waitFor()
    await builder.getByRole('button', { name: 'Close AI Builder' }).click()
    await expect.poll(() => builder.count()).toBe(0)
  }
})

test('a step that lacks something holds up the run, and comes into view', async () => {
  const page = await app.enter()
  await page.setViewportSize({ width: 900, height: 860 })
  const flow = flows(app.practice.world).get(stableId('flow Check every supplier'))!
  const { nodes } = flow.trigger as FlowGraph
  // Empties the message directly in the backend, before the page loads the flow. The run then has
  // to stop at this step and name what it lacks.
  nodes.find(({ id }) => id === 'report')!.config = { destination: 'topic', message: '' }
  await page.goto(`/flows/${flow.id}`)
  await page.locator('[data-step=start]').waitFor()
  await page.getByRole('button', { name: 'Run', exact: true }).click()
  await page.getByText('Message is required').waitFor()
  const card = page.locator('[data-step=report]')
  const settings = page.getByRole('complementary', { name: 'Flow panel' })
  // In view means here that the card ends to the left of where the panel begins. A card at 300
  // that is 240 wide ends at 540, so a panel starting at 600 leaves it free. It is polled, as the
  // flow moves there gradually.
  const isInView = async () => {
    const [{ x, width }, panel] = [(await card.boundingBox())!, (await settings.boundingBox())!]
    return x + width < panel.x
  }
  await expect.poll(isInView).toBe(true)
})

test('a flow opens at its trigger, large enough to read, and its cards fill their places in every spacing', async () => {
  const page = await app.enter()
  const card = page.getByRole('button', { name: 'Every Monday' })
  for (const [width, spacing] of [
    [1440, 'default'],
    [900, 'comfortable'],
    [500, 'compact'],
  ] as const) {
    await page.setViewportSize({ width, height: 800 })
    // The spacing is stored before the flow is opened, since the page that loads next reads it
    // from there. A change made after loading would have to reach a page that is already drawn.
    await page.evaluate((theme) => localStorage.setItem('orvel-spacing-theme', theme), spacing)
    await openDigest(page)
    const look = () =>
      card.evaluate((button) => {
        // These are measures on the screen, with the zoom of the flow included. So 200 is the
        // width a reader sees, and a flow shrunk to fit the window would fall below it.
        const drawn = button.parentElement!.getBoundingClientRect()
        // The place is what the flow has set aside for the card, and the edges are drawn to it.
        // Less than one pixel of difference is allowed for rounding.
        const place = button.closest('.react-flow__node')!.getBoundingClientRect()
        return {
          isReadable: drawn.width >= 200,
          isInSight: drawn.left >= 0 && drawn.right <= innerWidth,
          fillsItsPlace: Math.abs(drawn.width - place.width) < 1,
        }
      })
    await expect.poll(look).toEqual({ isReadable: true, isInSight: true, fillsItsPlace: true })
  }
})

test('a flow has the room until a step is chosen, whose settings move no card that still shows', async () => {
  const page = await app.enter()
  await page.setViewportSize({ width: 1440, height: 860 })
  await page.goto(`/flows/${stableId('flow Answer returns')}`)
  const panel = page.getByRole('complementary', { name: 'Flow panel' })
  const card = (id: string) => page.locator(`[data-step=${id}]`)
  // Gives the card's place in the window after zoom and shift, so it changes whenever the flow is
  // moved. The card must be drawn, as there is no box otherwise.
  const placeOf = async (id: string) => (await card(id).boundingBox())!
  /** How much of the window's width is left of the panel. */
  const room = async () => ((await panel.isVisible()) ? (await panel.boundingBox())!.x : 1440)
  // Strict on both sides. With no panel in a window of 1440, a card at 1200 that is 240 wide ends
  // at 1440 and doesn't count as in sight; at 1190 it does.
  const isInSight = async (id: string) => {
    const { x, width } = await placeOf(id)
    return x > 0 && x + width < (await room())
  }
  const areAllInSight = async () =>
    (await Promise.all(['mail', 'sort', 'wish', 'ask'].map(isInSight))).every(Boolean)
  await card('ask').waitFor()
  await expect.poll(areAllInSight).toBe(true)
  expect(await panel.isVisible()).toBe(false)
  await page.getByText('Select a step to configure it').waitFor()

  const before = await placeOf('sort')
  await card('sort').click()
  await panel.getByRole('textbox', { name: 'Step name' }).waitFor()
  // Opening the settings takes width away from the flow, and yet a card that remains visible must
  // not move by a pixel under the pointer that has just clicked it.
  expect(await placeOf('sort')).toEqual(before)

  // What the panel would lie over comes out from below it, and goes back when that closes.
  await card('ask').click({ position: { x: 8, y: 20 } })
  // The click was made near the card's left edge, because the panel opened for `sort` may cover
  // the rest of it.
  await expect.poll(() => isInSight('ask')).toBe(true)
  await page.getByRole('button', { name: 'Close flow panel' }).click()
  await expect.poll(areAllInSight).toBe(true)

  // Nor does it go back while somebody chooses what to add there.
  await card('ask').click({ position: { x: 8, y: 20 } })
  await expect.poll(() => isInSight('ask')).toBe(true)
  // Waits until it stands still.
  await card('ask').click({ trial: true })
  // Taken after the trial click, for which Playwright waits until the card is stable. A place
  // measured during the movement would differ from the later one for no good reason.
  const beside = await placeOf('ask')
  await page.getByRole('button', { name: 'Add a step here' }).nth(1).click()
  await page.getByRole('dialog', { name: 'Add a step' }).waitFor()
  // That something doesn't move can't be polled for: the comparison would hold at once. Half a
  // second gives a wrong movement the time to show.
  await page.waitForTimeout(500)
  expect(await placeOf('ask')).toEqual(beside)
  await page.keyboard.press('Escape')
  await expect.poll(areAllInSight).toBe(true)

  await page.setViewportSize({ width: 1000, height: 860 })
  // In the narrower window the flow doesn't show every step. The button counts those that are out
  // of sight and brings them in when pressed.
  await page.getByRole('button', { name: '3 more steps' }).click()
  await expect.poll(() => isInSight('ask')).toBe(true)
})
