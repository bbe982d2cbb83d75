/** Ways back into the desktop application lead to where they began, also when its window has gone elsewhere. */
import { activeJams } from '@practice/workspace/talks/jams'
import { expect, it } from 'vitest'
import { PATIENCE_MS } from './kit/patience'
import { sharedDesktop } from './kit/shared-desktop'
import { enterDesktop } from './kit/sign-in'

/**
 * Drives one desktop application through a single long scenario with two workspaces, Northwind and
 * Harbor Supply. Each way back is tried while the window shows Harbor Supply, though it belongs to
 * Northwind: first the return from Slack, then a link to a flow, then one to a call. `goTo`
 * switches the workspace and `follow` posts and presses a link. The steps build on each other, so
 * their order matters.
 */
const desktop = await sharedDesktop()
const { page, practice } = desktop

const goTo = async (workspace: string) => {
  const rail = page.getByRole('navigation', { name: 'Workspaces' })
  await rail.getByRole('button', { name: workspace }).click()
  // The search field names the workspace on show; without this wait the next click could still
  // land in the one before.
  await page.getByText(`Search ${workspace}`).first().waitFor()
}

/** Posts a link in Harbor Supply and presses it there. */
async function follow(path: string): Promise<void> {
  await goTo('Harbor Supply')
  await page.getByTitle('general').click()
  const address = `http://localhost:3001${path}`
  await page.getByRole('textbox', { name: 'Message the team' }).fill(address)
  await page.keyboard.press('Enter')
  await page.getByRole('main').getByRole('link', { name: address }).click()
}

/** It walks a long way, on a busy machine too. */
const timeout = 3 * PATIENCE_MS

it(
  'connects Slack for the workspace that asked, and opens links of another workspace there',
  { timeout },
  async () => {
    await enterDesktop(desktop)
    await page.getByRole('link', { name: 'Add workspace' }).click()
    await page.getByRole('button', { name: 'Harbor Supply' }).click()
    await page.getByRole('button', { name: 'Done' }).click()

    await goTo('Northwind')
    await page.getByRole('link', { name: 'Integrations' }).click()
    await page.getByRole('button', { name: 'Add to Slack' }).click()
    const openedUrl = async () => (await desktop.look()).openedUrls.at(-1)
    // Signing in has opened an address too, so the last one may still be that until Slack's
    // arrives.
    await expect.poll(openedUrl).toContain('slack')
    const { pathname, search } = new URL((await openedUrl())!)
    // The test plays the browser here: it asks the practice service and reads the redirect instead
    // of following it, then passes its path and query on as an `orvel:` link.
    const answer = await fetch(practice.url + pathname + search, { redirect: 'manual' })
    const back = new URL(answer.headers.get('Location')!)
    await goTo('Harbor Supply')
    await desktop.startAgain(`orvel://oauth${back.pathname}${back.search}`)
    await page.getByText('Installed in Northwind.').waitFor()

    const [call] = activeJams(practice.world)
    await page.getByRole('link', { name: 'Flows' }).click()
    await page.getByRole('link', { name: 'Monday digest' }).click()
    await page.waitForURL(/#\/flows\/[^/]+$/)
    // The desktop window keeps its route in the hash: `#/flows/abc` becomes
    // `/flows/abc?company=…`.
    await follow(`${new URL(page.url()).hash.slice(1)}?company=${call!.company_id}`)
    await page.getByText('Read the numbers').first().waitFor()

    // Listens before the press, or a window that opens quickly would be missed.
    const opened = page.context().waitForEvent('page')
    await follow(`/j/${call!.join_token}?company=${call!.company_id}`)
    await (await opened).getByText('Teo Engel').first().waitFor()
    // The call has a window of its own, so the first one stays in Harbor Supply.
    await page.getByText('Search Harbor Supply').first().waitFor()
    await expect.poll(() => call!.participants.map(({ name }) => name)).toContain('Yara Olsen')
  },
)
