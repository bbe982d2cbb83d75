/** Canvases in the running application. */
import { canvases } from '@practice/workspace/canvases/canvases'
import { expect, it } from 'vitest'

import { sharedDesktop } from './kit/shared-desktop'
import { enterDesktop } from './kit/sign-in'

const desktop = await sharedDesktop()

it('runs a canvas, and opens no address in the system’s browser that it goes to by itself', async () => {
  const { page, practice, look } = desktop
  const canvas = [...canvases(practice.world).values()].find(({ name }) => name === 'Packing list')!
  await enterDesktop(desktop)
  // Taken after signing in and compared with later, so addresses opened up to this point do not
  // count against the canvas.
  const { openedUrls: before } = await look()

  const open = async () => {
    await page.getByRole('link', { name: 'Canvas' }).click()
    await page.getByRole('link', { name: canvas.name }).click()
  }
  await open()
  await page.getByRole('button', { name: 'Allow', exact: true }).click()
  const frame = page.locator('iframe').contentFrame()
  // The count going from 0 to 1 shows that the canvas's own code runs, so the stopped navigation
  // below is not just a dead frame.
  await frame.getByText('0 of 6').waitFor()
  await frame.getByText('Grey card').click()
  await frame.getByText('1 of 6').waitFor()

  await frame.locator('body').evaluate(() => {
    location.href = 'https://example.com/?secret'
  })
  // Waiting for the notice first means that the attempt has been dealt with. Comparing the
  // addresses earlier could pass before anything had happened.
  await page.getByText(/tried to navigate away and was stopped/).waitFor()
  expect((await look()).openedUrls).toEqual(before)
})
