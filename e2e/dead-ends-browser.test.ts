/** The in-app browser has menus that the system draws, and controls that only a visited site brings. */
import { afterAll, expect, it } from 'vitest'
import { sharedDesktop } from './kit/shared-desktop'
import { pressEverything } from './kit/press-everything'
import { enterDesktop } from './kit/sign-in'
import { startSite } from './kit/site'

const LIMIT_MS = 900_000

const site = await startSite()
afterAll(() => site.close())
const desktop = await sharedDesktop()
await enterDesktop(desktop)

it(
  'leads nowhere in vain around a site that is visited',
  async () => {
    const { page, act } = desktop
    await act({ do: 'choose menu item', item: 'Toggle Browser' })
    const browser = page.getByRole('complementary', { name: 'Browser' })
    await browser.getByRole('tab', { name: 'New Tab', selected: true }).waitFor()
    const visit = async (path: string) => {
      await browser.getByLabel('Address bar').fill(site.url + path)
      await page.keyboard.press('Enter')
    }
    await visit('/')
    await browser.getByRole('tab', { name: 'Home', selected: true }).waitFor()
    await browser.getByRole('button', { name: 'Bookmark this page' }).click()
    await visit('/file')
    await browser.getByRole('button', { name: 'Clear done' }).waitFor()
    const { faults, pressed } = await pressEverything(page, {
      from: ['/'],
      part: 'Browser',
      withinLayers: true,
      // On a new tab nothing could be bookmarked, and a page that is loaded anew looks the same.
      spare: /^(Close browser panel|Close tab|New tab|Reload)$/,
    })
    expect(faults).toEqual([])
    expect(pressed).toBeGreaterThan(15)
  },
  LIMIT_MS,
)
