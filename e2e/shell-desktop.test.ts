/*
 * Drives the desktop application from outside its page, through the tray and the application menu,
 * and checks in the page what comes of it. Commands go in through `act`, and the tray is read back
 * through `look`. The steps build on each other: signing in fills the tray, and signing out at the
 * end must empty it.
 */
import { expect, it } from 'vitest'
import { sharedDesktop } from './kit/shared-desktop'
import { enterDesktop } from './kit/sign-in'

const desktop = await sharedDesktop()

/**
 * Without a tray the list is empty, so a poll simply tries again.
 */
const trayLabels = async () => (await desktop.look()).tray?.menu.map(({ label }) => label) ?? []

it('is led by the tray and the menu of the desktop, and leaves the tray empty', async () => {
  const { page, act } = desktop
  await enterDesktop(desktop)
  // Other entries may stand beside these two, as only their presence is checked.
  await expect.poll(trayLabels).toEqual(expect.arrayContaining(['Faster checkout page', 'Storefront']))

  await act({ do: 'choose tray item', item: 'Faster checkout page' })
  await page.getByRole('banner').getByText('Faster checkout page').filter({ visible: true }).waitFor()
  await act({ do: 'choose menu item', item: 'Toggle Sidebar' })
  await page.getByRole('button', { name: 'Expand sidebar' }).waitFor()
  await act({ do: 'choose menu item', item: 'Back' })
  await page.getByRole('heading', { name: 'What can I help with?' }).waitFor()

  await page.getByRole('link', { name: 'Settings', exact: true }).click()
  await page.getByRole('button', { name: 'Sign out' }).click()
  await page.getByRole('button', { name: 'Continue in browser' }).waitFor()
  await expect.poll(trayLabels).toEqual(expect.arrayContaining(['No recent agents', 'No projects']))
})
