/** Around the pages the desktop application has controls of its own. */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Desktop, startDesktop } from './kit/desktop'
import { pressEverything } from './kit/press-everything'
import { enterDesktop } from './kit/sign-in'

let desktop: Desktop
beforeAll(async () => {
  desktop = await startDesktop()
})
afterAll(() => desktop?.stop())

it('leads nowhere in vain on the desktop', async () => {
  const { page } = desktop
  await enterDesktop(desktop)
  const { faults, pressed } = await pressEverything(page, { from: ['/'], avoid: /^\//, spare: /^Sign out/ })
  expect(faults).toEqual([])
  expect(pressed).toBeGreaterThan(30)
}, 900_000)
