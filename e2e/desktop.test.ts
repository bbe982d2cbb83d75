/*
 * Checks that the desktop program opens on its sign-in page: one visible, focused window under the
 * program's own `orvel:` address, and a log line that records the load.
 */
import { expect, it } from 'vitest'

import { sharedDesktop } from './kit/shared-desktop'

const desktop = await sharedDesktop()

it('starts with the main window, which shows the pages from the application’s own address', async () => {
  await desktop.page.getByRole('heading', { name: 'Sign in to Orvel' }).waitFor()
  await expect
    .poll(async () => (await desktop.look()).windows)
    .toMatchObject([{ url: 'orvel://localhost/index.html#/login', isVisible: true, isFocused: true }])
  await expect.poll(desktop.readLog).toContain('[renderer] did-finish-load orvel://localhost/index.html')
})
