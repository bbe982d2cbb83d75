/** Around the pages the desktop application has controls of its own. */
import { expect, it } from 'vitest'
import { sharedDesktop } from './kit/shared-desktop'
import { pressEverything } from './kit/press-everything'
import { enterDesktop } from './kit/sign-in'

/**
 * Signs in to the shared desktop and has its controls pressed from the start page; the lower bound
 * on presses keeps a run that found hardly anything from passing.
 */
const desktop = await sharedDesktop()

it('leads nowhere in vain on the desktop', async () => {
  const { page, look } = desktop
  await enterDesktop(desktop)
  const { faults, pressed } = await pressEverything(page, {
    from: ['/'],
    avoid: /^\//,
    spare: /^Sign out/,
    // Counts addresses opened outside the window as an effect too.
    elsewhere: async () => (await look()).openedUrls,
  })
  expect(faults).toEqual([])
  expect(pressed).toBeGreaterThan(30)
}, 900_000)
