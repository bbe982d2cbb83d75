import type { Page } from 'playwright-core'
import { startWebApp, type WebApp } from '../e2e/kit/web-app'
import { withBenchPage } from './bench-page'
import { mainThreadMeter } from './main-thread'
import { medianRatioOf } from './ratio'

const ROUNDS = 9
const KEYS = 30
const FRAME_MS = 1000 / 60

const PEOPLE = Array.from({ length: 5000 }, (_, n) => ({
  id: `person-${n}`,
  zitadel_user_id: `z${n}`,
  email: `person.${n}@example.com`,
  name: `Person ${n}`,
  role: 'member',
  groups: [],
  deactivated: false,
}))
const FILES = Array.from({ length: 50 }, (_, n) => ({
  name: `folder-${n}`,
  type: 'folder',
  children: Array.from({ length: 100 }, (_, m) => ({ name: `file-${n}-${m}.ts`, type: 'file' })),
}))

/** A thread's composer in a workspace of that size, ready to be written in. */
async function openComposer(app: WebApp) {
  const page = await app.enter()
  await page.route('**/api/users', (route) => route.fulfill({ json: PEOPLE }))
  await page.route('**/api/projects/*/files', (route) => route.fulfill({ json: FILES }))
  const thread = [...app.practice.world.conversations.values()].find(
    ({ title }) => title === 'Tax rates for 2027',
  )!
  await page.goto(`/p/${thread.project_id}/${thread.id}`)
  await page.locator('.composer-editor').click()
  return { page, workFor: await keyMeter(page) }
}

/** Tells how long the page works for some keys. */
async function keyMeter(page: Page): Promise<(keys: string) => Promise<number>> {
  const workOf = await mainThreadMeter(page)
  return (keys) =>
    workOf(async () => {
      for (const key of keys) {
        await page.keyboard.press(key)
        await page.evaluate(() => new Promise(requestAnimationFrame))
      }
    })
}

const clear = async (page: Page) => {
  await page.keyboard.press('Control+a')
  await page.keyboard.press('Backspace')
}

/** Pastes 20,000 letters with 50 mentions among them. */
const writeLongDraft = (page: Page) =>
  page.evaluate(() => {
    const words = 'Some words of a long message. '.repeat(7).slice(0, 200)
    const pieces = Array.from({ length: 50 }, (_, n) => [
      `${words}${n % 5 ? ' ' : '\n'}${words}`,
      [`<<user:person-${n}>>`],
    ]).flat()
    const clipboardData = new DataTransfer()
    clipboardData.setData('application/x-orvel-message', JSON.stringify([...pieces, ' ']))
    const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
    document.activeElement!.dispatchEvent(paste)
    if (document.querySelectorAll('.composer-editor [data-mention-id]').length !== 50)
      throw new Error('The draft lacks its mentions.')
  })

/** A key press in a long draft, by one in an empty field. */
export async function longDraftRatio(): Promise<number> {
  const app = await startWebApp()
  try {
    const [long, empty] = [await openComposer(app), await openComposer(app)]
    // The people's names have to be there for the mentions.
    await long.page.keyboard.type('@person')
    await long.page.getByRole('option', { name: 'Person 0' }).waitFor()
    await clear(long.page)
    await writeLongDraft(long.page)
    return await medianRatioOf(
      () => long.workFor('a'.repeat(KEYS)),
      async () => {
        await clear(empty.page)
        return empty.workFor('a'.repeat(KEYS))
      },
      ROUNDS,
    )
  } finally {
    await app.stop()
  }
}

/**
 * A key press in the field with such a draft, by one in bare paragraphs of the same text, which no editor is quicker
 * than: the best ones take 1.3 to 1.6 of it.
 */
export const longFieldRatio = (): Promise<number> =>
  withBenchPage('draft', async (page) => {
    const workFor = await keyMeter(page)
    const measure = (isBare: boolean) => async () => {
      await page.evaluate((isBare) => window.draftBench.open(isBare), isBare)
      await workFor('a')
      return workFor('a'.repeat(KEYS))
    }
    return medianRatioOf(measure(false), measure(true), ROUNDS)
  })

/** Opening the menu over 5,000 people and 5,000 files and narrowing it down, for each key by a frame's time. */
export async function mentionMenuRatio(): Promise<number> {
  const app = await startWebApp()
  try {
    const { page, workFor } = await openComposer(app)
    const keys = '@file-49-99'
    await page.keyboard.type(keys)
    await page.getByRole('option', { name: 'file-49-99.ts' }).waitFor()
    return await medianRatioOf(
      async () => {
        await clear(page)
        return workFor(keys)
      },
      async () => keys.length * FRAME_MS,
      ROUNDS,
    )
  } finally {
    await app.stop()
  }
}
