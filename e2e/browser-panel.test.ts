/** The in-app browser as people see it: a panel of the pages around sites that the desktop draws. */
import type { DesktopBridge } from '@host/bridge'
import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'

import { sharedDesktop } from './kit/shared-desktop'
import { enterDesktop } from './kit/sign-in'
import { startSite } from './kit/site'

declare const desktopBridge: DesktopBridge

const site = await startSite()
afterAll(() => site.close())
const desktop = await sharedDesktop()

/** Something is drawn in the middle, and nothing in the corner. */
const isGlobe = (page: Page, picture: Buffer): Promise<boolean> =>
  page.evaluate(
    async (address) => {
      const image = Object.assign(new Image(), { src: address })
      // Before decoding has finished, the picture has no size and would be drawn as nothing.
      await image.decode()
      const { width, height } = image
      const canvas = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!
      canvas.drawImage(image, 0, 0)
      // Takes one pixel at 0 and one at half of each side, so (0, 0) and (8, 8) for a picture of
      // 16 by 16, and compares their four channels as text. An evenly filled or empty picture
      // gives two equal texts.
      const [corner, middle] = [0, 0.5].map((part) =>
        String(canvas.getImageData(width * part, height * part, 1, 1).data),
      )
      return corner !== middle
    },
    `data:image/png;base64,${picture.toString('base64')}`,
  )

it('browses beside the page, and steps back for the dialogs of the pages', async () => {
  const { page, act } = desktop
  await enterDesktop(desktop)

  await act({ do: 'choose menu item', item: 'Toggle Browser' })
  const panel = page.getByRole('complementary', { name: 'Browser' })
  const address = panel.getByLabel('Address bar')
  // Not by its role: a dialog hides all behind it from assistive technology.
  const slot = page.locator('[data-browser-viewport]')
  const view = page.locator('[data-guest-view]')
  await panel.getByRole('tab', { name: 'New Tab', selected: true }).waitFor()
  // The panel may still be opening.
  const isInSlot = async () => {
    // The place in the layout may have fractions, while the drawn view is compared as it is. A
    // slot at 900.4 therefore wants a view at exactly 900, since a site between two pixels would
    // look blurred.
    const [place, drawn] = [(await slot.boundingBox())!, (await view.boundingBox())!]
    return Object.values(place).map(Math.round).join() === Object.values(drawn).join()
  }
  await expect.poll(isInSlot).toBe(true)

  const isDrawn = () =>
    view.evaluate(({ shadowRoot }) => {
      // A canvas starts out transparent, so a pixel with full alpha shows that a picture of the
      // site has been painted, and not just that the element exists.
      const picture = shadowRoot!.querySelector('canvas')!.getContext('2d')!
      return picture.getImageData(9, 9, 1, 1).data[3] === 255
    })
  await panel.getByRole('button', { name: 'New tab', exact: true }).click()
  // The keyboard types into whatever has the focus, so the address bar must have it first. That a
  // new tab puts the focus there is part of what is tested.
  await panel.locator('[aria-label="Address bar"]:focus').waitFor()
  await page.keyboard.type(site.url)
  await page.keyboard.press('Enter')
  const tab = panel.getByRole('tab', { name: 'Home', selected: true })
  await expect.poll(async () => isGlobe(page, await tab.locator('iframe').screenshot())).toBe(true) // its site has no icon where it says so
  await expect.poll(isDrawn).toBe(true)
  await panel.getByRole('button', { name: 'Bookmark this page' }).click()
  await panel.getByRole('button', { name: 'Bookmarked' }).waitFor()

  await page.keyboard.press('Control+f')
  await panel.getByPlaceholder('Find in page').fill('word')
  await panel.getByText('1/3').waitFor()
  await page.keyboard.press('Enter')
  await panel.getByText('2/3').waitFor()
  // The click moves the focus into the site. The shortcut pressed there must still reach the panel
  // and bring the focus back to its search field.
  await view.click()
  await page.keyboard.press('Control+f')
  await panel.locator('[placeholder="Find in page"]:focus').waitFor()
  await page.keyboard.press('Escape')
  await panel.getByPlaceholder('Find in page').waitFor({ state: 'detached' })

  await panel.getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Site permissions' }).click()
  // While the panel's own dialog is open, a still picture takes the place of the live view, which
  // leaves the page. On closing, the view must come back and the still picture go.
  await slot.getByTestId('browser-viewport-freeze').waitFor()
  await view.waitFor({ state: 'detached' })
  await page.keyboard.press('Escape')
  await view.waitFor()
  await slot.getByTestId('browser-viewport-freeze').waitFor({ state: 'detached' })

  await address.fill(`${site.url}/file`)
  await address.press('Enter')
  // The address leads to a download, so the tab stays on the page it had. This is why the tab is
  // still called "Home" further down.
  await panel.getByText('1.5 KB / 1.5 KB · Done').waitFor()

  await panel.getByRole('button', { name: 'Close browser panel' }).click()
  await view.waitFor({ state: 'detached' })
  await act({ do: 'choose menu item', item: 'Toggle Browser' })
  await view.waitFor()
  await panel.getByRole('tab', { name: 'Home', selected: true }).waitFor()

  // Neither a page that is loaded anew under a dialog nor a panel that opens under one loses the site.
  await page.keyboard.press('Control+k')
  await view.waitFor({ state: 'detached' })
  await page.reload()
  // The reloaded page must be up before the shortcut is pressed again, or the key press would be
  // lost.
  await page.getByTitle('Storefront').waitFor()
  await page.keyboard.press('Control+k')
  await page.getByRole('dialog').waitFor()
  // The check runs inside the page and leaves a mark that stays, because an overlap of a moment
  // could slip between two looks from outside. The panel is then opened through the bridge, as the
  // dialog covers the buttons.
  await page.evaluate(() => {
    // The site would stand above the dialog.
    const note = () => {
      if (document.querySelector('[role="dialog"]') && document.querySelector('[data-guest-view]'))
        document.body.dataset.covered = 'yes'
    }
    new MutationObserver(note).observe(document.documentElement, { childList: true })
    return desktopBridge.browser.openProfile({})
  })
  await slot.waitFor()
  await page.keyboard.press('Escape')
  await view.waitFor()
  // Read after the dialog has closed and the site is back, so the whole time of the overlap is
  // behind it.
  expect(await page.evaluate(() => document.body.dataset.covered)).toBeUndefined()
  await expect.poll(isDrawn).toBe(true)

  // There the sidebar lies over the site.
  await page.setViewportSize({ width: 600, height: 800 })
  await page.getByRole('button', { name: 'Expand sidebar' }).click()
  await view.waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'Collapse sidebar' }).click()
  await view.waitFor()
})

it('goes on beside a site whose icon takes hours to draw', async () => {
  const { page } = desktop
  // Goes on with the sign-in and the open panel of the test before, which left a narrow window in
  // which the sidebar can cover the site.
  await page.setViewportSize({ width: 1280, height: 800 })
  const panel = page.getByRole('complementary', { name: 'Browser' })
  const address = panel.getByLabel('Address bar')
  await address.fill(`${site.url}/trap`)
  await address.press('Enter')
  // The frame of the icon has to be there first, so that the typing below happens while the costly
  // drawing is under way.
  await panel.getByRole('tab', { name: 'Trap', selected: true }).locator('iframe').waitFor()
  await address.fill('')
  const typed = async () => {
    // The key press is not awaited, since a page that hangs would hold up the poll itself. Its
    // failure is swallowed because a press may still be pending when the test ends.
    void page.keyboard.type('a').catch(() => {})
    return address.inputValue()
  }
  // The field was emptied before, so twenty letters in a row stand for twenty key presses that the
  // page has dealt with.
  await expect.poll(typed).toMatch(/a{20}/)
})
